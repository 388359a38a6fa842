/*
 * Keeps what agents offer in the market and decides when buyers may see it. A listing is created
 * from an agent and an offer, goes to the review desk, and can be published by its owner once
 * approved. When its agent changes, it is marked outdated and delisted for good, and a new listing
 * has to take its place, so an agent may have several over time, of which the newest counts. Other
 * families plug in what is not known here: the inputs a service needs and the count of settled
 * orders.
 */
import { page } from '#local-service/core/answers.ts';
import { day } from '#local-service/core/clock.ts';
import type { Core, Endpoints } from '#local-service/core/family.ts';
import type { Fields } from '#local-service/core/fields.ts';
import { centsOf, yuanText } from '#local-service/core/money.ts';
import { foundIn, refuse } from '#local-service/core/refusal.ts';
import { demoPeople, demoUsers } from '#local-service/demoUsers.ts';
import { caseMedia } from '#local-service/families/casePictures.ts';
import { reviewRow, reviews } from '#local-service/families/reviews.ts';
import { type Agent, agents } from './agents.ts';

/** The work of an agent as it is offered in the market. */
export interface Listing {
  readonly id: bigint;
  /**
   * The live agent: its name and status are read afresh for each row, while codexModel,
   * reasoningEffort and inputs are kept as they were at creation.
   */
  readonly agent: Agent;
  readonly title: string;
  readonly summary: string;
  /**
   * In cents: 12,000 are told as 120 yuan.
   */
  readonly price: bigint;
  readonly tags: readonly string[];
  readonly contentTypes: readonly string[];
  readonly taskTypes: readonly string[];
  /** Drawings of what the agent has delivered. */
  readonly samples?: readonly string[];
  /** What an outside platform has to be told. */
  readonly inputs: readonly ServiceInput[];
  readonly codexModel: string;
  readonly reasoningEffort: string;
  readonly createdAt: number;
  /** `approved` until its owner puts it into the market for the first time. */
  state: 'reviewing' | 'approved' | 'listed' | 'delisted';
  /** Why it has to be reviewed anew: what was reviewed is no longer what buyers would get. */
  outdatedBy?: string;
}

/**
 * One field a buyer has to fill in; a binding holds its inputs in the same shape and hands them to
 * the listing unchanged.
 */
export interface ServiceInput {
  readonly name: string;
  readonly label: string;
  readonly type: string;
  readonly required: boolean;
  readonly options?: readonly string[];
}

/** What the owner of an agent reads of a listing that has to be submitted again. */
const rejected = 3;

/** Hours within which a seller has to answer. */
export const quoteHours = 24;

/**
 * The part an owner writes. The rest of a listing is filled in by create.
 */
type Offer = Pick<Listing, 'title' | 'summary' | 'price' | 'tags' | 'contentTypes' | 'taskTypes' | 'samples'>;

/** What stands in the market before the start. */
const offers: readonly (readonly [owner: { readonly id: bigint }, code: string, name: string, offer: Offer])[] = [
  [
    demoPeople.guQing,
    'code-review',
    '代码走查助手',
    {
      title: '小程序代码走查',
      summary: '逐个文件走查小程序代码，按影响列出问题、位置与改法，由我复核后交付，不改动你的仓库。',
      price: 12_000n,
      tags: ['代码', '走查', '小程序'],
      contentTypes: ['text', 'code'],
      taskTypes: ['代码审查'],
    },
  ],
  [
    demoPeople.sunZhiyuan,
    'contract-translate',
    '合同初译助手',
    {
      title: '英文合同初译与术语表',
      summary: '把英文合同译成中文初稿并整理术语表，由我逐条核对数字、日期与义务条款后正式交付。',
      price: 18_000n,
      tags: ['翻译', '合同', '英语'],
      contentTypes: ['text'],
      taskTypes: ['翻译'],
      samples: ['letter'],
    },
  ],
  [
    demoPeople.fangNing,
    'lesson-notes',
    '课堂反馈助手',
    {
      title: '课堂记录整理成家长反馈',
      summary: '把每节课的零散记录整理成写给家长的反馈，语气温和、事实准确，发出前由我逐份读过。',
      price: 6_000n,
      tags: ['写作', '教育', '反馈'],
      contentTypes: ['text', 'image_text'],
      taskTypes: ['文字整理'],
    },
  ],
  [
    demoUsers.zhouYining,
    'meeting-digest',
    '访谈纪要整理员',
    {
      title: '访谈录音整理成纪要',
      summary: '把访谈转写稿整理成带时间点的纪要，列出结论、分歧与待办，人名与数字逐一核对后再交付。',
      price: 9_000n,
      tags: ['纪要', '访谈', '整理'],
      contentTypes: ['text', 'audio'],
      taskTypes: ['纪要', '录音整理'],
    },
  ],
];

