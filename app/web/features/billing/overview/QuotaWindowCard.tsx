import type { BillingQuotaWindow } from '#web/features/billing/billingRecords.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { pointsText } from '#web/shared/format/text.ts';
import { quotaFigures } from './quotaFigures.ts';

/** How much of a plan's window is used. */
export function QuotaWindowCard({ title, quota }: { readonly title: string; readonly quota: BillingQuotaWindow }) {
  const { hasPlan, capacity, bonus, remaining, filled } = quotaFigures(quota);
  return (
    <div className="tv-field">
      <span className="tv-field-foot">
        <span className="tv-label">{title}</span>
        <span className="tv-tag">{hasPlan ? `剩余 ${pointsText(remaining)}` : '未启用套餐'}</span>
      </span>
      <progress className="tv-meter" max={capacity || 1} value={filled} aria-label={`${title}已用及预占`} />
      <span className="tv-field-foot">
        <span className="tv-hint">
          已用 {pointsText(quota.used)} · 预占 {pointsText(quota.reserved)}
        </span>
        <span className="tv-hint">上限 {hasPlan ? pointsText(capacity) : '—'}</span>
      </span>
      <span className="tv-hint">
        额度恢复：{timeText(quota.resetsAt)}
        {bonus > 0 && ` · 本窗加速 ${pointsText(bonus)} 点`}
        {!hasPlan && ' · 无有效套餐，历史窗口记录保留，不代表可用套餐额度。'}
      </span>
    </div>
  );
}
