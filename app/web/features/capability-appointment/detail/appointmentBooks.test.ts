import fc from 'fast-check';
import { expect, test } from 'vitest';
import { playedBy, requestFaults, storiesTimeout, sumOfBooks, withLinMu } from '#web/testLocalService.ts';
import { type AppointmentController, createAppointmentController, type DetailAction } from './appointmentController.ts';
import type { DetailInputs } from './detailInputs.ts';

/** What Lin Mu can do about a delivery, with what she writes for it. */
const acts: Partial<Record<DetailAction, Partial<DetailInputs>>> = {
  accept: {},
  extend_accept: {},
  request_supplement: { supplement: '请补上第三页' },
  propose_refund: { refundAmount: '300', refundReason: '只完成了一半的页面' },
  withdraw_refund_proposal: {},
};

const event = fc.oneof(
  {
    weight: 6,
    arbitrary: fc.record({
      kind: fc.constant('act' as const),
      inWindow: fc.nat(1),
      act: fc.constantFrom(...(Object.keys(acts) as DetailAction[])),
    }),
  },
  {
    weight: 4,
    arbitrary: fc.record({ kind: fc.constant('fault' as const), fault: fc.constantFrom(...requestFaults), isWrite: fc.boolean() }),
  },
  { weight: 1, arbitrary: fc.record({ kind: fc.constant('reload' as const), inWindow: fc.nat(1) }) },
  { weight: 2, arbitrary: fc.record({ kind: fc.constant('the provider acts' as const), agrees: fc.boolean() }) },
);

/** As its user would: she looks at what is new, says that she has, and presses. */
async function press(controller: AppointmentController, action: DetailAction): Promise<boolean> {
  controller.adopt();
  controller.edit({ ...acts[action], checkedVersion: controller.getState().data?.deliveryVersion });
  return controller.perform(action);
}

const story = fc.asyncProperty(fc.array(event, { minLength: 3, maxLength: 14 }), (events) =>
  withLinMu(async (service) => {
    const appointment = service.state.appointments.appointments.find(({ state }) => state === 'delivered');
    if (!appointment) throw new Error('Nothing was delivered.');
    const { id, order, requesterId } = appointment;
    const provider = await playedBy(service, 'wangLan');
    const open = async () => {
      const controller = createAppointmentController(String(id));
      await controller.refresh();
      return controller;
    };
    const windows: [AppointmentController, AppointmentController] = [await open(), await open()];
    const faults: { release(): void }[] = [];
    const effects = () => ({
      accept: appointment.state === 'completed' ? 1 : 0,
      extend_accept: appointment.isExtended ? 1 : 0,
      request_supplement: appointment.revisionUsed,
      propose_refund: appointment.negotiations.filter(({ proposerId }) => proposerId === requesterId).length,
      withdraw_refund_proposal: appointment.negotiations.filter(({ status }) => status === 'withdrawn').length,
    });

    for (const event of events) {
      if (event.kind === 'fault') {
        faults.push(service.control.next({ method: event.isWrite ? 'POST' : 'GET', path: /appointment/ }, event.fault));
      }
      if (event.kind === 'reload') windows[event.inWindow] = await open();
      if (event.kind === 'the provider acts') {
        const [proposal] = appointment.negotiations.filter(({ status }) => status === 'pending');
        const path = `POST capability/appointment/${id}`;
        const answer = event.agrees ? 'accept' : 'reject';
        const acting = proposal
          ? provider(`${path}/negotiation/${proposal.id}/${answer}`, { reason: '这个金额不合适' })
          : provider(`${path}/deliver`, { deliveryNote: '又一版', deliveryEvidence: {} });
        // Her line may be as bad.
        await acting.catch(() => undefined);
      }
      if (event.kind !== 'act') continue;
      const controller = windows[event.inWindow as 0 | 1];
      const name = event.act as keyof ReturnType<typeof effects>;
      const before = effects()[name];
      const isDone = await press(controller, name);
      const { notice, error } = controller.getState();
      const happened = effects()[name] - before;
      // One press does it once at most, and what is said is what has happened.
      expect([0, 1]).toContain(happened);
      if (isDone && happened === 0) expect([name, notice]).toEqual([name, expect.stringContaining('请勿重复提交')]);
      if (!isDone && happened === 1) expect([name, error]).toEqual([name, expect.stringMatching(/./)]);
    }
    expect(sumOfBooks(service)).toBe(0n);
    expect(order.settled + order.refunded + order.frozen).toBeLessThanOrEqual(order.cents);
    // Whatever was said on the way, what is still open can be brought to its end.
    for (const fault of faults) fault.release();
    const last = await open();
    if (last.getState().data?.allowed.has('accept')) expect([await press(last, 'accept'), appointment.state]).toEqual([true, 'completed']);
  }),
);

test(
  'whatever becomes of the answers, one press does one thing, and what is said has happened',
  () => fc.assert(story, { numRuns: 20 }),
  storiesTimeout,
);
