import { type OrderReading, type OrderRecord, readValue } from '#web/features/service-orders/orderRecord.ts';
import { serviceOrderApi } from '#web/features/service-orders/serviceOrderApi.ts';
import { createTwoSidedController } from '#web/shared/commands/twoSidedController.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { longestReason, shortestReason } from './orderCasesController.ts';

export type OrderRefundController = ReturnType<typeof createOrderRefundController>;
export type SeenRefund = ReturnType<typeof refundOf>;

/** The two ways in which an order ends at once, with all its money going back to the buyer. The service says when. */
export function createOrderRefundController({ id, part }: OrderRecord) {
  const controller = createTwoSidedController({
    record: part(refundOf, '退款信息读取失败'),
    versions: ({ order }) => order.version,
    draft: { reason: '' },
    offers: ({ refund }, name) => (name === 'overdue' ? refund.canOverdueRefund : refund.canSellerUnable),
    actions: {
      overdue({ order: { version: expectedVersion, quotes } }) {
        return {
          content: expectedVersion,
          question: `确认申请逾期退款？${moneyText(quotes[0]?.amount)} 将原路全额退回，这张订单随即结束。`,
          send: (requestId) => serviceOrderApi.overdueRefund(id, { expectedVersion, requestId }).then(shown),
          confirms: isOfKind('overdue'),
        };
      },
      unable({ order: { version: expectedVersion, quotes } }, draft) {
        const length = draft.reason.trim().length;
        if (length < shortestReason || length > longestReason) throw new Error('无法履约的原因需要 4–500 字');
        return {
          // Other words for it are no second refund.
          content: expectedVersion,
          question: `确认申报无法履约？${moneyText(quotes[0]?.amount)} 会原路全额退回买家，本单计一次主动终止，会影响你的服务信誉，且不可撤销。`,
          send: (requestId) => serviceOrderApi.sellerUnable(id, { expectedVersion, requestId, reason: reasonNow() }).then(shown),
          clears: { reason: '' },
          confirms: isOfKind('seller_unable'),
        };
      },
    },
    explain: (failure) => failureText(failure, '操作失败，请刷新订单后重试'),
    landed: shown,
  });
  const reasonNow = (): string => controller.getState().draft.reason.trim();
  return controller;
}

const refundOf = ({ viewerId, order, refund }: OrderReading) => ({
  order,
  refund: readValue(refund),
  isBuyer: viewerId === order.buyerUserId,
});

/** The other side may have been faster, and ended the order in the other way. */
const isOfKind =
  (kind: string) =>
  ({ refund: { refund } }: SeenRefund): boolean =>
    refund?.kind === kind;

/** The refund itself says what has happened. */
const shown = () => '';
