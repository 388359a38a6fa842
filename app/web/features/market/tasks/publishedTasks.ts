import { toTaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import { isAwaitingFirstEscrow } from '#web/features/task-lifecycle/taskRules.ts';
import { liveCatalog } from '#web/live/catalog/liveCatalog.ts';
import { pickText, type Row } from '#web/shared/api/answerReaders.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { taskStatusLabel } from '#web/shared/format/statusLabels.ts';
import { clampText } from '#web/shared/format/text.ts';

export type PublishedTaskCard = ReturnType<typeof toPublishedTaskCard>;

/** A task as its publisher sees it in the list. */
export const toPublishedTaskCard = (row: Row) => ({
  ...liveCatalog.task(row),
  state: taskStatusLabel(pickText(row, 'workflowState', 'taskWorkflowState'), row.statusText),
  awaitsEscrow: isAwaitingFirstEscrow(toTaskDetail(row)),
  /** What waits for the publisher, and until when; empty when nothing does. */
  nextAction: clampText(row.nextAction, '', 6),
  deadline: timeText(row.deadlineText, ''),
});
