import type { User } from '#local-service/core/users.ts';

/** A service that somebody offers, with the one package in which others book it. */
export interface Capability {
  readonly id: bigint;
  readonly owner: User;
  snapshot: Snapshot;
  state: 'draft' | 'in_review' | 'rejected' | 'approved' | 'listed';
  /** A card that was taken back to be changed, and has not been changed yet, can go back to where it was. */
  revisedFrom?: 'approved' | 'listed';
  /** Whether its newest review still says something about it as it is. */
  isReviewed: boolean;
  views: number;
  listedAt: number;
  readonly pack: ServicePackage;
}

export interface ServicePackage {
  readonly id: bigint;
  isReviewed: boolean;
  isActive: boolean;
}

/** A card with its package as its owner has written it, field for field. What the service does not know it keeps. */
export interface Snapshot {
  readonly capabilityName: string;
  readonly capabilityDesc: string;
  readonly tags: readonly string[];
  /** Prices are yuan, as they were typed. */
  readonly referencePrice: string;
  readonly availableTimeText: string;
  /** 1 for a card that only its owner sees. */
  readonly scopeType: number;
  readonly natureType: number;
  readonly media: readonly Readonly<Record<string, unknown>>[];
  readonly servicePackage: PackageDraft;
  readonly [field: string]: unknown;
}

export interface PackageDraft {
  readonly packageName: string;
  readonly packageDesc: string;
  readonly packageType: string;
  readonly priceAmount: string;
  readonly priceUnit: string;
  readonly deliveryDays: string;
  readonly revisionCount: string;
  readonly deliverables: readonly string[];
  readonly acceptanceStandards: readonly string[];
  readonly requirements: readonly string[];
  readonly exclusions: readonly string[];
  readonly [field: string]: unknown;
}

export const blankSnapshot: Snapshot = {
  capabilityName: '',
  capabilityDesc: '',
  tags: [],
  referencePrice: '',
  priceUnit: '单',
  availableTimeText: '',
  scopeType: 0,
  natureType: 0,
  capabilityType: 1,
  capabilityMode: 'single',
  media: [],
  servicePackage: {
    packageName: '',
    packageDesc: '',
    packageType: 'human',
    priceAmount: '',
    priceUnit: 'package',
    deliveryDays: '',
    revisionCount: '1',
    deliverables: [],
    acceptanceStandards: [],
    requirements: [],
    exclusions: [],
  },
};

const amount = (text: string) => Number(text) > 0;
const entries = (list: readonly string[]) => list.some((entry) => entry.trim() !== '');

/** What keeps a card from being reviewed, by the names under which the client knows it, in the order in which it is asked for. */
const cardGaps: readonly (readonly [key: string, isGap: (snapshot: Snapshot) => boolean])[] = [
  ['capabilityName', ({ capabilityName }) => !capabilityName.trim()],
  ['tags', ({ tags }) => tags.length < 3],
  ['capabilityDesc', ({ capabilityDesc }) => capabilityDesc.trim().length < 40],
  ['referencePrice', ({ referencePrice }) => !amount(referencePrice)],
  ['availableTimeText', ({ availableTimeText }) => !availableTimeText.trim()],
];
const packageGaps: readonly (readonly [key: string, isGap: (pack: PackageDraft) => boolean])[] = [
  ['packageName', ({ packageName }) => !packageName.trim()],
  ['packageDesc', ({ packageDesc }) => !packageDesc.trim()],
  ['deliverables', ({ deliverables }) => !entries(deliverables)],
  ['acceptanceStandards', ({ acceptanceStandards }) => !entries(acceptanceStandards)],
  ['requirements', ({ requirements }) => !entries(requirements)],
  ['exclusions', ({ exclusions }) => !entries(exclusions)],
  ['priceAmount', ({ priceAmount }) => !amount(priceAmount)],
  ['deliveryDays', ({ deliveryDays }) => !amount(deliveryDays)],
  ['revisionCount', ({ revisionCount }) => !/^\d+$/.test(String(revisionCount).trim())],
];

export const missingIn = (snapshot: Snapshot): readonly string[] => [
  ...cardGaps.filter(([, isGap]) => isGap(snapshot)).map(([key]) => key),
  ...packageGaps.filter(([, isGap]) => isGap(snapshot.servicePackage)).map(([key]) => `servicePackage.${key}`),
];
