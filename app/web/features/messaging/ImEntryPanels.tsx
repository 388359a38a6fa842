interface InviteJoinPanelProps {
  readonly onJoined: (conversationId: string, alreadyMember: boolean) => void;
}

/** Not built yet: joins a group by a token that somebody shared. */
export const InviteJoinPanel = (_: InviteJoinPanelProps) => null;
