import { render, screen } from '@testing-library/react';
import { beforeEach, expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { PaymentOutcome } from './PaymentOutcome.tsx';
import { createPointsPaymentController } from './pointsPaymentController.ts';

const wanted = { kind: 'purchase', points: 100, policyVersion: 'v1' };

beforeEach(() => {
  localStorage.clear();
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
});

/** Sells each request id 100 points. Its books may be behind, and a proxy may answer in its place. */
function openService() {
  const service = { sent: [] as string[], isBehind: false, isAway: false, refusal: '' };
  let purchases: readonly object[] = [];
  serve(({ method, body }) => {
    if (method === 'POST' && service.refusal) return json({ code: 1_009, msg: service.refusal });
    if (method === 'POST' && service.isAway) return json({ code: 0 });
    if (method === 'POST') service.sent.push(JSON.parse(body).requestId);
    if (!service.isBehind) purchases = Array.from(new Set(service.sent), (_, at) => ({ id: at + 1, purchased_points: 100 }));
    return json({ code: 0, data: method === 'POST' ? { message: '积分已到账。' } : { points: { purchases } } });
  });
  return service;
}

const open = () => createPointsPaymentController(async () => {});

test('what the service has answered is only looked for, and once it was let go of the same can be bought again', async () => {
  const service = openService();
  const payment = open();
  service.isBehind = true;
  await payment.make(wanted);
  const reloaded = open();
  await reloaded.resume();
  const { held } = reloaded.getState();
  expect([held?.receipt, service.sent.length]).toEqual([{ says: '购买 100 积分：积分已到账。' }, 1]);
  await payment.discard(held!);
  service.isBehind = false;
  expect([await payment.make(wanted), new Set(service.sent).size]).toEqual([true, 2]);
});

test('an answer that says nothing is none: the same can be sent again', async () => {
  const service = openService();
  const payment = open();
  service.isAway = true;
  expect([await payment.make(wanted), payment.getState().held?.receipt]).toEqual([false, undefined]);
  service.isAway = false;
  await payment.resume();
  expect([payment.getState().held, service.sent.length]).toEqual([undefined, 1]);
});

test.each([
  ['answered', '积分已到账。', 0],
  ['unanswered', undefined, 1],
])('a payment that an earlier version has left open, %s, is settled as the same', async (_name, receipt, sendings) => {
  const service = openService();
  const { kind, ...body } = wanted;
  localStorage.setItem('telvaro-points-payment-v1:7', JSON.stringify({ kind, body, earlier: ['9'], requestId: 'former-1', receipt }));
  const payment = open();
  await payment.resume();
  expect(service.sent).toEqual(Array(sendings).fill('former-1'));
  expect(payment.getState()).toMatchObject(sendings ? { held: undefined, notice: '购买 100 积分：积分已到账。' } : { held: { wanted } });
  expect(open().getState().held === undefined).toBe(sendings > 0);
});

test('a payment that went well does not hide why the next one was refused', async () => {
  const service = openService();
  const payment = open();
  render(<PaymentOutcome payment={payment} />);
  await payment.make(wanted);
  await screen.findByText('购买 100 积分：积分已到账。');
  service.refusal = '余额不足';
  await payment.make(wanted);
  await screen.findByText('余额不足');
});
