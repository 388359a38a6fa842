import { toPublishSession } from './publishRecords.ts';
import { toPublishTask } from './publishTask.ts';
import { createBlankTaskPublishDraft, type TaskPublishDraft } from './taskDraft.ts';

/** A task on its way to being published, for tests: what the publisher has typed, and what the service answers. */

export const filledDraft: TaskPublishDraft = {
  ...createBlankTaskPublishDraft(),
  title: '商品文案翻译',
  goal: '600 个商品的标题和卖点',
  budget: '¥1,000.50元',
  durationValue: '14',
  criteria: '抽检 60 条',
  publicRemark: '术语表见材料',
};

export const publishSession = (fields: object = {}) =>
  toPublishSession({ sessionId: 5, taskId: 20, publishRevision: 3, createForm: {}, launch: {}, solutionPlan: {}, ...fields });

export const publishTask = (fields: object = {}) =>
  toPublishTask({ id: 20, ownerUserId: 7, taskMode: 'market', publishVisibility: 'market', workflowState: 'human_editing', ...fields });
