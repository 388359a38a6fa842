import { parsedRecord, pickNumber, pickText, type Row, readEach, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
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

const rowsOf = <T>(value: unknown, toRecord: (row: Row) => T): readonly T[] =>
  (Array.isArray(value) ? value : []).map((row) => toRecord(recordOrEmpty(row)));
const recordIn = <T>(value: unknown, toRecord: (row: Row) => T): T | undefined => {
  const row = parsedRecord(value);
  return Object.keys(row).length > 0 ? toRecord(row) : undefined;
};

/** All that the page shows of one account. `askedId` is the account that was asked for, if any. */
export function toBillingHome(answer: unknown, askedId = '') {
  const row = recordOrEmpty(answer);
  const accounts = rowsOf(row.accounts, toAccount);
  return {
    accounts,
    selectedAccount: selectedIn(row, accounts, askedId),
    canManage: row.canManage === true,
    subscription: recordIn(row.subscription, toSubscription),
    supply: toSupply(recordOrEmpty(row.supply)),
    testMode: row.testMode === true,
    packageBalance: pickNumber(row, 'packageBalance'),
    packageReserved: pickNumber(row, 'packageReserved'),
    purchasedBalance: pickNumber(row, 'purchasedBalance'),
    purchasedReserved: pickNumber(row, 'purchasedReserved'),
    compensationBalance: pickNumber(row, 'compensationBalance'),
    quota5h: toQuotaWindow(parsedRecord(row.quota5h)),
    quota7d: toQuotaWindow(parsedRecord(row.quota7d)),
    settings: recordIn(row.settings, toSettings),
    /** For a catalog that has none. */
    plans: rowsOf(row.plans, toPlan),
    fees: rowsOf(row.fees, toRateCard),
    jobs: rowsOf(row.jobs, toJob),
    orders: rowsOf(row.orders, toOrder),
    cards: toCards(parsedRecord(row.cards)),
    team: recordIn(row.team, toTeam),
    entries: rowsOf(row.entries, toEntry),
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
  name: pickText(row, 'name'),
  type: pickText(row, 'type'),
  role: pickText(row, 'role'),
  canManage: row.canManage === true,
});

const toPeriod = (row: Row) => ({
  planName: pickText(row, 'planName', 'planCode'),
  planCode: pickText(row, 'planCode'),
  startsAt: pickText(row, 'startsAt'),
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
  model: pickText(row, 'model'),
  hardBudget: row.hardBudget === true,
  reason: pickText(row, 'reason'),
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
  instruction: pickText(row, 'instruction'),
  tier: pickText(row, 'tier'),
  status: pickText(row, 'status'),
  error: pickText(row, 'error'),
  /** Made by a supply that only proves how points are counted. */
  synthetic: row.synthetic === true,
  maxPoints: pickNumber(row, 'maxPoints'),
  actualPoints: pickNumber(row, 'actualPoints'),
  createdAt: pickText(row, 'createdAt'),
  usage: Object.entries(parsedRecord(row.usage)).map(([name, amount]) => ({ name, amount: pickNumber({ amount }, 'amount') })),
  allocations: rowsOf(row.allocations, (part) => ({
    id: pickText(part, 'id'),
    sourceKind: pickText(part, 'sourceKind'),
    reservedPoints: pickNumber(part, 'reservedPoints'),
    consumedPoints: pickNumber(part, 'consumedPoints'),
  })),
  reply: pickText(row, 'reply'),
});

const toOrder = (row: Row) => ({
  id: idOrEmpty(row.id),
  productType: pickText(row, 'productType'),
  sku: pickText(row, 'sku'),
  amountYuan: pickNumber(row, 'amountYuan'),
  paymentMethod: pickText(row, 'paymentMethod'),
  status: pickText(row, 'status'),
  refundedYuan: pickNumber(row, 'refundedYuan') ?? 0,
  createdAt: pickText(row, 'createdAt'),
});

const toCards = (row: Row) => ({
  giftAvailable: pickNumber(row, 'giftAvailable'),
  paidAvailable: pickNumber(row, 'paidAvailable'),
  list: rowsOf(row.list, (card) => ({
    id: idOrEmpty(card.id),
    kind: pickText(card, 'kind'),
    /** Where a card of another kind came from. */
    source: pickText(card, 'source', 'kind', 'cardType'),
    status: pickText(card, 'status'),
    expiresAt: pickText(card, 'expiresAt'),
    usedAt: pickText(card, 'usedAt'),
  })),
});

const toTeam = (row: Row) => ({
  id: idOrEmpty(row.id),
  ownerUserId: idOrEmpty(row.ownerUserId),
  members: rowsOf(row.members, (member) => ({
    userId: idOrEmpty(member.userId),
    nickname: pickText(member, 'nickname'),
    role: pickText(member, 'role'),
    dailyLimit: pickNumber(member, 'dailyLimit'),
  })),
});

const toEntry = (row: Row) => ({
  id: idOrEmpty(row.id),
  kind: pickText(row, 'kind'),
  points: pickNumber(row, 'points'),
  cashCents: pickNumber(row, 'cashCents'),
  bizRef: pickText(row, 'bizRef'),
  createdAt: pickText(row, 'createdAt'),
});

export function toCatalog(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    enabled: row.enabled === true,
    isClosed: row.enabled === false,
    plans: rowsOf(row.plans, toPlan),
    recharges: rowsOf(row.recharges, (option) => ({
      sku: pickText(option, 'sku'),
      priceYuan: pickNumber(option, 'priceYuan'),
      points: pickNumber(option, 'points'),
    })),
    rateCards: rowsOf(row.rateCards, toRateCard),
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
  code: pickText(row, 'code'),
  name: pickText(row, 'name'),
  priceYuan: pickNumber(row, 'priceYuan'),
  points: pickNumber(row, 'points'),
  fiveHourLimit: pickNumber(row, 'fiveHourLimit'),
  sevenDayLimit: pickNumber(row, 'sevenDayLimit'),
  concurrency: pickNumber(row, 'concurrency'),
  seats: pickNumber(row, 'seats'),
  giftCards: pickNumber(row, 'giftCards'),
});

