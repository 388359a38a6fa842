import { timeText } from '#local-service/core/clock.ts';
import { type Call, type Core, type Endpoints, once } from '#local-service/core/family.ts';
import { type Fields, fieldsOf } from '#local-service/core/fields.ts';
import { yuanText } from '#local-service/core/money.ts';
import { foundIn, refuse } from '#local-service/core/refusal.ts';
import { books } from '#local-service/families/money/books.ts';
import { cardTime, createBillingCourse, jobShare } from './billingCourse.ts';
import { cardPriceYuan, plans, priceVersion, rateCards, recharges } from './catalog.ts';
import { points } from './points.ts';
import { type AfterSales, isRunning, type Payer, type Period } from './records.ts';
import { boughtPointsEntry, entryRow, jobRow, orderRow } from './rows.ts';

const teamSeats = 3;

/** What AI work costs: plans, points, reset cards, jobs with a budget, and the teams that pay together. */
export function billing(core: Core) {
  const { users, clock, newId, inDemo, family } = core;
  const purse = family(points);
  const { entriesOf } = family(books);
  const { payers, open, personalOf, payersOf, mayManage, ...course } = createBillingCourse(core);
  const { periodOf, windowsOf, offerIn, buy, unusedOf, refund, nextCardOf, redeemCard, budgetIn, run, settle } = course;

  function payerFor(userId: bigint, id: bigint | null): Payer {
    if (id === null) return personalOf(userId);
    const known = payersOf(userId).find((payer) => payer.id === id);
    return known ?? refuse(403, '无权使用该消费账户');
  }
  const accountIn = (fields: Fields) => (fields.values.accountId ? fields.id('accountId') : null);
  const accountRow = (payer: Payer, userId: bigint) => ({
    ...{ id: payer.id, name: payer.name, type: payer.type },
    role: payer.members.get(userId)?.role,
    canManage: mayManage(payer, userId),
  });
  const periodRow = (period: Period | undefined) =>
    period && {
      ...{ planName: period.plan.name, planCode: period.plan.code },
      ...{ startsAt: timeText(period.startsAt), expiresAt: timeText(period.expiresAt) },
    };

  function homeOf(payer: Payer, userId: bigint) {
    const current = periodOf(payer);
    const next = payer.periods.find(({ startsAt }) => startsAt > clock.now());
    const usable = payer.cards.filter(({ usedAt, expiresAt = Number.POSITIVE_INFINITY }) => !usedAt && expiresAt > clock.now());
    const statusOfCard = (card: Payer['cards'][number]) => (card.usedAt ? 'used' : usable.includes(card) ? 'available' : 'expired');
    return {
      accounts: payersOf(userId).map((one) => accountRow(one, userId)),
      selectedAccount: accountRow(payer, userId),
      canManage: mayManage(payer, userId),
      subscription: current && { ...periodRow(current), next: periodRow(next) },
      supply: { available: true, model: 'standard-1', hardBudget: true },
      testMode: true,
      packageBalance: payer.packageBalance - payer.packageReserved,
      packageReserved: payer.packageReserved,
      purchasedBalance: Number(purse.spendable(payer.id)),
      purchasedReserved: Number(purse.pledged(payer.id)),
      compensationBalance: payer.compensation,
      ...windowsOf(payer),
      settings: payer.settings,
      jobs: payer.jobs.map(jobRow),
      orders: payer.orders.map(orderRow),
      cards: {
        giftAvailable: usable.filter(({ kind }) => kind === 'gift').length,
        paidAvailable: usable.filter(({ kind }) => kind === 'paid').length,
        list: payer.cards.map((card) => ({
          ...{ id: card.id, kind: card.kind, status: statusOfCard(card) },
          expiresAt: card.expiresAt && timeText(card.expiresAt),
          usedAt: card.usedAt && timeText(card.usedAt),
        })),
      },
      team: payer.type === 'team' ? teamRow(payer) : undefined,
      entries: [...payer.entries, ...entriesOf(payer.id, ['points']).map(boughtPointsEntry)]
        .sort((one, other) => other.at - one.at)
        .map(entryRow),
    };
  }
  const teamRow = ({ id, ownerId, members }: Payer) => ({
    id,
    ownerUserId: ownerId,
    members: [...members].map(([userId, { role, dailyLimit }]) => ({
      ...{ userId, role, dailyLimit, nickname: users.get(userId)?.profile.nickname },
    })),
  });

  const managedIn = ({ user, body }: Call) => {
    const payer = payerFor(user.id, accountIn(body));
    return mayManage(payer, user.id) ? payer : refuse(403, '只有账户管理者可以操作');
  };
  const orderIn = (payer: Payer, { path }: Call) => foundIn(payer.orders, ({ id }) => id === path.id('id'), '订单不存在');
  const jobIn = (payer: Payer, { path }: Call) => foundIn(payer.jobs, ({ id }) => id === path.id('id'), '任务不存在');
  const teamIn = (call: Call) => {
    const team = payerFor(call.user.id, call.path.id('id'));
    return team.ownerId === call.user.id && team.type === 'team' ? team : refuse(403, '只有团队所有者可以管理成员');
  };
  const command = (answer: (call: Call) => unknown) => once('requestId', answer);

  const endpoints: Endpoints = {
    'GET billing/home': ({ user, query }) => homeOf(payerFor(user.id, accountIn(query)), user.id),
    'GET billing/catalog': () => ({ enabled: true, plans, recharges, rateCards, cardPriceYuan }),
    'GET billing/reviews': ({ user, query }) => ({
      list: payerFor(user.id, accountIn(query)).reviews.map(({ id, order, reason, status, answer, at }) => ({
        ...{ id, orderId: order.id, reason, status, reviewReason: answer, createdAt: timeText(at) },
      })),
    }),
    'GET billing/jobs/:id': (call) => jobRow(jobIn(payerFor(call.user.id, accountIn(call.query)), call)),

    'POST billing/orders/preview': ({ user, body }) => {
      const { cents, reason } = offerIn(payerFor(user.id, accountIn(body)), user.id, body);
      return { amountYuan: yuanText(cents), pointsCost: Number(cents), priceVersion, canPay: !reason, reason: reason || undefined };
    },
    'POST billing/orders': command((call) => {
      const { productType } = buy(managedIn(call), call.user.id, call.body);
      return { message: productType === 'plan' ? '套餐已生效。' : productType === 'card' ? '重置卡已到账。' : '积分已到账。' };
    }),
    'POST billing/orders/:id/refund-preview': (call) => {
      const payer = managedIn(call);
      const order = orderIn(payer, call);
      const cents = order.status === 'refunded' ? 0n : unusedOf(payer, order);
      const withPoints = order.paymentMethod === 'points';
      const amounts = { refundYuan: yuanText(withPoints ? 0n : cents), refundPoints: withPoints ? Number(cents) : 0 };
      return { ...amounts, eligible: cents > 0n, reason: cents > 0n ? undefined : '该订单的权益已使用，没有可退金额' };
    },
    'POST billing/orders/:id/refund': command((call) => {
      const payer = managedIn(call);
      const order = orderIn(payer, call);
      if (order.status === 'refunded') refuse(409, '订单已退款');
      refund(payer, order, unusedOf(payer, order));
      return { message: '退款已原路退回。' };
    }),
    'POST billing/orders/:id/review-request': command((call) => {
      const payer = managedIn(call);
      const reason = call.body.text('reason').trim();
      if (!reason || reason.length > 1_000) refuse(400, '请填写 1 至 1000 字的原因');
      const review: AfterSales = { id: newId(), order: orderIn(payer, call), reason, at: clock.now(), status: 'pending' };
      payer.reviews.unshift(review);
      inDemo(8_000, () => Object.assign(review, { status: 'rejected', answer: '已按标准退款处理，无需另行退款。' }));
      return { message: '复核申请已提交。' };
    }),

    'POST billing/cards/redeem-preview': ({ user, body }) => {
      const payer = payerFor(user.id, accountIn(body));
      const plan = periodOf(payer)?.plan;
      const eligible = plan !== undefined && nextCardOf(payer) !== undefined;
      const until = timeText(clock.now() + cardTime);
      return { bonusPoints: plan?.fiveHourLimit ?? 0, expiresAt: until, eligible, reason: eligible ? undefined : '没有可用的重置卡或套餐' };
    },
    'POST billing/cards/redeem': command((call) => {
      redeemCard(managedIn(call));
      return { message: '短窗额度已增加。' };
    }),

    'POST billing/jobs/preview': ({ user, body }) => {
      const { reason, ...budget } = budgetIn(payerFor(user.id, accountIn(body)), user.id, body);
      return { ...budget, canPay: !reason, reason: reason || undefined };
    },
    'POST billing/jobs': command(({ user, body }) => {
      run(payerFor(user.id, accountIn(body)), user.id, body);
      return { message: '任务已开始，按确认的预算执行。' };
    }),
    'POST billing/jobs/:id/cancel': command((call) => {
      const payer = payerFor(call.user.id, accountIn(call.body));
      const job = jobIn(payer, call);
      if (!isRunning(job)) refuse(409, '任务已结束');
      settle(payer, job, 'cancelled', 0);
      return { message: '任务已取消，预算已退回。' };
    }),
    'POST billing/jobs/:id/review-request': command((call) => {
      const job = jobIn(payerFor(call.user.id, accountIn(call.body)), call);
      if (job.status !== 'pending_review') refuse(409, '该任务无需复核');
      return { message: '用量复核已提交。' };
    }),

    'POST billing/settings': command((call) => {
      const payer = managedIn(call);
      const [jobLimit, dailyLimit] = [call.body.number('jobLimit'), call.body.number('dailyLimit')];
      if (jobLimit < 1 || jobLimit > 10_000 || dailyLimit < jobLimit) refuse(400, '单次上限为 1 至 10000，且不超过每日上限');
      payer.settings = { autoPurchased: call.body.flag('autoPurchased'), jobLimit, dailyLimit };
      return { message: '消费设置已保存。' };
    }),
    'POST billing/teams': command(({ user, body }) => {
      const name = body.text('name').trim();
      if (!name || name.length > 60) refuse(400, '团队名称为 1 至 60 字');
      return { id: open(user.id, 'team', name).id, message: '团队账户已创建。' };
    }),
    'POST billing/teams/:id/members': command((call) => {
      const { members } = teamIn(call);
      const userId = call.body.id('userId');
      if (!users.has(userId)) refuse(404, '用户不存在，请核对用户 ID');
      if (!members.has(userId) && members.size >= teamSeats) refuse(409, '团队席位已满');
      members.set(userId, { role: members.get(userId)?.role ?? 'member', dailyLimit: call.body.number('dailyLimit') });
      return { message: '成员已保存。' };
    }),
    'POST billing/teams/:id/members/:userId/remove': command((call) => {
      const { members, ownerId } = teamIn(call);
      if (call.path.id('userId') === ownerId) refuse(409, '不能移除团队所有者');
      members.delete(call.path.id('userId'));
      return { message: '成员已移除。' };
    }),
  };

  const jobOf = (jobId: bigint) => {
    const payer = payers.find(({ jobs }) => jobs.some(({ id }) => id === jobId));
    const job = payer?.jobs.find(({ id }) => id === jobId);
    return payer && job ? { payer, job } : refuse(404, '任务不存在');
  };

  return {
    endpoints,
    payersOf,
    mayManage,
    /** What users do for themselves, without a request. */
    buyFor: (userId: bigint, wish: { productType: string; sku: string; paymentMethod: string }) =>
      buy(personalOf(userId), userId, fieldsOf({ ...wish, priceVersion })),
    runFor: (userId: bigint, job: { instruction: string; tier: string; maxPoints: number }) =>
      run(personalOf(userId), userId, fieldsOf(job)),
    control: {
      /** A job is done, stops at its budget, or waits until its usage is verified. */
      endJob(id: bigint, status: 'completed' | 'budget_paused' | 'pending_review') {
        const { payer, job } = jobOf(id);
        const share = { completed: jobShare, budget_paused: 1, pending_review: 0 }[status];
        if (isRunning(job)) settle(payer, job, status, Math.ceil(job.maxPoints * share));
      },
    },
    state: { payers },
  };
}
