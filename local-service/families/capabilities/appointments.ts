import { page } from '#local-service/core/answers.ts';
import { type Call, type Core, type Endpoints, receipt } from '#local-service/core/family.ts';
import { centsOf, yuanText } from '#local-service/core/money.ts';
import { found, refuse } from '#local-service/core/refusal.ts';
import type { User } from '#local-service/core/users.ts';
import { account } from '#local-service/families/account/account.ts';
import { disputes } from '#local-service/families/disputes.ts';
import { identity } from '#local-service/families/identity.ts';
import { im } from '#local-service/families/im/im.ts';
import { payments } from '#local-service/families/money/payments.ts';
import { appointmentRow, extraDays, negotiationRow, refundRow, settlementRow } from './bookingRows.ts';
import {
  type Appointment,
  allowedIn,
  type Booking,
  type DeadlineKind,
  isDisputed,
  isEnded,
  openNegotiationOf,
  type Side,
  type State,
  termsOf,
} from './bookings.ts';
import { capabilities } from './capabilities.ts';
import { seedAppointments } from './demo/bookings.ts';

const hour = 3_600_000;
const day = 24 * hour;
const times = { provider_confirm: 2 * day, reschedule_reply: day, supplement: 3 * day, auto_accept: 3 * day, negotiation: 3 * day };

const endWords: Readonly<Partial<Record<State, string>>> = {
  completed: '已完成',
  refunded: '已退款',
  cancelled: '已取消',
  partially_refunded: '已部分退款',
};

