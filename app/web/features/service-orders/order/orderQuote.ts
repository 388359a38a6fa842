import type { ServiceOrder } from '#web/features/service-orders/serviceOrderRecords.ts';
import { isSameMoney, parseMoneyToCents, plainMoneyText } from '#web/shared/format/money.ts';

/** What a seller asks for an order, as it is typed. */
export type ServiceOrderQuoteForm = Readonly<typeof blankQuote>;

export const blankQuote = {
  amount: '',
  validDays: '7',
  deliveryDays: '7',
  includedRevisions: '1',
  acceptanceCriteria: '',
};

const mostCents = 9_999_999_999;
export const longestCriteria = 6000;

/** What is wrong with each field. */
export function quoteFaults({ amount, validDays, deliveryDays, includedRevisions, acceptanceCriteria }: ServiceOrderQuoteForm) {
  const cents = parseMoneyToCents(amount) ?? 0;
  const criteria = acceptanceCriteria.trim();
  return {
    amount: cents > 0 && cents <= mostCents ? undefined : '请填写有效金额',
    validDays: countIn(validDays, 1, 30) === undefined ? '请填写 1–30 天' : undefined,
    deliveryDays: countIn(deliveryDays, 1, 365) === undefined ? '请填写 1–365 天' : undefined,
    includedRevisions: countIn(includedRevisions, 0, 100) === undefined ? '请填写 0–100 次' : undefined,
    acceptanceCriteria: criteria && criteria.length <= longestCriteria ? undefined : '请填写验收要求',
  };
}

/** The quote as it is sent. Fails when a field is outside its limits. */
export function buildServiceOrderQuote(form: ServiceOrderQuoteForm, expectedVersion: number, now: number) {
  if (Object.values(quoteFaults(form)).some(Boolean)) {
    throw new Error('请填写有效金额、1–30天有效期、1–365天交付期、0–100次修订及验收要求');
  }
  return {
    expectedVersion,
    amount: plainMoneyText(form.amount),
    validUntil: Math.floor(now / 1000) + Number(form.validDays) * 86_400,
    deliveryDays: Number(form.deliveryDays),
    includedRevisions: Number(form.includedRevisions),
    acceptanceCriteria: form.acceptanceCriteria.trim(),
  };
}

/**
 * Whoever presses twice means one quote, though the second would hold for moments longer. One that ends earlier has been changed, and
 * the next day the same one may be sent again.
 */
export const isSameQuote = (newest: ServiceOrder['quotes'][number], body: ReturnType<typeof buildServiceOrderQuote>): boolean =>
  isSameMoney(newest.amount, body.amount) &&
  newest.deliveryDays === body.deliveryDays &&
  newest.includedRevisions === body.includedRevisions &&
  newest.acceptanceCriteria === body.acceptanceCriteria &&
  body.validUntil > newest.validUntil - clockError &&
  body.validUntil < newest.validUntil + 86_400;

/** By so many seconds two windows may read the service's time apart. */
const clockError = 60;

function countIn(typed: string, least: number, most: number): number | undefined {
  const count = /^\d+$/.test(typed) ? Number(typed) : -1;
  return count >= least && count <= most ? count : undefined;
}
