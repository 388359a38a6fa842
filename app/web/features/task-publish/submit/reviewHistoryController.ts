import type { PublishReview } from '#web/features/task-publish/publishRecords.ts';
import type { PublishTask } from '#web/features/task-publish/publishTask.ts';
import { PublishBundleError, readOwnTask } from '#web/features/task-publish/readPublishBundle.ts';
import { taskPublishApi } from '#web/features/task-publish/taskPublishApi.ts';
import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { type BusinessId, idOrEmpty } from '#web/shared/api/businessId.ts';
import { type CommandState, createDurableCommand, type KeptCommand, tellBy } from '#web/shared/commands/durableCommand.ts';
import { createRecordReader, type SeenRecord } from '#web/shared/commands/recordReader.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { currentUserId, newRequestId } from '#web/shared/session/sessionStore.ts';
import { openReviews } from './submitCommand.ts';

export interface ReviewBundle {
  readonly task: PublishTask;
  /** The newest first. */
  readonly reviews: readonly PublishReview[];
}

/** The publisher takes the task back from its review. */
export interface ReviewWithdrawal extends KeptCommand<true> {
  readonly actor: string;
  readonly taskId: BusinessId;
  readonly reviewId: BusinessId;
  readonly reason: string;
}

export interface ReviewHistoryState extends CommandState<ReviewWithdrawal>, SeenRecord<ReviewBundle> {
  readonly notice: string;
  /** The withdrawal that the reviews showed last. */
  readonly confirmed?: ReviewWithdrawal | undefined;
}

export const longestReason = 500;

/** The service writes it before the publisher's own reason. */
const withdrawalMark = '发布者撤回审核';
export const isWithdrawal = ({ rejectReason }: PublishReview): boolean => rejectReason.startsWith(withdrawalMark);

/** The reviews of a task. While one is open its publisher can withdraw the task, once. */
export function createReviewHistoryController(taskId: BusinessId) {
  const actor = currentUserId() ?? '';
  const command = createDurableCommand<ReviewHistoryState, ReviewWithdrawal, ReviewBundle>({
    initial: { busy: false, error: '', notice: '', isReading: false, readError: '' },
    stored: () => storedWithdrawal(actor, taskId),
    send: ({ reason, reviewId, requestId }) =>
      taskPublishApi.withdrawReview(taskId, reason, { expectedReviewId: reviewId, requestId }).then(() => true as const),
    async readBack(withdrawal) {
      const seen = await read();
      return hasEnded(seen, withdrawal) ? seen : undefined;
    },
    tell: tellBy({
      done: toldOf,
      refused: '撤回未被接受，任务仍在审核中。',
      unconfirmed: () => '撤回回执尚未确认；仅重新读取，不自动再次撤回。',
      unsaved: '本机无法保存撤回记录，尚未撤回。请检查浏览器存储设置。',
    }),
    // Whether there is a proof of the command has just been read.
    refresh: async (outcome) => outcome?.kind !== 'done' && outcome?.kind !== 'unconfirmed' && readAgain(),
  });
  const { getState, change } = command;

  const read: () => Promise<ReviewBundle> = createRecordReader<ReviewBundle>({
    read: (signal) =>
      readReviews(taskId, signal).catch((failure) => {
        if (failure instanceof PublishBundleError) change({ data: undefined });
        throw failure;
      }),
    fallback: '读取失败，输入仍保留。',
    show: change,
  });
  /** A failure stands in the state. */
  const readAgain = () => read().catch(() => undefined);

  async function reread(look = command.lookUnasked) {
    const { held } = getState();
    if (held) await look();
    // While another window is at work on the withdrawal, nothing was read.
    if (!held || !getState().data) await readAgain();
  }

  return {
    getState,
    subscribe: command.subscribe,
    check: command.check,
    discard: command.discard,
    /** Reads the reviews, and looks whether they show the withdrawal that is open. Locks nothing. */
    reread: () => reread(),
    /** The same for a user who wants to know how things stand now. */
    refresh() {
      change({ error: '', notice: '' });
      return reread(command.check);
    },
    /** Sends the open withdrawal again as it was sent first, unless the reviews show what became of it. */
    async resume() {
      await command.check();
      await command.resume();
    },
    async withdraw(typed: string) {
      const { held, data: shown } = getState();
      const reason = typed.trim();
      if (held || !shown || !canWithdraw(shown)) return;
      change({ error: '', notice: '' });
      if (!reason || reason.length > longestReason) return change({ error: '请填写1至500字的撤回原因。' });
      const seen = await readAgain();
      if (!seen) return;
      const reviewId = shown.reviews[0]?.id ?? '';
      const isUnchanged = canWithdraw(seen) && seen.reviews[0]?.id === reviewId;
      if (!isUnchanged) return change({ error: '审核批次或任务状态已变化，请重新确认。' });
      await command.carryOut({ actor, taskId, reviewId, reason, requestId: newRequestId() });
    },
  };
}

