import type { BusinessId } from '#web/shared/api/businessId.ts';
import { idCheck } from '#web/shared/api/businessId.ts';

const texts = { inexact: '订单编号精度异常', malformed: '订单编号无效' };

export const validOrderId = idCheck({ ...texts, range: '订单编号无效' });
/** For whatever belongs to an order: its revisions, cases, deliveries and runs. */
export const validServiceRecordId = idCheck({ ...texts, range: '修订编号超出范围' });
export const validServiceSettlementId = idCheck({ ...texts, range: '结算编号超出范围' });

export const serviceOrderBase = '/app-api/vizid/app/aiagent/service-order';

export const isSafeIntegerAtLeast = (value: unknown, least = 0): value is number => Number.isSafeInteger(value) && Number(value) >= least;

export const mostEvidenceFiles = 10;

/** The record of what was frozen when a case was opened; with an index one of its files. */
export function serviceCaseEvidencePath(orderId: BusinessId, caseId: BusinessId, index?: number): string {
  const record = `${serviceOrderBase}/${validServiceRecordId(orderId)}/case/${validServiceRecordId(caseId)}/evidence`;
  if (index === undefined) return record;
  if (!isSafeIntegerAtLeast(index) || index >= mostEvidenceFiles) throw new Error('证据文件索引无效');
  return `${record}/files/${index}`;
}

export function serviceDeliveryFilePath(orderId: BusinessId, deliveryVersion: number, fileIndex: number): string {
  if (!isSafeIntegerAtLeast(deliveryVersion, 1) || !isSafeIntegerAtLeast(fileIndex)) throw new Error('交付文件版本无效');
  return `${serviceOrderBase}/${validOrderId(orderId)}/delivery/${deliveryVersion}/files/${fileIndex}`;
}
