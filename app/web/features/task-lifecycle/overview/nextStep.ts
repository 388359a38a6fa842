import { isDecided } from '#web/features/task-lifecycle/closure.ts';
import type { TermsProgress } from '#web/features/task-lifecycle/taskRecords.ts';
import { claimStrategyLabels } from '#web/features/task-lifecycle/taskStates.ts';
import type { NextStep, TaskView } from '#web/features/task-lifecycle/taskView.ts';
import { serviceNow } from '#web/shared/api/serviceClock.ts';
import { centsText, parseCents } from '#web/shared/format/money.ts';
import { parseServiceTime, timeLeft, timeText } from '#web/shared/format/serviceTime.ts';
import { taskStatusLabel } from '#web/shared/format/statusLabels.ts';
import { moneyText } from '#web/shared/format/text.ts';
import type { RecordStep } from '#web/shared/ui/RecordPage.tsx';

export interface StepTexts {
  readonly title: string;
  readonly text: string;
  /** How far it is. */
  readonly status: string;
}

/** What each next step says. */
export const stepTexts: Readonly<Record<NextStep, (view: TaskView) => StepTexts>> = {
  final: ({ finalReady, settledNodes }) => ({
    title: '整单最终确认',
    text: '所有节点必须完成验收、结算和对账，且不存在活动争议或退款，才能确认整单完成。本操作资金变化固定为 ¥0。',
    status: finalReady ? `${settledNodes.count} / ${settledNodes.of} 节点已结算` : '仍有节点结算、争议退款或对账门禁待处理',
  }),
  rating: ({ state }) => {
    const wasDisputed = state === 'completed_with_dispute';
    const end = wasDisputed ? '争议已由平台裁决并按裁决执行资金' : '整单已最终确认';
    return {
      title: '双方评价与归档',
      text: `${end}，评价对象由服务端按真实任务参与关系生成；评价与归档均写入不可变回执，归档不会再次触发资金动作。`,
      status: wasDisputed ? '争议已收口 · 资金已按裁决执行' : '任务已完成 · 资金变化 ¥0',
      isReady: true,
    };
  },
  deliver: ({ toDeliver, detail }) => ({
    title: '负责人执行与提交',
    text: '提交后由发布方验收；被退回时可按意见重新提交。',
    status: toDeliver.length > 0 ? `有 ${toDeliver.length} 个节点等待执行或重新提交` : detail.wholeDelivery.stateText,
  }),
  review: ({ toReview, isPrivate }) => ({
    title: '发布方验收',
    text: isPrivate ? '可以通过，也可以要求补证或退回返工。' : '可以通过并结算，也可以要求补证、退回返工或发起争议。',
    status: toReview.length > 0 ? `有 ${toReview.length} 个节点等待验收` : '',
  }),
  waiting: waitingTexts,
  whole_task: ({ nodes, wholeTaskSplit, claimableCount }) => ({
    title: claimStrategyLabels.whole_task,
    text: nodes.some(({ requiresAgent }) => requiresAgent)
      ? '确认后会原子领取全部节点，其中的 AI 节点由你选择的一个在线智能体执行；任一节点状态冲突时整单不会部分成功。'
      : '确认后会原子领取所有可人工履约节点；任一节点状态冲突时整单不会部分成功。',
    status: wholeTaskSplit ? splitText(claimableCount) : '',
  }),
  whole_delivery: ({ detail }) => ({
    title: claimStrategyLabels.whole_delivery,
    text: '这条任务不拆节点，由一个人整体完成并交付。',
    status: detail.wholeDelivery.stateText || '整单交付',
  }),
  by_node: ({ claimableCount, hasEnded }) => ({
    title: claimStrategyLabels.by_node,
    text: hasEnded
      ? '各节点的记录可在「节点拆分情况」中回看。'
      : '该任务按节点领取，请在「节点拆分情况」中选择服务端标记为“可领取”的正式节点。',
    status: claimableCount > 0 ? `有 ${claimableCount} 个节点可领取` : hasEnded ? endedText : '当前没有可领取节点',
  }),
};

