import { useState } from 'react';
import { BillingDetail } from '#web/features/billing/BillingDetail.tsx';
import { billingLabel } from '#web/features/billing/billingLabels.ts';
import { type BillingViewProps, code, inRow, isLocked, StatusTag } from '#web/features/billing/billingParts.tsx';
import type { BillingHome, BillingOrder } from '#web/features/billing/billingRecords.ts';
import { keptText } from '#web/shared/commands/useKeptText.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { moneyText, pointsText } from '#web/shared/format/text.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { DataTable } from '#web/shared/ui/DataTable.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { AfterSalesReviews } from './AfterSalesReviews.tsx';
import { isRefundable, orderProductTitle } from './orderTitle.ts';

export function OrdersView(props: BillingViewProps) {
  const { home, catalog } = props.data;
  const [shown, setShown] = useState<BillingOrder>();
  const columns = [
    {
      name: '商品',
      cell: (order: BillingOrder) => (
        <>
          {orderProductTitle(order, catalog)}
          <br />
          <small className="tv-muted">{billingLabel(order.paymentMethod)}</small>
        </>
      ),
    },
    { name: '实付', isNumber: true, cell: ({ amountYuan }: BillingOrder) => moneyText(amountYuan, '—') },
    { name: '状态', cell: ({ status }: BillingOrder) => <StatusTag status={status} /> },
    { name: '已退', isNumber: true, cell: ({ refundedYuan }: BillingOrder) => moneyText(refundedYuan, '—') },
    { name: '时间', isUnbroken: true, cell: ({ createdAt }: BillingOrder) => timeText(createdAt) },
    { name: '操作', cell: (order: BillingOrder) => <OrderActions order={order} onShow={() => setShown(order)} {...props} /> },
  ];
  return (
    <div className="tv-panels">
      <Panel title="商品订单与退款" text="退款先预览原付款、已使用和可退金额。积分支付恢复原购买来源，不重复退现金。">
        <DataTable label="商品订单与退款" columns={columns} rows={home.orders} keyOf={({ id }) => id} empty="暂无商品订单。" />
      </Panel>
      <AfterSalesReviews {...props} />
      <Panel
        title="资金与权益流水"
        text="流水包含预占、来源资产消费及业务汇总，不应把不同类型直接相加。实际余额与任务来源明细分别核对，预占不会作为第二笔实际消费。"
      >
        <DataTable
          label="资金与权益流水"
          columns={entryColumns}
          rows={home.entries}
          keyOf={({ id }) => id}
          empty="暂无资金或权益流水。"
          isDense
        />
      </Panel>
      {shown && (
        <BillingDetail
          title="订单与原付款明细"
          record={shown}
          facts={[
            { label: '商品', value: orderProductTitle(shown, catalog) },
            { label: '实付', value: moneyText(shown.amountYuan, '—') },
            { label: '来源', value: billingLabel(shown.paymentMethod) },
            { label: '已退款', value: moneyText(shown.refundedYuan, '—') },
          ]}
          onClose={() => setShown(undefined)}
        />
      )}
    </div>
  );
}

interface OrderActionsProps extends BillingViewProps {
  readonly order: BillingOrder;
  readonly onShow: () => void;
}

const longestReason = 1_000;

function OrderActions({ order, controller, state, data, onShow }: OrderActionsProps) {
  const { isPreviewing } = state;
  const { canManage } = data.home;
  const subject = orderProductTitle(order, data.catalog);

  async function askForReview() {
    const question = `说明未履约、扣点争议或其他售后问题（最多${longestReason}字）`;
    const keptAs = `billing-review:${order.id}`;
    const reason = (await businessDialog.prompt(question, keptAs))?.trim();
    if (!reason) return;
    if (reason.length > longestReason) return controller.showProblem('售后理由最多1000字，内容已保留，再次点击可继续修改。');
    if (await controller.perform({ name: 'askOrderReview', of: [order.id], fields: { reason } })) keptText(keptAs).remove();
  }

  const button = { look: inRow, subject };
  return (
    <div className="tv-buttons">
      <CommandButton {...button} text="查看明细" track={`${code}.setDetail.2`} onPress={onShow} />
      {canManage && (
        <CommandButton
          {...button}
          text="申请售后复核"
          disabled={isLocked(state)}
          track={`${code}.requestAftercare`}
          onPress={askForReview}
        />
      )}
      {isRefundable(order) && (
        <CommandButton
          {...button}
          text="预览退款"
          disabled={isLocked(state) || isPreviewing || !canManage}
          track={`${code}.getPreview.2`}
          onPress={() => controller.preview({ kind: 'refund', title: '确认商品退款', orderId: order.id })}
        />
      )}
    </div>
  );
}

type Entry = BillingHome['entries'][number];

const entryColumns = [
  { name: '业务', cell: ({ kind }: Entry) => billingLabel(kind) },
  { name: '关联点数', isNumber: true, cell: ({ points }: Entry) => pointsText(points) },
  { name: '人民币口径', isNumber: true, cell: ({ cashCents }: Entry) => moneyText(cashCents === undefined ? '' : cashCents / 100, '—') },
  { name: '关联记录', cell: ({ bizRef }: Entry) => bizRef || '—' },
  { name: '时间', isUnbroken: true, cell: ({ createdAt }: Entry) => timeText(createdAt) },
];
