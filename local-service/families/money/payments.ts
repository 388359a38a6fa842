import type { Call, Core, Endpoints } from '#local-service/core/family.ts';
import { yuanText } from '#local-service/core/money.ts';
import { found, refuse } from '#local-service/core/refusal.ts';
import { type About, books } from './books.ts';

/** Somebody pays for something. The money waits in the escrow of the order until it is settled or goes back. */
export interface Order {
  readonly id: bigint;
  readonly payerId: bigint;
  readonly cents: bigint;
  readonly about: About;
  /** Tells the payer's page what the order is for. */
  readonly facts: Readonly<Record<string, bigint | string>>;
  readonly createdAt: number;
  readonly payUntil: number;
  readonly onPaid: () => void;
  state: 'pending' | 'paid' | 'cancelled';
  settled: bigint;
  refunded: bigint;
  /** In the escrow, but not to be touched: it is disputed, or on its way back. */
  frozen: bigint;
}

export interface Settlement {
  readonly id: bigint;
  readonly order: Order;
  readonly sellerId: bigint;
  readonly cents: bigint;
  /** The platform's part. */
  readonly fee: bigint;
  readonly at: number;
  /** The entries of the books that paid the seller and the platform. */
  readonly incomeId: bigint;
  readonly feeId: bigint;
  /** What the seller had to give back later. */
  takenBack: bigint;
}

export interface Refund {
  readonly id: bigint;
  readonly order: Order;
  readonly cents: bigint;
  readonly acceptedAt: number;
  arrivedAt?: number;
  /** WeChat has paid it out. */
  readonly arrive: () => void;
}

type NewOrder = Pick<Order, 'payerId' | 'cents' | 'about' | 'onPaid'> & Partial<Pick<Order, 'facts' | 'payUntil'>>;

const payTime = 30 * 60_000;

/** Five of a hundred; half a cent rounds up. */
export const feeOf = (cents: bigint) => (cents * 5n + 50n) / 100n;

