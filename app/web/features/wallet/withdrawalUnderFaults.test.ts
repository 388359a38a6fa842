import { test } from 'vitest';
import { recordIdOf, testCommand } from '#web/testCommand.ts';
import { createWithdrawal } from './withdrawalCommand.ts';

test('whatever happens on the way, a withdrawal is applied for once, and shown only when read back', () =>
  testCommand(
    {
      open: () => createWithdrawal(async () => {}),
      begin: (withdrawal, choice) => withdrawal.make({ amount: `50.0${choice}`, realName: '林沐' }),
      shownDone: (withdrawal) => withdrawal.getState().made?.command.requestId,
      receipt: ({ requestId }) => ({ withdrawId: recordIdOf(requestId) }),
      showsTakenBack: true,
      records: (effects) => {
        const list = effects.map(({ requestId, call, isTakenBack }) => ({
          id: recordIdOf(requestId),
          withdrawAmount: JSON.parse(call.body).amount,
          workflowState: isTakenBack ? 'cancelled_released' : 'pending_first_review',
        }));
        return { list: list.toReversed(), total: list.length };
      },
    },
    { numRuns: 200 },
  ));
