import type { ServiceOrder } from '#web/features/service-orders/serviceOrderRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { type Step, stepsUntil } from '#web/shared/ui/StepList.tsx';

const steps = ['报价', '付款', '执行', '验收', '结算'].map((label) => ({ key: label, label }));
const positions: Readonly<Record<string, number>> = { requested: 0, quoted: 0, awaiting_payment: 1, paid: 2 };

/** How far an order is on its way. One that was closed or paid back has left it. */
export function orderSteps({ status, refundStatus, settlementStatus }: ServiceOrder): readonly Step[] {
  const position = positions[status];
  if (position === undefined || !['', 'none', 'pending'].includes(refundStatus)) return [];
  return stepsUntil(steps, ['', 'none'].includes(settlementStatus) ? position : steps.length);
}

interface NextStep {
  readonly title: string;
  /** The viewer has to act, not the other side. */
  readonly isOwn: boolean;
}

const act = (title: string): NextStep => ({ title, isOwn: true });
const wait = (title: string): NextStep => ({ title, isOwn: false });

/** What happens next until an order is paid, in the words for each side. */
const nextSteps: Readonly<Record<string, Readonly<Record<'seller' | 'buyer', NextStep>>>> = {
  requested: { seller: act('请报价或婉拒'), buyer: wait('等待卖家提供报价。') },
  quoted: { seller: wait('等待买家确认报价'), buyer: act('请核对并确认报价') },
  awaiting_payment: { seller: wait('等待买家付款；付款确认前不会开始执行。'), buyer: act('请完成付款') },
};

export const nextStepOf = ({ status, buyerUserId }: ServiceOrder, viewerId: BusinessId): NextStep | undefined =>
  nextSteps[status]?.[viewerId === buyerUserId ? 'buyer' : 'seller'];
