import { test } from 'vitest';
import { recordIdOf, testCommand } from '#web/testCommand.ts';
import type { Call } from '#web/testService.ts';
import { createEscrowController } from './escrowController.ts';

const taskId = '9007199254740993001';

/** One order for each request, whose id tells which one. */
const requests = new Map<string, string>();
function orderIdOf(requestId: string): string {
  const id = recordIdOf(requestId);
  requests.set(id, requestId);
  return id;
}

function answer({ path }: Call, user: string, asked: { readonly requestId: string } | undefined) {
  if (path.endsWith('/readiness')) return { taskId, ready: true };
  if (path.endsWith('/detail')) {
    const isReviewed = { publishReviewStatus: 2, reviewVerified: 1 };
    return { id: taskId, ownerUserId: user, taskMode: 'market', workflowState: 'pending_escrow', paymentStatus: 0, ...isReviewed };
  }
  if (!asked) return null;
  const waiting = { paymentState: 'pending', orderAmount: '100.00', paySecondsLeft: 1_800 };
  return { id: orderIdOf(asked.requestId), ownerUserId: user, escrowTaskId: taskId, ...waiting };
}

test('whatever happens on the way, the order for a reward is made once, and shown only when read back', () =>
  testCommand(
    {
      open() {
        const escrow = createEscrowController(taskId, 'first');
        return { ...escrow, check: escrow.refresh, resume: escrow.create };
      },
      begin: (escrow) => escrow.create(),
      isSingle: true,
      shownDone: (escrow) => requests.get(escrow.getState().order?.id ?? ''),
      receipt: ({ requestId }) => orderIdOf(requestId),
      records: (effects, call, user) => answer(call, user, effects.at(-1)),
    },
    { numRuns: 60 },
  ));
