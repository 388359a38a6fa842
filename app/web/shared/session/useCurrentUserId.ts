import { useSyncExternalStore } from 'react';
import { onSessionEvent } from './accountWatch.ts';
import { currentUserId } from './sessionStore.ts';

export const useCurrentUserId = (): string | null => useSyncExternalStore(onSessionEvent, currentUserId);
