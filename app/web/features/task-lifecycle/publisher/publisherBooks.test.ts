import fc from 'fast-check';
import { expect, test } from 'vitest';
import { withdrawCommandSpec } from '#web/features/task-lifecycle/nodes/nodeWithdrawals.ts';
import { requestFaults, storiesTimeout, sumOfBooks, withPublisher } from '#web/testLocalService.ts';
import { type CommandSpec, publisherCommandJournalFor } from './publisherJournal.ts';
import { cancelCommandSpec } from './publisherSpecs.ts';

const event = fc.oneof(
  { weight: 4, arbitrary: fc.record({ kind: fc.constant('withdraw'), which: fc.nat(2) }) },
  { weight: 1, arbitrary: fc.record({ kind: fc.constant('cancel') }) },
  { weight: 3, arbitrary: fc.record({ kind: fc.constant('fault'), fault: fc.constantFrom(...requestFaults), isWrite: fc.boolean() }) },
  { weight: 1, arbitrary: fc.record({ kind: fc.constant('reload') }) },
);

const story = fc.asyncProperty(fc.array(event, { minLength: 3, maxLength: 12 }), (events) =>
  withPublisher(
    ({ stage, mode, claimStrategy, pieces }) =>
      stage === 'published' && mode === 'market' && claimStrategy === 'by_node' && pieces.every(({ owner }) => !owner),
    async (service, task) => {
      const taskId = String(task.id);
      const escrow = () => service.state.books.balances.get(`escrow ${task.orderId ?? 0n}`);
      const reward = escrow();
      let journal = publisherCommandJournalFor(taskId);
      const told = new Set<string>();
      const run = async <Receipt>(spec: CommandSpec<Receipt>) => {
        const outcome = await journal.run(spec, () => {});
        if (outcome?.status === 'done') told.add(spec.command + spec.param);
      };
      const cancel = cancelCommandSpec(taskId, 'market');
      const withdrawals = task.pieces.map(({ id }) => withdrawCommandSpec(taskId, String(id)));

      for (const event of events) {
        if ('fault' in event) service.control.next({ method: event.isWrite ? 'POST' : 'GET', path: /\/(task|node)\// }, event.fault);
        else if (event.kind === 'cancel') await run(cancel);
        else if (event.kind === 'reload') journal = publisherCommandJournalFor(taskId);
        else if ('which' in event) {
          const withdrawal = withdrawals[event.which % withdrawals.length];
          if (withdrawal) await run(withdrawal);
        }
      }

      // What moved money was told, or is still looked for.
      const isKnown = ({ command, param = '' }: { readonly command: string; readonly param?: string }) =>
        told.has(command + param) || journal.pending({ command, param });
      const moved = withdrawals.filter((_spec, at) => task.pieces[at]?.withdrawal);
      expect(moved.filter((spec) => !isKnown(spec))).toEqual([]);
      const isCancelled = task.stage === 'cancelled' && moved.length < task.pieces.length;
      expect(isCancelled && !isKnown(cancel)).toBe(false);

      service.control.payments.refundArrives(task.orderId ?? 0n);
      const isOver = task.stage === 'cancelled';
      const left = task.pieces
        .filter(({ withdrawal }) => !withdrawal)
        .reduce((sum, { amount }) => sum + BigInt(Math.round(amount * 100)), 0n);
      expect(escrow()).toBe(isOver ? 0n : left);
      expect(reward).toBeGreaterThan(0n);
      expect(sumOfBooks(service)).toBe(0n);
    },
  ),
);

test(
  'money that goes back to the publisher goes once, and nobody is told that it did not',
  () => fc.assert(story, { numRuns: 8 }),
  storiesTimeout,
);
