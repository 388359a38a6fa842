import { liveCatalog } from '#web/live/catalog/liveCatalog.ts';
import { priceUnits } from '#web/live/catalog/priceUnits.ts';
import { asRecord, pickFlag, pickNumber, pickText, type Row, recordOrEmpty, rowsOf, wholeCount } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { textOr } from '#web/shared/format/text.ts';
import { capabilityAppointmentApi } from './capabilityAppointmentApi.ts';
import { promisedIn } from './promisedTerms.ts';
import { parseTermList, termsFromPackage } from './serviceTerms.ts';

/** What anybody may read of a capability before they book it. */
export type PublicCapability = Readonly<ReturnType<typeof toPublicCapability>>;
/** One way to book it, at a price and on terms of its own. */
export type CapabilityOffer = PublicCapability['offers'][0];

/** Gives nothing when there is no such capability, or none that is public. */
export async function readPublicCapability(capabilityId: BusinessId, signal?: AbortSignal): Promise<PublicCapability | undefined> {
  const answer = await capabilityAppointmentApi.getCapabilityDetail(capabilityId, signal);
  if (Object.keys(answer).length === 0) return undefined;
  const packages = rowsOf(answer.servicePackages);
  return toPublicCapability(
    capabilityId,
    answer,
    packages.length > 0 ? packages : await capabilityAppointmentApi.getCapabilityPackages(capabilityId, signal),
  );
}

export function toPublicCapability(capabilityId: BusinessId, answer: Row, packages: readonly Row[]) {
  const card = recordOrEmpty(answer.capability);
  const stats = recordOrEmpty(answer.stats);
  const publisher = recordOrEmpty(answer.publisher);
  const reputation = asRecord(answer.reputation) ?? asRecord(publisher.reputation);
  const [offer = toOffer(card), ...otherOffers] = packages.map((row) => toOffer(card, row));
  return {
    id: pickText(card, 'id', 'capabilityId') || capabilityId,
    ownerId: pickText(card, 'publisherUserId', 'userId'),
    name: pickText(card, 'capabilityName'),
    about: pickText(card, 'capabilityDesc'),
    tags: parseTermList(card.tagsJson),
    media: liveCatalog.media(card.mediaJson),
    availableTime: pickText(card, 'availableTimeText'),
    ordersPerDay: pickText(card, 'capacityDaily'),
    answerMinutes: pickNumber(card, 'responseSlaMin') ?? 0,
    /** Why nobody can book it now; empty when one can. Only the service says so. */
    closedReason:
      (pickFlag(card, 'bookable') ?? pickFlag(answer, 'bookable')) === false
        ? pickText(card, 'bookableReason') || pickText(answer, 'bookableReason') || '服务方完善条款后可预约'
        : '',
    /** Its packages or, without any, what the card itself says. */
    offers: [offer, ...otherOffers] as const,

    viewCount: pickNumber(stats, 'viewCount') ?? 0,
    deliveredCount: pickNumber(stats, 'deliveredCount'),
    rating: pickNumber(stats, 'ratingAvg') ?? pickNumber(reputation ?? {}, 'ratingAvg'),
    provider: {
      name: providerName(publisher),
      about: pickText(publisher, 'publisherBio', 'bio'),
      avatar: pickText(publisher, 'publisherAvatar') || pickText(card, 'publisherAvatar'),
    },
    reputation: reputation && toReputation(reputation),
    certification: certificationNames.map((name) => pickText(recordOrEmpty(answer.certification), name)).find(Boolean) ?? '',
  };
}

const certificationNames = ['certificationLevelName', 'certificationName', 'levelName', 'certName', 'name'];

function toOffer(card: Row, row?: Row) {
  const pack = row ?? {};
  return {
    /** Empty for what is no package. */
    id: pickText(pack, 'id'),
    priceUnit: pickText(pack, 'priceUnit') || pickText(card, 'priceUnit'),
    /** As the provider has promised them; empty when nothing is. The terms say what applies then. */
    deliveryDays: pickNumber(pack, 'deliveryDays') ? pickText(pack, 'deliveryDays') : '',
    revisions: pickText(pack, 'revisionCount'),
    terms: termsFromPackage(row, pickText(card, 'referencePrice')),
    promised: promisedIn('package', pack),
  };
}

/** The first name that is given counts, though it may be blank: who hides it does not go by another. */
function providerName({ publisherName, nickName, nickname, name }: Row): string {
  return textOr(publisherName ?? nickName ?? nickname ?? name, '已认证服务者');
}

const toReputation = (row: Row) => ({
  level: pickText(row, 'levelName'),
  score: pickText(row, 'reputationScore'),
  onTimeRate: pickText(row, 'onTimeRateText'),
  firstPassRate: pickText(row, 'firstPassRateText'),
  /** Broken promises, orders given up and disputes lost. */
  breaches: ['violationCount', 'terminationCount', 'disputeLostCount'].map((name) => wholeCount(pickNumber(row, name) ?? 0)),
  levelCap: pickText(row, 'levelCapReason'),
});

/** The package that was asked for, else the first. */
export const offerOf = ({ offers }: PublicCapability, packageId: string): CapabilityOffer =>
  offers.find(({ id }) => id !== '' && id === packageId) ?? offers[0];

/** How the price is charged, also in words of the provider's own. */
export const priceUnitLabel = (unit: string): string => priceUnits.get(unit)?.billing ?? (unit ? `按${unit}` : '按次结算');
