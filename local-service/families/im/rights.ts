import type { Member, Role, View } from './records.ts';

const ranks: Readonly<Record<Role, number>> = { owner: 4, admin: 3, moderator: 2, node_owner: 1, member: 1 };

export type Right = keyof ReturnType<typeof rightsOf>;

/** What a member may do in a conversation now. */
export function rightsOf({ conversation: { bridgeType, readOnly }, member: { role } }: View) {
  const inGroup = bridgeType === 'group' && !readOnly;
  const manage = ranks[role] >= ranks.admin && !readOnly;
  return {
    write: !readOnly,
    manage,
    invite: inGroup || (bridgeType === 'task' && manage),
    manageRoles: inGroup && role === 'owner',
    removeMembers: inGroup && ranks[role] >= ranks.moderator,
  };
}

export const outranks = (one: Member, other: Member) => ranks[one.role] > ranks[other.role];