const texts = { unlinked: '请先保存并关联账号任务。', otherTask: '只有任务发布者可以读取审核记录。' };

async function readReviews(taskId: BusinessId, signal: AbortSignal, isSecondTry = false): Promise<ReviewBundle> {
  const task = await readOwnTask({ taskId, texts, signal });
  const reviews = await taskPublishApi.getReviewHistory(taskId, { signal });
  const wordsOf = (rows: readonly PublishReview[]) => JSON.stringify(rows.map((row) => [row.id, row.reviewStatus, row.rejectReason]));
  const isOne = reviews.every((row) => row.id && row.taskId === taskId) && wordsOf(reviews) === wordsOf(task.reviewHistory);
  if (isOne) return { task, reviews };
  if (isSecondTry) throw new Error('审核记录与任务回读不一致，请重新读取。');
  // The task was submitted or reviewed between the two readings.
  return readReviews(taskId, signal, true);
}

/** What is paid for, or decided, stays where it is. */
export const canWithdraw = ({ task, reviews: [latest] }: ReviewBundle): boolean =>
  task.paymentStatus !== 1 &&
  task.state === 'pending_publish_review' &&
  openReviews.includes(task.publishReviewStatus) &&
  latest?.reviewStatus === task.publishReviewStatus;

const reviewOf = ({ reviews }: ReviewBundle, { reviewId }: ReviewWithdrawal) => reviews.find(({ id }) => id === reviewId);

/** The review is over, by this withdrawal or otherwise. Either way the withdrawal can have no effect any more. */
function hasEnded(seen: ReviewBundle, withdrawal: ReviewWithdrawal): boolean {
  const review = reviewOf(seen, withdrawal);
  return review !== undefined && !openReviews.includes(review.reviewStatus);
}

function isWithdrawn(seen: ReviewBundle, withdrawal: ReviewWithdrawal): boolean {
  const review = reviewOf(seen, withdrawal);
  return review?.reviewStatus === 5 && review.rejectReason === `${withdrawalMark}：${withdrawal.reason}`;
}

function toldOf(withdrawal: ReviewWithdrawal, seen: ReviewBundle): Partial<ReviewHistoryState> {
  if (!isWithdrawn(seen, withdrawal)) return { notice: '这次审核已有其他结果，撤回没有生效。请核对审核记录。' };
  const isEditable = seen.task.state === 'human_editing';
  return {
    confirmed: withdrawal,
    notice: isEditable ? '已独立回读确认撤回。此任务可继续编辑，原节点保留。' : '撤回已确认。此任务其后已重新提交。',
  };
}

const storedWithdrawal = (actor: string, taskId: BusinessId) =>
  storedRecord('local', `telvaro.task-review-withdraw.${encodeURIComponent(actor)}.${encodeURIComponent(taskId)}`, (value) => {
    const row = recordOrEmpty(value);
    const reviewId = idOrEmpty(row.reviewId);
    const { requestId, reason } = { requestId: pickText(row, 'requestId'), reason: pickText(row, 'reason') };
    const isOwn = row.actor === actor && row.taskId === taskId && reviewId && requestId && reason;
    return isOwn ? { actor, taskId, reviewId, reason, requestId, receipt: row.receipt === true ? (true as const) : undefined } : undefined;
  });

const reviewLabels = new Map([
  [1, '待审核'],
  [2, '已通过'],
  [3, '已驳回'],
  [4, '重新送审'],
]);

export function reviewLabel(review: PublishReview): string {
  const { reviewStatus = 0 } = review;
  if (reviewStatus === 5) return isWithdrawal(review) ? '已撤回' : '已失效';
  return reviewLabels.get(reviewStatus) ?? '状态待确认';
}