/** Orders that are paid in WeChat, and what becomes of their money. For each: paid = settled + refunded + still in escrow. */
export function payments({ clock, newId, inDemo, family }: Core) {
  const { move, takeBack, balanceOf } = family(books);
  const orders = new Map<bigint, Order>();
  const settlements: Settlement[] = [];
  const refunds: Refund[] = [];

  const orderOf = (id: bigint) => found(orders.get(id), '支付单不存在');
  /** All orders for one thing, the newest last. */
  const ordersFor = (type: string, id: bigint) => [...orders.values()].filter(({ about }) => about.type === type && about.id === id);
  const isPayable = ({ state, payUntil }: Order) => state === 'pending' && clock.now() < payUntil;

  function open({ payerId, cents, about, facts = {}, payUntil = Number.POSITIVE_INFINITY, onPaid }: NewOrder): Order {
    if (cents <= 0n) refuse(400, '金额必须大于 0');
    const createdAt = clock.now();
    const times = { createdAt, payUntil: Math.min(createdAt + payTime, payUntil) };
    const sums = { settled: 0n, refunded: 0n, frozen: 0n };
    const order: Order = { id: newId(), payerId, cents, about, facts, onPaid, ...times, state: 'pending', ...sums };
    orders.set(order.id, order);
    return order;
  }

  /** The payer has scanned the code. WeChat may tell it twice. */
  function pay(orderId: bigint) {
    const order = orderOf(orderId);
    if (order.state === 'paid') return;
    if (!isPayable(order)) refuse(409, '支付单已关闭，请重新发起');
    order.state = 'paid';
    move('wechat', `escrow ${order.id}`, order.cents, order.about);
    order.onPaid();
  }

  /** Its payer no longer wants to pay. */
  function cancel(order: Order) {
    if (order.state !== 'pending') refuse(409, '支付单状态已变化，请刷新');
    order.state = 'cancelled';
  }

  /** What is in the escrow and free to go. */
  const restOf = (order: Order) => balanceOf(`escrow ${order.id}`) - order.frozen;

  function expectRest(order: Order, cents: bigint) {
    if (cents <= 0n || cents > restOf(order)) refuse(409, '托管中可用的金额不足');
  }

  /** Keeps a part of the escrow from being touched; returns what frees it. */
  function freeze(order: Order, cents: bigint) {
    expectRest(order, cents);
    let frozen = cents;
    order.frozen += cents;
    return () => {
      order.frozen -= frozen;
      frozen = 0n;
    };
  }

  /** Pays the seller, less the fee. */
  function settle(order: Order, cents: bigint, sellerId: bigint): Settlement {
    expectRest(order, cents);
    const fee = feeOf(cents);
    const { type, id, title } = order.about;
    const about = { type, id, title: `结算收入 · ${title}` };
    const { id: incomeId } = move(`escrow ${order.id}`, `available ${sellerId}`, cents - fee, about);
    const feeId = fee > 0n ? move(`escrow ${order.id}`, 'platform', fee, about).id : incomeId;
    order.settled += cents;
    const settlement: Settlement = { id: newId(), order, sellerId, cents, fee, at: clock.now(), incomeId, feeId, takenBack: 0n };
    settlements.push(settlement);
    return settlement;
  }

  /** Puts settled money back into the escrow, from where it can be refunded. Fee and income are given back alike. */
  function revoke(settlement: Settlement, cents: bigint) {
    const { order, sellerId, takenBack } = settlement;
    if (cents <= 0n || cents > settlement.cents - takenBack) refuse(409, '可追回的金额不足');
    const { type, id, title } = order.about;
    const about = { type, id, title: `退款追回 · ${title}` };
    const fee = feeOf(takenBack + cents) - feeOf(takenBack);
    if (cents > fee) takeBack(sellerId, `escrow ${order.id}`, cents - fee, about);
    if (fee > 0n) move('platform', `escrow ${order.id}`, fee, about);
    settlement.takenBack += cents;
    order.settled -= cents;
  }

  /** Sends money back to where it came from. Until it has arrived it stays in the escrow, out of reach. */
  function refund(order: Order, cents: bigint, onArrived?: () => void): Refund {
    const free = freeze(order, cents);
    const refund: Refund = {
      id: newId(),
      order,
      cents,
      acceptedAt: clock.now(),
      // WeChat may tell it twice.
      arrive() {
        if (refund.arrivedAt) return;
        refund.arrivedAt = clock.now();
        free();
        move(`escrow ${order.id}`, 'wechat', cents, order.about);
        order.refunded += cents;
        onArrived?.();
      },
    };
    refunds.push(refund);
    inDemo(6_000, refund.arrive);
    return refund;
  }

  const orderIn = ({ user, path }: Call) => {
    const order = orderOf(path.id('orderId'));
    return order.payerId === user.id ? order : refuse(403, '无权操作该支付单');
  };

  /** The code that the payer scans. */
  function codeOf(order: Order) {
    const { id, cents } = order;
    if (!isPayable(order)) refuse(409, '支付单已关闭，请重新发起');
    // Whoever is shown the code scans it.
    inDemo(10_000, () => isPayable(order) && pay(id));
    const amounts = { amount: yuanText(cents), payAmountYuan: yuanText(cents) };
    return { orderId: id, tradeType: 'NATIVE', ...amounts, code_url: `weixin://wxpay/bizpayurl?pr=${id}` };
  }

  const endpoints: Endpoints = {
    'GET capability/appointment/payment/readiness': () => ({
      ...{ nativeReady: true, payEnabled: true, liveMode: true, mockPaidEnabled: false, mockRefundEnabled: false },
    }),
    'GET capability/appointment/payment/order/:orderId/pay-params': (call) => codeOf(orderIn(call)),
    'GET payment/order/:orderId': (call) => rowOf(orderIn(call)),
    'GET payment/order/:orderId/pay-params': (call) => codeOf(orderIn(call)),
    'POST payment/order/:orderId/cancel': (call) => cancel(orderIn(call)),
  };

  /** An order as its payer reads it. */
  function rowOf(order: Order) {
    const { id, payerId, facts, cents, state, payUntil } = order;
    return {
      ...facts,
      id,
      ownerUserId: payerId,
      orderAmount: yuanText(cents),
      paymentState: state === 'pending' && !isPayable(order) ? 'expired' : state,
      status: state === 'pending' ? 0 : 1,
      paySecondsLeft: secondsLeft(order),
      payDeadlineEpochSecond: Math.floor(payUntil / 1_000),
      paymentEvidence: state === 'paid' ? 'wechat_receipt' : undefined,
    };
  }

  const secondsLeft = ({ payUntil }: Order) => Math.max(0, Math.floor((payUntil - clock.now()) / 1_000));

  return {
    endpoints,
    codeOf,
    open,
    orderOf,
    ordersFor,
    refundsOf: (order: Order) => refunds.filter((refund) => refund.order === order),
    isPayable,
    secondsLeft,
    rowOf,
    restOf,
    settle,
    revoke,
    refund,
    freeze,
    cancel,
    control: {
      pay,
      /** What is on its way back from this order arrives. */
      refundArrives(orderId: bigint) {
        for (const { order, arrive } of refunds) if (order.id === orderId) arrive();
      },
    },
    state: { orders, settlements, refunds },
  };
}
