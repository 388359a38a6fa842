/*
 * Checks disputes from the outside, through signed-in requests of both sides, and from the
 * platform's side, through the service's controls. Each test takes the dispute that the demo data
 * leaves open, so the tests depend on that data having one.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { priceText } from '#local-service/core/money.ts';
import { demoPeople, demoUsers } from '#local-service/demoUsers.ts';
import { type LocalService, openLocalService } from '#local-service/server.ts';
import { signIn } from '#local-service/testClient.ts';

let service: LocalService;
beforeEach(async () => {
  // A new service for each test, since the tests move its clock, its books and the same dispute.
  service = await openLocalService();
});
afterEach(() => service.close());

function signInAs(userId: bigint) {
  // Looks through both groups of demo accounts, because the sides of a dispute are known here only
  // by id.
  const user = Object.values({ ...demoUsers, ...demoPeople }).find(({ id }) => id === userId);
  return user ? signIn(service, user) : Promise.reject(new Error('Nobody has this id.'));
}

/** A dispute that was going on before the start, and its two sides. */
async function openDispute() {
  const dispute = service.state.disputes.disputes.find(({ state }) => state === 'evidence_collecting');
  if (!dispute) throw new Error('The demo has no open dispute.');
  return { dispute, path: `dispute/${dispute.id}`, buyer: await signInAs(dispute.order.payerId), seller: await signInAs(dispute.sellerId) };
}

test('the money of a dispute goes where the decision sends it, and the refund counts once it has arrived', async () => {
  const { control, state } = service;
  const { dispute, path, buyer, seller } = await openDispute();
  const { cents, order, sellerId } = dispute;
  // The demo data has already moved money, so the balances are compared with what they were before
  // and not with fixed sums.
  const wechat = state.books.balances.get('wechat') ?? 0n;
  const earned = state.books.balances.get(`available ${sellerId}`) ?? 0n;

  const bring = () => seller(`POST ${path}/evidence/upload`, { fileUrl: 'https://example.com/a.pdf', evidenceType: 'delivery' });
  const { data: evidence } = await bring();
  // The same address, description and type must give back the same evidence id, not a second
  // piece.
  expect(await bring()).toMatchObject({ data: evidence });
  expect(await buyer(`GET ${path}`)).toMatchObject({
    data: {
      workflowState: 'evidence_collecting',
      evidence: expect.arrayContaining([expect.objectContaining({ fileUrl: 'https://example.com/a.pdf' })]),
    },
  });
  control.disputes.seal(dispute.id);
  // The state is checked before the body is read, so the answer is 409 even without an
  // evidenceType.
  expect(await seller(`POST ${path}/evidence/upload`, { fileUrl: 'https://example.com/b.pdf' })).toMatchObject({ code: 409 });

  control.disputes.decide(dispute.id, cents / 4n, '少交了一部分');
  // A quarter goes back and the seller gets 95 percent of the rest. Of 10_000 cents, 2_500 are
  // refunded, 7_500 are settled and 7_125 reach the seller.
  const noticeBody = expect.stringContaining(`服务者实收 ${priceText(((cents - cents / 4n) * 95n) / 100n)}`);
  expect(await seller('GET notification/page?pageSize=1')).toMatchObject({ data: { list: [{ noticeBody }] } });
  control.disputes.execute(dispute.id);
  expect(await seller(`GET ${path}`)).toMatchObject({
    data: { workflowState: 'finance_processing', decision: { decisionType: 'partial' }, financeRefund: { refundPending: true } },
  });
  // Until this call the refund is pending and the dispute stays in finance_processing. The arrival
  // is what resolves it.
  control.payments.refundArrives(order.id);
  expect(await buyer(`GET ${path}`)).toMatchObject({
    data: { workflowState: 'resolved', financeExecution: { executionStatus: 'succeeded', externalStatus: 'SUCCESS' } },
  });
  const settled = cents - cents / 4n;
  expect(state.books.balances.get('wechat')).toBe(wechat + cents / 4n);
  expect(state.books.balances.get(`available ${sellerId}`)).toBe(earned + (settled * 95n) / 100n);
  expect(await buyer('GET notification/page?pageSize=1')).toMatchObject({
    data: { list: [{ refBizType: 'dispute', refBizId: dispute.id }] },
  });
});

test('both sides have two days for their evidence', async () => {
  const { dispute } = await openDispute();
  // Matches the default of two days, in milliseconds. The dispute opened before the start, so its
  // deadline lies within this step.
  service.control.moveClock(48 * 3_600_000);
  expect(dispute.state).toBe('evidence_closed');
});

test('only its initiator takes a dispute back, and the work stands where it stood', async () => {
  const { dispute, path, buyer, seller } = await openDispute();
  // Copied before the withdrawal, because the order is a live object whose frozen sum changes with
  // it.
  const { frozen } = dispute.order;
  expect(await seller(`POST ${path}/withdraw`)).toMatchObject({ code: 403 });
  expect(await buyer(`POST ${path}/withdraw`)).toMatchObject({ code: 0 });
  // The first withdrawal has already left evidence_collecting, so the second is a conflict and
  // cannot release the money twice.
  expect(await buyer(`POST ${path}/withdraw`)).toMatchObject({ code: 409 });
  expect(await seller(`GET ${path}`)).toMatchObject({ data: { workflowState: 'withdrawn', freezeStatus: 'released' } });
  expect(dispute.order.frozen).toBe(frozen - dispute.cents);
  // The piece of work still points to its dispute after the withdrawal, which is how it is found
  // here.
  const piece = service.state.tasks.tasks.flatMap(({ pieces }) => pieces).find(({ dispute: known }) => known?.id === dispute.id);
  expect(piece).toMatchObject({ progress: 'submitted' });
});
