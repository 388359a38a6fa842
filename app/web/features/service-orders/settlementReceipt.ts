import { asRecord, type Row } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { centsText } from '#web/shared/format/money.ts';
import { isSafeIntegerAtLeast, validServiceSettlementId } from './serviceOrderIds.ts';

export type SettlementView = ReturnType<typeof normalizeSettlement>;

/** What the seller has got for an order. It is believed only when its sums add up to the cent. */
export function normalizeSettlement(answer: unknown, orderId: BusinessId) {
  const { settled, settlementAvailable, settlement = null } = serviceSettlementRecord(answer);
  if (typeof settled !== 'boolean' || typeof settlementAvailable !== 'boolean') throw new Error('结算状态未确认');
  if (settled) return { isAvailable: settlementAvailable, receipt: toReceipt(serviceSettlementRecord(settlement), orderId) };
  if (settlement !== null) throw new Error('结算状态与记录不一致');
  return { isAvailable: settlementAvailable, receipt: undefined };
}

function serviceSettlementRecord(value: unknown): Row {
  const record = asRecord(value);
  if (!record) throw new Error('结算记录格式无效');
  return record;
}

function toReceipt(row: Row, orderId: BusinessId) {
  const isOfOrder =
    validServiceSettlementId(row.serviceOrderId) === orderId &&
    row.status === 'settled' &&
    row.settled === true &&
    row.externalTransfer === false &&
    isSafeIntegerAtLeast(row.orderVersion);
  if (!isOfOrder) throw new Error('结算回执与订单不一致');
  const ids = { settlementId: validServiceSettlementId(row.settlementId), acceptanceId: validServiceSettlementId(row.acceptanceId) };
  const gross = parseScaledAmount(row.grossAmount, 2);
  const commission = parseScaledAmount(row.commissionAmount, 2);
  const seller = parseScaledAmount(row.sellerAmount, 2);
  const rate = parseScaledAmount(row.commissionRate, rateDecimals);
  const isSound =
    gross > 0n &&
    gross <= mostCents &&
    rate <= wholeRate &&
    commission + seller === gross &&
    // Half a cent counts as a whole one.
    commission === (gross * rate + wholeRate / 2n) / wholeRate;
  if (!isSound) throw new Error('结算金额核对失败');
  const yuan = (cents: bigint) => centsText(Number(cents));
  return { ...ids, gross: yuan(gross), rate: percentText(rate), commission: yuan(commission), seller: yuan(seller) };
}

const mostCents = 9_999_999_999n;
const rateDecimals = 8;
const wholeRate = 10n ** BigInt(rateDecimals);

/** A decimal number as a whole one in units of its last place: nothing is rounded on the way. */
export function parseScaledAmount(value: unknown, places: number): bigint {
  const isWritten = typeof value === 'number' || typeof value === 'string';
  const [, whole, fraction = ''] = (isWritten && /^(\d+)(?:\.(\d+))?$/.exec(String(value))) || [];
  if (whole === undefined) throw new Error('结算金额格式无效');
  if (fraction.length > places) throw new Error('结算金额精度异常');
  return BigInt(whole + fraction.padEnd(places, '0'));
}

function percentText(rate: bigint): string {
  const perPercent = wholeRate / 100n;
  const fraction = String(rate % perPercent)
    .padStart(rateDecimals - 2, '0')
    .replace(/0+$/, '');
  return `${rate / perPercent}${fraction && `.${fraction}`}%`;
}
