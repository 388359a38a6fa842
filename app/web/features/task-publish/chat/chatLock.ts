import { useEffect } from 'react';
import type { TaskChat } from './taskChat.ts';

/** What every card of the talk is handed. */
export interface ChatCardProps {
  readonly chat: TaskChat;
  /** Nothing is said, and nothing read anew, as long as the card must not be disturbed. */
  readonly onLock: (isLocked: boolean) => void;
}

export function useChatLock(isLocked: boolean, onLock: ChatCardProps['onLock'] | undefined) {
  useEffect(() => {
    onLock?.(isLocked);
    return () => onLock?.(false);
  }, [isLocked, onLock]);
}