/** Bookings of capabilities, from the payment to the review. */
export function appointments(core: Core) {
  const { users, clock, newId, inDemo, family } = core;
  const { capabilityOf, isBookable, countBy, state } = family(capabilities);
  const money = family(payments);
  const court = family(disputes);
  const { notify } = family(account);
  const { requireVerified } = family(identity);
  const { conversations } = family(im).chat;
  const all: Appointment[] = [];

  const appointmentOf = (id: bigint) =>
    found(
      all.find((appointment) => appointment.id === id),
      '预约不存在',
    );
  const nameOf = (userId: bigint) => users.get(userId)?.profile.nickname;
  const groupOf = ({ id }: Appointment) => conversations.about('appointment', id);
  const titleOf = ({ capability }: Appointment) => capability.snapshot.capabilityName;

  const holder = {
    standingOf(id: bigint) {
      const appointment = appointmentOf(id);
      return { status: endWords[appointment.state] ?? '进行中', readOnly: isEnded(appointment) };
    },
    shownTo(userId: bigint, id: bigint) {
      const appointment = appointmentOf(id);
      sideOf(appointment, userId);
      return { title: titleOf(appointment), summary: appointment.terms.packageName };
    },
  };
  conversations.hold('appointment', holder);
  // A card of an appointment is called an order.
  conversations.hold('order', holder);
  countBy((capability) => {
    const done = all.filter((appointment) => appointment.capability === capability && appointment.state === 'completed');
    return { deliveredCount: done.length, ratings: done.flatMap(({ review }) => (review ? [review.rating] : [])) };
  });

  /** Both sides learn of it: the other one by a notice, all by a line in the group. */
  function tell(appointment: Appointment, actorId: bigint, title: string, what: string) {
    const { id, requesterId, providerId } = appointment;
    const line = `${nameOf(actorId) ?? '平台'}${what}`;
    for (const userId of [requesterId, providerId].filter((userId) => userId !== actorId)) {
      notify(userId, {
        refBizType: 'capability_appointment',
        refBizId: id,
        noticeTitle: title,
        noticeBody: `「${titleOf(appointment)}」：${line}。`,
      });
    }
    const group = groupOf(appointment);
    // What was said before the start has been written down already.
    if (group && clock.now() >= (group.messages.at(-1)?.createdAt ?? 0)) conversations.tell(group, actorId, line);
  }

  function moveTo(appointment: Appointment, state: State, limit?: readonly [DeadlineKind, number]) {
    const now = clock.now();
    const deadline = limit && { kind: limit[0], at: now + limit[1] };
    const isOver = !['reschedule_proposed', 'confirmed', 'delivered', 'supplement_requested'].includes(state);
    const negotiation = isOver && openNegotiationOf(appointment);
    if (negotiation) Object.assign(negotiation, { status: 'closed', decidedAt: now });
    Object.assign(appointment, { state, deadline, changedAt: now, version: appointment.version + 1 });
    if (limit) clock.after(limit[1], () => fallDue(appointment));
  }

  /** Time is up for whoever had to act. Who has missed a delivery is only late: the requester decides. */
  function fallDue(appointment: Appointment) {
    const { deadline } = appointment;
    if (!deadline || deadline.at > clock.now() || isDisputed(appointment) || openNegotiationOf(appointment)) return;
    if (deadline.kind === 'payment') expire(appointment);
    if (deadline.kind === 'provider_confirm') end(appointment, { type: 'provider_timeout' });
    if (deadline.kind === 'reschedule_reply') {
      keepTime(appointment);
      tell(appointment, 0n, '改期未获答复', `保持了原预约时间 ${appointment.expectedTime}：改期没有得到答复`);
    }
    if (deadline.kind === 'auto_accept') accept(appointment, 'auto_accept');
  }

  function expire(appointment: Appointment) {
    if (appointment.state !== 'pending_payment') return;
    appointment.termination = { type: 'payment_timeout', at: clock.now() };
    moveTo(appointment, 'cancelled');
  }

  function book({ id = newId(), requester, capability, expectedTime, ...texts }: Booking): Appointment {
    if (!isBookable(capability)) refuse(409, '服务方完善条款后可预约');
    if (capability.owner === requester) refuse(403, '不能预约自己的能力');
    const terms = termsOf(capability.snapshot.servicePackage);
    const order = money.open({
      payerId: requester.id,
      cents: centsOf(Number(terms.priceAmount)),
      about: { type: 'appointment', id, title: capability.snapshot.capabilityName },
      facts: { businessType: 'capability_appointment', appointmentId: id },
      onPaid() {
        moveTo(appointment, 'awaiting_provider', ['provider_confirm', times.provider_confirm]);
        tell(appointment, requester.id, '新的预约待确认', '已完成付款');
      },
    });
    const now = clock.now();
    const appointment: Appointment = {
      id,
      capability,
      requesterId: requester.id,
      providerId: capability.owner.id,
      terms,
      contactName: requester.profile.nickname,
      contactMobile: requester.mobile,
      message: '',
      serviceMode: 'online',
      ...texts,
      expectedTime,
      createdAt: now,
      changedAt: now,
      order,
      deliveries: [],
      negotiations: [],
      state: 'pending_payment',
      version: 0,
      revisionUsed: 0,
      isExtended: false,
    };
    all.push(appointment);
    moveTo(appointment, 'pending_payment', ['payment', order.payUntil - now]);
    return appointment;
  }

  function confirm(appointment: Appointment) {
    const { id, requesterId, providerId, terms } = appointment;
    moveTo(appointment, 'confirmed', ['delivery', terms.deliveryDays * day]);
    const business = { type: 'appointment', id, title: titleOf(appointment) };
    conversations.open({ bridgeType: 'appointment', title: `${titleOf(appointment)} · 预约群`, business }, [
      [requesterId, 'member'],
      [providerId, 'owner'],
    ]);
    tell(appointment, providerId, '预约已确认', '确认了预约，可以在群里沟通');
  }

  /** The proposal is off the table, and the appointment is where it was. */
  function keepTime(appointment: Appointment) {
    const { from = 'confirmed', deadline } = appointment.reschedule ?? {};
    appointment.reschedule = undefined;
    moveTo(appointment, from, deadline && [deadline.kind, Math.max(0, deadline.at - clock.now())]);
  }

  function deliver(appointment: Appointment, note: string, evidence: object = { attachmentUrls: [], evidenceItems: [] }) {
    appointment.deliveries.push({ note, evidence, at: clock.now() });
    moveTo(appointment, 'delivered', ['auto_accept', times.auto_accept]);
    tell(appointment, appointment.providerId, '预约交付待验收', `提交了交付 V${appointment.deliveries.length}`);
  }

  function requestSupplement(appointment: Appointment, reason: string) {
    Object.assign(appointment, { supplementRequest: reason, revisionUsed: appointment.revisionUsed + 1 });
    moveTo(appointment, 'supplement_requested', ['supplement', times.supplement]);
    tell(appointment, appointment.requesterId, '需要补充交付', `要求补充：${reason}`);
  }

  function accept(appointment: Appointment, type: 'accept' | 'auto_accept' = 'accept') {
    const { order, providerId, requesterId } = appointment;
    appointment.settlement = { record: money.settle(order, order.cents, providerId), type };
    moveTo(appointment, 'completed');
    tell(
      appointment,
      type === 'accept' ? requesterId : 0n,
      '预约已验收',
      type === 'accept' ? '验收了交付，款项已结算' : '已代为验收，款项已结算',
    );
  }

  /** Sends money back, which is done once the channel has paid it out and the books agree. */
  function refund(appointment: Appointment, cents: bigint, state: State, requestKey = '') {
    const record = money.refund(appointment.order, cents, () => inDemo(3_000, () => reconcile(appointment)));
    appointment.refund = { record, requestKey };
    moveTo(appointment, state);
  }

  function reconcile(appointment: Appointment) {
    const { refund, settlement } = appointment;
    if (!refund?.record.arrivedAt || refund.reconciledAt) return;
    refund.reconciledAt = clock.now();
    moveTo(appointment, settlement ? 'partially_refunded' : 'refunded');
    tell(appointment, 0n, '退款已完成', `已退回 ¥${yuanText(refund.record.cents)}`);
  }

  /** Before its end: nothing is paid to the provider, and what was paid goes back. */
  function end(appointment: Appointment, why: Omit<NonNullable<Appointment['termination']>, 'at'>, actorId = 0n, requestKey?: string) {
    appointment.termination = { ...why, at: clock.now() };
    refund(appointment, appointment.order.cents, 'refund_pending', requestKey);
    tell(appointment, actorId, '预约已终止', '终止了预约，款项将原路退回');
  }

  function split(appointment: Appointment, cents: bigint, requestKey: string) {
    const { order, providerId } = appointment;
    const rest = order.cents - cents;
    if (rest > 0n) appointment.settlement = { record: money.settle(order, rest, providerId), type: 'negotiated' };
    else appointment.termination = { type: 'negotiated_refund', at: clock.now() };
    refund(appointment, cents, rest > 0n ? 'partial_refund_pending' : 'refund_pending', requestKey);
  }

  court.whenAsked('capability_appointment', (user, body, reason, remark) => {
    const appointment = appointmentOf(body.id('appointmentId'));
    expectRight(appointment, user, 'open_dispute');
    if (reason.length < 10) refuse(400, '争议原因至少填写 10 个字');
    const { id, order, providerId, deliveries } = appointment;
    appointment.dispute = court.open({
      about: { type: 'appointment', id, title: titleOf(appointment) },
      facts: { businessType: 'capability_appointment', appointmentId: id },
      initiatorId: user.id,
      sellerId: providerId,
      order,
      cents: order.cents,
      reason,
      remark,
      evidenceDays: 7,
      snapshot: { 交付版本: `V${deliveries.length}`, 交付说明: deliveries.at(-1)?.note },
      onWithdrawn: () => fallDue(appointment),
      onDecision({ settlement, refund }) {
        if (settlement) appointment.settlement = { record: settlement, type: 'negotiated' };
        if (refund) appointment.refund = { record: refund, reason, requestKey: '', reconciledAt: clock.now() };
        moveTo(appointment, refund ? (settlement ? 'partially_refunded' : 'refunded') : 'completed');
      },
    });
    return appointment.dispute;
  });

  function sideOf({ requesterId, providerId }: Appointment, userId: bigint): Side {
    if (userId === requesterId) return 'requester';
    return userId === providerId ? 'provider' : refuse(403, '你不是该预约的参与方，无权访问');
  }
  const allowedTo = (appointment: Appointment, userId: bigint) =>
    allowedIn({ appointment, side: sideOf(appointment, userId), userId, now: clock.now() });
  function expectRight(appointment: Appointment, user: User, action: string) {
    if (!allowedTo(appointment, user.id).includes(action)) refuse(409, '当前预约状态不支持该操作，请刷新');
  }

  const appointmentIn = ({ user, path }: Call) => {
    const appointment = appointmentOf(path.id('id'));
    sideOf(appointment, user.id);
    return appointment;
  };
  const rowFor = (appointment: Appointment, viewerId: bigint) =>
    appointmentRow(appointment, {
      viewerId,
      side: sideOf(appointment, viewerId),
      now: clock.now(),
      nameOf,
      conversationId: groupOf(appointment)?.id,
    });

  /** A write that needs this right. Its answer says whether it only repeats an earlier one. */
  const act = (action: string, write: (appointment: Appointment, call: Call) => void) =>
    receipt('idempotentReplay', (call) => {
      const appointment = appointmentIn(call);
      expectRight(appointment, call.user, action);
      write(appointment, call);
      return { appointmentId: appointment.id };
    });

  const reasonIn = ({ body }: Call, name = 'reason') => {
    const reason = body.text(name).trim();
    return reason.length >= 5 && reason.length <= 1_000 ? reason : refuse(400, '请填写 5 至 1000 字的说明');
  };
  /** The proposal that a request names, while it waits for an answer. */
  const negotiationIn = (appointment: Appointment, { path }: Call) => {
    const negotiation = openNegotiationOf(appointment);
    return negotiation?.id === path.id('negotiationId') ? negotiation : refuse(409, '协商方案已变化，请刷新');
  };
  const decide = (appointment: Appointment, call: Call, status: 'accepted' | 'rejected' | 'withdrawn', decisionReason?: string) => {
    const negotiation = negotiationIn(appointment, call);
    Object.assign(negotiation, { status, decidedAt: clock.now(), decisionReason });
    return negotiation;
  };

  const rowsOf = ({ user, query }: Call, side: 'requesterId' | 'providerId') =>
    page(
      all
        // Nobody is asked to do anything for an appointment that is not paid.
        .filter((appointment) => appointment[side] === user.id && (side === 'requesterId' || appointment.order.state === 'paid'))
        .toReversed()
        .map((appointment) => rowFor(appointment, user.id)),
      query,
    );

  const mockedBy = (appointment: Appointment, action: string) =>
    expectRight(appointment, found(users.get(appointment.providerId), '服务者不存在'), action);
  const expectMock = () => void (money.channel.mockPaidEnabled || refuse(403, '当前未开放本地测试'));

  const base = 'capability/appointment';
  const endpoints: Endpoints = {
    [`GET ${base}/contact-defaults`]: ({ user }) => ({ contactName: user.profile.nickname, contactMobile: user.mobile }),
    [`POST ${base}/create`]: ({ user, body }) => {
      const capability = capabilityOf(body.id('capabilityId'));
      const packageId = body.id('servicePackageId', null);
      if (packageId && packageId !== capability.pack.id) refuse(409, '服务包已更新，请重新选择');
      const expectedTime = body.text('expectedTime').replace('T', ' ');
      if (!/^\d{4}-\d\d-\d\d \d\d:\d\d$/.test(expectedTime)) refuse(400, '请选择有效的预约时间');
      const texts = { contactName: body.text('contactName'), contactMobile: body.text('contactMobile') };
      const wishes = { message: body.text('message', ''), serviceMode: body.text('serviceMode') };
      const { id, order } = book({ requester: user, capability, expectedTime, ...texts, ...wishes });
      return { appointmentId: id, orderId: order.id, amount: yuanText(order.cents) };
    },
    [`GET ${base}/mine`]: (call) => rowsOf(call, 'requesterId'),
    [`GET ${base}/provider`]: (call) => rowsOf(call, 'providerId'),
    [`GET ${base}/:id`]: (call) => rowFor(appointmentIn(call), call.user.id),

    [`POST ${base}/:id/cancel`]: act('cancel', (appointment, call) => {
      const reason = reasonIn(call);
      if (appointment.state === 'awaiting_provider') {
        return end(appointment, { type: 'requester_cancel', reason }, call.user.id, call.requestId);
      }
      money.cancel(appointment.order);
      appointment.termination = { type: 'requester_cancel', reason, at: clock.now() };
      moveTo(appointment, 'cancelled');
    }),
    [`POST ${base}/:id/confirm`]: act('confirm', (appointment, { user }) => {
      requireVerified(user);
      confirm(appointment);
    }),
    [`POST ${base}/:id/reject`]: act('reject', (appointment, call) =>
      end(
        appointment,
        { type: 'provider_reject', code: call.body.text('reasonCode'), reason: reasonIn(call) },
        call.user.id,
        call.requestId,
      ),
    ),
    [`POST ${base}/:id/reschedule`]: act('propose_reschedule', (appointment, call) => {
      const time = call.body.text('proposedExpectedTime').replace('T', ' ');
      const { state: from, deadline } = appointment;
      appointment.reschedule = { from, deadline, time, reason: reasonIn(call), at: clock.now() };
      moveTo(appointment, 'reschedule_proposed', ['reschedule_reply', times.reschedule_reply]);
      tell(appointment, call.user.id, '预约改期待确认', `提议改到 ${time}`);
    }),
    [`POST ${base}/:id/reschedule/accept`]: act('accept_reschedule', (appointment, { user }) => {
      appointment.expectedTime = appointment.reschedule?.time ?? appointment.expectedTime;
      keepTime(appointment);
      tell(appointment, user.id, '改期已接受', `接受了新的时间 ${appointment.expectedTime}`);
    }),
    [`POST ${base}/:id/reschedule/reject`]: act('reject_reschedule', (appointment, call) => {
      const reason = reasonIn(call);
      keepTime(appointment);
      tell(appointment, call.user.id, '改期未接受', `没有接受改期：${reason}`);
    }),
    [`POST ${base}/:id/reschedule/withdraw`]: act('withdraw_reschedule', (appointment, { user }) => {
      keepTime(appointment);
      tell(appointment, user.id, '改期已撤回', '撤回了改期申请');
    }),
    [`POST ${base}/:id/deliver`]: act('deliver', (appointment, { body }) =>
      deliver(appointment, body.text('deliveryNote').trim() || refuse(400, '请填写交付说明'), body.record('deliveryEvidence').values),
    ),
    [`POST ${base}/:id/supplement-request`]: act('request_supplement', (appointment, { body }) =>
      requestSupplement(appointment, body.text('reason').trim() || refuse(400, '请填写补充要求')),
    ),
    [`POST ${base}/:id/accept`]: act('accept', (appointment) => accept(appointment)),
    [`POST ${base}/:id/accept/extend`]: act('extend_accept', (appointment, { user }) => {
      const until = (appointment.deadline?.at ?? clock.now()) + extraDays * day;
      appointment.isExtended = true;
      moveTo(appointment, 'delivered', ['auto_accept', until - clock.now()]);
      tell(appointment, user.id, '验收期已延长', `把验收期延长了 ${extraDays} 天`);
    }),
    [`POST ${base}/:id/overdue-cancel`]: act('overdue_cancel', (appointment, call) =>
      end(appointment, { type: 'overdue_cancel', reason: call.body.text('reason', undefined) }, call.user.id, call.requestId),
    ),
    [`POST ${base}/:id/terminate`]: act('terminate', (appointment, call) => {
      const code = call.body.text('reasonCode', undefined);
      end(appointment, { type: 'provider_terminate', code, reason: reasonIn(call) }, call.user.id, call.requestId);
    }),
    [`POST ${base}/:id/review`]: act('review', (appointment, { user, body }) => {
      const rating = body.number('rating');
      if (![1, 2, 3, 4, 5].includes(rating)) refuse(400, '评分无效');
      appointment.review = { rating, content: body.text('content', ''), at: clock.now() };
      tell(appointment, user.id, '收到新的评价', `给出了 ${rating} 星评价`);
    }),

    [`GET ${base}/:id/negotiations`]: (call) => {
      const appointment = appointmentIn(call);
      return appointment.negotiations.toReversed().map((negotiation) => negotiationRow(appointment, negotiation, call.user.id));
    },
    [`POST ${base}/:id/negotiation`]: act('propose_refund', (appointment, call) => {
      const { user, body } = call;
      const cents = centsOf(body.number('refundAmount'));
      if (cents <= 0n || cents > appointment.order.cents) refuse(400, '退款金额须大于 0，且不超过实付金额');
      const now = clock.now();
      const proposal = { id: newId(), proposerId: user.id, cents, reason: reasonIn(call), at: now, until: now + times.negotiation };
      appointment.negotiations.push({ ...proposal, status: 'pending' });
      clock.after(times.negotiation, () => {
        const open = openNegotiationOf(appointment);
        if (open?.id === proposal.id) {
          Object.assign(open, { status: 'expired', decidedAt: clock.now() });
          tell(appointment, 0n, '协商退款已过期', '结束了协商退款：答复期内没有答复');
        }
        fallDue(appointment);
      });
      tell(appointment, user.id, '协商退款待答复', `提议退还 ¥${yuanText(cents)}`);
    }),
    [`POST ${base}/:id/negotiation/:negotiationId/accept`]: act('accept_refund_proposal', (appointment, call) => {
      const { cents } = decide(appointment, call, 'accepted');
      split(appointment, cents, call.requestId);
      tell(appointment, call.user.id, '协商退款已同意', `同意退还 ¥${yuanText(cents)}`);
    }),
    [`POST ${base}/:id/negotiation/:negotiationId/reject`]: act('reject_refund_proposal', (appointment, call) => {
      decide(appointment, call, 'rejected', reasonIn(call));
      tell(appointment, call.user.id, '协商退款未同意', '没有同意协商退款方案');
      fallDue(appointment);
    }),
    [`POST ${base}/:id/negotiation/:negotiationId/withdraw`]: act('withdraw_refund_proposal', (appointment, call) => {
      decide(appointment, call, 'withdrawn');
      tell(appointment, call.user.id, '协商退款已撤回', '撤回了协商退款提议');
      fallDue(appointment);
    }),
    [`GET ${base}/:id/settlement`]: (call) => found(settlementRow(appointmentIn(call)), '本次预约还没有结算'),
    [`GET ${base}/:id/refund`]: (call) => found(refundRow(appointmentIn(call)), '本次预约没有退款记录'),

    // On one machine nobody may be there to play the provider.
    [`POST ${base}/:id/mock-provider-confirm`]: (call) => {
      const appointment = appointmentIn(call);
      expectMock();
      mockedBy(appointment, 'confirm');
      confirm(appointment);
    },
    [`POST ${base}/:id/mock-provider-reject`]: (call) => {
      const appointment = appointmentIn(call);
      expectMock();
      mockedBy(appointment, 'reject');
      const reason = call.body.text('reason', undefined);
      end(appointment, { type: 'provider_reject', code: 'other', reason }, appointment.providerId, call.requestId);
    },
  };

  /** What happens to an appointment, today as in the seeds. */
  const course = { book, confirm, deliver, requestSupplement, accept };
  seedAppointments(core, course, state.capabilities);

  return {
    endpoints,
    /** The appointment, for one of its two sides. */
    appointmentFor(userId: bigint, id: bigint) {
      const appointment = appointmentOf(id);
      sideOf(appointment, userId);
      return appointment;
    },
    appointmentOf,
    boughtBy: (userId: bigint) => all.filter(({ requesterId, order }) => requesterId === userId && order.state === 'paid'),
    control: {
      /** The platform's books agree with what the channel has paid out. */
      reconcile: (id: bigint) => reconcile(appointmentOf(id)),
    },
    state: { appointments: all },
  };
}
