import { type OrderReading, type OrderRecord, readValue } from '#web/features/service-orders/orderRecord.ts';
import { serviceOrderCaseApi } from '#web/features/service-orders/serviceOrderApi.ts';
import type { CaseKind, OrderWriteReceipt, ServiceCase } from '#web/features/service-orders/serviceOrderRecords.ts';
import { caseActionAllowed, serviceCaseFormBase, serviceCaseReceiptMatches } from '#web/features/service-orders/serviceOrderRules.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { isAsSent } from '#web/shared/commands/isAsSent.ts';
import { createTwoSidedController } from '#web/shared/commands/twoSidedController.ts';
import { failureText } from '#web/shared/format/failureText.ts';

export type OrderCasesController = ReturnType<typeof createOrderCasesController>;
export type SeenCases = ReturnType<typeof casesOf>;

export const shortestReason = 4;
export const longestReason = 500;

/** One side asks the platform to decide about the latest delivery, and may take that back while the case is open. */
export const createOrderCasesController = ({ id, part }: OrderRecord) =>
  createTwoSidedController({
    record: part(casesOf, '读取失败'),
    versions: ({ base }) => base,
    keptAs: `order-case:${id}`,
    draft: { reason: '', withdrawal: '' },
    offers: ({ mayOpen, withdrawable }, name) => (name === 'open' ? mayOpen : withdrawable !== undefined),
    actions: {
      open({ base }, draft) {
        const type: CaseKind = 'dispute';
        const { expectedVersion, ...delivered } = base;
        const asked = { ...delivered, type, reason: reasonOf(draft.reason) };
        const body = { expectedVersion, ...asked };
        return {
          content: body,
          async send(requestId) {
            expectReceipt(await serviceOrderCaseApi.create(id, { ...body, requestId }), expectedVersion, type);
            return '申请已登记，等待后续处理。本次未退款或完成裁决。';
          },
          clears: { reason: '' },
          confirms: ({ withdrawable }) => isAsSent(asked, withdrawable),
        };
      },
      withdraw({ base: { expectedVersion }, withdrawable }, draft) {
        if (!withdrawable) throw new Error('当前账号或订单状态不满足此操作条件。');
        const { id: caseId, type, actorUserId } = withdrawable;
        const body = { expectedVersion, reason: reasonOf(draft.withdrawal) };
        return {
          content: { caseId, body },
          async send(requestId) {
            expectReceipt(await serviceOrderCaseApi.withdraw(id, caseId, { ...body, requestId }), expectedVersion, type, caseId);
            return '申请已撤回，事件记录已保留。本次未退款。';
          },
          clears: { withdrawal: '' },
          confirms: ({ cases }) =>
            cases.events.some((seen) => isAsSent({ caseId, type: 'withdrawn', actorUserId, reason: body.reason }, seen)),
        };
      },
    },
    explain: (failure) => `${failureText(failure, '操作失败')}。原因已保留，网络中断可保持原操作重试。`,
  });

function casesOf({ viewerId, order, ...reading }: OrderReading) {
  const records = { order, deliveries: readValue(reading.deliveries), executions: readValue(reading.executions) };
  const cases = readValue(reading.cases);
  // Once its evidence is sealed a dispute is decided.
  const isSealed = reading.dispute.status === 'fulfilled' && reading.dispute.value.exists && !reading.dispute.value.canWithdraw;
  const mayWithdraw = (one: ServiceCase) =>
    !(one.type === 'dispute' && isSealed) && caseActionAllowed(records, cases, viewerId, one.type, one);
  return {
    cases,
    isBuyer: viewerId === order.buyerUserId,
    nameOf: (userId: BusinessId) => (userId === order.buyerUserId ? '买家' : userId === order.sellerUserId ? '卖家' : '平台'),
    base: serviceCaseFormBase(records),
    mayOpen: caseActionAllowed(records, cases, viewerId, 'dispute'),
    /** At most one is open. */
    withdrawable: cases.list.find(mayWithdraw),
  };
}

function reasonOf(typed: string): string {
  const reason = typed.trim();
  if (reason.length < shortestReason || reason.length > longestReason) throw new Error('填写4–500字具体原因');
  return reason;
}

function expectReceipt(receipt: OrderWriteReceipt, expectedVersion: number, type: CaseKind, caseId?: BusinessId): void {
  if (!serviceCaseReceiptMatches(receipt, expectedVersion, type, caseId))
    throw new Error('申请回执不完整或不匹配，请刷新核对；原请求已保留');
}
