import { type OrderReading, type OrderRecord, readValue } from '#web/features/service-orders/orderRecord.ts';
import { serviceOrderDeliveryApi } from '#web/features/service-orders/serviceOrderApi.ts';
import {
  deliveryRights,
  latestDelivery,
  resultReadyExecution,
  serviceDeliveryReceiptMatches,
  sideOf,
} from '#web/features/service-orders/serviceOrderRules.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { isAsSent } from '#web/shared/commands/isAsSent.ts';
import { createTwoSidedController } from '#web/shared/commands/twoSidedController.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { moneyText } from '#web/shared/format/text.ts';

export type OrderDeliveryController = ReturnType<typeof createOrderDeliveryController>;
export type DeliveredOrder = ReturnType<typeof deliveredOf>;

export const longestSummary = 6000;
export const mostArtifacts = 10;

/** The seller delivers what a run of their agent has made, version by version; the buyer accepts the latest. */
export const createOrderDeliveryController = ({ id, part }: OrderRecord) =>
  createTwoSidedController({
    record: part(deliveredOf, '交付记录读取失败'),
    versions: ({ order, deliveries, run }) => [order.version, deliveries.latestVersion, run?.id],
    keptAs: `order-delivery:${id}`,
    draft: { summary: '', artifactIds: [] as readonly BusinessId[] },
    offers: ({ may }, name) => may[name],
    actions: {
      submit({ order, deliveries, run, artifacts }, { summary, artifactIds }) {
        if (!summary.trim()) throw new Error('请填写交付说明');
        const isListed = (chosen: BusinessId) => artifacts.some(({ attachmentId }) => attachmentId === chosen);
        if (artifactIds.length > mostArtifacts || !artifactIds.every(isListed)) throw new Error('请重新选择产物');
        const latestVersion = deliveries.latestVersion ?? 0;
        const expected = { expectedVersion: order.version, expectedDeliveryVersion: latestVersion };
        const body = { ...expected, executionId: run?.id, artifactIds, summary: summary.trim() };
        const files = namesOf(artifacts.filter(({ attachmentId }) => artifactIds.includes(attachmentId)));
        return {
          content: body,
          async send(requestId) {
            const receipt = await serviceOrderDeliveryApi.submit(id, { ...body, requestId });
            const sent = { expectedVersion: order.version, deliveryVersion: latestVersion + 1 };
            if (!serviceDeliveryReceiptMatches(receipt, 'submit', sent)) throw new Error(incompleteReceipt);
            return `第 ${receipt.deliveryVersion} 版已提交，等待买家验收。`;
          },
          clears: { summary: '', artifactIds: [] },
          confirms: ({ latest: seen }) =>
            seen?.version === latestVersion + 1 && isAsSent({ summary: body.summary, files }, { ...seen, files: namesOf(seen.files) }),
        };
      },
      accept({ order, latest }) {
        if (!latest) throw new Error('暂无正式交付记录。');
        const { id: deliveryId, version: deliveryVersion } = latest;
        const body = { expectedVersion: order.version, deliveryId };
        const landed = `第 ${deliveryVersion} 版已验收，请查看结算记录。`;
        return {
          content: body,
          question: `确认验收第 ${deliveryVersion} 版交付？请先核对文件和验收要求。验收后 ${moneyText(order.quotes[0]?.amount)} 立即结算给卖家，且不能再申请退款或争议。`,
          async send(requestId) {
            const receipt = await serviceOrderDeliveryApi.accept(id, deliveryVersion, { ...body, requestId });
            if (!serviceDeliveryReceiptMatches(receipt, 'accept', { ...body, deliveryVersion })) throw new Error(incompleteReceipt);
            return landed;
          },
          landed,
          confirms: ({ deliveries }) => deliveries.list.some((seen) => seen.id === deliveryId && seen.acceptanceId !== ''),
        };
      },
    },
    explain: (failure) => `${failureText(failure, '操作失败')}。内容已保留；网络中断可直接重试，版本变化请先刷新核对。`,
  });

const namesOf = (files: readonly { readonly name: string }[]) => files.map(({ name }) => name).toSorted();

function deliveredOf({ viewerId, order, ...reading }: OrderReading) {
  const records = {
    order,
    deliveries: readValue(reading.deliveries),
    executions: readValue(reading.executions),
    revisions: readValue(reading.revisions),
  };
  return {
    isSeller: sideOf(order, viewerId) === 'seller',
    order,
    deliveries: records.deliveries,
    latest: latestDelivery(records.deliveries),
    run: resultReadyExecution(records.executions, order.id),
    artifacts: readValue(reading.artifacts),
    /** The latest version is not the last one. */
    isRevising: records.revisions.list.some(({ status }) => status !== 'delivered'),
    /** Unknown while its record cannot be read or does not add up. */
    settlement: reading.settlement.status === 'fulfilled' ? reading.settlement.value : undefined,
    may: deliveryRights(records, viewerId),
  };
}

const incompleteReceipt = '服务端回执不完整，请刷新核对；原请求和编辑内容已保留';
