import type { Plan } from './catalog.ts';
import type { Pledge, Purchase } from './points.ts';

/** Who pays for AI work: a user alone, or a team. */
export interface Payer {
  /** A personal account has the id of its user. */
  readonly id: bigint;
  readonly type: 'personal' | 'team';
  readonly name: string;
  readonly ownerId: bigint;
  readonly members: Map<bigint, { readonly role: 'owner' | 'admin' | 'member'; dailyLimit: number }>;
  periods: readonly Period[];
  packageBalance: number;
  packageReserved: number;
  compensation: number;
  settings: { autoPurchased: boolean; jobLimit: number; dailyLimit: number };
  bonus: { points: number; until: number };
  readonly cards: Card[];
  readonly orders: BillingOrder[];
  readonly jobs: Job[];
  readonly entries: Entry[];
  readonly reviews: AfterSales[];
}

export interface Period {
  readonly plan: Plan;
  readonly startsAt: number;
  readonly expiresAt: number;
  readonly orderId: bigint;
}

export interface Card {
  readonly id: bigint;
  readonly kind: 'gift' | 'paid';
  readonly orderId: bigint;
  readonly expiresAt?: number;
  usedAt?: number;
}

export interface BillingOrder {
  readonly id: bigint;
  readonly productType: 'plan' | 'recharge' | 'card';
  readonly sku: string;
  readonly cents: bigint;
  readonly paymentMethod: 'points' | 'wallet';
  readonly buyerId: bigint;
  readonly at: number;
  readonly purchase?: Purchase;
  refunded: bigint;
  status: 'paid' | 'partially_refunded' | 'refunded';
}

export interface Job {
  readonly id: bigint;
  readonly userId: bigint;
  readonly instruction: string;
  readonly tier: string;
  readonly maxPoints: number;
  readonly fromPackage: number;
  /** Whose points these are. */
  readonly period: Period | undefined;
  readonly pledge: Pledge;
  readonly at: number;
  status: 'queued' | 'running' | 'completed' | 'budget_paused' | 'pending_review' | 'cancelled';
  actualPoints: number;
  packageUsed: number;
  reply: string;
}

export interface Entry {
  readonly id: bigint;
  readonly kind: string;
  readonly points: number;
  readonly cents?: bigint;
  readonly bizRef: string;
  readonly at: number;
}

export interface AfterSales {
  readonly id: bigint;
  readonly order: BillingOrder;
  readonly reason: string;
  readonly at: number;
  status: 'pending' | 'rejected';
  answer?: string;
}

export const isRunning = ({ status }: Job) => status === 'queued' || status === 'running';
