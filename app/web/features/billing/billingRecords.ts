import {
  numbersOf,
  parsedRecord,
  pickNumber,
  pickText,
  type Row,
  readEach,
  recordOrEmpty,
  textsOf,
} from '#web/shared/api/answerReaders.ts';
import { idOrEmpty } from '#web/shared/api/businessId.ts';

/** Amounts and counts are undefined where the service gives none, which is not the same as 0. */

export type BillingHome = ReturnType<typeof toBillingHome>;
export type BillingAccount = ReturnType<typeof toAccount>;
export type BillingCatalog = ReturnType<typeof toCatalog>;
export type BillingPlan = ReturnType<typeof toPlan>;
export type BillingRateCard = ReturnType<typeof toRateCard>;
export type BillingQuotaWindow = ReturnType<typeof toQuotaWindow>;
export type BillingJob = ReturnType<typeof toJob>;
export type BillingOrder = ReturnType<typeof toOrder>;
export type BillingReview = ReturnType<typeof toReview>;
export type BillingOffer = ReturnType<typeof toOffer>;

/** What the page shows: one account, and what is sold. */
export interface BillingData {
  readonly home: BillingHome;
  readonly catalog: BillingCatalog;
}

const recordIn = <T>(value: unknown, toRecord: (row: Row) => T): T | undefined => {
  const row = parsedRecord(value);
  return Object.keys(row).length > 0 ? toRecord(row) : undefined;
};

/** All that the page shows of one account. `askedId` is the account that was asked for, if any. */
export function toBillingHome(answer: unknown, askedId = '') {
  const row = recordOrEmpty(answer);
  const accounts = readEach(toAccount)(row.accounts);
  return {
    accounts,
    selectedAccount: selectedIn(row, accounts, askedId),
    canManage: row.canManage === true,
    subscription: recordIn(row.subscription, toSubscription),
    supply: toSupply(recordOrEmpty(row.supply)),
    testMode: row.testMode === true,
    ...numbersOf(row, 'packageBalance', 'packageReserved', 'purchasedBalance', 'purchasedReserved', 'compensationBalance'),
    quota5h: toQuotaWindow(parsedRecord(row.quota5h)),
    quota7d: toQuotaWindow(parsedRecord(row.quota7d)),
    settings: recordIn(row.settings, toSettings),
    /** For a catalog that has none. */
    plans: readEach(toPlan)(row.plans),
    fees: readEach(toRateCard)(row.fees),
    jobs: readEach(toJob)(row.jobs),
    orders: readEach(toOrder)(row.orders),
    cards: toCards(parsedRecord(row.cards)),
    team: recordIn(row.team, toTeam),
    entries: readEach(toEntry)(row.entries),
  };
}

/** The service names the account by its record or by its id alone. */
function selectedIn(row: Row, accounts: readonly BillingAccount[], askedId: string): BillingAccount {
  const named = recordIn(row.selectedAccount, toAccount);
  if (named) return named;
  const id = pickText(row, 'selectedAccount') || askedId;
  return accounts.find((account) => account.id === id) ?? accounts[0] ?? { ...toAccount({}), id: idOrEmpty(askedId) };
}

const toAccount = (row: Row) => ({
  id: idOrEmpty(row.id),
  ...textsOf(row, 'name', 'type', 'role'),
  canManage: row.canManage === true,
});

const toPeriod = (row: Row) => ({
  planName: pickText(row, 'planName', 'planCode'),
  ...textsOf(row, 'planCode', 'startsAt'),
});

const toSubscription = (row: Row) => ({
  ...toPeriod(row),
  expiresAt: pickText(row, 'expiresAt'),
  /** The plan that was bought for the time after this one. */
  next: recordIn(row.next, toPeriod),
});

const toSupply = (row: Row) => ({
  available: row.available === true,
  isStopped: row.available === false,
  ...textsOf(row, 'model', 'reason'),
  hardBudget: row.hardBudget === true,
});

/** What the service may spend on requests that nobody has confirmed a budget for. */
const toSettings = (row: Row) => ({
  autoPurchased: row.autoPurchased === true,
  jobLimit: pickText(row, 'jobLimit') || '1000',
  dailyLimit: pickText(row, 'dailyLimit') || '5000',
});

const toQuotaWindow = (row: Row) => ({
  limit: pickNumber(row, 'limit') ?? 0,
  /** What a reset card has added. */
  bonus: pickNumber(row, 'bonus') ?? 0,
  used: pickNumber(row, 'used') ?? 0,
  reserved: pickNumber(row, 'reserved') ?? 0,
  resetsAt: pickText(row, 'resetsAt'),
});

