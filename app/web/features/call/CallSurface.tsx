interface CallPanelProps {
  /** What the page calls the other one in a conversation, which need not be the open one; empty when it does not know. */
  readonly peerNameIn: (conversationId: string) => string;
  /** Why the call ended; empty when it ended as it should. */
  readonly onEnded: (reason: string) => void;
}

/** Not built yet: an incoming call, and the call that runs. */
export const CallPanel = (_: CallPanelProps) => null;

/** Not built yet: the calls of the past. */
export const CallHistoryDialog = (_: { readonly onClose: () => void }) => null;
