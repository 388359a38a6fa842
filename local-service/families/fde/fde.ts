import { timeText } from '#local-service/core/clock.ts';
import { type Call, type Core, type Endpoints, once } from '#local-service/core/family.ts';
import { yuanText } from '#local-service/core/money.ts';
import { expectVersion, found, refuse } from '#local-service/core/refusal.ts';
import { perUser } from '#local-service/core/users.ts';
import { demoPeople, demoUsers } from '#local-service/demoUsers.ts';
import { account } from '#local-service/families/account/account.ts';
import { billing } from '#local-service/families/billing/billing.ts';
import { points } from '#local-service/families/billing/points.ts';
import { im } from '#local-service/families/im/im.ts';
import type { Conversation } from '#local-service/families/im/records.ts';
import { books } from '#local-service/families/money/books.ts';
import { privateRuns, rowOf } from '#local-service/families/privateRuns.ts';
import { tasks } from '#local-service/families/tasks/tasks.ts';
import {
  type CaseState,
  type Certification,
  type FdeCase,
  type Handoff,
  ledgerKindOf,
  pendingRefundOf,
  providerPart,
  type Quote,
  refundedOf,
  releaseTime,
} from './records.ts';

const policyVersion = '2026-10';
const runTime = 1_200;

/** The cloud FDE: people who take a need on in a talk, and carry it through until it is of use. */
export function fde({ users, clock, newId, inDemo, family }: Core) {
  const { conversations } = family(im).chat;
  const purse = family(points);
  const { payersOf, mayManage } = family(billing);
  const ledger = family(books);
  const { notify } = family(account);
  const cases: FdeCase[] = [];
  const handoffs: Handoff[] = [];
  const learning = perUser((): { readonly id: bigint; readonly kind: string; readonly content: string }[] => []);
  const receptionVersions = new Map<bigint, number>();

  const eligible = new Set([demoUsers.zhouYining.id, demoPeople.guQing.id]);
  const certificationOf = perUser(
    (userId): Certification =>
      eligible.has(userId)
        ? { external: 'approved', platform: 'approved', expires: '2027-10-21', version: 1 }
        : { external: 'not_submitted', platform: 'not_submitted', version: 0 },
  );
  const isEligible = (userId: bigint) => {
    const { external, platform } = certificationOf(userId);
    return external === 'approved' && platform === 'approved';
  };

  const nameOf = (userId: bigint | undefined) => (userId ? users.get(userId)?.profile.nickname : undefined);
  const receptionOf = (userId: bigint) =>
    conversations.viewsOf(userId).find(({ conversation }) => conversation.customerId === userId && !providerIn(conversation))?.conversation;
  /** Whoever receives a customer is in the talk beside them. */
  const providerIn = ({ members, customerId }: Conversation) => [...members.keys()].find((userId) => userId !== customerId);
  const talks = () =>
    [...users.keys()].flatMap((userId) =>
      conversations.viewsOf(userId).flatMap(({ conversation }) => (conversation.customerId === userId ? [conversation] : [])),
    );
  const versionOf = (conversationId: bigint) => receptionVersions.get(conversationId) ?? 1;

  const caseOf = (id: bigint) =>
    found(
      cases.find((one) => one.id === id),
      '服务不存在',
    );
  const caseIn = ({ user, path }: Call) => {
    const one = caseOf(path.id('id'));
    return [one.ownerId, one.providerId].includes(user.id) ? one : refuse(403, '无权访问该服务');
  };

  /** The other side reads of each step, among their notices and in the talk. */
  function tell({ id, conversationId, ownerId, providerId, title }: FdeCase, actorId: bigint, what: string) {
    for (const userId of [ownerId, providerId]) {
      if (!userId || userId === actorId) continue;
      notify(userId, {
        ...{ refBizType: 'cloud_fde_case', refBizId: id, noticeTitle: '云 FDE 服务有新进展' },
        noticeBody: `「${title}」：${nameOf(actorId) ?? '平台'}${what}`,
      });
    }
    const talk = conversations.viewsOf(ownerId).find(({ conversation }) => conversation.id === conversationId)?.conversation;
    if (talk) conversations.tell(talk, actorId, `${nameOf(actorId) ?? '平台'}${what}`);
  }
  const raise = (one: FdeCase, fields: Partial<FdeCase> = {}) => Object.assign(one, fields, { version: one.version + 1 });

  /** Charges what was agreed; the provider can have their part once the time for objections is over. */
  function settle(one: FdeCase, amount: bigint) {
    const releaseAt = clock.now() + releaseTime;
    one.pledge?.take(amount, `escrow ${one.id}`, '云 FDE 服务费');
    one.pledge?.free();
    const charge = { points: amount, releaseAt, isReleased: false };
    one.charge = charge;
    clock.after(releaseTime, () => {
      if (charge.isReleased || one.state === 'disputed') return;
      charge.isReleased = true;
      const left = amount - refundedOf(one);
      const income = providerPart(left);
      const about = { type: 'fde_case', id: one.id, title: '云 FDE 服务收益' };
      if (income > 0n && one.providerId) ledger.move(`escrow ${one.id}`, `earned ${one.providerId}`, income, about);
      if (left > income) ledger.move(`escrow ${one.id}`, 'platform', left - income, about);
    });
  }

  /** What was granted goes back to the points that paid for it, from wherever it is. */
  function refund(one: FdeCase, amount: bigint) {
    // The service ends here: the rest of the agreed price is its fee.
    if (!one.charge) {
      settle(one, BigInt(one.agreed?.servicePoints ?? 0));
      raise(one, { state: 'completed' });
    }
    const { charge, payerId = one.ownerId, providerId } = one;
    const about = { type: 'fde_case', id: one.id, title: '云 FDE 服务退款' };
    if (!charge?.isReleased) ledger.move(`escrow ${one.id}`, `points ${payerId}`, amount, about);
    else {
      const income = providerPart(amount);
      if (providerId && income > 0n) ledger.takeBack(providerId, `points ${payerId}`, income, about);
      if (amount > income) ledger.move('platform', `points ${payerId}`, amount - income, about);
    }
  }

  /** What the owner pays, or has agreed to pay and set aside. A new plan frees what the old one had set aside. */
  const priceOf = ({ charge, agreed, pledge }: FdeCase): bigint =>
    charge?.points ?? ((pledge?.left() ?? 0n) > 0n ? BigInt(agreed?.servicePoints ?? 0) : 0n);

  /** The platform has looked at a certificate, or at the work that was shown. */
  function certify(userId: bigint, part: 'external' | 'platform', word: string, remark?: string) {
    const own = certificationOf(userId);
    Object.assign(own, { [part]: word, note: remark, version: own.version + 1 });
    if (isEligible(userId)) eligible.add(userId);
  }
  /** The platform decides on the refund that waits. */
  function decideRefund(one: FdeCase, isApproved: boolean, answer: string) {
    const pending = pendingRefundOf(one) ?? refuse(409, '没有待审核的退款');
    if (isApproved) refund(one, pending.points);
    Object.assign(pending, { state: isApproved ? 'approved' : 'rejected', answer });
    raise(one);
    tell(one, 0n, isApproved ? `通过了退款：${pending.points} 积分` : '驳回了退款申请');
  }
  /** The platform says what the service was worth. The rest of the budget is the owner's again. */
  function decideDispute(one: FdeCase, worth: bigint) {
    if (one.state !== 'disputed') return;
    const hasBudget = priceOf(one) > 0n;
    if (hasBudget) settle(one, worth);
    raise(one, { state: hasBudget ? 'completed' : 'cancelled' });
    tell(one, 0n, hasBudget ? `已裁定争议：服务费 ${worth} 积分` : '已裁定争议：服务取消');
  }

  const quoteIn = ({ body }: Call): Quote => {
    const quote = {
      plan: body.text('plan').trim(),
      acceptance: body.text('acceptance').trim(),
      includedTeaching: body.text('includedTeaching', '').trim(),
      followupPlan: body.text('followupPlan', '').trim(),
      servicePoints: Number(body.values.servicePoints),
      executionPoints: 0,
      budgetCap: Number(body.values.budgetCap),
    };
    const isPriced = Number.isInteger(quote.servicePoints) && quote.servicePoints > 0 && quote.budgetCap >= quote.servicePoints;
    if (!quote.plan || !quote.acceptance || !isPriced) refuse(400, '请填写方案、验收标准和有效的积分，上限不低于服务积分');
    return quote;
  };
  const contentIn = ({ body }: Call, most = 6_000) => {
    const content = body.text('content', '').trim();
    return content && content.length <= most ? content : refuse(400, `请填写 1 至 ${most} 字的说明`);
  };

  type Side = 'owner' | 'provider' | 'both';
  /** A step of one side, from these states. */
  const step = (side: Side, states: readonly CaseState[], act: (one: FdeCase, call: Call) => unknown) =>
    once('requestId', (call) => {
      const one = caseIn(call);
      if (side !== 'both' && one[`${side}Id`] !== call.user.id) refuse(403, '当前角色不能进行该操作');
      expectVersion(one.version, call.body.number('expectedVersion'));
      if (!states.includes(one.state)) refuse(409, '服务状态已变化，请刷新');
      return act(one, call) ?? {};
    });
  const moved = (state: CaseState, what: string, most?: number) => (one: FdeCase, call: Call) => {
    const content = contentIn(call, most);
    raise(one, { state });
    tell(one, call.user.id, `${what}：${content}`);
  };
  const open: readonly CaseState[] = ['clarifying', 'quoted', 'active', 'trial', 'followup', 'acceptance', 'revision'];
  const working: readonly CaseState[] = ['active', 'trial', 'followup', 'acceptance', 'revision'];

  function caseRow(one: FdeCase, userId: bigint) {
    const { id, version, title, goal, state, providerId, ownerId, taskId, quote, agreed, pledge, refunds } = one;
    const refunded = refundedOf(one);
    const charged = priceOf(one);
    const net = charged > refunded ? charged - refunded : 0n;
    return {
      ...{ id, version, title, goal, state, isOwner: ownerId === userId, isProvider: providerId === userId },
      provider: providerId && { nickname: nameOf(providerId) },
      ...{
        provider_id: providerId,
        task_id: taskId,
        quote_json: quote && JSON.stringify(quote),
        agreed_json: agreed && JSON.stringify(agreed),
      },
      reserved_points: Number(pledge?.left() ?? 0n),
      charge_points: Number(charged),
      refunded_points: Number(refunded),
      net_charge_points: Number(net),
      net_provider_points: Number(providerPart(net)),
      refund_pending_id: pendingRefundOf(one)?.id,
      refunds: refunds.map(({ id: refundId, points: asked, reason, state: standing, answer }) => ({
        ...{ id: refundId, state: standing, requested_points: Number(asked), request_reason: reason, review_reason: answer },
      })),
    };
  }

  const ownCasesOf = (userId: bigint) =>
    cases.filter(({ ownerId, providerId }) => ownerId === userId || providerId === userId).toReversed();
  const pendingOf = (userId: bigint) =>
    cases
      .filter(({ providerId, charge }) => providerId === userId && charge && !charge.isReleased)
      .reduce((sum, one) => sum + providerPart((one.charge?.points ?? 0n) - refundedOf(one)), 0n);

  function pointsOf(userId: bigint) {
    const remaining = purse.remainingOf(userId);
    return {
      available: Number(purse.spendable(userId)),
      reserved: Number(purse.pledged(userId)),
      earned: Number(ledger.balanceOf(`earned ${userId}`)),
      pending_earnings: Number(pendingOf(userId)),
      pending_release: Number(pendingOf(userId)),
      refund_hold: 0,
      refund_debt: Number(ledger.owedBy(userId)),
      purchases: purse.purchasesOf(userId).map((purchase) => ({
        id: purchase.id,
        purchased_points: Number(purchase.points),
        cash_amount: yuanText(purchase.points),
        remaining_points: Number(remaining.get(purchase.id) ?? 0n),
        refunded_points: Number(purchase.refunded),
        refundable_points: Number(purse.refundableOf(purchase)),
      })),
      ledger: ledger.entriesAbout(['points', 'fde_case', 'debt'], userId).map(({ id, about, cents, from, to }) => {
        const { kind, change, isCash = false } = ledgerKindOf(from, to);
        return { id, kind, points: change * Number(cents), cash_amount: isCash ? yuanText(cents) : undefined, biz_ref: about.title };
      }),
    };
  }

  const certificationRow = (userId: bigint) => {
    const { external, platform, note, expires, version } = certificationOf(userId);
    return {
      ...{ eligible: isEligible(userId), external_status: external, platform_status: platform, review_note: note, version },
      ...{ external_expires: expires, platform_expires: expires },
    };
  };

  const talkOf = (id: bigint) =>
    found(
      talks().find((talk) => talk.id === id),
      '接待会话不存在',
    );
  const talkIn = ({ user, path }: Call) => {
    const talk = talkOf(path.id('conversationId'));
    return talk.members.has(user.id) ? talk : refuse(403, '无权访问该接待会话');
  };

  const providerRow = (userId: bigint) => {
    const user = users.get(userId);
    return {
      ...{
        userId,
        name: user?.profile.nickname,
        avatarUrl: user?.profile.avatarUrl,
        headline: user?.profile.bio,
        introduction: '先陪你把事情说清楚，再一起定方案；交付后跟进到你自己会用。',
      },
      ...{ serviceScope: '把重复的业务流程交给智能体，并教会你怎么用', tagsJson: JSON.stringify(['流程梳理', '智能体', '陪跑']) },
      projectCount: cases.filter(({ providerId, state }) => providerId === userId && state === 'completed').length,
      demo: 0,
    };
  };

  const endpoints: Endpoints = {
    'POST fde/reception/open': once('requestId', ({ user }) => {
      const talk =
        receptionOf(user.id) ??
        talks().find(({ customerId }) => customerId === user.id) ??
        conversations.open({ bridgeType: 'service', title: '云 FDE', customerId: user.id }, [[user.id, 'member']]);
      return { conversationId: talk.id };
    }),
    'GET fde/reception/queue': ({ user }) => ({
      list: isEligible(user.id)
        ? talks()
            .filter((talk) => !providerIn(talk) && talk.customerId !== user.id)
            .map(({ id, customerId }) => ({ conversation_id: id, customer_name: nameOf(customerId), version: versionOf(id) }))
        : [],
    }),
    'GET fde/reception/conversations/:conversationId': (call) => {
      const talk = talkIn(call);
      const providerId = providerIn(talk);
      return {
        ...{ owner_id: talk.customerId, provider_id: providerId, isProvider: providerId === call.user.id, canOrganize: true },
        ...{ customerName: nameOf(talk.customerId), version: versionOf(talk.id) },
        cases: cases
          .filter(({ conversationId }) => conversationId === talk.id)
          .toReversed()
          .map(({ id, title, state, taskId }) => ({ id, title, state, task_id: taskId })),
      };
    },
    'POST fde/reception/conversations/:conversationId/claim': once('requestId', ({ user, path, body }) => {
      const talk = talkOf(path.id('conversationId'));
      if (!isEligible(user.id)) refuse(403, '通过云 FDE 认证后才能接待客户');
      expectVersion(versionOf(talk.id), body.number('expectedVersion'));
      if (providerIn(talk)) refuse(409, '该客户已有人接待');
      conversations.join(talk, user.id, 'member', 0n);
      receptionVersions.set(talk.id, versionOf(talk.id) + 1);
      conversations.tell(talk, user.id, `${nameOf(user.id)}开始接待`);
      return { conversationId: talk.id };
    }),
    'POST fde/reception/conversations/:conversationId/projects': once('requestId', (call) => {
      const { user, body } = call;
      const talk = talkIn(call);
      const { customerId } = talk;
      if (!customerId || providerIn(talk) !== user.id) return refuse(403, '只有接待人可以整理项目');
      expectVersion(versionOf(talk.id), body.number('expectedVersion'));
      const sources = body.ids('sourceMessageIds');
      const isOwn = (id: bigint) =>
        talk.messages.some((message) => message.id === id && message.senderId === customerId && !message.recalled);
      if (sources.length < 1 || sources.length > 20 || !sources.every(isOwn)) refuse(400, '请选择 1 至 20 条客户消息作为依据');
      const [title, goal, deliverables] = [body.text('title').trim(), body.text('goal').trim(), body.text('deliverables').trim()];
      if (!title || !goal) refuse(400, '请填写项目名称和目标');
      const task = family(tasks).add({
        ...{ publisherId: user.id, mode: 'private_project', title, summary: goal, goal, standard: body.text('acceptance', '') },
        ...{ category: 'service', tags: [], claimStrategy: 'by_node', difficulty: 'medium', acceptance: 'medium', steps: [] },
      });
      const made: FdeCase = {
        ...{ id: newId(), conversationId: talk.id, ownerId: customerId, providerId: user.id, taskId: task.id, title, goal, deliverables },
        ...{ at: clock.now(), version: 1, state: 'clarifying', refunds: [] },
      };
      cases.push(made);
      receptionVersions.set(talk.id, versionOf(talk.id) + 1);
      tell(made, user.id, `整理了项目「${title}」`);
      return { caseId: made.id };
    }),
    'GET fde/conversations/:conversationId': (call) => {
      const past = found(
        cases.findLast(({ conversationId, ownerId, providerId }) => {
          const isMine = ownerId === call.user.id || providerId === call.user.id;
          return conversationId === call.path.id('conversationId') && isMine;
        }),
        '该会话没有服务记录',
      );
      return { id: past.id, title: past.title, state: past.state, task_id: past.taskId };
    },

    'GET fde/home': ({ user }) => ({
      certification: certificationRow(user.id),
      policy: {
        rules: {
          acceptedCertificates: ['AI 应用工程师', '流程自动化顾问'],
          pointsPerYuan: 100,
          exchangeEnabled: true,
          purchaseEnabled: true,
        },
      },
      cases: ownCasesOf(user.id).map((one) => caseRow(one, user.id)),
      points: pointsOf(user.id),
      handoffs: handoffs
        .filter(({ of, incomingId }) => [of.ownerId, of.providerId, incomingId].includes(user.id) && of.providerId !== incomingId)
        .map(({ id, of, reason, incomingId, accepted, version }) => ({
          ...{
            id,
            version,
            title: of.title,
            reason,
            owner_accepted: accepted.has(of.ownerId),
            incoming_accepted: accepted.has(incomingId),
          },
          current_accepted: accepted.has(of.providerId ?? 0n),
        })),
    }),
    'GET fde/learning': ({ user }) => ({ list: learning(user.id) }),
    'GET fde/cases': ({ user }) => ({
      list: isEligible(user.id)
        ? cases.filter(({ state }) => state === 'matching').map(({ id, title, version }) => ({ id, title, version }))
        : [],
    }),
    'GET fde/cases/:id': (call) => caseRow(caseIn(call), call.user.id),
    'GET fde/cases/:id/settlement': (call) => {
      const one = caseIn(call);
      const quoted = BigInt(one.quote?.servicePoints ?? 0);
      const [refunded, charged] = [refundedOf(one), one.charge?.points ?? 0n];
      const net = charged - refunded;
      return {
        state: one.state,
        quotePreview: {
          ...{ chargePoints: Number(quoted), providerPoints: Number(providerPart(quoted)) },
          platformPoints: Number(quoted - providerPart(quoted)),
        },
        ...{
          netChargePoints: Number(net),
          providerNetPoints: Number(providerPart(net)),
          platformNetPoints: Number(net - providerPart(net)),
        },
        ...{ releaseAt: one.charge && timeText(one.charge.releaseAt), refundedPoints: Number(refunded) },
      };
    },
    'POST fde/cases/:id/workbench': once('requestId', (call) => ({ conversationId: caseIn(call).conversationId })),
    'POST fde/cases/:id/claim': once('requestId', ({ user, path, body }) => {
      const one = caseOf(path.id('id'));
      if (!isEligible(user.id)) refuse(403, '通过云 FDE 认证后才能承接');
      expectVersion(one.version, body.number('expectedVersion'));
      if (one.state !== 'matching') refuse(409, '该服务已有人承接');
      const talk = talkOf(one.conversationId);
      if (!talk.members.has(user.id)) conversations.join(talk, user.id, 'member', 0n);
      raise(one, { state: 'clarifying', providerId: user.id });
      tell(one, user.id, '承接了服务');
      return { id: one.id };
    }),

    'POST fde/cases/:id/quote': step('provider', open, (one, call) => {
      if (pendingRefundOf(one)) refuse(409, '退款正在审核，暂不能改价');
      one.pledge?.free();
      raise(one, { quote: quoteIn(call), state: 'quoted' });
      tell(one, call.user.id, '提交了服务方案，等待确认');
    }),
    'POST fde/cases/:id/confirm': step('owner', ['quoted'], (one, { user, body }) => {
      const { quote } = one;
      if (!quote) return refuse(409, '还没有可以确认的方案');
      const payerId = body.values.fundingAccountId ? body.id('fundingAccountId') : user.id;
      const payer = payersOf(user.id).find(({ id }) => id === payerId);
      if (payerId !== user.id && !(payer && mayManage(payer, user.id))) refuse(403, '无权使用该团队账户');
      const pledge = purse.pledge(payerId, BigInt(quote.budgetCap), `云 FDE「${one.title}」预算`);
      raise(one, { agreed: quote, payerId, pledge, state: 'active' });
      tell(one, user.id, `确认了方案，预留 ${quote.budgetCap} 积分`);
    }),
    'POST fde/cases/:id/run': step('provider', ['active', 'revision'], (_one, { user, body }) => {
      const { add, finish } = family(privateRuns);
      const run = add(user.id, { agentId: body.id('agentId'), instruction: body.text('instruction'), status: 'running' });
      clock.after(runTime, () => finish(user.id, run.id, '已按指令完成，请核对后再分享。'));
      return rowOf(run);
    }),
    'POST fde/cases/:id/note': step('provider', working, (one, call) => {
      const content = contentIn(call);
      learning(one.ownerId).unshift({ id: newId(), kind: call.body.text('kind'), content });
      raise(one);
      tell(one, call.user.id, `：${content}`);
    }),
    'POST fde/cases/:id/deliver': step('provider', ['active', 'revision'], moved('trial', '提交了交付')),
    'POST fde/cases/:id/trial': step('owner', ['trial'], moved('followup', '反馈了试用', 3_000)),
    'POST fde/cases/:id/followup': step('provider', ['followup'], moved('acceptance', '完成了回访', 3_000)),
    'POST fde/cases/:id/revise': step('owner', ['trial', 'followup', 'acceptance'], moved('revision', '请求修正', 3_000)),
    'POST fde/cases/:id/accept': step('owner', ['acceptance'], (one, call) => {
      if (pendingRefundOf(one)) refuse(409, '退款正在审核，暂不能验收');
      const content = contentIn(call);
      settle(one, BigInt(one.agreed?.servicePoints ?? 0));
      raise(one, { state: 'completed' });
      tell(one, call.user.id, `确认事情办成：${content}`);
    }),
    'POST fde/cases/:id/cancel': step('owner', ['matching', 'clarifying', 'quoted'], (one, call) => {
      if ((one.pledge?.left() ?? 0n) > 0n) refuse(409, '已预留预算，请申请退款或争议');
      const content = contentIn(call);
      raise(one, { state: 'cancelled' });
      tell(one, call.user.id, `取消了服务：${content}`);
    }),
    'POST fde/cases/:id/dispute': step('both', open, (one, call) => {
      moved('disputed', '申请争议处理')(one, call);
      inDemo(20_000, () => decideDispute(one, priceOf(one) / 2n));
    }),
    'POST fde/cases/:id/handoff': step('both', open, (one, call) => {
      const reason = contentIn(call);
      const incomingId = [...eligible].find((userId) => userId !== one.providerId && userId !== one.ownerId);
      if (!incomingId) return refuse(409, '暂无可以接任的云 FDE');
      handoffs.push({ id: newId(), of: one, reason, incomingId, accepted: new Set(), version: 1 });
      raise(one);
      tell(one, call.user.id, `请求换人：${reason}`);
    }),
    'POST fde/handoffs/:id/confirm': once('requestId', ({ user, path, body }) => {
      const handoff = found(
        handoffs.find(({ id }) => id === path.id('id')),
        '交接不存在',
      );
      const { of, incomingId, accepted } = handoff;
      const parties = [of.ownerId, of.providerId, incomingId];
      if (!parties.includes(user.id)) refuse(403, '只有交接三方可以确认');
      expectVersion(handoff.version, body.number('expectedVersion'));
      accepted.add(user.id);
      handoff.version += 1;
      if (parties.every((userId) => userId && accepted.has(userId))) {
        const talk = talkOf(of.conversationId);
        conversations.join(talk, incomingId, 'member', 0n);
        raise(of, { providerId: incomingId });
        tell(of, 0n, '已更换负责人');
      }
    }),
    'POST fde/cases/:id/refunds': step('owner', [...open, 'completed'], (one, { user, body }) => {
      const amount = BigInt(body.number('points'));
      if (pendingRefundOf(one) || amount < 1n || amount > priceOf(one) - refundedOf(one)) refuse(409, '可申请的退款积分已变化，请刷新');
      one.refunds.unshift({ id: newId(), points: amount, reason: body.text('reason').trim(), state: 'pending' });
      raise(one);
      tell(one, user.id, `申请退回 ${amount} 积分`);
      inDemo(8_000, () => decideRefund(one, true, '依据成立'));
    }),

    'GET fde/settlements': ({ user }) => {
      const rows = cases.filter(({ providerId, charge }) => providerId === user.id && charge);
      return {
        summary: {
          ...{
            pendingReleasePoints: Number(pendingOf(user.id)),
            availablePoints: Number(ledger.balanceOf(`earned ${user.id}`)),
            heldPoints: 0,
          },
          ...{ refundDebtPoints: Number(ledger.owedBy(user.id)), walletHeldPoints: 0, walletUncoveredPoints: 0 },
        },
        list: rows.toReversed().map((one) => {
          const net = (one.charge?.points ?? 0n) - refundedOf(one);
          const [income, fee] = [Number(providerPart(net)), Number(net - providerPart(net))];
          const isReleased = one.charge?.isReleased === true;
          return {
            ...{ case_id: one.id, title: one.title, provider_net_points: income, platform_net_points: fee },
            ...{ provider_pending_points: isReleased ? 0 : income, provider_available_points: isReleased ? income : 0 },
            ...{ platform_pending_points: isReleased ? 0 : fee, platform_available_points: isReleased ? fee : 0 },
            release_at: one.charge && timeText(one.charge.releaseAt),
          };
        }),
      };
    },
    'GET fde/points/preview': ({ query }) => {
      const amount = query.number('amount');
      if (!Number.isInteger(amount) || amount < 1) refuse(400, '请填写整数积分');
      return { points: amount, amount: yuanText(BigInt(amount)), policyVersion };
    },
    'POST fde/points/purchase': once('requestId', ({ user, body }) => {
      if (body.text('policyVersion') !== policyVersion) refuse(409, '兑换规则已更新，请重新预览');
      purse.buy(user.id, user.id, BigInt(body.number('points')));
      return { message: '积分已到账。' };
    }),
    'POST fde/points/redeem': once('requestId', ({ user, body }) => {
      if (body.text('policyVersion') !== policyVersion) refuse(409, '兑换规则已更新，请重新预览');
      const amount = BigInt(body.number('points'));
      ledger.move(`earned ${user.id}`, `available ${user.id}`, amount, { type: 'points', id: user.id, title: '服务收益兑换' });
      return { message: '收益已兑换到钱包。' };
    }),
    'GET fde/points/purchases/:id/refund-preview': ({ user, path, query }) => {
      const purchase = purse.purchaseOf(path.id('id'));
      if (purchase.payerId !== user.id) refuse(403, '只能退回自己购买的积分');
      const amount = BigInt(query.number('points'));
      if (amount < 1n || amount > purse.refundableOf(purchase)) refuse(409, '可退积分不足');
      return { purchaseId: purchase.id, points: Number(amount), amount: yuanText(amount), expectedVersion: purchase.version };
    },
    'POST fde/points/purchases/:id/refund': once('requestId', ({ user, path, body }) => {
      const purchase = purse.purchaseOf(path.id('id'));
      if (purchase.payerId !== user.id) refuse(403, '只能退回自己购买的积分');
      expectVersion(purchase.version, body.number('expectedVersion'));
      purse.refund(purchase, BigInt(body.number('points')));
      return { message: '已退回原付款钱包。' };
    }),
    'POST fde/points/repay': once('requestId', ({ user, body }) => {
      ledger.repay(user.id, BigInt(body.number('points')));
      return { message: '已归还。' };
    }),

    'POST fde/certification': once('requestId', ({ user, body }) => {
      const own = certificationOf(user.id);
      expectVersion(own.version, body.number('expectedVersion'));
      if (!body.text('certificateNumber').trim() || !body.text('holderName').trim()) refuse(400, '请填写证书编号和持证人');
      Object.assign(own, { external: 'pending', version: own.version + 1 });
      inDemo(8_000, () => certify(user.id, 'external', 'approved'));
      return { message: '证书已提交，等待核验。' };
    }),
    'POST fde/exam': once('requestId', (call) => {
      const own = certificationOf(call.user.id);
      expectVersion(own.version, call.body.number('expectedVersion'));
      if (own.external !== 'approved') refuse(409, '请先通过外部证书核验');
      Object.assign(own, { platform: 'submitted', version: own.version + 1 });
      inDemo(8_000, () => certify(call.user.id, 'platform', 'approved'));
      return { message: '场景实操已提交，等待评审。' };
    }),

    'GET fde/directory': ({ user }) => {
      const own = talks().filter(({ members }) => members.has(user.id));
      const asCustomer = own.filter((talk) => talk.customerId === user.id && providerIn(talk));
      const asProvider = own.filter((talk) => providerIn(talk) === user.id);
      return {
        market: [...eligible].filter((userId) => userId !== user.id).map(providerRow),
        mine: asCustomer.map((talk) => ({ ...providerRow(providerIn(talk) ?? 0n), conversationId: talk.id })),
        projects: ownCasesOf(user.id).map((one) => ({
          ...{ caseId: one.id, title: one.title, state: one.state, taskId: one.taskId, providerName: nameOf(one.providerId) },
          ...{ deliverables: one.deliverables, description: one.goal, conversationId: one.conversationId, demo: 0 },
          viewerRole: one.providerId === user.id ? 'provider' : 'owner',
        })),
        clients: asProvider.map((talk) => ({
          ...{
            name: nameOf(talk.customerId),
            avatarUrl: users.get(talk.customerId ?? 0n)?.profile.avatarUrl,
            conversationId: talk.id,
            demo: 0,
          },
          projectCount: cases.filter(({ conversationId }) => conversationId === talk.id).length,
        })),
      };
    },
    'POST fde/directory/providers/:userId/conversation': once('requestId', ({ user, path }) => {
      const providerId = path.id('userId');
      if (!isEligible(providerId) || providerId === user.id) refuse(404, '该云 FDE 暂不接待');
      const known = talks().find((talk) => talk.customerId === user.id && providerIn(talk) === providerId);
      const talk =
        known ??
        conversations.open({ bridgeType: 'service', title: `云 FDE · ${nameOf(providerId)}`, customerId: user.id }, [
          [user.id, 'member'],
          [providerId, 'member'],
        ]);
      return { conversationId: talk.id };
    }),
  };

  return {
    endpoints,
    control: {
      certify,
      decideRefund: (caseId: bigint, isApproved: boolean, answer: string) => decideRefund(caseOf(caseId), isApproved, answer),
      decideDispute: (caseId: bigint, worth: bigint) => decideDispute(caseOf(caseId), worth),
      /** Nobody has taken this need on yet. */
      post(ownerId: bigint, title: string, goal: string): bigint {
        const talk =
          receptionOf(ownerId) ??
          conversations.open({ bridgeType: 'service', title: '云 FDE', customerId: ownerId }, [[ownerId, 'member']]);
        const about = { id: newId(), conversationId: talk.id, ownerId, taskId: newId(), title, goal, deliverables: '' };
        cases.push({ ...about, at: clock.now(), version: 1, state: 'matching', refunds: [] });
        return about.id;
      },
    },
    state: { cases },
  };
}