export const toJob = (row: Row) => ({
  id: idOrEmpty(row.id),
  ...textsOf(row, 'instruction', 'tier', 'status', 'error', 'createdAt', 'reply'),
  /** Made by a supply that only proves how points are counted. */
  synthetic: row.synthetic === true,
  ...numbersOf(row, 'maxPoints', 'actualPoints'),
  usage: Object.entries(parsedRecord(row.usage)).map(([name, amount]) => ({ name, amount: pickNumber({ amount }, 'amount') })),
  allocations: readEach((part) => ({
    ...textsOf(part, 'id', 'sourceKind'),
    ...numbersOf(part, 'reservedPoints', 'consumedPoints'),
  }))(row.allocations),
});

const toOrder = (row: Row) => ({
  id: idOrEmpty(row.id),
  ...textsOf(row, 'productType', 'sku', 'paymentMethod', 'status', 'createdAt'),
  amountYuan: pickNumber(row, 'amountYuan'),
  refundedYuan: pickNumber(row, 'refundedYuan') ?? 0,
});

const toCards = (row: Row) => ({
  ...numbersOf(row, 'giftAvailable', 'paidAvailable'),
  list: readEach((card) => ({
    id: idOrEmpty(card.id),
    ...textsOf(card, 'kind', 'status', 'expiresAt', 'usedAt'),
    /** Where a card of another kind came from. */
    source: pickText(card, 'source', 'kind', 'cardType'),
  }))(row.list),
});

const toTeam = (row: Row) => ({
  id: idOrEmpty(row.id),
  ownerUserId: idOrEmpty(row.ownerUserId),
  members: readEach((member) => ({
    userId: idOrEmpty(member.userId),
    ...textsOf(member, 'nickname', 'role'),
    dailyLimit: pickNumber(member, 'dailyLimit'),
  }))(row.members),
});

const toEntry = (row: Row) => ({
  id: idOrEmpty(row.id),
  ...textsOf(row, 'kind', 'bizRef', 'createdAt'),
  ...numbersOf(row, 'points', 'cashCents'),
});

export function toCatalog(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    enabled: row.enabled === true,
    isClosed: row.enabled === false,
    plans: readEach(toPlan)(row.plans),
    recharges: readEach((option) => ({
      sku: pickText(option, 'sku'),
      ...numbersOf(option, 'priceYuan', 'points'),
    }))(row.recharges),
    rateCards: readEach(toRateCard)(row.rateCards),
    cardPriceYuan: pickNumber(row, 'cardPriceYuan'),
  };
}

/** What an account says of plans and prices stands in for a catalog that does not. */
export const completeCatalog = (catalog: BillingCatalog, { plans, fees }: BillingHome): BillingCatalog => ({
  ...catalog,
  plans: catalog.plans.length > 0 ? catalog.plans : plans,
  rateCards: catalog.rateCards.length > 0 ? catalog.rateCards : fees,
});

const toPlan = (row: Row) => ({
  ...textsOf(row, 'code', 'name'),
  ...numbersOf(row, 'priceYuan', 'points', 'fiveHourLimit', 'sevenDayLimit', 'concurrency', 'seats', 'giftCards'),
});

/** What a thousand tokens cost, in points. */
const toRateCard = (row: Row) => ({
  ...textsOf(row, 'tier', 'model'),
  isClosed: row.enabled === false,
  ...numbersOf(row, 'inputPer1000', 'cachedPer1000', 'outputPer1000'),
});

const toReview = (row: Row) => ({
  id: idOrEmpty(row.id),
  orderId: idOrEmpty(row.orderId),
  ...textsOf(row, 'reason', 'status', 'reviewReason', 'createdAt'),
  refundYuan: pickNumber(row, 'refundYuan'),
});

export const toReviews = readEach(toReview);

/** What a preview promises. Each kind has some of the amounts. */
export function toOffer(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    isRefused: row.canPay === false || row.eligible === false,
    ...textsOf(row, 'reason', 'expiresAt'),
    ...numbersOf(row, 'amountYuan', 'refundYuan'),
    ...numbersOf(row, 'pointsCost', 'refundPoints', 'bonusPoints', 'maxPoints', 'packagePoints', 'purchasedPoints'),
    /** An order quotes it, so that nobody pays another price than the one that they saw. */
    priceVersion: row.priceVersion,
  };
}
