import type { Pledge } from '#local-service/families/billing/points.ts';

/** A need that somebody takes on, from the talk to the acceptance. */
export interface FdeCase {
  readonly id: bigint;
  readonly conversationId: bigint;
  readonly ownerId: bigint;
  readonly taskId: bigint;
  readonly title: string;
  readonly goal: string;
  readonly deliverables: string;
  readonly at: number;
  providerId?: bigint;
  version: number;
  state: CaseState;
  quote?: Quote;
  /** The last plan that the owner confirmed. */
  agreed?: Quote;
  /** Who pays: the owner, or a team. */
  payerId?: bigint;
  pledge?: Pledge;
  charge?: { readonly points: bigint; readonly releaseAt: number; isReleased: boolean };
  readonly refunds: CaseRefund[];
}

export type CaseState =
  | 'matching'
  | 'clarifying'
  | 'quoted'
  | 'active'
  | 'trial'
  | 'followup'
  | 'acceptance'
  | 'revision'
  | 'completed'
  | 'cancelled'
  | 'disputed';

export interface Quote {
  readonly plan: string;
  readonly acceptance: string;
  readonly includedTeaching: string;
  readonly followupPlan: string;
  readonly servicePoints: number;
  readonly executionPoints: number;
  readonly budgetCap: number;
}

export interface CaseRefund {
  readonly id: bigint;
  readonly points: bigint;
  readonly reason: string;
  state: 'pending' | 'approved' | 'rejected';
  answer?: string;
}

export interface Handoff {
  readonly id: bigint;
  readonly of: FdeCase;
  readonly reason: string;
  readonly incomingId: bigint;
  readonly accepted: Set<bigint>;
  version: number;
}

export interface Certification {
  external: string;
  platform: string;
  note?: string;
  expires?: string;
  version: number;
}

/** Of each point that a case costs, the provider gets so many of a hundred. */
export const providerShare = 80n;
export const releaseTime = 7 * 24 * 3_600_000;

export const providerPart = (points: bigint) => (points * providerShare) / 100n;
export const refundedOf = ({ refunds }: FdeCase) =>
  refunds.reduce((sum, { state, points }) => (state === 'approved' ? sum + points : sum), 0n);
export const pendingRefundOf = ({ refunds }: FdeCase) => refunds.find(({ state }) => state === 'pending');

/** What each way that points can go is called, and whether there are more or fewer of them afterwards. */
const ledgerKinds: Readonly<Record<string, { readonly kind: string; readonly change: 1 | -1; readonly isCash?: boolean }>> = {
  'available points': { kind: 'purchase', change: 1, isCash: true },
  'points available': { kind: 'purchase_refund', change: -1, isCash: true },
  'points pledged': { kind: 'reserve', change: -1 },
  'pledged points': { kind: 'release', change: 1 },
  'pledged escrow': { kind: 'charge', change: -1 },
  'escrow points': { kind: 'service_refund', change: 1 },
  'escrow earned': { kind: 'service_income', change: 1 },
  'earned available': { kind: 'redeem', change: -1, isCash: true },
  'earned points': { kind: 'refund_recovery', change: -1 },
  'available platform': { kind: 'refund_debt_repaid', change: -1, isCash: true },
};

export const ledgerKindOf = (from: string, to: string) =>
  ledgerKinds[[from, to].map((account) => account.split(' ')[0]).join(' ')] ?? { kind: 'charge', change: -1 };
