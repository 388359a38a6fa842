import { parseInvitees } from '#web/features/task-publish/submit/inviteList.ts';
import { confirmChoicesOf } from '#web/features/task-publish/submit/nodeConfirmController.ts';
import {
  type ChatReview,
  draftMoneyLabel,
  type TaskPublishDraft,
  type TaskPublishDraftNode,
} from '#web/features/task-publish/taskDraft.ts';

/** Who will see the task, as the talk offers it. */
export type Destination = keyof typeof destinations;

interface DestinationTerms {
  readonly label: string;
  /** What the draft says of it. Whoever was invited was so for another one. */
  readonly draft: Pick<TaskPublishDraft, 'taskMode' | 'publishVisibility' | 'inviteUserIds'>;
  readonly prompt: string;
  readonly submit: string;
  /** What the publisher has said by submitting. */
  readonly confirmed: string;
}

const market = { prompt: '确认后提交人工审核，通过后还需按约定完成托管。', submit: '确认提交审核' };

export const destinations = {
  public: {
    ...market,
    label: '市场任务 · 公开',
    draft: { taskMode: 'market', publishVisibility: 'market', inviteUserIds: '' },
    confirmed: '确认按公开市场任务提交审核。',
  },
  invited: {
    ...market,
    label: '市场任务 · 受邀成员',
    draft: { taskMode: 'market', publishVisibility: 'private', inviteUserIds: '' },
    confirmed: '确认向所选好友提交任务审核。',
  },
  internal: {
    label: '内部项目',
    draft: { taskMode: 'private_project', publishVisibility: 'private', inviteUserIds: '' },
    prompt: '确认后创建私有项目并进入执行。',
    submit: '确认创建内部项目',
    confirmed: '确认创建内部项目。',
  },
} satisfies Record<string, DestinationTerms>;

export function destinationOf({ taskMode, publishVisibility }: TaskPublishDraft): Destination {
  if (taskMode === 'private_project') return 'internal';
  return publishVisibility === 'private' ? 'invited' : 'public';
}

/** What is agreed on besides plan and nodes. Days are agreed on for a whole delivery to the market alone. */
export function termsOf(draft: TaskPublishDraft, { delivery }: Pick<ChatReview, 'delivery'>) {
  const { revisionLimit, deliveryDays } = confirmChoicesOf(draft);
  const isWhole = delivery === 'whole';
  return {
    /** Within an own project no money is paid. */
    reward: draft.taskMode === 'market' && draftMoneyLabel(draft.budget),
    delivery: isWhole ? '整单交付' : `${draft.nodes.length} 个节点`,
    revisionLimit,
    deliveryDays: isWhole && draft.taskMode === 'market' ? deliveryDays : undefined,
  };
}

/** All of it in a line, for the talk. */
export function summaryOf(draft: TaskPublishDraft, review: Pick<ChatReview, 'delivery'>): string {
  const { reward, delivery, revisionLimit, deliveryDays } = termsOf(draft, review);
  const seenBy = {
    public: '公开市场',
    invited: `受邀成员（已邀请 ${parseInvitees(draft.inviteUserIds ?? '').length} 人）`,
    internal: '内部项目',
  }[destinationOf(draft)];
  return [
    draft.title,
    reward,
    delivery,
    seenBy,
    draft.taskMode === 'market' && `最多返工 ${revisionLimit} 次`,
    deliveryDays !== undefined && `领取后 ${deliveryDays} 天交付`,
  ]
    .filter(Boolean)
    .join(' · ');
}

export const nodeLine = ({ seq, nodeTitle, allocatedAmount, expectedOutput }: TaskPublishDraftNode): string =>
  `${seq}. ${nodeTitle} · ${draftMoneyLabel(allocatedAmount)} · ${expectedOutput}`;
