import { test } from 'vitest';
import { recordIdOf, testCommand } from '#web/testCommand.ts';
import { createBillingController } from './billingController.ts';

test('whatever happens on the way, a purchase is made once, and shown as done only when read back', () =>
  testCommand(
    {
      open: createBillingController,
      begin: (controller, choice) =>
        controller.perform({ name: 'buy', fields: { productType: 'plan', sku: 'pro', priceVersion: `v${choice}` } }),
      shownDone: (controller) => controller.getState().confirmed?.requestId,
      receipt: () => ({ message: '套餐已生效。' }),
      records: (effects, _call, user) => ({
        selectedAccount: { id: user },
        orders: effects.map(({ requestId, call }) => ({ ...JSON.parse(call.body), id: recordIdOf(requestId) })),
      }),
    },
    { numRuns: 200 },
  ));
