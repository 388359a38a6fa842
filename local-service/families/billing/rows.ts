import { timeText } from '#local-service/core/clock.ts';
import { yuanText } from '#local-service/core/money.ts';
import type { BillingOrder, Job } from './records.ts';

export function orderRow({ id, productType, sku, cents, paymentMethod, status, refunded, purchase, at }: BillingOrder) {
  // Bought points go back from the pages of the cloud FDE too.
  const back = purchase?.refunded ?? refunded;
  const standing = purchase && back > 0n ? (back === cents ? 'refunded' : 'partially_refunded') : status;
  return {
    ...{ id, productType, sku, paymentMethod, status: standing, createdAt: timeText(at) },
    amountYuan: yuanText(cents),
    refundedYuan: yuanText(back),
  };
}

export const jobRow = (job: Job) => {
  const { id, instruction, tier, status, maxPoints, actualPoints, packageUsed, fromPackage, at, reply } = job;
  const bought = { reserved: maxPoints - fromPackage, used: actualPoints - packageUsed };
  const allocations = [
    { id: 1, sourceKind: 'package', reservedPoints: fromPackage, consumedPoints: packageUsed },
    { id: 2, sourceKind: 'points', reservedPoints: bought.reserved, consumedPoints: bought.used },
  ];
  return {
    ...{ id, instruction, tier, status, maxPoints, actualPoints, reply, synthetic: true, createdAt: timeText(at) },
    usage: actualPoints > 0 ? { inputTokens: actualPoints * 40, outputTokens: actualPoints * 12 } : undefined,
    allocations: allocations.filter(({ reservedPoints }) => reservedPoints > 0),
  };
};
