import { expect, test } from 'vitest';
import { json, serve } from '#web/testService.ts';
import { walletApi } from './walletApi.ts';

test('withdrawals are read whichever way the service names them', async () => {
  const rows = [
    { id: 5, withdrawId: 6, withdrawAmount: '12.50', workflowState: 'channel_processing', transferState: 'wait_user_confirm' },
    { withdrawId: '9007199254740993001' },
  ];
  serve(() => json({ code: 0, data: { rows, total: 12 } }));
  expect(await walletApi.withdrawPage(2, 10)).toMatchObject({
    total: 12,
    list: [{ id: '5', amount: 12.5, transferState: 'WAIT_USER_CONFIRM' }, { id: '9007199254740993001' }],
  });
});

test('what the summary leaves out does not block a withdrawal', async () => {
  let data: object = {};
  serve(() => json({ code: 0, data }));
  expect(await walletApi.summary()).toMatchObject({ availableBalance: undefined, withdrawReady: true, wechatBound: true });
  data = { availableBalance: '0.00', withdrawReady: false, wechatBound: 0 };
  expect(await walletApi.summary()).toMatchObject({ availableBalance: 0, withdrawReady: false, wechatBound: false });
});

test('a withdrawal that is sent again carries its first request id', async () => {
  const calls = serve(() => json({ code: 0, data: { withdrawId: 8 } }));
  for (const requestId of ['w1', 'w1', undefined, undefined]) {
    expect(await walletApi.createWithdraw({ amount: '50.00' }, requestId)).toBe('8');
  }
  const [first, again, ...others] = calls.map(({ headers }) => headers.get('X-Request-Id'));
  expect([first, again, new Set(others).size, others.includes(null)]).toEqual(['w1', 'w1', 2, false]);
});
