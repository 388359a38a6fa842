import { test } from 'vitest';
import { recordIdOf, testCommand } from '#web/testCommand.ts';
import { createBillingDesk } from './billingDesk.ts';

test('whatever happens on the way, a purchase is made once, and shown as done only when read back', () =>
  testCommand(
    {
      open: createBillingDesk,
      begin: (desk, choice) => desk.perform({ name: 'buy', fields: { productType: 'plan', sku: 'pro', priceVersion: `v${choice}` } }),
      shownDone: (desk) => desk.getState().confirmed?.requestId,
      receipt: () => ({ message: '套餐已生效。' }),
      records: (effects, _call, user) => ({
        selectedAccount: { id: user },
        orders: effects.map(({ requestId, call }) => ({ ...JSON.parse(call.body), id: recordIdOf(requestId) })),
      }),
    },
    { numRuns: 200 },
  ));