const endedText = '任务已结束，不再开放领取';

/** Whom the viewer waits for. */
function waitingTexts(view: TaskView): StepTexts {
  const { nodes, ownNodes, inWork, isPublisher, isPrivate, state, openDisputeId, claimableCount, freeCount, terms, detail } = view;
  const { wholeDelivery, poolListed } = detail;
  if (openDisputeId) return { title: '争议处理中', text: '举证截止前双方都可以补充材料，之后由平台裁决。', status: '' };
  if (!isPublisher) {
    const isOver =
      ownNodes.length > 0 ? ownNodes.every(({ workflowState }) => workflowState === 'completed') : wholeDelivery.state === 'accepted';
    if (isOver && ownNodes.some(isDecided))
      return { title: '争议已收口', text: '资金已按裁决执行。其他节点完成后，双方可以互相评价。', status: '' };
    return isOver
      ? { title: '你的交付已通过验收', text: `发布方${isPrivate ? '完成归档' : '确认整单'}后，任务就完成了。`, status: '' }
      : { title: '等待验收', text: '发布方验收后会通知你。', status: claimableCount > 0 ? `另有 ${claimableCount} 个节点可领取` : '' };
  }
  const status = freeCount > 0 ? `有 ${freeCount} 个节点还没有人领取` : '';
  if (inWork.length > 0 || wholeDelivery.state === 'claimed') {
    const canReclaim = [terms?.whole, ...(terms?.nodes ?? [])].some((progress) => progress?.canReclaim);
    return { title: '等待交付', text: canReclaim ? '逾期未交付的，可以在「履约约定」中收回。' : '交付后会通知你验收。', status };
  }
  if (nodes.length > 0 ? freeCount > 0 : !wholeDelivery.providerUserId)
    return poolListed === 0
      ? { title: '任务已下架', text: '重新上架后，服务者才能看到并领取。', status }
      : { title: '等待领取', text: '有人领取时会通知你。', status };
  if (isPrivate && state === 'in_progress')
    return { title: '交付已全部验收', text: '项目完成后，可以在「完成归档」中结束它。', status: '' };
  return { title: taskStatusLabel(state), text: '各节点的进展可在「节点拆分情况」中查看。', status: '' };
}

const splitText = (claimableCount: number) =>
  claimableCount > 0
    ? `整单已被拆开：有 ${claimableCount} 个回到大厅的节点可在「节点拆分情况」中单独领取`
    : '整单已被拆开：回到大厅的节点当前都不可领取';

/** Why the whole task cannot be taken; empty when it can. */
export function claimBlockText({ detail, state, hasEnded }: TaskView): string {
  if (detail.poolClaimable) return '';
  if (detail.claimBlockHint) return detail.claimBlockHint;
  if (['accepted', 'completed_with_dispute', 'internal_completed'].includes(state)) return '任务已完成，不再开放领取';
  if (hasEnded) return endedText;
  if (detail.workloadBlocked) return detail.workloadText || '当前承接负荷已达上限';
  return detail.publishReviewStatus === 2 ? '当前整单不可领取' : '人工审核未通过';
}

export interface Deadline {
  readonly text: string;
  /** The time that is left; negative once it has passed. */
  readonly leftMs: number;
  /** It is the last one: an earlier one has passed. */
  readonly isLast?: boolean;
}

/** Until when the viewer has to deliver or to review, or waits for others to do so. The earliest of several times counts. */
export function deadlineOf({ nextStep, terms, isPublisher, openDisputeId, inWork, delivered, detail }: TaskView, now: number) {
  const isWaiting = nextStep === 'waiting' && !openDisputeId;
  if (!terms || (nextStep !== 'deliver' && nextStep !== 'review' && !isWaiting)) return undefined;
  const isDelivery = nextStep === 'deliver' || (isWaiting && isPublisher);
  const ids = new Set<string>((isDelivery ? inWork : delivered).map(({ appNodeId }) => appNodeId));
  const whole = detail.wholeDelivery.state === (isDelivery ? 'claimed' : 'submitted') ? terms.whole : undefined;
  const rows = [...(whole ? [whole] : []), ...terms.nodes.filter(({ nodeId }) => ids.has(nodeId))];
  if (isDelivery) return deliveryDeadline(rows, now, isPublisher);
  return deadlineAt(earliest(rows.map(({ autoAcceptAt }) => autoAcceptAt)), autoAcceptText, now);
}

