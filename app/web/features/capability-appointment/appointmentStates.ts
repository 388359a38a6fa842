import { stateInWords } from '#web/shared/format/statusLabels.ts';
import { statusWord } from '#web/shared/format/text.ts';
import type { Step } from '#web/shared/ui/StepList.tsx';
import { type AppointmentEnding, allDone, at, cancelled, partialRefund, refund } from './appointmentSteps.ts';

/** How an appointment stands, and what belongs to it. A new state is a row of the table, which has to say all that the pages ask. */

interface StateRow {
  readonly label: string;
  /** Of its tag. */
  readonly look: '' | 'is-info' | 'is-warning' | 'is-success';
  /** While the two sides are at work their group chat is open; once all is over, nothing moves any more. */
  readonly phase: 'unpaid' | 'unanswered' | 'atWork' | 'refunding' | 'over';
  /** When it is void, nothing is left to pay, and what was paid goes back whole. */
  readonly payment: 'awaited' | 'paid' | 'void';
  readonly steps: (ending: AppointmentEnding) => readonly Step[];
  /** Who has to act next, and how. */
  readonly next: string;
  /** What its early end means for the money, of which each side may have a part. */
  readonly ending?: (split: string) => string;
}

const appointmentStates = {
  pending_payment: {
    label: '待付款',
    look: 'is-info',
    phase: 'unpaid',
    payment: 'awaited',
    steps: at('payment'),
    next: '需求方完成微信扫码支付',
  },
  awaiting_provider: {
    label: '待服务者确认',
    look: 'is-info',
    phase: 'unanswered',
    payment: 'paid',
    steps: at('confirmation'),
    next: '服务者确认预约',
  },
  // An older word, which does not say that it was paid.
  pending: {
    label: '待服务者确认',
    look: 'is-info',
    phase: 'unanswered',
    payment: 'awaited',
    steps: at('confirmation'),
    next: '服务者确认预约',
  },
  confirmed: {
    label: '履约中',
    look: 'is-info',
    phase: 'atWork',
    payment: 'paid',
    steps: at('delivery'),
    next: '服务者提交交付',
  },
  reschedule_proposed: {
    label: '待确认改期',
    look: 'is-info',
    phase: 'atWork',
    payment: 'paid',
    steps: at('confirmation'),
    next: '需求方确认新的预约时间',
  },
  delivered: {
    label: '待验收',
    look: 'is-warning',
    phase: 'atWork',
    payment: 'paid',
    steps: at('acceptance'),
    next: '需求方验收或提出补充要求',
  },
  supplement_requested: {
    label: '待补充交付',
    look: 'is-warning',
    phase: 'atWork',
    payment: 'paid',
    steps: at('delivery'),
    next: '服务者提交交付',
  },
  completed: {
    label: '已完成',
    look: 'is-success',
    phase: 'over',
    payment: 'paid',
    steps: allDone,
    next: '需求方评价',
  },
  refund_pending: {
    label: '退款处理中',
    look: 'is-warning',
    phase: 'refunding',
    payment: 'void',
    steps: refund('active'),
    next: '支付渠道与平台完成退款核对',
    ending: () => '预约已终止，已付款项正在原路退回，到账以支付渠道和平台账务核对为准。',
  },
  refunded: {
    label: '已退款',
    look: '',
    phase: 'over',
    payment: 'void',
    steps: refund('complete'),
    next: '退款已完成，流程结束',
    ending: () => '预约已终止，已付款项已原路退回。',
  },
  cancelled: {
    label: '已取消',
    look: '',
    phase: 'over',
    payment: 'void',
    steps: cancelled,
    next: '流程已终止',
    ending: () => '预约已终止，本单未付款，不产生退款。',
  },
  partial_refund_pending: {
    label: '协商部分退款处理中',
    look: 'is-warning',
    phase: 'refunding',
    payment: 'paid',
    steps: partialRefund('active'),
    next: '支付渠道完成协商退款，余额已结算',
    ending: (split) => `协商退款已达成：${split}；退款正在原路退回，到账以支付渠道和平台账务核对为准。`,
  },
  partially_refunded: {
    label: '已部分退款',
    look: '',
    phase: 'over',
    payment: 'paid',
    steps: partialRefund('complete'),
    next: '协商退款与余额结算均已完成',
    ending: (split) => `协商退款已完成：${split}，余额已按结算规则放款。`,
  },
} satisfies Readonly<Record<string, StateRow>>;

type AppointmentState = keyof typeof appointmentStates;
export type VoidState = {
  [State in AppointmentState]: (typeof appointmentStates)[State]['payment'] extends 'void' ? State : never;
}[AppointmentState];

/** Nothing for a state that this client does not know. */
export function appointmentStateOf(state: string): StateRow | undefined {
  const word = statusWord(state);
  return isKnown(word) ? appointmentStates[word] : undefined;
}
const isKnown = (word: string): word is AppointmentState => Object.hasOwn(appointmentStates, word);

export const appointmentStateLabel = (state: string): string => appointmentStateOf(state)?.label ?? stateInWords(state);
/** Nothing moves any more, and the group chat can only be read. */
export const isTerminalAppointmentState = (state: string): boolean => appointmentStateOf(state)?.phase === 'over';
/** The group chat is open, and members may be invited. */
export const isRoomActiveState = (state: string): boolean => appointmentStateOf(state)?.phase === 'atWork';
