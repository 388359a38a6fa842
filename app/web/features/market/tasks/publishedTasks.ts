import { toTaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import { isAwaitingFirstEscrow } from '#web/features/task-lifecycle/taskRules.ts';
import { liveCatalog } from '#web/live/catalog/liveCatalog.ts';
import { pickText, type Row } from '#web/shared/api/answerReaders.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { stateInWords } from '#web/shared/format/statusLabels.ts';
import { clampText } from '#web/shared/format/text.ts';

export type PublishedTaskCard = ReturnType<typeof toPublishedTaskCard>;

/** A task as its publisher sees it in the list. */
export const toPublishedTaskCard = (row: Row) => ({
  ...liveCatalog.task(row),
  state: taskStatusText(row),
  awaitsEscrow: isAwaitingFirstEscrow(toTaskDetail(row)),
  /** What waits for the publisher, and until when; empty when nothing does. */
  nextAction: clampText(row.nextAction, '', 6),
  deadline: timeText(row.deadlineText, ''),
});

const stateOf = (row: Row) => pickText(row, 'workflowState', 'taskWorkflowState');

/** The service's own words hold, except where the state is about money or unknown here. */
function taskStatusText(row: Row): string {
  const state = stateOf(row);
  const words = pickText(row, 'statusText');
  if (!state) return words || '状态待回读';
  const label = taskWorkflowStateLabels.get(state);
  if (!label) return stateInWords(state, '状态未识别');
  return moneyStates.includes(state) ? label : words || label;
}

const moneyStates = ['pending_payment', 'pending_escrow', 'escrow_paid'];

const taskWorkflowStateLabels = new Map([
  ['draft', '待完善'],
  ['ai_decomposing', 'AI拆解中'],
  ['validating', '校验中'],
  ['decompose_ready', '待审核'],
  ['human_editing', '待修改'],
  ['human_planning', '待人工策划'],
  ['pending_publish_review', '待审核'],
  ['pending_acceptance', '待验收'],
  ['pending_payment', '待托管'],
  ['pending_escrow', '待托管'],
  ['escrow_paid', '已托管'],
  ['in_progress', '进行中'],
  ['reviewing', '待验收'],
  ['settling', '结算中'],
  ['accepted', '已完成'],
  ['completed_with_dispute', '争议后完成'],
  ['internal_completed', '已完成归档'],
  ['open', '可领取'],
  ['open_pool', '可领取'],
  ['pending_match', '匹配中'],
  ['claimed', '已领取'],
  ['submitted', '已提交'],
  ['approved', '已通过'],
  ['completed', '已完成'],
  ['done', '已完成'],
  ['settled', '已结算'],
  ['arbitration', '仲裁中'],
  ['cancelled', '已取消'],
  ['closed', '已关闭'],
  ['expired', '已过期'],
  ['failed', '已失败'],
]);
