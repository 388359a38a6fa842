import { useEffect } from 'react';

/** Nothing is said, and nothing read anew, as long as a card of the talk must not be disturbed. */
export type LockChat = (isLocked: boolean) => void;

export function useChatLock(isLocked: boolean, lock: LockChat | undefined) {
  useEffect(() => {
    lock?.(isLocked);
    return () => lock?.(false);
  }, [isLocked, lock]);
}
