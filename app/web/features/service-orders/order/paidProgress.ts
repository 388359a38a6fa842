import { isOverdue, type OrderReading, readValue } from '#web/features/service-orders/orderRecord.ts';
import { epochSecondsText } from '#web/features/service-orders/serviceOrderLabels.ts';
import { isUntouched, isUsedUp, latestDelivery, sideOf } from '#web/features/service-orders/serviceOrderRules.ts';
import type { RecordStep } from '#web/shared/ui/RecordPage.tsx';

/** What happens next to a paid order, in the words for each side. */
const stages = {
  start: {
    seller: { title: '请启动商业执行' },
    buyer: { title: '请调用选购智能体' },
  },
  running: { seller: { title: '智能体正在执行' }, buyer: { title: '智能体正在执行' } },
  failed: { seller: { title: '请重试失败的执行' }, buyer: { title: '等待卖家重试失败的执行' } },
  overdue: {
    seller: { title: '已超过交付截止，请尽快交付' },
    buyer: { title: '卖家逾期未交付，可以申请全额退款' },
  },
  usedUp: { seller: { title: '技术重试次数已用完，请联系平台处理后续履约。' }, buyer: { title: '执行没有完成，等待卖家处理' } },
  deliver: { seller: { title: '请提交正式交付' }, buyer: { title: '等待卖家正式交付' } },
  accept: { seller: { title: '等待买家验收' }, buyer: { title: '请验收最新交付' } },
  revise: { seller: { title: '请启动买家申请的修订' }, buyer: { title: '等待卖家启动修订' } },
} as const satisfies Readonly<Record<string, Readonly<Record<'seller' | 'buyer', RecordStep>>>>;

const runStages = new Map<string, keyof typeof stages>([
  ['queued', 'running'],
  ['running', 'running'],
  ['failed', 'failed'],
]);

/** Without an answer the order is over, in dispute, or its records cannot be read. */
export function paidStageOf({ order, ...reading }: OrderReading): keyof typeof stages | undefined {
  const isRead = [reading.deliveries, reading.executions, reading.revisions].every(({ status }) => status === 'fulfilled');
  if (!isRead || order.status !== 'paid' || !isUntouched(order)) return undefined;
  if (isOverdue(reading)) return 'overdue';
  const [run] = readValue(reading.executions).list;
  const [revision] = readValue(reading.revisions).list;
  if (revision?.status === 'requested') return 'revise';
  if (run && isUsedUp(run)) return 'usedUp';
  const stage = run ? runStages.get(run.status) : 'start';
  const isDelivered = latestDelivery(readValue(reading.deliveries)) !== undefined && revision?.status !== 'started';
  return stage ?? (isDelivered ? 'accept' : 'deliver');
}

export const deliveredVersionOf = ({ deliveries }: OrderReading): number =>
  (deliveries.status === 'fulfilled' && deliveries.value.latestVersion) || 0;

/** Who acts next on a paid order, and until when. */
export function paidStepOf(reading: OrderReading): RecordStep | undefined {
  const [stage, side] = [paidStageOf(reading), sideOf(reading.order, reading.viewerId)];
  if (!stage || !side) return undefined;
  const deadline = stage === 'accept' ? epochSecondsText(latestDelivery(readValue(reading.deliveries))?.autoAcceptAt) : '';
  return { ...stages[stage][side], text: deadline && acceptanceTexts[side](deadline) };
}

const acceptanceTexts = {
  buyer: (deadline: string) => `请在 ${deadline} 前验收或申请修订，逾期将自动确认验收并结算给卖家。`,
  seller: (deadline: string) => `买家未在 ${deadline} 前处理的，系统将自动确认验收并结算给你。`,
};
