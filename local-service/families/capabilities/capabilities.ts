import { page } from '#local-service/core/answers.ts';
import { anyone, type Call, type Core, type Endpoints } from '#local-service/core/family.ts';
import type { Fields } from '#local-service/core/fields.ts';
import { foundIn, refuse } from '#local-service/core/refusal.ts';
import type { User } from '#local-service/core/users.ts';
import { reviewRow, reviews } from '#local-service/families/reviews.ts';
import { seedCapabilities } from './demo/cards.ts';
import type { Capability, Snapshot } from './records.ts';

const stateCodes = { draft: 1, in_review: 2, rejected: 3, approved: 4, listed: 5 };

/** What a card has to show for itself. */
interface Standing {
  readonly deliveredCount: number;
  readonly ratings: readonly number[];
}

/** The cards on which people offer their services. Card and package are reviewed apart, and listed together. */
export function capabilities(core: Core) {
  const { newId, clock, family } = core;
  const { submit, withdraw, historyOf } = family(reviews);
  const all: Capability[] = [];
  let standingOf: (capability: Capability) => Standing = () => ({ deliveredCount: 0, ratings: [] });

  let reputationOf: (userId: bigint) => object = () => ({});

  const capabilityOf = (id: bigint) => foundIn(all, (capability) => capability.id === id, '该能力不存在或已下架');

  function add(owner: User, snapshot: Snapshot, id = newId()): Capability {
    const pack = { id: newId(), isReviewed: false, isActive: false };
    const capability: Capability = { id, owner, snapshot, state: 'draft', isReviewed: false, views: 0, listedAt: 0, pack };
    all.push(capability);
    return capability;
  }

  const newestOf = (kind: 'capability' | 'package', id: bigint) => historyOf(kind, id)[0];
  const isOpen = (kind: 'capability' | 'package', id: bigint) => ['pending', 'resubmitted'].includes(newestOf(kind, id)?.state ?? '');
  const isApproved = (capability: Capability) => capability.isReviewed && newestOf('capability', capability.id)?.state === 'approved';
  const isPackApproved = ({ pack }: Capability) => pack.isReviewed && newestOf('package', pack.id)?.state === 'approved';
  /** Whether its card, or the package in it, can be changed now. */
  const editableIn = (capability: Capability) => ({
    card: !isApproved(capability) && !isOpen('capability', capability.id),
    pack: !isPackApproved(capability) && !isOpen('package', capability.pack.id),
  });

  /** Sends what can be changed to the reviewers, card and package each for itself. */
  function sendToReview(capability: Capability) {
    const { id, owner, snapshot, pack } = capability;
    const editable = editableIn(capability);
    if (!editable.card && !editable.pack) refuse(409, '当前没有可送审的内容');
    if (editable.card) {
      Object.assign(capability, { state: 'in_review', isReviewed: true, revisedFrom: undefined });
      submit({
        kind: 'capability',
        id,
        ownerId: owner.id,
        title: snapshot.capabilityName,
        onDecision: ({ state }) => void Object.assign(capability, { state: state === 'approved' ? 'approved' : 'rejected' }),
      });
    }
    if (editable.pack) {
      pack.isReviewed = true;
      submit({
        kind: 'package',
        id: pack.id,
        partOf: id,
        ownerId: owner.id,
        title: snapshot.servicePackage.packageName,
        onDecision: ({ state }) => void Object.assign(pack, { isActive: state === 'approved' }),
      });
    }
    return editable;
  }

  function list(capability: Capability, scopeType = 0) {
    if (!isApproved(capability) || !isPackApproved(capability)) refuse(409, '能力卡与主服务包均通过审核后才能上架');
    Object.assign(capability, { state: 'listed', listedAt: clock.now(), snapshot: { ...capability.snapshot, scopeType } });
  }

  const isPublic = ({ state, snapshot }: Capability) => state === 'listed' && snapshot.scopeType === 0;
  const isBookable = (capability: Capability) => isPublic(capability) && capability.pack.isActive;

  /** A card as the market and its owner read it. */
  function rowOf(capability: Capability) {
    const { id, owner, snapshot, pack, state, views, revisedFrom } = capability;
    const { servicePackage, media, tags, ...card } = snapshot;
    const review = capability.isReviewed ? newestOf('capability', id) : undefined;
    const { deliveredCount, ratings } = standingOf(capability);
    return {
      ...card,
      id,
      capabilityId: id,
      tagsJson: JSON.stringify(tags),
      mediaJson: JSON.stringify(media),
      status: stateCodes[state],
      reviewStatus: review ? reviewRow(review).reviewStatus : 0,
      reviewVerified: isApproved(capability) ? 1 : 0,
      reviseFromStatus: revisedFrom && stateCodes[revisedFrom],
      rejectReason: state === 'rejected' ? review?.reason : undefined,
      serviceTermsReady: pack.isActive,
      servicePackageMinPrice: servicePackage.priceAmount || undefined,
      marketPriceUnit: servicePackage.priceUnit,
      bookable: isBookable(capability),
      bookableReason: isBookable(capability) ? undefined : '服务方完善条款后可预约',
      publisherUserId: owner.id,
      publisherName: owner.profile.nickname,
      publisherAvatar: owner.profile.avatarUrl,
      certificationLevelName: '认证',
      viewCount: views,
      deliveredCount,
      ratingCount: ratings.length,
      ratingAvg: ratings.length > 0 ? ratings.reduce((sum, rating) => sum + rating, 0) / ratings.length : undefined,
    };
  }

  /** The package as whoever books it reads it, and its owner with the state of its review. */
  function packRowOf(capability: Capability) {
    const { id, pack, snapshot } = capability;
    const { deliverables, acceptanceStandards, requirements, exclusions, ...terms } = snapshot.servicePackage;
    const review = pack.isReviewed ? newestOf('package', pack.id) : undefined;
    return {
      ...terms,
      id: pack.id,
      capabilityId: id,
      deliverableJson: JSON.stringify(deliverables),
      acceptanceJson: JSON.stringify(acceptanceStandards),
      requirementJson: JSON.stringify(requirements),
      exclusionJson: JSON.stringify(exclusions),
      status: pack.isActive ? 1 : 0,
      reviewStatus: review ? reviewRow(review).reviewStatus : 0,
      reviewVerified: isPackApproved(capability) ? 1 : 0,
      rejectReason: review?.state === 'rejected' ? review.reason : undefined,
    };
  }

  const publicIn = ({ user, path }: Pick<Call, 'path'> & { readonly user: User | null }) => {
    const capability = capabilityOf(path.id('capabilityId'));
    return isPublic(capability) || capability.owner === user ? capability : refuse(404, '该能力不存在或已下架');
  };
  const ownIn = ({ user, path }: Call) => {
    const capability = capabilityOf(path.id('capabilityId'));
    return capability.owner === user ? capability : refuse(403, '只能管理自己的能力卡');
  };
  const expectState = (capability: Capability, ...states: readonly Capability['state'][]) => {
    if (!states.includes(capability.state)) refuse(409, '能力卡状态已变化，请刷新');
  };

  const own = 'user/capability';
  const endpoints: Endpoints = {
    'GET capability/public/page': anyone(({ query }) => page(inMarket(all.filter(isPublic), query), query, rowOf)),
    'GET capability/public/:capabilityId/packages': anyone((call) => {
      const capability = publicIn(call);
      return capability.pack.isActive ? [packRowOf(capability)] : [];
    }),
    'GET capability/:capabilityId/public': anyone((call) => {
      const capability = publicIn(call);
      if (capability.owner !== call.user) capability.views += 1;
      const { bookable, bookableReason, viewCount, deliveredCount, ratingAvg, ...card } = rowOf(capability);
      const { nickname, bio } = capability.owner.profile;
      return {
        capability: { ...card, bookable, bookableReason },
        servicePackages: capability.pack.isActive ? [packRowOf(capability)] : [],
        stats: { viewCount, deliveredCount, ratingAvg },
        publisher: { publisherName: nickname, publisherBio: bio },
        reputation: reputationOf(capability.owner.id),
        certification: { certificationLevelName: card.certificationLevelName },
      };
    }),

    [`GET ${own}/page`]: ({ user, query }) => page(all.filter(({ owner }) => owner === user).toReversed(), query, rowOf),
    [`GET ${own}/:capabilityId`]: (call) => {
      const capability = ownIn(call);
      return { ...rowOf(capability), reviewHistory: historyOf('capability', capability.id).slice(1).map(reviewRow) };
    },
    [`GET ${own}/:capabilityId/service-package`]: (call) => packRowOf(ownIn(call)),
    [`POST ${own}/:capabilityId/publish`]: (call) => {
      const capability = ownIn(call);
      expectState(capability, 'approved');
      list(capability, call.body.number('scopeType', 0));
    },
    [`POST ${own}/:capabilityId/unpublish`]: (call) => {
      const capability = ownIn(call);
      expectState(capability, 'listed');
      capability.state = 'approved';
    },
    [`POST ${own}/:capabilityId/review/withdraw`]: (call) => {
      const capability = ownIn(call);
      expectState(capability, 'in_review');
      withdraw('capability', capability.id);
      if (isOpen('package', capability.pack.id)) withdraw('package', capability.pack.id);
      capability.state = 'draft';
    },
    [`POST ${own}/:capabilityId/service-package/:packageId/review/withdraw`]: (call) => {
      const { pack } = ownIn(call);
      if (pack.id !== call.path.id('packageId')) refuse(404, '服务包不存在');
      withdraw('package', pack.id);
    },
    [`POST ${own}/:capabilityId/revise`]: (call) => {
      const capability = ownIn(call);
      const { state, pack } = capability;
      if (state !== 'listed' && state !== 'approved') return refuse(409, '能力卡状态已变化，请刷新');
      pack.isReviewed = false;
      return void Object.assign(capability, { state: 'draft', revisedFrom: state, isReviewed: false });
    },
    [`POST ${own}/:capabilityId/revise/cancel`]: (call) => {
      const capability = ownIn(call);
      const state = capability.revisedFrom ?? refuse(409, '内容已修改，请重新送审');
      capability.pack.isReviewed = true;
      Object.assign(capability, { state, revisedFrom: undefined, isReviewed: true });
    },
    [`DELETE ${own}/:capabilityId`]: (call) => {
      const capability = ownIn(call);
      if (capability.revisedFrom) refuse(409, '请先撤销修改');
      expectState(capability, 'draft', 'rejected');
      all.splice(all.indexOf(capability), 1);
    },
  };

  seedCapabilities(core, { add, sendToReview, list });

  return {
    endpoints,
    add,
    capabilityOf,
    isBookable,
    editableIn,
    sendToReview,
    list,
    /** Whoever holds the bookings counts them. */
    countBy(count: typeof standingOf) {
      standingOf = count;
    },
    /** Whoever counts what people have done says how their owners stand. */
    rateBy(rate: typeof reputationOf) {
      reputationOf = rate;
    },
    state: { capabilities: all },
  };
}

const orders: Readonly<Record<string, (one: Capability, other: Capability) => number>> = {
  newest: (one, other) => other.listedAt - one.listedAt,
  popular: (one, other) => other.views - one.views,
  price_asc: (one, other) => priceOf(one) - priceOf(other),
};
const priceOf = ({ snapshot }: Capability) => Number(snapshot.servicePackage.priceAmount);

function inMarket(cards: readonly Capability[], query: Fields): readonly Capability[] {
  const words = query.text('keyword', '').trim().toLowerCase();
  const nature = query.number('natureType', null);
  const [least, most] = [query.number('minPrice', 0), query.number('maxPrice', Number.POSITIVE_INFINITY)];
  const level = query.text('certificationLevel', 'certified');
  return cards
    .filter(({ snapshot }) => `${snapshot.capabilityName} ${snapshot.capabilityDesc}`.toLowerCase().includes(words))
    .filter(({ snapshot }) => nature === null || snapshot.natureType === nature)
    .filter((card) => priceOf(card) >= least && priceOf(card) <= most && level === 'certified')
    .toSorted(orders[query.text('sort', 'newest')] ?? orders.newest);
}