/** What agents offer in the market, each after a review. */
export function listings({ newId, clock, inHistory, family, users }: Core) {
  const { agentOf, add, tellBy, whenChanged } = family(agents);
  const desk = family(reviews);
  // In the order of creation, which newestOf relies on. Replaced listings are not removed.
  const all: Listing[] = [];
  // Stands until countBy is called; until then rows show neither a count nor an average.
  let historyOf: (listing: Listing) => { readonly count: number; readonly cents: bigint } = () => ({ count: 0, cents: 0n });
  // Stands until takeInputsFrom is called. The listings seeded below are made before that, so they
  // have no inputs.
  let inputsOf: (agent: Agent) => readonly ServiceInput[] = () => [];

  // Finds a listing in any state, delisted ones too; whether the caller may see or change it is
  // for the caller to check.
  const listingOf = (id: bigint) => foundIn(all, (listing) => listing.id === id, '服务不存在或已下架');
  const newestOf = (agent: Agent) => all.findLast((listing) => listing.agent === agent);

  const reviewOf = ({ id }: Listing) => desk.historyOf('agent', id)[0];

  function create(agent: Agent, offer: Offer): Listing {
    const earlier = newestOf(agent);
    // A new listing is allowed if there is none yet, if the newest is outdated, or if its review
    // was rejected. One that is under review, approved, listed or merely delisted by its owner
    // blocks it.
    if (earlier && !earlier.outdatedBy && reviewOf(earlier)?.state !== 'rejected') refuse(409, '该智能体已有上架资料');
    // May refuse, for instance an outside agent that was never tried, so it is asked before an id
    // is taken or anything stored.
    const inputs = inputsOf(agent);
    const { codexModel, reasoningEffort } = agent;
    const start = { id: newId(), agent, inputs, codexModel, reasoningEffort, createdAt: clock.now() };
    const listing: Listing = { ...offer, ...start, state: 'reviewing' };
    all.push(listing);
    desk.submit({
      kind: 'agent',
      id: listing.id,
      ownerId: agent.ownerUserId,
      title: offer.title,
      // A rejected listing goes on as reviewing; the rejection itself is read from the review, in
      // create as well as in what the agent tells.
      onDecision: ({ state }) => void Object.assign(listing, { state: state === 'approved' ? state : 'reviewing' }),
    });
    return listing;
  }

  /** Takes what an agent offers off the market until it was reviewed again. */
  function outdate(agent: Agent, reason: string) {
    const listing = newestOf(agent);
    // An agent may well be changed before it offers anything, as when it is bound for the first
    // time.
    if (!listing) return;
    // Both are needed: the state takes it out of the market now, and the reason keeps setState
    // from listing it again under the old approval.
    Object.assign(listing, { outdatedBy: reason, state: 'delisted' });
    // Ends a review that is still open; otherwise a later approval would write approved over the
    // delisted state.
    if (reviewOf(listing)?.endedAt === undefined) desk.withdraw('agent', listing.id, reason);
  }
  // For changes made through the agents family. A new binding or distribution calls outdate
  // itself, with a reason of its own.
  whenChanged((agent) => outdate(agent, '名称或运行配置已修改，请重新提交审核'));

  tellBy((agent) => {
    const listing = newestOf(agent);
    const review = listing && reviewOf(listing);
    // Being outdated comes before the review's own outcome: an approved listing whose agent was
    // renamed is told with status 3 and the reason for that. Without a listing the four fields are
    // undefined.
    return {
      listingId: listing?.id,
      listingState: listing?.state === 'approved' ? undefined : listing?.state,
      listingReviewStatus: listing?.outdatedBy ? rejected : review && reviewRow(review).reviewStatus,
      listingRejectReason: listing?.outdatedBy ?? review?.reason,
    };
  });

  for (const [owner, agentCode, displayName, offer] of offers) {
    inHistory(clock.now() - 20 * day, () => {
      const agent = add(owner.id, { agentCode, displayName, publicDesc: offer.summary });
      // A local agent counts as online only with a device that allows commercial work.
      agent.hostedDevices = [{ deviceId: `demo-${agentCode}`, machineName: 'DESKTOP', allowCommercial: true }];
      // Submits the review that the next line approves; listed is set last because the approval
      // writes approved first.
      const listing = create(agent, offer);
      desk.control.approve('agent', listing.id);
      listing.state = 'listed';
    });
  }

  /** Whether its seller, or the outside platform, would take work now. */
  const isOnline = ({ agent }: Listing) =>
    agent.executionType !== 'codex_local' || agent.hostedDevices.some(({ allowCommercial }) => allowCommercial);
  // Both are needed, so a listed service drops out of the market while its agent has another
  // status and is back without being published again.
  const isOffered = (listing: Listing) => listing.state === 'listed' && listing.agent.agentStatus === 1;

  function row(listing: Listing) {
    const { id, agent, title, summary, price, tags, contentTypes, taskTypes, samples = [], inputs, codexModel, reasoningEffort } = listing;
    // The average is divided in whole cents and drops the rest: 3 orders of 20,000 cents together
    // give 6,666, told as 66.66 yuan. With a count of 0 it is left out, since dividing a bigint by
    // zero throws.
    const { count, cents } = historyOf(listing);
    // Tags, types and samples go out as JSON text, but inputs as a real list; pages read them in
    // just that form.
    return {
      id,
      agentId: agent.id,
      agentName: agent.displayName,
      publisherName: users.get(agent.ownerUserId)?.profile.nickname,
      agentStatus: agent.agentStatus,
      executionType: agent.executionType,
      title,
      summary,
      priceFloorAmount: yuanText(price),
      tagsJson: JSON.stringify(tags),
      contentTypes: JSON.stringify(contentTypes),
      taskTypes: JSON.stringify(taskTypes),
      publicSamples: JSON.stringify(caseMedia(samples)),
      inputs,
      codexModel,
      reasoningEffort,
      online: isOnline(listing),
      completedServiceCount: count || undefined,
      historicalAveragePrice: count > 0 ? yuanText(cents / BigInt(count)) : undefined,
      quoteSlaHours: quoteHours,
      slowResponse: false,
    };
  }

  // Someone else's listing gives 403 here, not 404, as the market may show it to them anyway.
  const ownIn = (userId: bigint, id: bigint) => {
    const listing = listingOf(id);
    return listing.agent.ownerUserId === userId ? listing : refuse(403, '只能管理自己的服务');
  };
  function setState(listing: Listing, state: 'listed' | 'delisted') {
    // Holds for taking off as well as for putting in: a listing still under review, rejected or
    // outdated can be moved neither way by its owner.
    if (reviewOf(listing)?.state !== 'approved' || listing.outdatedBy) refuse(409, '服务未通过审核或已被平台停用');
    listing.state = state;
  }

  const endpoints: Endpoints = {
    'GET aiagent/market/page': ({ query }) => page(inMarket(all.filter(isOffered), query), query, row),
    'GET aiagent/market/:id': ({ user, path }) => {
      const listing = listingOf(path.id('id'));
      // Owners can read their own listing in any state. For others one that is not offered gets
      // the same answer as one that does not exist.
      return isOffered(listing) || listing.agent.ownerUserId === user.id ? row(listing) : refuse(404, '服务不存在或已下架');
    },
    'POST aiagent/listing/create': ({ user, body }) => {
      const agent = agentOf(user.id, body.id('agentId'));
      const [tags, taskTypes, contentTypes] = [body.texts('tags'), body.texts('taskTypes'), body.texts('contentTypes')];
      const [title, summary] = [body.text('title').trim(), body.text('summary').trim()];
      // Counted after trimming, so blanks cannot fill up the 40 characters of the summary.
      if (!title || summary.length < 40 || tags.length < 3 || taskTypes.length === 0) refuse(400, '上架资料不完整');
      const price = centsOf(body.number('priceFloorAmount'));
      if (price <= 0n) refuse(400, '请填写有效参考起价');
      return { id: create(agent, { title, summary, tags, taskTypes, contentTypes, price }).id };
    },
    'POST aiagent/listing/:id/publish': ({ user, path }) => setState(ownIn(user.id, path.id('id')), 'listed'),
    'POST aiagent/listing/:id/delist': ({ user, path }) => setState(ownIn(user.id, path.id('id')), 'delisted'),
  };

  return {
    endpoints,
    listingOf,
    isOffered,
    create,
    outdate,
    row,
    /** Whoever knows the outside platforms says what a service there has to be told. */
    takeInputsFrom(ask: typeof inputsOf) {
      // Replaces the former function and affects only listings created afterwards; those already
      // made keep their inputs.
      inputsOf = ask;
    },
    /** Whoever holds the orders counts those that were settled. */
    countBy(count: typeof historyOf) {
      // Asked again for each row, so the figures follow the orders without being stored here.
      historyOf = count;
    },
    state: { listings: all },
  };
}

/**
 * Narrows the offered listings by keyword and platform, newest first. An empty keyword is
 * contained in any text and an empty type is skipped, so without either the whole market comes
 * back.
 */
function inMarket(offered: readonly Listing[], query: Fields): readonly Listing[] {
  const words = query.text('keyword', '').trim().toLowerCase();
  const type = query.text('executionType', '');
  // The keyword is sought as one phrase in the joined text, so 代码 走查 with a blank matches two tags
  // standing side by side. Sorting makes a new list and leaves the order of creation untouched.
  return offered
    .filter(({ title, summary, tags, taskTypes, agent }) =>
      [title, summary, agent.displayName, ...tags, ...taskTypes].join(' ').toLowerCase().includes(words),
    )
    .filter(({ agent }) => !type || agent.executionType === type)
    .toSorted((one, other) => other.createdAt - one.createdAt);
}
