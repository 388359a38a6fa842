import { day } from '#local-service/core/clock.ts';
/** What can be bought, and what work costs. Points are whole; 100 bought ones are a yuan. */

export interface Plan {
  readonly code: string;
  readonly name: string;
  readonly priceYuan: number;
  readonly points: number;
  readonly fiveHourLimit: number;
  readonly sevenDayLimit: number;
  readonly concurrency: number;
  readonly seats: number;
  readonly giftCards: number;
}

export const plans: readonly Plan[] = [
  {
    code: 'starter',
    name: '入门',
    priceYuan: 29,
    points: 3_000,
    fiveHourLimit: 300,
    sevenDayLimit: 1_500,
    concurrency: 1,
    seats: 1,
    giftCards: 1,
  },
  {
    code: 'pro',
    name: '专业',
    priceYuan: 99,
    points: 12_000,
    fiveHourLimit: 1_200,
    sevenDayLimit: 6_000,
    concurrency: 3,
    seats: 1,
    giftCards: 3,
  },
  {
    code: 'team',
    name: '团队',
    priceYuan: 299,
    points: 40_000,
    fiveHourLimit: 4_000,
    sevenDayLimit: 20_000,
    concurrency: 8,
    seats: 3,
    giftCards: 6,
  },
];

export const recharges = [
  { sku: '10', priceYuan: 10, points: 1_000 },
  { sku: '50', priceYuan: 50, points: 5_000 },
  { sku: '200', priceYuan: 200, points: 20_000 },
];

export const rateCards = [
  { tier: 'light', model: 'light-1', enabled: true, inputPer1000: 1, cachedPer1000: 0.2, outputPer1000: 4 },
  { tier: 'standard', model: 'standard-1', enabled: true, inputPer1000: 3, cachedPer1000: 0.5, outputPer1000: 12 },
  { tier: 'advanced', model: 'advanced-1', enabled: true, inputPer1000: 10, cachedPer1000: 2, outputPer1000: 40 },
];

export const cardPriceYuan = 6;
export const priceVersion = '2026-10';
export const periodTime = 30 * day;