/** What a thousand tokens cost, in points. */
const toRateCard = (row: Row) => ({
  tier: pickText(row, 'tier'),
  model: pickText(row, 'model'),
  isClosed: row.enabled === false,
  inputPer1000: pickNumber(row, 'inputPer1000'),
  cachedPer1000: pickNumber(row, 'cachedPer1000'),
  outputPer1000: pickNumber(row, 'outputPer1000'),
});

const toReview = (row: Row) => ({
  id: idOrEmpty(row.id),
  orderId: idOrEmpty(row.orderId),
  reason: pickText(row, 'reason'),
  status: pickText(row, 'status'),
  refundYuan: pickNumber(row, 'refundYuan'),
  reviewReason: pickText(row, 'reviewReason'),
  createdAt: pickText(row, 'createdAt'),
});

export const toReviews = readEach(toReview);

/** What a preview promises. Each kind has some of the amounts. */
export function toOffer(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    isRefused: row.canPay === false || row.eligible === false,
    reason: pickText(row, 'reason'),
    amountYuan: pickNumber(row, 'amountYuan'),
    pointsCost: pickNumber(row, 'pointsCost'),
    /** An order quotes it, so that nobody pays another price than the one that they saw. */
    priceVersion: row.priceVersion,
    refundYuan: pickNumber(row, 'refundYuan'),
    refundPoints: pickNumber(row, 'refundPoints'),
    bonusPoints: pickNumber(row, 'bonusPoints'),
    expiresAt: pickText(row, 'expiresAt'),
    maxPoints: pickNumber(row, 'maxPoints'),
    packagePoints: pickNumber(row, 'packagePoints'),
    purchasedPoints: pickNumber(row, 'purchasedPoints'),
  };
}
