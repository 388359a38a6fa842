import type { TaskPublishDraft } from '#web/features/task-publish/taskDraft.ts';
import { idOrEmpty } from '#web/shared/api/businessId.ts';

/** Who is invited to a task, as user ids with commas between them. */

const mostInvitees = 50;

export const parseInvitees = (text: string): readonly string[] => [...new Set(text.split(/[,，\s]+/).filter(Boolean))];

export const toggleInvitee = (text: string, userId: string, isInvited: boolean): string =>
  [...parseInvitees(text).filter((other) => other !== userId), ...(isInvited ? [userId] : [])].join(',');

/** The list as the service takes it. */
export function normaliseInvitees(text: string): string {
  const invitees = parseInvitees(text);
  if (invitees.length > mostInvitees || !invitees.every(idOrEmpty)) throw new Error('邀请名单须为最多50个用户编号，以逗号分隔。');
  return invitees.join(',');
}

type Destination = Pick<TaskPublishDraft, 'taskMode' | 'publishVisibility' | 'inviteUserIds'>;

/** What is said while a task that only invited members will see has none. Empty when nobody is missing. */
export const missingInviteesText = ({ taskMode, publishVisibility, inviteUserIds = '' }: Destination): string =>
  taskMode === 'market' && publishVisibility === 'private' && parseInvitees(inviteUserIds).length === 0
    ? '受邀成员可见的市场任务至少邀请 1 人，请从好友中勾选或填写用户编号。'
    : '';
