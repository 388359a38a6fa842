import type { CallType } from './callRules.ts';

/** Not built yet: the one engine of the window that holds its call. */
export const callEngine = {
  /** Ends when the offer is out, and fails with a text to show. */
  startCall: (_conversationId: string, _peerUserId: string, _callType: CallType): Promise<void> =>
    Promise.reject(new Error('通话还没有开放')),
  /** Reads the signals that wait for the user, and acts on them. Never fails. */
  pumpPendingSignals: async (): Promise<void> => undefined,
};
