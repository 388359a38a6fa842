import type { ConversationDetail, ConversationMember } from './conversations.ts';
import { memberRoleLabel } from './imLabels.ts';

/** What a member can be made. */
export const memberRoleChoices = [
  { role: 'admin', label: '管理员' },
  { role: 'moderator', label: '协管员' },
  { role: 'member', label: '成员' },
] as const;

export type RoleChoice = (typeof memberRoleChoices)[number];

const ranks = new Map([
  ['owner', 4],
  ['admin', 3],
  ['moderator', 2],
  ['member', 1],
]);

const roleWord = (role: string) => role.trim().toLowerCase();
const rankOf = (role: string) => ranks.get(roleWord(role)) ?? 0;

export const hasRole = (member: Pick<ConversationMember, 'role'>, role: string): boolean => roleWord(member.role) === role;

export const groupRoleLabel = (role: string): string =>
  memberRoleChoices.find((choice) => choice.role === roleWord(role))?.label ?? memberRoleLabel(role.trim());

/** Rights over members exist in writable groups alone, and never over oneself. */
const mayManage = (detail: ConversationDetail, member: ConversationMember, capability: 'manageRoles' | 'removeMembers') =>
  detail.bridgeType === 'group' &&
  !detail.readOnly &&
  detail.groupCapabilities[capability] === true &&
  member.userId !== detail.viewerUserId;

export const mayRemoveMember = (detail: ConversationDetail, member: ConversationMember): boolean =>
  mayManage(detail, member, 'removeMembers') && rankOf(member.role) > 0 && rankOf(detail.viewerRole) > rankOf(member.role);

export const mayChangeRole = (detail: ConversationDetail, member: ConversationMember): boolean =>
  mayManage(detail, member, 'manageRoles') && !hasRole(member, 'owner');

export const mayInvite = ({ readOnly, kind, viewerRole }: ConversationDetail): boolean =>
  !readOnly && (kind === 'group' || (kind === 'task' && ['owner', 'admin'].includes(roleWord(viewerRole))));

export const mayPin = ({ readOnly, canManageMembers, viewerRole }: ConversationDetail): boolean =>
  !readOnly && (canManageMembers || ['owner', 'admin', 'manager'].includes(roleWord(viewerRole)));

/** The viewer's own row among the members says it; the role that the service names counts only without one. */
export const ownsGroup = ({ kind, members, viewerUserId, viewerRole }: ConversationDetail): boolean =>
  kind === 'group' && hasRole(members.find(({ userId }) => userId === viewerUserId) ?? { role: viewerRole }, 'owner');
