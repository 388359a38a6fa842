import { labelIn } from '#web/features/capability-appointment/appointmentLabels.ts';
import type { Appointment, RefundNegotiation } from '#web/features/capability-appointment/appointmentRecords.ts';
import { centsText, parseCents, parseMoneyToCents, plainMoneyText } from '#web/shared/format/money.ts';
import { stateInWords } from '#web/shared/format/statusLabels.ts';
import { moneyText } from '#web/shared/format/text.ts';

/** A refund of a part: how much goes back, and what is left for the provider. */
type NegotiationSplit = ReturnType<typeof splitOf>;

/** Nothing as long as one of the two amounts is unknown. What the proposal does not say of the payment, the appointment does. */
export function negotiationSplit(
  negotiation: RefundNegotiation | undefined,
  { paidAmount }: Pick<Appointment, 'paidAmount'>,
): NegotiationSplit | undefined {
  const paid = negotiation?.paidCents ?? parseMoneyToCents(paidAmount);
  const refund = negotiation?.refundCents ?? parseMoneyToCents(negotiation?.refundAmount ?? '');
  return paid === undefined || refund === undefined ? undefined : splitOf(Math.round(paid), Math.round(refund));
}

const splitOf = (paid: number, refund: number) => ({
  refundAmount: centsText(refund),
  settleAmount: centsText(Math.max(0, paid - refund)),
});

export const splitText = ({ refundAmount, settleAmount }: NegotiationSplit): string =>
  `退还需求方 ${moneyText(refundAmount)}、结算给服务者 ${moneyText(settleAmount)}`;

export function negotiationSplitText(negotiation: RefundNegotiation | undefined, appointment: Pick<Appointment, 'paidAmount'>): string {
  const split = negotiationSplit(negotiation, appointment);
  return split ? splitText(split) : '退款与结算金额待服务端回读';
}

/** What a typed amount would mean. Fails with what is wrong with it. */
export function proposedSplit(paidAmount: string, typed: string): NegotiationSplit {
  const amount = plainMoneyText(typed);
  if (!(Number(amount) > 0)) throw new Error('请填写大于 0 的退款金额；不需要退款时直接验收即可。');
  const refund = parseCents(amount);
  if (refund === undefined) throw new Error('退款金额最多保留两位小数。');
  const paid = parseMoneyToCents(paidAmount) ?? 0;
  if (paid > 0 && refund > paid) throw new Error(`退款金额不能超过实付的 ${moneyText(paidAmount)}。`);
  return splitOf(paid, refund);
}

/** Said under the amount while it is typed. */
export function refundProposalHint(paidAmount: string, typed: string): string {
  if (!typed.trim()) return '不需要退款时直接验收即可，不必走协商。';
  if (!(Number(plainMoneyText(typed)) > 0)) return '请填写大于 0 的金额。';
  try {
    return `对方同意后：${splitText(proposedSplit(paidAmount, typed))}（含平台佣金）。`;
  } catch (wrong) {
    return (wrong as Error).message;
  }
}

/** How a proposal stands, in the words for the side that reads them. */
export const negotiationStatusLabel = ({ status, isMine }: Pick<RefundNegotiation, 'status' | 'isMine'>): string =>
  (isMine ? undefined : answererLabels.get(status)) ?? statusLabel(status);

const answererLabels = new Map([
  ['pending', '待我方答复'],
  ['rejected', '我方不同意'],
]);
const statusLabel = labelIn(
  {
    pending: '待对方答复',
    accepted: '已达成',
    rejected: '对方不同意',
    withdrawn: '提议人已撤回',
    expired: '答复期已过',
    closed: '已失效',
  },
  stateInWords,
);

const tones = new Map([
  ['accepted', 'is-success'],
  ['pending', 'is-warning'],
  ['rejected', 'is-info'],
]);
/** The look of its tag. */
export const negotiationStatusTone = (status: string): string => tones.get(status) ?? '';

export function negotiationProposerText({ isMine, proposerRole }: RefundNegotiation): string {
  return isMine ? '我方提出' : `${{ requester: '需求方', provider: '服务者' }[proposerRole] ?? '对方'}提出`;
}
