import { type Step, stepsUntil } from '#web/shared/ui/StepList.tsx';
import { terminationTypeLabel } from './appointmentLabels.ts';
import type { Appointment } from './appointmentRecords.ts';

/** The ways that an appointment can take, as its page draws them. */

export type AppointmentEnding = Partial<Pick<Appointment, 'terminationType' | 'disputeState'>>;

const mainSteps = [
  { key: 'payment', label: '付款' },
  { key: 'confirmation', label: '确认' },
  { key: 'delivery', label: '交付' },
  { key: 'acceptance', label: '验收' },
  { key: 'settlement', label: '结算' },
  { key: 'completed', label: '完成' },
] as const;
type MainStep = (typeof mainSteps)[number]['key'];

const done = (key: string, label: string): Step => ({ key, label, status: 'complete' });
const end = (key: string, label: string): Step => ({ key, label, status: 'terminated' });

/** On the way from the payment to the review. */
export const at = (step: MainStep) => (): readonly Step[] =>
  stepsUntil(
    mainSteps,
    mainSteps.findIndex(({ key }) => key === step),
  );
export const allDone = (): readonly Step[] => stepsUntil(mainSteps, mainSteps.length);

export const cancelled = (): readonly Step[] => [done('created', '创建预约'), end('cancelled', '已取消')];

export const refund =
  (status: 'active' | 'complete') =>
  ({ terminationType = '' }: AppointmentEnding): readonly Step[] => [
    done('payment', '付款'),
    end('terminated', terminationTypeLabel(terminationType) || '预约终止'),
    { key: 'refunding', label: '退款处理', status },
    { key: 'refunded', label: '退款完成', status: afterThat[status] },
  ];

export const partialRefund =
  (status: 'active' | 'complete') =>
  ({ disputeState = '' }: AppointmentEnding): readonly Step[] => [
    done('payment', '付款'),
    done('negotiated', isDecided(disputeState) ? '平台裁决' : '协商达成'),
    { key: 'refunding', label: '部分退款', status },
    { key: 'settlement', label: '余额结算', status: afterThat[status] },
  ];

/** The arrival of the money ends the last two steps at once. */
const afterThat = { active: 'upcoming', complete: 'complete' } as const;

/** Not the two sides have agreed on where the money goes, but the platform has said so. */
export const isDecided = (disputeState: string): boolean => disputeState.startsWith('resolved');
