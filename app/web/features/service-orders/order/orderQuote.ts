import type { ServiceOrder } from '#web/features/service-orders/serviceOrderRecords.ts';
import { isSameMoney, parseMoneyToCents, plainMoneyText } from '#web/shared/format/money.ts';

/** What a seller asks for an order, as it is typed. */
export interface ServiceOrderQuoteForm {
  readonly amount: string;
  readonly validDays: string;
  readonly deliveryDays: string;
  readonly includedRevisions: string;
  readonly acceptanceCriteria: string;
}

export const blankQuote: ServiceOrderQuoteForm = {
  amount: '',
  validDays: '7',
  deliveryDays: '7',
  includedRevisions: '1',
  acceptanceCriteria: '',
};

const mostCents = 9_999_999_999;
export const longestCriteria = 6000;

/** The quote as it is sent. Fails when a field is outside its limits. */
export function buildServiceOrderQuote(form: ServiceOrderQuoteForm, expectedVersion: number, now: number) {
  const cents = parseMoneyToCents(form.amount) ?? 0;
  const [validDays, deliveryDays, includedRevisions] = [
    countIn(form.validDays, 1, 30),
    countIn(form.deliveryDays, 1, 365),
    countIn(form.includedRevisions, 0, 100),
  ];
  const acceptanceCriteria = form.acceptanceCriteria.trim();
  const isSound = cents > 0 && cents <= mostCents && acceptanceCriteria !== '' && acceptanceCriteria.length <= longestCriteria;
  if (!isSound || validDays === undefined || deliveryDays === undefined || includedRevisions === undefined) {
    throw new Error('请填写有效金额、1–30天有效期、1–365天交付期、0–100次修订及验收要求');
  }
  const validUntil = Math.floor(now / 1000) + validDays * 86_400;
  return { expectedVersion, amount: plainMoneyText(form.amount), validUntil, deliveryDays, includedRevisions, acceptanceCriteria };
}

/** Whoever presses twice means one quote. The next day the same one may be sent again, so that it holds for longer. */
export const isSameQuote = (newest: ServiceOrder['quotes'][number], body: ReturnType<typeof buildServiceOrderQuote>): boolean =>
  isSameMoney(newest.amount, body.amount) &&
  newest.deliveryDays === body.deliveryDays &&
  newest.includedRevisions === body.includedRevisions &&
  newest.acceptanceCriteria === body.acceptanceCriteria &&
  Math.abs(body.validUntil - newest.validUntil) < 86_400;

function countIn(typed: string, least: number, most: number): number | undefined {
  const count = /^\d+$/.test(typed) ? Number(typed) : -1;
  return count >= least && count <= most ? count : undefined;
}
