/*
 * Works out from the words in a refund record how far the money has come, and puts that into
 * texts. `refundProgressState` comes first; the timeline and the text functions need its result
 * and must get it for the same refund. Two questions run through it all: whether the channel has
 * paid, and whether the accounts agree.
 */
import type { AppointmentRefund } from '#web/features/capability-appointment/refundRecord.ts';
import { refundWords } from '#web/features/capability-appointment/refundWords.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { stateInWords } from '#web/shared/format/statusLabels.ts';
import { statusWord } from '#web/shared/format/text.ts';

export type RefundProgress = Readonly<ReturnType<typeof refundProgressState>>;

/**
 * The order in here has no effect; which stage wins is decided in `refundProgressState`.
 */
const stages = {
  done: {
    label: '退款完成',
    description: '支付渠道和平台内部账务均已核对完成，请以实际支付账户到账记录为准。',
  },
  stuck: { label: '退款待人工核对', description: '退款请求仍被保留，后台需要核对支付渠道回执与平台内部账务。' },
  reconciling: {
    label: '渠道成功，账务核对中',
    description: '支付渠道已返回成功结果，平台正在核对钱包、佣金和订单账务。',
  },
  requested: { label: '退款申请已提交', description: '服务端已受理申请，正在等待支付渠道处理。' },
  processing: { label: '退款处理中', description: '服务端正在等待支付渠道结果，完成前资金状态保持处理中。' },
};

/**
 * Weighs the words of platform, channel and accounts together, as one may be ahead of the others:
 * `processing` with an external `success` already counts as paid by the channel.
 */
export function refundProgressState(refund: AppointmentRefund) {
  const { status, isRefunded, channelStatus, externalStatus, accountsStatus } = refund;
  const [channel, accounts] = [statusWord(channelStatus), statusWord(accountsStatus)];
  const hasChannelPaid = refundWords.reconciling.has(status) || [channel, externalStatus].some((word) => refundWords.channelDone.has(word));
  const doAccountsAgree = refundWords.accountsDone.has(accounts);

  /** The channel has paid, and the accounts agree. */
  const isFinal = isRefunded || refundWords.done.has(status) || (hasChannelPaid && doAccountsAgree);
  // A final refund is not stuck, even if an older `failed` is still in the channel status.
  const isStuck = !isFinal && [status, channel, accounts].some((word) => refundWords.stuck.has(word));
  // A refund can be final by its flag alone, with no word from the channel, and must then count as
  // paid out too.
  const isPaidOut = isFinal || hasChannelPaid;
  const isRequested = refundWords.requested.has(status);
  // The first stage that applies wins. A stuck refund whose channel has paid is therefore shown as
  // stuck, not as reconciling.
  const stage = [isFinal && stages.done, isStuck && stages.stuck, isPaidOut && stages.reconciling, isRequested && stages.requested];
  // Without a match, as for an empty record, the stage is `processing`. `isReconciled` looks at
  // the accounts alone and does not prove that the channel has paid.
  return { ...(stage.find(Boolean) || stages.processing), isFinal, isStuck, isPaidOut, isReconciled: isFinal || doAccountsAgree };
}

export interface RefundTimelineStep {
  readonly key: string;
  readonly title: string;
  readonly description: string;
  readonly time: string;
  readonly tone: 'done' | 'current' | 'pending' | 'error';
}

/** The three checkpoints of a refund after its request. Each waits for the one before it. */
export function refundTimeline(refund: AppointmentRefund, progress: RefundProgress): readonly RefundTimelineStep[] {
  const { status, events } = refund;
  const { isStuck, isPaidOut, isReconciled } = progress;
  // A status beyond the request implies acceptance, even `failed`; an empty one proves nothing.
  const isAccepted = refund.acceptedTime !== '' || isPaidOut || (status !== '' && !refundWords.requested.has(status));
  // The order counts: a done step stays done in a stuck refund, and a step not yet reached waits
  // instead of showing the error.
  const toneOf = (isDone: boolean, isReached: boolean) => (isDone ? 'done' : !isReached ? 'pending' : isStuck ? 'error' : 'current');
  // The time field of the record goes before the events, and the fallback text is for when neither
  // has one.
  const timeOf = (time: string, words: readonly string[], fallback: string) =>
    timeText(time || refundTimelineTime(events, words), fallback);
  return [
    {
      key: 'requested',
      title: '平台受理退款申请',
      description: '原预约和退款原因已形成服务端记录。',
      time: timeOf(refund.requestTime, ['requested', 'submitted'], '服务端已受理'),
      tone: 'done',
    },
    {
      key: 'channel-accepted',
      title: '支付渠道受理',
      description: '退款请求进入原支付渠道处理队列。',
      time: timeOf(refund.acceptedTime, ['channel_accepted', 'accepted'], isAccepted ? '渠道已受理' : '等待渠道受理'),
      tone: toneOf(isAccepted, true),
    },
    {
      key: 'channel-result',
      title: '支付渠道返回成功结果',
      description: '渠道结果到达后，平台才进入内部账务核对。',
      time: timeOf(refund.paidOutTime, ['channel_succeeded', 'channel_success'], isPaidOut ? '渠道成功时间待回读' : '等待渠道结果'),
      tone: toneOf(isPaidOut, isAccepted || isStuck),
    },
    {
      key: 'reconciliation',
      title: '平台内部账务核对',
      description: '核对钱包、佣金、订单状态与退款金额。',
      time: timeOf(refund.reconciledTime, ['reconciled', 'completed'], isReconciled ? '账务核对时间待回读' : '等待账务核对'),
      tone: toneOf(isReconciled, isPaidOut),
    },
  ];
}

/**
 * Takes the first matching event in the order of the events, not of the words. If that one has no
 * time, later matches are not tried.
 */
export const refundTimelineTime = (events: AppointmentRefund['events'], words: readonly string[]): string =>
  events.find(({ word }) => words.includes(word))?.time ?? '';

/** Who has to act next. */
export function refundNextResponsibility({ nextAction }: AppointmentRefund, { isFinal, isStuck, isPaidOut }: RefundProgress): string {
  // `nextAction` counts only while the refund is stuck or the channel has not paid yet.
  if (isFinal) return '用户核对实际到账记录';
  if (isStuck) return nextAction || '平台财务人工核对';
  return isPaidOut ? '平台完成内部账务核对' : nextAction || '支付渠道返回退款结果';
}

export function refundChannelStatusText({ channelStatus }: AppointmentRefund, { isPaidOut }: RefundProgress): string {
  // Comes first so that a success known from another field outweighs a stale `failed` in
  // `channelStatus`.
  if (isPaidOut) return '渠道成功';
  return ['failed', 'error'].includes(statusWord(channelStatus)) ? '渠道处理异常' : stateInWords(channelStatus, '等待渠道结果');
}

export function refundReconciliationText({ accountsStatus }: AppointmentRefund, { isPaidOut, isReconciled }: RefundProgress): string {
  // Also true for a final refund, so an old failure in the accounts no longer asks for people.
  if (isReconciled) return '账务核对完成';
  const needsPeople = ['failed', 'error', 'reconciliation_required', 'reconcile_failed'].includes(statusWord(accountsStatus));
  if (needsPeople) return '待人工核对';
  // Until the channel has paid, the accounts have nothing to check, so an unknown state reads as
  // waiting for the channel.
  return isPaidOut ? '核对处理中' : stateInWords(accountsStatus, '等待渠道结果');
}
