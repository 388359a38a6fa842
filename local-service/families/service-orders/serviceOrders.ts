import { fileAnswer, page } from '#local-service/core/answers.ts';
import { type Call, type Core, type Endpoints, once } from '#local-service/core/family.ts';
import { centsOf, yuanText } from '#local-service/core/money.ts';
import { expectVersion, found, refuse } from '#local-service/core/refusal.ts';
import { account } from '#local-service/families/account/account.ts';
import { type Listing, listings, quoteHours } from '#local-service/families/agents/listings.ts';
import { appointments } from '#local-service/families/capabilities/appointments.ts';
import { type Attachment, files } from '#local-service/families/files.ts';
import { identity } from '#local-service/families/identity.ts';
import { payments } from '#local-service/families/money/payments.ts';
import { seedServiceOrders } from './demoOrders.ts';
import {
  arbiterId,
  type Case,
  type Delivery,
  day,
  evidenceTime,
  isOverdue,
  isRunning,
  isUnderWay,
  openCaseOf,
  openRevisionOf,
  type Quote,
  quoteOf,
  type Run,
  type ServiceOrder,
  stallHours,
} from './records.ts';
import {
  caseEvidenceRow,
  casesRow,
  deliveriesRow,
  disputeRow,
  executionsRow,
  orderRow,
  purchasedAppointmentRow,
  purchasedRow,
  refundRow,
  revisionsRow,
  settlementRow,
} from './rows.ts';

const acceptTime = 3 * day;
const payTime = day;
const startTime = 400;
const runTime = 1_200;