/** Whoever is late has until their work is taken back, once its publisher has asked for that. */
function deliveryDeadline(rows: readonly TermsProgress[], now: number, isPublisher = false): Deadline | undefined {
  const lostAt = earliest(rows.map(({ reclaim }) => reclaim?.effectiveAt ?? ''));
  const lost = deadlineAt(lostAt, (minute) => `${isPublisher ? '你' : '发布方'}已申请收回，${minute} 前未交付就会收回`, now);
  return lost ? { ...lost, isLast: true } : deadlineAt(earliest(rows.map(({ dueAt }) => dueAt)), dueText, now);
}

const earliest = (times: readonly string[]) => times.filter(Boolean).toSorted()[0];

const dueText = (minute: string) => `截止 ${minute}`;
const autoAcceptText = (minute: string) => `未处理将于 ${minute} 自动验收通过`;

const deadlineAt = (time: string | undefined, says: (minute: string) => string, now: number): Deadline | undefined =>
  time ? { text: says(timeText(time)), leftMs: parseServiceTime(time) - now } : undefined;

/** The next step in the head of a page. */
function stepUntil(title: string, text: string, deadline: Deadline | undefined): RecordStep {
  return {
    title,
    text: [text, deadline?.text].filter(Boolean).join(' · '),
    left: deadline && timeLeft(deadline.leftMs),
    isLate: deadline?.isLast === true,
  };
}

/** What the pages on which work is delivered and reviewed say. */
export const deliveryStep = (isReturned: boolean, progress: TermsProgress | undefined): RecordStep =>
  stepUntil(isReturned ? '请按返工意见提交新版本' : '请提交交付', '', deliveryDeadline(progress ? [progress] : [], serviceNow()));
export const reviewStep = (version: number, autoAcceptAt: string | undefined): RecordStep =>
  stepUntil(`请核对 V${version} 并作出决定`, '', deadlineAt(autoAcceptAt, autoAcceptText, serviceNow()));

export function taskStepOf(view: TaskView, now: number): RecordStep | undefined {
  if (view.hasEnded && view.nextStep === 'waiting') return endOf(view);
  const { title, status } = stepTexts[view.nextStep](view);
  return stepUntil(title, [status, workText(view)].filter(Boolean).join(' · '), deadlineOf(view, now));
}

/** What its publisher should know of a task that has ended: nothing is left to do. */
function endOf({ isPublisher, state, detail }: TaskView): RecordStep | undefined {
  if (!isPublisher) return undefined;
  if (detail.paymentStatus !== 1)
    return state === 'expired' ? { title: '报酬没有按时托管，任务已自动关闭', text: '没有产生扣款；仍需要时可以重新发布。' } : undefined;
  return state === 'cancelled' ? { title: '已托管的报酬原路退回你的付款账户', text: '到账时间以微信退款为准。' } : undefined;
}

/** Which nodes wait for the viewer, and what they pay. */
function workText({ toDeliver, toReview, nextStep, isPrivate }: TaskView): string {
  const waiting = nextStep === 'deliver' ? toDeliver : nextStep === 'review' ? toReview : [];
  const cents = waiting.reduce((sum, { allocatedAmount }) => sum + (parseCents(allocatedAmount) ?? 0), 0);
  const [first] = waiting;
  return [waiting.length === 1 && first?.title, cents > 0 && !isPrivate && moneyText(centsText(cents))].filter(Boolean).join(' ');
}
