import fc from 'fast-check';
import { expect, onTestFinished, test, vi } from 'vitest';
// biome-ignore-start lint/style/noRestrictedImports: whether the books balance is for the service to say.
import { demoUsers } from '#local-service/demoUsers.ts';
import { openLocalService } from '#local-service/server.ts';
import { signIn } from '#local-service/testClient.ts';
// biome-ignore-end lint/style/noRestrictedImports: what follows is the client's own.
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { createEscrowController } from './escrowController.ts';

const faults = [{ lose: 'request' }, { lose: 'answer' }, { status: 500 }, { status: 429 }, { status: 401 }] as const;
const acts = ['create', 'refresh', 'cancelOrder', 'discard', 'showCode'] as const;
const inWindow = fc.nat(1);
const event = fc.oneof(
  { weight: 6, arbitrary: fc.record({ kind: fc.constantFrom(...acts), inWindow }) },
  { weight: 3, arbitrary: fc.record({ kind: fc.constant('fault'), fault: fc.constantFrom(...faults), isWrite: fc.boolean() }) },
  { weight: 3, arbitrary: fc.record({ kind: fc.constant('scan'), which: fc.nat(9) }) },
  { weight: 1, arbitrary: fc.record({ kind: fc.constant('reload'), inWindow }) },
  { weight: 1, arbitrary: fc.record({ kind: fc.constant('time passes'), minutes: fc.nat(40) }) },
);

/** A publisher at two windows, with a phone that can scan every code that was ever shown. */
async function openDesk() {
  const service = await openLocalService();
  const publisher = demoUsers.linMu;
  const task = service.state.tasks.tasks.find(({ stage, publisherId }) => stage === 'pending_escrow' && publisherId === publisher.id);
  if (!task) throw new Error('The demo has no such task.');
  vi.stubGlobal('fetch', (address: string, init: RequestInit) => realFetch(new URL(address, service.url), init));
  localStorage.clear();
  saveSignInSession({ ...(await signIn(service, publisher)), userId: String(publisher.id) });
  const openWindow = () => createEscrowController(String(task.id), 'first');
  return { service, task, openWindow, windows: [openWindow(), openWindow()], codes: new Set<string>() };
}
const realFetch = globalThis.fetch;
type Desk = Awaited<ReturnType<typeof openDesk>>;

async function act({ windows, codes }: Desk, { kind, inWindow }: { readonly kind: (typeof acts)[number]; readonly inWindow: number }) {
  const escrow = windows[inWindow];
  const { held } = escrow?.getState() ?? {};
  if (!escrow) return;
  if (kind === 'showCode') await escrow.payment.requestQr();
  else if (kind !== 'discard') await escrow[kind]();
  else if (held) await escrow.discard(held);
  codes.add(escrow.getState().qr);
}

/** What was closed meanwhile cannot be paid any more. */
function scan({ service, codes }: Desk, which: number) {
  const orderId = [...codes]
    .filter(Boolean)
    .at(which % codes.size)
    ?.split('=')[1];
  try {
    if (orderId) service.control.payments.pay(BigInt(orderId));
  } catch {}
}

test('no reward is ever paid twice, none gets lost, and the books balance', async () => {
  onTestFinished(() => void vi.unstubAllGlobals());
  const story = fc.asyncProperty(fc.array(event, { minLength: 3, maxLength: 20 }), async (events) => {
    const desk = await openDesk();
    const { service, task, openWindow, windows } = desk;
    try {
      const running: Promise<unknown>[] = [];
      for (const event of events) {
        if ('fault' in event) service.control.next({ method: event.isWrite ? 'POST' : 'GET', path: /payment/ }, event.fault);
        else if ('which' in event) scan(desk, event.which);
        else if ('minutes' in event) service.control.moveClock(event.minutes * 60_000);
        else if (event.kind === 'reload') windows[event.inWindow] = openWindow();
        else running.push(act(desk, event));
        // Some things happen while others are under way.
        if (running.length % 3 === 0) await Promise.all(running);
      }
      await Promise.all(running);

      // Whatever has happened, the reward can be paid now, or is paid.
      const last = openWindow();
      for (let tries = 0; last.getState().phase !== 'complete' && tries < 9; tries++) {
        await last.create();
        await last.payment.requestQr();
        desk.codes.clear();
        desk.codes.add(last.getState().qr);
        scan(desk, 0);
        await last.refresh();
      }
      expect(last.getState()).toMatchObject({ phase: 'complete', detail: { paymentStatus: 1 } });

      const paid = [...service.state.payments.orders.values()].filter(({ about, state }) => about.id === task.id && state === 'paid');
      const { balances } = service.state.books;
      expect(paid.map(({ id, cents }) => balances.get(`escrow ${id}`) === cents)).toEqual([true]);
      expect([...balances.values()].reduce((sum, cents) => sum + cents, 0n)).toBe(0n);
    } finally {
      await service.close();
    }
  });
  await fc.assert(story, { numRuns: 10 });
});
