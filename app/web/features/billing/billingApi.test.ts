import { expect, test } from 'vitest';
import { json, serve } from '#web/testService.ts';
import { billingApi } from './billingApi.ts';

test('an account is named only when there is one, and what is posted goes out as it is', async () => {
  const calls = serve(() => json({ code: 0, data: {} }));
  await billingApi.home();
  await billingApi.home('512');
  await billingApi.get('/catalog');
  await billingApi.command('/jobs/7/cancel', { accountId: '512', requestId: 'r1' });
  const base = '/app-api/vizid/app/billing';
  expect(calls.map(({ method, path, query }) => [method, path, query.get('accountId')])).toEqual([
    ['GET', `${base}/home`, null],
    ['GET', `${base}/home`, '512'],
    ['GET', `${base}/catalog`, null],
    ['POST', `${base}/jobs/7/cancel`, null],
  ]);
  expect(JSON.parse(calls[3]?.body ?? '')).toEqual({ accountId: '512', requestId: 'r1' });
});

const accounts = [
  { id: 7, name: '林沐', type: 'personal' },
  { id: '9007199254740993001', name: '屿合设计', type: 'team' },
];

test.each([
  ['its record', { accounts, selectedAccount: { id: 512, name: '另一个' } }, '', '512'],
  ['its id', { accounts, selectedAccount: '9007199254740993001' }, '', '9007199254740993001'],
  ['nothing, so that the one asked for holds', { accounts }, '9007199254740993001', '9007199254740993001'],
  ['nothing at all, so that the first one holds', { accounts }, '', '7'],
  ['no accounts', {}, '512', '512'],
])('the selected account is known by %s', async (_name, data, asked, id) => {
  serve(() => json({ code: 0, data }));
  expect((await billingApi.home(asked)).selectedAccount.id).toBe(id);
});

test('parts of the home may come as JSON text, and a list that is none is empty', async () => {
  const window = { limit: 100, bonus: 20, used: 30, reserved: 10, resetsAt: '2026-12-31 10:00:00' };
  const data = { quota5h: JSON.stringify(window), quota7d: window, jobs: { 1: 'x' }, cards: '{"list":[{"id":1234567890123456789}]}' };
  serve(() => json({ code: 0, data }));
  const home = await billingApi.home();
  expect([home.quota5h, home.jobs]).toEqual([home.quota7d, []]);
  expect(home.cards.list).toMatchObject([{ id: '1234567890123456789' }]);
});
