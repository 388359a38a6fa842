/*
 * Checks how the account overview is put together from three readings that may fail one by one.
 * The served answers are picked by the end of the request path: the wallet summary, the reputation
 * of user 7 and the page of practice records. The cases cover a first reading, a later one with
 * earlier values at hand, and a session that has ended.
 */
import { beforeEach, expect, test } from 'vitest';
import { clearSession, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { readAccountOverview } from './accountOverview.ts';

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' }));

test('what did arrive is shown, though a reading has failed', async () => {
  const answers = new Map<string, Response>([
    ['summary', json({ code: 0, data: { availableBalance: 0 } })],
    ['7', json({ code: 0, data: { levelName: '金牌', totalOrders: 0 } })],
  ]);
  // The practice request finds no answer in the map and fails with code 500, which makes the
  // result partial.
  serve(({ path }) => answers.get(path.split('/').at(-1) ?? '') ?? json({ code: 500 }));
  // Zero is a value and shows as ¥0. The reputation arrived without a rating, so the rating is
  // empty, not a dash.
  expect(await readAccountOverview(new AbortController().signal)).toEqual({
    balance: '¥0',
    level: '金牌',
    rating: '',
    orders: '0',
    practice: [],
    isPartial: true,
  });
});

test('finished work has a name and a time, however little is known of it', async () => {
  const rows = [
    { id: 1, passedTime: '2026-12-30T09:05:00' },
    { id: 2, nodeTitle: '选题表', createTime: '2026-12-29 10:00:00' },
  ];
  // The wallet answers with an empty object: the reading succeeds, yet the balance has no number
  // and becomes a dash.
  serve(({ path }) => json({ code: 0, data: path.endsWith('/page') ? { list: rows } : {} }));
  const { practice, balance } = await readAccountOverview(new AbortController().signal);
  expect([practice, balance]).toEqual([
    [
      { id: '1', title: '实践记录', time: '2026-12-30\u00a009:05' },
      { id: '2', title: '选题表', time: '2026-12-29\u00a010:00' },
    ],
    '—',
  ]);
});

test('what was seen stays when it cannot be read again, and nobody is called unrated for want of an answer', async () => {
  const failing = new Set(['summary', '7', 'page']);
  // The set is looked up at each request, so changing it between two calls decides what fails
  // next.
  serve(({ path }) => {
    if (failing.has(path.split('/').at(-1) ?? '')) return json({ code: 500 });
    return json({
      code: 0,
      data: path.endsWith('/page') ? { list: [{ id: 1 }] } : { availableBalance: 20, levelName: '金牌', ratingAvg: 4.9 },
    });
  });
  const { signal } = new AbortController();
  expect(await readAccountOverview(signal)).toMatchObject({ balance: '—', rating: '—' });
  failing.clear();
  const seen = await readAccountOverview(signal);
  failing.add('summary').add('page');
  expect(await readAccountOverview(signal, seen)).toEqual({ ...seen, isPartial: true });
});

test('once the sign-in has ended, no reading begins that nobody would wait for', async () => {
  clearSession();
  const calls = serve(() => json({ code: 0 }));
  await expect(readAccountOverview(new AbortController().signal)).rejects.toThrow('账号会话已变化');
  // An empty list proves that the session is checked before the first request, not after it.
  expect(calls).toEqual([]);
});