/** Orders of agents' services, from the requirement to the settlement. */
export function serviceOrders(core: Core) {
  const { users, clock, newId, inDemo, family } = core;
  const { listingOf, isOffered, countBy, whenSuspended } = family(listings);
  const money = family(payments);
  const { isBound, requireVerified } = family(identity);
  const { notify } = family(account);
  const { store } = family(files);
  const { boughtBy } = family(appointments);
  const all: ServiceOrder[] = [];

  const orderOf = (id: bigint) =>
    found(
      all.find((order) => order.id === id),
      '订单不存在',
    );
  countBy((listing) => {
    const done = all.filter((order) => order.listing === listing && order.settlement && !order.refund);
    return { count: done.length, cents: done.reduce((sum, { settlement }) => sum + (settlement?.cents ?? 0n), 0n) };
  });

  /** The other side learns what one side has done; both learn what the platform has. */
  function tell(order: ServiceOrder, actorId: bigint, noticeTitle: string, what: string) {
    const name = users.get(actorId)?.profile.nickname ?? '平台';
    for (const userId of [order.buyerId, order.sellerId]) {
      if (userId !== actorId) notify(userId, noticeOf(order, noticeTitle, `${name}${what}`));
    }
  }
  const noticeOf = ({ id, listing }: ServiceOrder, noticeTitle: string, news: string) => ({
    refBizType: 'service_order' as const,
    refBizId: id,
    serviceOrderId: id,
    noticeTitle,
    noticeBody: `「${listing.title}」：${news}。`,
  });

  const raise = (order: ServiceOrder, change: Partial<ServiceOrder> = {}) => Object.assign(order, change, { version: order.version + 1 });

  function close(order: ServiceOrder, reason: string, note?: string) {
    if (order.payment?.state === 'pending') money.cancel(order.payment);
    raise(order, { status: 'closed', closing: { reason, note } });
  }
  /** Closes an order that is still where it was when its time is up. */
  const closeAfter = (ms: number, order: ServiceOrder, reason: string, isSame: () => boolean) =>
    clock.after(ms, () => {
      if (!isSame()) return;
      close(order, reason);
      tell(order, 0n, '订单已关闭', '已关闭超时的订单');
    });
  whenSuspended((listing) => {
    for (const order of all) {
      if (order.listing === listing && order.status !== 'paid' && order.status !== 'closed') close(order, 'platform_suspended');
    }
  });

  function request(buyerId: bigint, listing: Listing, requirement: string, inputs?: ServiceOrder['inputs']): ServiceOrder {
    const { ownerUserId: sellerId } = listing.agent;
    if (!isOffered(listing)) refuse(409, '该服务已下架或暂停');
    if (sellerId === buyerId) refuse(403, '不能购买自己的智能体服务');
    const order: ServiceOrder = {
      id: newId(),
      listing,
      buyerId,
      sellerId,
      requirement,
      inputs,
      createdAt: clock.now(),
      version: 0,
      status: 'requested',
      quotes: [],
      quoteUntil: clock.now() + quoteHours * 3_600_000,
      runs: [],
      deliveries: [],
      revisions: [],
      cases: [],
      caseEvents: [],
    };
    all.push(order);
    closeAfter(quoteHours * 3_600_000, order, 'quote_timeout', () => order.status === 'requested');
    tell(order, buyerId, '新的服务需求待报价', '提交了需求');
    return order;
  }

  function quote(order: ServiceOrder, terms: Omit<Quote, 'version'>) {
    const added = { ...terms, version: order.quotes.length + 1 };
    order.quotes.push(added);
    raise(order, { status: 'quoted' });
    const isSame = () => order.status === 'quoted' && quoteOf(order) === added;
    closeAfter(terms.validUntil - clock.now(), order, 'quote_expired', isSame);
    tell(order, order.sellerId, '收到服务报价', `报价 ¥${yuanText(terms.cents)}`);
  }

  function confirm(order: ServiceOrder) {
    raise(order, { status: 'awaiting_payment', confirmedAt: clock.now(), payUntil: clock.now() + payTime });
    closeAfter(payTime, order, 'payment_timeout', () => order.status === 'awaiting_payment');
    tell(order, order.buyerId, '报价已确认', '确认了报价，等待付款');
  }

  /** The payment of an order. When an earlier one has expired there is a new one. */
  function paymentFor(order: ServiceOrder) {
    const { payment, buyerId, id, listing } = order;
    const agreed = quoteOf(order);
    if (payment && money.isPayable(payment)) return payment;
    if (!agreed || order.status !== 'awaiting_payment') return refuse(409, '订单当前不能付款');
    order.payment = money.open({
      payerId: buyerId,
      cents: agreed.cents,
      about: { type: 'service_order', id, title: listing.title },
      onPaid() {
        raise(order, { status: 'paid', deliverUntil: clock.now() + agreed.deliveryDays * day });
        tell(order, buyerId, '服务订单已付款', '已付款，可以开始执行');
      },
    });
    return order.payment;
  }

  /** The agent works by itself. */
  function run(order: ServiceOrder, technicalAttempt = 1): Run {
    const now = clock.now();
    const attempt = (order.runs.at(-1)?.attempt ?? 0) + 1;
    const started: Run = {
      ...{ id: newId(), attempt, technicalAttempt, createdAt: now, changedAt: now },
      ...{ status: 'queued', result: '', artifacts: [] },
    };
    order.runs.push(started);
    clock.after(startTime, () => moveRun(started, 'queued', 'running'));
    clock.after(startTime + runTime, () => finishRun(order, started));
    return started;
  }
  function finishRun(order: ServiceOrder, started: Run) {
    if (!moveRun(started, 'running', 'result_ready')) return;
    const { attempt } = started;
    started.result = `已按需求完成第 ${attempt} 次执行，请核对成果后正式交付。`;
    started.artifacts = [
      artifact(order, `成果-${attempt}.md`, order.requirement),
      artifact(order, `执行记录-${attempt}.txt`, started.result),
    ];
    notify(order.sellerId, noticeOf(order, '执行结果已生成', '智能体已完成执行，请核对成果后交付'));
  }
  function breakOff({ runs }: ServiceOrder, result: string) {
    const newest = runs.at(-1);
    if (newest && isRunning(newest)) Object.assign(newest, { status: 'failed', changedAt: clock.now(), result });
  }
  function moveRun(run: Run, from: Run['status'], to: Run['status']): boolean {
    if (run.status !== from) return false;
    Object.assign(run, { status: to, changedAt: clock.now() });
    return true;
  }
  const artifact = ({ sellerId }: ServiceOrder, name: string, text: string): Attachment =>
    store(sellerId, { name, mimeType: 'text/plain', bytes: new TextEncoder().encode(text) as Uint8Array<ArrayBuffer> });

  function deliver(order: ServiceOrder, summary: string, sent: readonly Attachment[]): Delivery {
    const now = clock.now();
    const delivery: Delivery = {
      ...{ id: newId(), version: order.deliveries.length + 1 },
      ...{ summary, files: sent, autoAcceptAt: now + acceptTime },
    };
    order.deliveries.push(delivery);
    const revision = openRevisionOf(order);
    if (revision) revision.status = 'delivered';
    raise(order);
    clock.after(acceptTime, () => acceptLate(order, delivery));
    tell(order, order.sellerId, '服务交付待验收', `提交了第 ${delivery.version} 版交付`);
    return delivery;
  }

  /** Nobody has looked at the latest delivery, and nothing else is open about it. */
  function acceptLate(order: ServiceOrder, delivery: Delivery) {
    if (delivery !== order.deliveries.at(-1) || !isUnderWay(order) || openRevisionOf(order) || clock.now() < delivery.autoAcceptAt) return;
    accept(order, delivery);
    tell(order, 0n, '服务交付已自动验收', '已自动验收并结算');
  }

  function accept(order: ServiceOrder, delivery: Delivery) {
    const { payment, sellerId } = order;
    if (!payment) return;
    delivery.acceptance = { id: newId(), at: clock.now() };
    raise(order, { settlement: money.settle(payment, payment.cents, sellerId) });
  }

  function refundAll(order: ServiceOrder, kind: 'overdue' | 'seller_unable') {
    const { payment } = order;
    if (!payment) return;
    raise(order, { refund: { record: money.refund(payment, payment.cents), kind } });
  }

  function openCase(order: ServiceOrder, delivery: Delivery, actorId: bigint, reason: string): Case {
    const { payment } = order;
    if (!payment) return refuse(409, '订单尚未付款');
    const now = clock.now();
    const archive = { id: newId(), description: `第 ${delivery.version} 版交付与付款记录`, at: now };
    const opened: Case = {
      ...{ id: newId(), actorId, reason, delivery, at: now, release: money.freeze(payment, payment.cents) },
      ...{ evidence: [archive], state: 'evidence_collecting' },
    };
    order.cases.push(opened);
    order.caseEvents.push({ caseId: opened.id, type: 'opened', reason, actorId, at: now });
    raise(order);
    clock.after(evidenceTime, () => seal(order, opened));
    inDemo(90_000, () => seal(order, opened));
    tell(order, actorId, '服务订单发起了争议', '发起了争议，款项已冻结');
    return opened;
  }
  function seal(order: ServiceOrder, opened: Case) {
    if (opened.state !== 'evidence_collecting') return;
    opened.state = 'evidence_closed';
    inDemo(30_000, () => decide(order, (order.payment?.cents ?? 0n) / 2n, '双方各有不足，按完成的部分结算。'));
  }

  /** The platform's word: so much goes back, the rest to the seller. */
  function decide(order: ServiceOrder, refunded: bigint, reason: string) {
    const opened = openCaseOf(order) ?? refuse(409, '没有正在进行的争议');
    const { payment, sellerId } = order;
    if (!payment || refunded < 0n || refunded > payment.cents) return refuse(400, '退款金额超出订单金额');
    opened.release();
    Object.assign(opened, { state: 'resolved', decision: { refunded, reason } });
    order.caseEvents.push({ caseId: opened.id, type: 'resolved', reason, actorId: arbiterId, at: clock.now() });
    if (refunded < payment.cents) order.settlement = money.settle(payment, payment.cents - refunded, sellerId);
    if (refunded > 0n) order.refund = { record: money.refund(payment, refunded), kind: 'dispute' };
    raise(order);
    tell(order, 0n, '服务订单争议已裁决', `已裁决：退还买家 ¥${yuanText(refunded)}`);
  }

  const pay = (order: ServiceOrder) => money.control.pay(paymentFor(order).id);
  /** The agent has worked, and its owner has delivered what it made. */
  function deliverWork(order: ServiceOrder, summary: string) {
    const done = run(order);
    moveRun(done, 'queued', 'running');
    finishRun(order, done);
    deliver(order, summary, done.artifacts);
  }
  seedServiceOrders(core, {
    request,
    quote,
    confirm,
    pay,
    deliver: deliverWork,
    accept(order) {
      const latest = order.deliveries.at(-1);
      if (latest) accept(order, latest);
    },
  });

  const orderIn = ({ user, path }: Call) => {
    const order = orderOf(path.id('id'));
    return [order.buyerId, order.sellerId].includes(user.id) ? order : refuse(403, '无权访问该订单');
  };

  type Side = 'buyer' | 'seller' | 'both';
  /** A write of one side, based on the order as that side has read it. */
  const write = (side: Side, answer: (order: ServiceOrder, call: Call) => unknown) =>
    once('requestId', (call) => {
      const order = orderIn(call);
      if (side !== 'both' && order[`${side}Id`] !== call.user.id) refuse(403, side === 'buyer' ? '只有买家可以操作' : '只有卖家可以操作');
      expectVersion(order.version, call.body.number('expectedVersion'));
      return answer(order, call);
    });
  const expectStatus = (order: ServiceOrder, ...statuses: readonly ServiceOrder['status'][]) => {
    if (!statuses.includes(order.status)) refuse(409, '订单状态已变化，请刷新');
  };
  const expectUnderWay = (order: ServiceOrder) => {
    if (!isUnderWay(order)) refuse(409, '订单当前不能进行该操作，请刷新');
  };
  const expectIdle = ({ runs }: ServiceOrder) => {
    if (runs.some(isRunning)) refuse(409, '执行尚未结束，请稍后');
  };
  const textIn = ({ body }: Call, name: string, least: number, most: number) => {
    const text = body.text(name, '').trim();
    return text.length >= least && text.length <= most ? text : refuse(400, `请填写 ${least} 至 ${most} 字的内容`);
  };
  const latestIn = (order: ServiceOrder, { body }: Call) => {
    const latest = order.deliveries.at(-1);
    return latest?.id === body.id('deliveryId') ? latest : refuse(409, '交付版本已变化，请刷新');
  };

  function readinessOf(order: ServiceOrder, userId: bigint): string {
    if (order.payment?.state === 'paid') return 'payment_already_verified';
    if (userId !== order.buyerId) return 'buyer_only';
    if (order.status !== 'awaiting_payment') return 'order_not_payable';
    if (!money.channel.nativeReady) return money.channel.reason || 'checkout_not_released';
    if (!isBound(userId)) return 'buyer_openid_missing';
    return order.payment && money.isPayable(order.payment) ? 'ready' : 'payment_intent_missing';
  }

  /** What waits for somebody, by the side on which they stand. */
  const waitsFor = {
    buyer(order: ServiceOrder) {
      if (order.status === 'quoted') return '待确认报价';
      if (order.status === 'awaiting_payment') return '待付款';
      return isUnderWay(order) && order.deliveries.length > 0 && !openRevisionOf(order) ? '待验收' : '';
    },
    seller(order: ServiceOrder) {
      if (order.status === 'requested') return '待报价';
      if (!isUnderWay(order)) return '';
      if (openRevisionOf(order)?.status === 'requested') return '待处理修订';
      const newest = order.runs.at(-1);
      if (!newest || newest.status === 'failed') return '待启动执行';
      const isDelivered = order.deliveries.length > 0 && !openRevisionOf(order);
      return newest.status === 'result_ready' && !isDelivered ? '待交付' : '';
    },
  };
  const todoOf = (side: 'buyer' | 'seller', userId: bigint) => ({
    items: all
      .filter((order) => order[`${side}Id`] === userId)
      .map((order) => ({ serviceOrderId: order.id, label: waitsFor[side](order) }))
      .filter(({ label }) => label),
  });

  const caseIn = (order: ServiceOrder, { path }: Call) =>
    found(
      order.cases.find(({ id }) => id === path.id('caseId')),
      '申请记录不存在',
    );
  const fileIn = (sent: readonly Attachment[], { path }: Call) => {
    const { bytes, name } = found(sent[path.number('index')], '文件不存在');
    return fileAnswer(bytes, 'application/octet-stream', name);
  };

  const base = 'aiagent/service-order';
  const endpoints: Endpoints = {
    [`GET ${base}/page`]: ({ user, query }) =>
      page(
        all
          .filter(({ buyerId, sellerId }) => buyerId === user.id || sellerId === user.id)
          .toReversed()
          .map(orderRow),
        query,
      ),
    [`GET ${base}/todo`]: ({ user }) => {
      const [buyer, seller] = [todoOf('buyer', user.id), todoOf('seller', user.id)];
      return { buyer, seller, total: buyer.items.length + seller.items.length };
    },
    [`GET ${base}/:id`]: (call) => orderRow(orderIn(call)),
    [`POST ${base}`]: once('requestId', (call) => {
      const listing = listingOf(call.body.id('listingId'));
      const isOutside = listing.agent.executionType !== 'codex_local';
      if (isOutside && !call.body.flag('thirdPartyDisclosureConfirmed', false)) refuse(400, '请先确认资料去向');
      return orderRow(request(call.user.id, listing, textIn(call, 'requirement', 1, 6_000), call.body.record('inputs', undefined)?.values));
    }),
    [`POST ${base}/:id/quote`]: write('seller', (order, call) => {
      const { body } = call;
      requireVerified(call.user);
      expectStatus(order, 'requested', 'quoted');
      quote(order, {
        cents: centsOf(Number(body.text('amount'))),
        validUntil: body.number('validUntil') * 1_000,
        deliveryDays: body.number('deliveryDays'),
        includedRevisions: body.number('includedRevisions'),
        acceptanceCriteria: textIn(call, 'acceptanceCriteria', 1, 6_000),
      });
      return orderRow(order);
    }),
    [`POST ${base}/:id/confirm`]: write('buyer', (order, { body }) => {
      expectStatus(order, 'quoted');
      if (quoteOf(order)?.version !== body.number('quoteVersion')) refuse(409, '报价已更新，请核对后确认');
      confirm(order);
      return orderRow(order);
    }),
    [`POST ${base}/:id/decline`]: write('seller', (order, { body }) => {
      expectStatus(order, 'requested', 'quoted');
      close(order, 'declined', body.text('reason', '').trim() || undefined);
      tell(order, order.sellerId, '服务需求已婉拒', '婉拒了需求');
      return orderRow(order);
    }),
    [`POST ${base}/:id/withdraw`]: write('buyer', (order) => {
      expectStatus(order, 'requested', 'quoted', 'awaiting_payment');
      close(order, 'withdrawn');
      tell(order, order.buyerId, '服务需求已撤回', '撤回了需求');
      return orderRow(order);
    }),

    [`GET ${base}/:id/checkout-readiness`]: (call) => {
      const reason = readinessOf(orderIn(call), call.user.id);
      return { paymentAvailable: reason === 'ready' || reason === 'payment_intent_missing', reason };
    },
    [`POST ${base}/:id/payment-intent`]: (call) => {
      const order = orderIn(call);
      expectVersion(order.version, call.body.number('expectedVersion'));
      paymentFor(order);
    },
    [`POST ${base}/:id/checkout`]: (call) => {
      const order = orderIn(call);
      if (order.payment?.state === 'paid') return { alreadyPaid: true, paymentVerified: true };
      if (order.buyerId !== call.user.id) refuse(403, '只有买家可以付款');
      expectVersion(order.version, call.body.number('expectedVersion'));
      return { alreadyPaid: false, paymentVerified: false, codeUrl: money.codeOf(paymentFor(order)).code_url };
    },

    [`GET ${base}/:id/execution`]: (call) => executionsRow(orderIn(call)),
    [`GET ${base}/:id/external-execution`]: (call) => {
      const { listing, runs } = orderIn(call);
      const { executionType } = listing.agent;
      const states = { queued: 'submitting', running: 'running', failed: 'failed', result_ready: 'succeeded' };
      const outside = executionType === 'codex_local' ? [] : runs.toReversed();
      return {
        list: outside.map(({ id, status, result }) => ({
          ...{ id, executionType, state: states[status], remoteId: `run-${id}` },
          ...{ costJson: { total_tokens: 1_200, total_price: '0.36', currency: 'CNY' }, result },
        })),
      };
    },
    [`POST ${base}/:id/execution`]: write('seller', (order) => {
      expectUnderWay(order);
      if (order.runs.length > 0) refuse(409, '执行已开始，请刷新');
      raise(order);
      return { attempt: run(order).attempt };
    }),
    [`POST ${base}/:id/invoke`]: write('buyer', (order) => {
      expectUnderWay(order);
      if (order.runs.length > 0) refuse(409, '执行已开始，请刷新');
      raise(order);
      return { attempt: run(order).attempt };
    }),
    [`POST ${base}/:id/execution/retry`]: write('seller', (order, { body }) => {
      expectUnderWay(order);
      const failed = order.runs.at(-1);
      if (failed?.status !== 'failed' || failed.technicalAttempt >= 3) return refuse(409, '当前不能重试执行');
      if (failed.attempt !== body.number('expectedAttempt')) refuse(409, '执行记录已更新，请刷新');
      const again = run(order, failed.technicalAttempt + 1);
      const revision = openRevisionOf(order);
      if (revision?.run === failed) revision.run = again;
      raise(order);
      return { attempt: again.attempt };
    }),
    [`GET ${base}/:id/execution/:executionId/artifacts`]: (call) => {
      const order = orderIn(call);
      if (order.sellerId !== call.user.id) refuse(403, '只有卖家可以查看执行产物');
      const { artifacts } = found(
        order.runs.find(({ id }) => id === call.path.id('executionId')),
        '执行记录不存在',
      );
      return { list: artifacts.map(({ id, name }) => ({ attachmentId: id, name })) };
    },

    [`GET ${base}/:id/deliveries`]: (call) => deliveriesRow(orderIn(call)),
    [`POST ${base}/:id/delivery`]: write('seller', (order, call) => {
      const { body } = call;
      expectUnderWay(order);
      if (order.deliveries.length !== body.number('expectedDeliveryVersion')) refuse(409, '交付版本已变化，请刷新');
      const result = order.runs.at(-1);
      if (result?.status !== 'result_ready' || result.id !== body.id('executionId')) return refuse(409, '执行结果已更新，请重新选择产物');
      const revision = openRevisionOf(order);
      if (revision && revision.run !== result) refuse(409, '请先完成本轮修订');
      const chosen = body.ids('artifactIds').map((id) =>
        found(
          result.artifacts.find((file) => file.id === id),
          '执行产物不存在',
        ),
      );
      const { id, version } = deliver(order, textIn(call, 'summary', 1, 6_000), chosen);
      return { deliveryId: id, deliveryVersion: version, orderVersion: order.version, status: 'submitted', settled: false };
    }),
    [`POST ${base}/:id/delivery/:deliveryVersion/accept`]: write('buyer', (order, call) => {
      expectUnderWay(order);
      const latest = latestIn(order, call);
      if (latest.version !== call.path.number('deliveryVersion')) refuse(409, '交付版本已变化，请刷新');
      if (openRevisionOf(order)) refuse(409, '修订尚未交付，暂不能验收');
      accept(order, latest);
      tell(order, order.buyerId, '服务交付已验收', '验收了交付，款项已结算');
      return {
        ...{ deliveryId: latest.id, deliveryVersion: latest.version, acceptanceId: latest.acceptance?.id },
        ...{ orderVersion: order.version, status: 'accepted_pending_settlement', settled: false },
      };
    }),
    [`GET ${base}/:id/delivery/:deliveryVersion/files/:index`]: (call) => {
      const { deliveries } = orderIn(call);
      return fileIn(found(deliveries[call.path.number('deliveryVersion') - 1], '交付不存在').files, call);
    },
    [`GET ${base}/:id/settlement`]: (call) => settlementRow(orderIn(call)),

    [`GET ${base}/:id/revisions`]: (call) => revisionsRow(orderIn(call)),
    [`POST ${base}/:id/revision`]: write('buyer', (order, call) => {
      expectUnderWay(order);
      expectIdle(order);
      const delivery = latestIn(order, call);
      const round = order.revisions.length + 1;
      if (openRevisionOf(order) || round > (quoteOf(order)?.includedRevisions ?? 0)) refuse(409, '约定的修订次数已用完，或上一轮尚未交付');
      const instruction = textIn(call, 'instruction', 1, 6_000);
      const stallsAt = clock.now() + stallHours * 3_600_000;
      const revision = { id: newId(), round, delivery, instruction, stallsAt, status: 'requested' as const };
      order.revisions.push(revision);
      raise(order);
      tell(order, order.buyerId, '买家申请修订', `申请了第 ${round} 轮修订`);
      return { revisionId: revision.id, round, status: 'requested', orderVersion: order.version, charged: false };
    }),
    [`POST ${base}/:id/revision/:revisionId/start`]: write('seller', (order, { path }) => {
      expectUnderWay(order);
      expectIdle(order);
      const revision = openRevisionOf(order);
      if (revision?.id !== path.id('revisionId') || revision.status !== 'requested') return refuse(409, '修订状态已变化，请刷新');
      const started = run(order);
      Object.assign(revision, { status: 'started', run: started });
      raise(order);
      return {
        ...{ revisionId: revision.id, round: revision.round, status: 'queued', orderVersion: order.version, charged: false },
        ...{ executionId: started.id, attempt: started.attempt, technicalAttempt: 1 },
      };
    }),

    [`GET ${base}/:id/cases`]: (call) => casesRow(orderIn(call), clock.now()),
    [`POST ${base}/:id/case`]: write('both', (order, call) => {
      expectUnderWay(order);
      const revision = openRevisionOf(order);
      const hasStalled = revision !== undefined && revision.stallsAt <= clock.now() && order.buyerId === call.user.id;
      if (!hasStalled) expectIdle(order);
      breakOff(order, '买家发起争议，本轮修订执行已取消。');
      const { id } = openCase(order, latestIn(order, call), call.user.id, textIn(call, 'reason', 4, 500));
      return { caseId: id, type: 'dispute', status: 'open', orderVersion: order.version, refunded: false, settled: false };
    }),
    [`POST ${base}/:id/case/:caseId/withdraw`]: write('both', (order, call) => {
      const opened = caseIn(order, call);
      if (opened.actorId !== call.user.id || opened.state !== 'evidence_collecting') refuse(409, '当前不能撤回该申请');
      const reason = textIn(call, 'reason', 4, 500);
      opened.release();
      opened.state = 'withdrawn';
      order.caseEvents.push({ caseId: opened.id, type: 'withdrawn', reason, actorId: call.user.id, at: clock.now() });
      raise(order);
      acceptLate(order, opened.delivery);
      tell(order, call.user.id, '服务订单争议已撤回', '撤回了争议');
      return { caseId: opened.id, type: 'dispute', status: 'withdrawn', orderVersion: order.version, refunded: false, settled: false };
    }),
    [`GET ${base}/:id/case/:caseId/evidence`]: (call) => {
      const order = orderIn(call);
      return caseEvidenceRow(order, caseIn(order, call));
    },
    [`GET ${base}/:id/case/:caseId/evidence/files/:index`]: (call) => fileIn(caseIn(orderIn(call), call).delivery.files, call),
    [`GET ${base}/:id/dispute`]: (call) => disputeRow(orderIn(call), call.user.id),
    [`POST ${base}/:id/dispute/evidence`]: once('requestId', (call) => {
      const opened = openCaseOf(orderIn(call));
      if (opened?.state !== 'evidence_collecting') return refuse(409, '当前争议阶段已结束证据追加');
      const fileUrl = call.body.text('fileUrl', undefined);
      if (fileUrl !== undefined && !/^https:\/\/\S+$/i.test(fileUrl)) refuse(400, '附件须为 https 地址');
      const description = textIn(call, 'statement', 4, 500);
      opened.evidence.push({ id: newId(), userId: call.user.id, description, fileUrl, at: clock.now() });
    }),

    [`GET ${base}/:id/refund`]: (call) => refundRow(orderIn(call), call.user.id, clock.now()),
    [`POST ${base}/:id/refund/overdue`]: write('buyer', (order) => {
      expectUnderWay(order);
      if (!isOverdue(order, clock.now())) refuse(409, '交付截止时间未到');
      refundAll(order, 'overdue');
      tell(order, order.buyerId, '服务订单逾期退款', '申请了逾期退款');
    }),
    [`POST ${base}/:id/refund/seller-unable`]: write('seller', (order, call) => {
      expectUnderWay(order);
      if (order.deliveries.length > 0) refuse(409, '已有交付，不能申报无法履约');
      const reason = textIn(call, 'reason', 4, 500);
      refundAll(order, 'seller_unable');
      tell(order, order.sellerId, '卖家无法履约', `申报无法履约：${reason}，款项将原路退回`);
    }),

    'GET aiagent/purchased/page': ({ user, query }) => {
      const orders = all.filter(({ buyerId, status }) => buyerId === user.id && status === 'paid');
      const bought = [
        ...orders.map((order) => ({ at: order.createdAt, row: purchasedRow(order) })),
        ...boughtBy(user.id).map((appointment) => ({ at: appointment.createdAt, row: purchasedAppointmentRow(appointment) })),
      ];
      return page(
        bought.toSorted((one, other) => other.at - one.at).map(({ row }) => row),
        query,
      );
    },
  };

  return {
    endpoints,
    request,
    control: {
      /** The newest run of an order breaks off. */
      failRun: (id: bigint) => breakOff(orderOf(id), '执行中断，请重试。'),
      deliver: (id: bigint, summary: string) => deliverWork(orderOf(id), summary),
      /** The seller has taken longer for the open revision than was agreed. */
      stallRevision: (id: bigint) => Object.assign(openRevisionOf(orderOf(id)) ?? {}, { stallsAt: clock.now() }),
      /** The platform decides the dispute of an order. */
      decide: (id: bigint, refunded: bigint, reason: string) => decide(orderOf(id), refunded, reason),
      /** Somebody has ordered, agreed on a price with the seller, and paid. */
      buy(buyerId: bigint, listingId: bigint, requirement: string, terms: Omit<Quote, 'version' | 'validUntil'>): bigint {
        const order = request(buyerId, listingOf(listingId), requirement);
        quote(order, { ...terms, validUntil: clock.now() + day });
        confirm(order);
        pay(order);
        return order.id;
      },
      /** The code of an order was scanned. */
      pay: (id: bigint) => pay(orderOf(id)),
    },
    state: { orders: all },
  };
}
