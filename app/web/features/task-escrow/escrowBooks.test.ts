import fc from 'fast-check';
import { expect, test } from 'vitest';
import { requestFaults, storiesTimeout, sumOfBooks, withPublisher } from '#web/testLocalService.ts';
import { createEscrowController, type EscrowController } from './escrowController.ts';

const acts = ['create', 'refresh', 'cancelOrder', 'discard', 'showCode'] as const;
const inWindow = fc.nat(1);
const event = fc.oneof(
  { weight: 6, arbitrary: fc.record({ kind: fc.constantFrom(...acts), inWindow }) },
  { weight: 3, arbitrary: fc.record({ kind: fc.constant('fault'), fault: fc.constantFrom(...requestFaults), isWrite: fc.boolean() }) },
  { weight: 3, arbitrary: fc.record({ kind: fc.constant('scan'), which: fc.nat(9) }) },
  { weight: 1, arbitrary: fc.record({ kind: fc.constant('reload'), inWindow }) },
  { weight: 1, arbitrary: fc.record({ kind: fc.constant('time passes'), minutes: fc.nat(40) }) },
);

async function act(escrow: EscrowController, kind: (typeof acts)[number]) {
  const { held } = escrow.getState();
  if (kind === 'showCode') await escrow.payment.requestQr();
  else if (kind !== 'discard') await escrow[kind]();
  else if (held) await escrow.discard(held);
}

const story = fc.asyncProperty(fc.array(event, { minLength: 3, maxLength: 20 }), (events) =>
  withPublisher(
    ({ stage }) => stage === 'pending_escrow',
    async (service, task) => {
      const openWindow = () => createEscrowController(String(task.id), 'first');
      const windows = [openWindow(), openWindow()];
      /** The publisher's phone can scan every code that was ever shown. */
      const codes = new Set<string>();
      const scan = (code: string) => {
        try {
          service.control.payments.pay(BigInt(code.split('=')[1] ?? 0));
        } catch {
          // What was closed meanwhile cannot be paid any more.
        }
      };

      const running: Promise<unknown>[] = [];
      for (const event of events) {
        if ('fault' in event) service.control.next({ method: event.isWrite ? 'POST' : 'GET', path: /payment/ }, event.fault);
        else if ('which' in event) scan([...codes][event.which % codes.size] ?? '');
        else if ('minutes' in event) service.control.moveClock(event.minutes * 60_000);
        else if (event.kind === 'reload') windows[event.inWindow] = openWindow();
        else {
          const escrow = windows[event.inWindow] ?? openWindow();
          running.push(act(escrow, event.kind).then(() => codes.add(escrow.getState().qr)));
        }
        // Some things happen while others are under way.
        if (running.length % 3 === 0) await Promise.all(running);
      }
      await Promise.all(running);

      // Whatever has happened, the reward can be paid now, or is paid.
      const last = openWindow();
      for (let tries = 0; last.getState().phase !== 'complete' && tries < 9; tries++) {
        await last.create();
        await last.payment.requestQr();
        scan(last.getState().qr);
        await last.refresh();
      }
      expect(last.getState()).toMatchObject({ phase: 'complete', detail: { paymentStatus: 1 } });
      const paid = [...service.state.payments.orders.values()].filter(({ about, state }) => about.id === task.id && state === 'paid');
      expect(paid.map(({ id, cents }) => service.state.books.balances.get(`escrow ${id}`) === cents)).toEqual([true]);
      expect(sumOfBooks(service)).toBe(0n);
    },
  ),
);

test('no reward is ever paid twice, none gets lost, and the books balance', () => fc.assert(story, { numRuns: 8 }), storiesTimeout);
