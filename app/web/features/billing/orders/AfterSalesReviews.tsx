import { useEffect } from 'react';
import { type BillingViewProps, StatusTag } from '#web/features/billing/billingParts.tsx';
import type { BillingReview } from '#web/features/billing/billingRecords.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { DataTable } from '#web/shared/ui/DataTable.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { orderProductTitle } from './orderTitle.ts';

/** What a manager has asked the platform to look at again. */
export function AfterSalesReviews({ controller, state, data }: BillingViewProps) {
  const { data: reviews, readError } = state.reviews;
  const { canManage } = data.home;
  const aboutOrder = ({ orderId, reason }: BillingReview) => {
    const order = data.home.orders.find(({ id }) => id === orderId);
    return (
      <>
        {order ? orderProductTitle(order, data.catalog) : `订单 #${orderId}`}
        <br />
        <small className="tv-muted tv-lines">{reason}</small>
      </>
    );
  };
  useEffect(() => (canManage ? controller.watchReviews() : undefined), [controller, canManage]);
  return (
    <Panel title="售后复核申请">
      {!canManage && <p className="tv-hint">售后资金申请由账户管理员处理。</p>}
      <Notice tone="error" text={readError} />
      {canManage && !reviews && !readError && <LoadingSkeleton variant="rows" count={2} />}
      {canManage && reviews && (
        <DataTable
          label="售后复核申请"
          columns={[{ name: '关联订单与理由', cell: aboutOrder }, ...reviewColumns]}
          rows={reviews}
          keyOf={({ id }) => id}
          empty="暂无售后复核申请；标准退款和未履约等例外情形分别核验。"
        />
      )}
    </Panel>
  );
}

const reviewColumns = [
  { name: '状态', cell: ({ status }: BillingReview) => <StatusTag status={status} /> },
  { name: '退款口径', isNumber: true, cell: ({ refundYuan }: BillingReview) => moneyText(refundYuan, '—') },
  { name: '处理说明', cell: ({ reviewReason }: BillingReview) => reviewReason || '等待平台核验，尚未据此确认退款。' },
  { name: '申请时间', isUnbroken: true, cell: ({ createdAt }: BillingReview) => timeText(createdAt) },
];
