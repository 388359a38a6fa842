import type { ServiceOrder } from '#web/features/service-orders/serviceOrderRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import type { RecordStep } from '#web/shared/ui/RecordPage.tsx';
import { type Step, stepsUntil } from '#web/shared/ui/StepList.tsx';

const steps = ['报价', '付款', '执行', '验收', '结算'].map((label) => ({ key: label, label }));
/** By the status, and for a paid order by what happens to it next. */
const positions: Readonly<Record<string, number>> = { requested: 0, quoted: 0, awaiting_payment: 1, paid: 2, accept: 3, settle: 4 };

/** How far an order is on its way. One that was closed or paid back has left it. */
export function orderSteps({ status, refundStatus, settlementStatus }: ServiceOrder, stage = ''): readonly Step[] {
  const position = positions[stage] ?? positions[status];
  if (position === undefined || !['', 'none', 'pending'].includes(refundStatus)) return [];
  return stepsUntil(steps, ['', 'none'].includes(settlementStatus) ? position : steps.length);
}

/** What happens next until an order is paid, in the words for each side. */
const nextSteps: Readonly<Record<string, Readonly<Record<'seller' | 'buyer', string>>>> = {
  requested: { seller: '请报价或婉拒', buyer: '需求已提交给卖家' },
  quoted: { seller: '等待买家确认报价', buyer: '请核对并确认报价' },
  awaiting_payment: { seller: '等待买家付款；付款确认前不会开始执行。', buyer: '请完成付款' },
};

export function nextStepOf({ status, buyerUserId }: ServiceOrder, viewerId: BusinessId): RecordStep | undefined {
  const title = nextSteps[status]?.[viewerId === buyerUserId ? 'buyer' : 'seller'];
  return title ? { title } : undefined;
}
