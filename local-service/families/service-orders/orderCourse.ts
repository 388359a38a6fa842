import { day, hour } from '#local-service/core/clock.ts';
import type { Core } from '#local-service/core/family.ts';
import { priceText } from '#local-service/core/money.ts';
import { refuse } from '#local-service/core/refusal.ts';
import { account } from '#local-service/families/account/account.ts';
import { type Listing, listings, quoteHours } from '#local-service/families/agents/listings.ts';
import { type Attachment, files } from '#local-service/families/files.ts';
import { payments } from '#local-service/families/money/payments.ts';
import {
  arbiterId,
  type Case,
  type Delivery,
  evidenceTime,
  isRunning,
  openCaseOf,
  openRevisionOf,
  type Quote,
  quoteOf,
  type Revision,
  type Run,
  type ServiceOrder,
  stallHours,
} from './records.ts';

const acceptTime = 3 * day;
const payTime = day;
const startTime = 400;
const runTime = 1_200;

export type OrderCourse = ReturnType<typeof createOrderCourse>;

/** What happens to an order of an agent's service, from the requirement to the settlement. The seeds go through it too. */
export function createOrderCourse({ users, clock, newId, inDemo, family }: Core) {
  const { isOffered, countBy } = family(listings);
  const money = family(payments);
  const { notify } = family(account);
  const { store } = family(files);
  const all: ServiceOrder[] = [];

  countBy((listing) => {
    const done = all.filter((order) => order.listing === listing && order.settlement && !order.refund);
    return { count: done.length, cents: done.reduce((sum, { settlement }) => sum + (settlement?.cents ?? 0n), 0n) };
  });

  /** Notifies the other side of what one side has done, and both of what the platform has. */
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
  function decline(order: ServiceOrder, note?: string) {
    close(order, 'declined', note);
    tell(order, order.sellerId, '服务需求已婉拒', '婉拒了需求');
  }
  function withdraw(order: ServiceOrder) {
    close(order, 'withdrawn');
    tell(order, order.buyerId, '服务需求已撤回', '撤回了需求');
  }
  /** Closes an order when its time is up, unless it has moved on by then. */
  const closeAfter = (ms: number, order: ServiceOrder, reason: string, isSame: () => boolean) =>
    clock.after(ms, () => {
      if (!isSame()) return;
      close(order, reason);
      tell(order, 0n, '订单已关闭', '已关闭超时的订单');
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
      quoteUntil: clock.now() + quoteHours * hour,
      runs: [],
      deliveries: [],
      revisions: [],
      cases: [],
      caseEvents: [],
    };
    all.push(order);
    closeAfter(quoteHours * hour, order, 'quote_timeout', () => order.status === 'requested');
    tell(order, buyerId, '新的服务需求待报价', '提交了需求');
    return order;
  }

  function quote(order: ServiceOrder, terms: Omit<Quote, 'version'>) {
    const added = { ...terms, version: order.quotes.length + 1 };
    order.quotes.push(added);
    raise(order, { status: 'quoted' });
    const isSame = () => order.status === 'quoted' && quoteOf(order) === added;
    closeAfter(terms.validUntil - clock.now(), order, 'quote_expired', isSame);
    tell(order, order.sellerId, '收到服务报价', `报价 ${priceText(terms.cents)}`);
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

  /** The agent begins to work, or begins again what has failed. */
  function start(order: ServiceOrder, failed?: Run): Run {
    const started = run(order, failed && failed.technicalAttempt + 1);
    const revision = openRevisionOf(order);
    if (failed && revision?.run === failed) revision.run = started;
    raise(order);
    return started;
  }
  /** Adds a run that goes on and ends by itself. */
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
    started.result = `已按需求完成第 ${attempt} 次执行。`;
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
    const delivery: Delivery = { id: newId(), version: order.deliveries.length + 1, summary, files: sent };
    order.deliveries.push(delivery);
    const revision = openRevisionOf(order);
    if (revision) revision.status = 'delivered';
    raise(order);
    giveTime(order, acceptTime, () => acceptLate(order, delivery));
    tell(order, order.sellerId, '服务交付待验收', `提交了第 ${delivery.version} 版交付`);
    return delivery;
  }

  /** The time that somebody had before is over. */
  function giveTime(order: ServiceOrder, ms: number, act?: () => void) {
    order.limit?.hold();
    order.limit = clock.limit(ms, act);
  }

  /** Nobody has looked at the delivery. */
  function acceptLate(order: ServiceOrder, delivery: Delivery) {
    settle(order, delivery);
    tell(order, 0n, '服务交付已自动验收', '已自动验收并结算');
  }
  function accept(order: ServiceOrder, delivery: Delivery) {
    settle(order, delivery);
    tell(order, order.buyerId, '服务交付已验收', '验收了交付，款项已结算');
  }
  function settle(order: ServiceOrder, delivery: Delivery) {
    const { payment, sellerId } = order;
    if (!payment) return;
    order.limit?.hold();
    delivery.acceptance = { id: newId(), at: clock.now() };
    raise(order, { settlement: money.settle(payment, payment.cents, sellerId) });
  }

  function askRevision(order: ServiceOrder, delivery: Delivery, instruction: string): Revision {
    const round = order.revisions.length + 1;
    const revision: Revision = { id: newId(), round, delivery, instruction, status: 'requested' };
    order.revisions.push(revision);
    giveTime(order, stallHours * hour);
    raise(order);
    tell(order, order.buyerId, '买家申请修订', `申请了第 ${round} 轮修订`);
    return revision;
  }
  function startRevision(order: ServiceOrder, revision: Revision): Run {
    const started = run(order);
    Object.assign(revision, { status: 'started', run: started });
    raise(order);
    return started;
  }

  /** Gives the whole payment back: the seller is late, or cannot do the work. */
  function giveBack(order: ServiceOrder, kind: 'overdue' | 'seller_unable', reason = '') {
    const { payment } = order;
    if (!payment) return;
    raise(order, { refund: { record: money.refund(payment, payment.cents), kind } });
    if (kind === 'overdue') tell(order, order.buyerId, '服务订单逾期退款', '申请了逾期退款');
    else tell(order, order.sellerId, '卖家无法履约', `申报无法履约：${reason}，款项将原路退回`);
  }

  function openCase(order: ServiceOrder, delivery: Delivery, actorId: bigint, reason: string): Case {
    const { payment } = order;
    if (!payment) return refuse(409, '订单尚未付款');
    breakOff(order, '买家发起争议，本轮修订执行已取消。');
    const now = clock.now();
    const archive = { id: newId(), description: `第 ${delivery.version} 版交付与付款记录`, at: now };
    const opened: Case = {
      ...{ id: newId(), actorId, reason, delivery, at: now, release: money.freeze(payment, payment.cents) },
      ...{ evidence: [archive], state: 'evidence_collecting' },
    };
    order.cases.push(opened);
    order.limit?.hold();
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

  function withdrawCase(order: ServiceOrder, opened: Case, reason: string) {
    const { id, actorId, release } = opened;
    release();
    opened.state = 'withdrawn';
    order.caseEvents.push({ caseId: id, type: 'withdrawn', reason, actorId, at: clock.now() });
    raise(order);
    order.limit?.goOn();
    tell(order, actorId, '服务订单争议已撤回', '撤回了争议');
  }

  /** The platform's decision: `refunded` goes back to the buyer, the rest to the seller. */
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
    tell(order, 0n, '服务订单争议已裁决', `已裁决：退还买家 ${priceText(refunded)}`);
  }

  const pay = (order: ServiceOrder) => money.control.pay(paymentFor(order).id);
  /** The agent has worked, and its owner has delivered what it made. */
  function deliverWork(order: ServiceOrder, summary: string) {
    const done = run(order);
    moveRun(done, 'queued', 'running');
    finishRun(order, done);
    deliver(order, summary, done.artifacts);
  }

  return {
    all,
    ...{ request, quote, confirm, decline, withdraw, paymentFor, pay },
    ...{ start, breakOff, deliver, deliverWork, accept },
    ...{ askRevision, startRevision, giveBack, openCase, withdrawCase, decide },
  };
}
