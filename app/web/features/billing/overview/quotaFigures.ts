import type { BillingQuotaWindow } from '#web/features/billing/billingRecords.ts';

/** Without a plan a window has no capacity, whatever was used before. */
export function quotaFigures({ limit, bonus, used, reserved }: BillingQuotaWindow) {
  const hasPlan = limit > 0;
  const capacity = hasPlan ? limit + bonus : 0;
  return {
    hasPlan,
    capacity,
    bonus: hasPlan ? bonus : 0,
    remaining: Math.max(0, capacity - used - reserved),
    filled: Math.min(capacity, used + reserved),
  };
}
