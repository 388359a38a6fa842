/*
 * Runs one story against three commands: a withdrawal, a booking and an order. The table hides
 * their different calls behind one shape, so that a single test body can make a record, list what
 * exists and call one off. The story fails the first sending, lets go of the attempt, delivers the
 * held request afterwards and calls off what it created. The same wish must then yield a new
 * record and not the one that came late.
 */
import { expect, test, vi } from 'vitest';
import { createBookingCommand } from '#web/features/capability-appointment/booking/bookingController.ts';
import { capabilityAppointmentApi } from '#web/features/capability-appointment/capabilityAppointmentApi.ts';
import { createOrderRequest } from '#web/features/service-orders/order/orderRequest.ts';
import { serviceOrderApi } from '#web/features/service-orders/serviceOrderApi.ts';
import { walletApi } from '#web/features/wallet/walletApi.ts';
import { createWithdrawal } from '#web/features/wallet/withdrawalCommand.ts';
import type { NewRecord } from '#web/shared/commands/newRecord.ts';
import { type LocalService, storiesTimeout, withLinMu } from '#web/testLocalService.ts';

const linMu = 10_086n;

interface Kind {
  readonly command: Pick<NewRecord<object>, 'getState' | 'discard'>;
  readonly make: () => Promise<boolean>;
  /** What is there now, the newest first. */
  readonly ids: () => Promise<readonly string[]>;
  readonly callOff: (id: string) => Promise<unknown>;
}

/**
 * Each entry is a function of the service, since its preparation needs the state of the service
 * that the running test has opened.
 */
const kinds: Readonly<Record<string, (service: LocalService) => Kind>> = {
  'a withdrawal'({ control }) {
    control.books.give(linMu, 100_000n);
    control.identity.bindWechat(linMu);
    const command = createWithdrawal(async () => {});
    return {
      command,
      make: () => command.make({ amount: '100.00' }),
      ids: async () => (await walletApi.withdrawPage()).list.map(({ id }) => id),
      callOff: (id) => walletApi.cancelWithdraw(id),
    };
  },
  'a booking'({ state }) {
    const capability = state.capabilities.capabilities.find(({ owner, pack }) => owner.id !== linMu && pack.isActive);
    const capabilityId = String(capability?.id);
    const command = createBookingCommand(capabilityId);
    const contact = { contactName: '林沐', contactMobile: '13800138000' };
    return {
      command,
      make: () => command.make({ ...contact, capabilityId, expectedTime: '2030-01-02T10:00', serviceMode: 'online' }),
      ids: async () => (await capabilityAppointmentApi.getMine()).list.map(({ id }) => id),
      callOff: (id) => capabilityAppointmentApi.cancel(id, { reason: '改天再约一次' }, 'cancel-1'),
    };
  },
  'an order'({ state }) {
    const listingId = String(state.listings.listings.find(({ agent }) => agent.ownerUserId !== linMu)?.id);
    const command = createOrderRequest(listingId);
    return {
      command,
      make: () => command.make({ listingId, requirement: '走查登录页' }),
      ids: async () => (await serviceOrderApi.page(1)).list.map(({ id }) => id),
      // The withdrawal of an order names the version it expects, so the order is read immediately
      // before.
      callOff: async (id) => {
        const { version } = await serviceOrderApi.detail(id);
        await serviceOrderApi.withdraw(id, { expectedVersion: version, requestId: 'withdraw-1' });
      },
    };
  },
};

test.each(Object.entries(kinds))(
  '%s that was let go of, arrived late and was called off is made anew when the same is wanted again',
  (_name, open) =>
    withLinMu(async (service) => {
      const { command, make, ids, callOff } = open(service);
      const before = await ids();
      const send = globalThis.fetch;
      let arrive: () => Promise<unknown> = async () => undefined;
      vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
        // Reads still reach the service. A POST is kept for later and fails as a broken connection
        // would, so the command cannot know whether it arrived.
        if (init.method !== 'POST') return send(address, init);
        arrive = () => send(address, init);
        throw new TypeError('Failed to fetch');
      });
      expect(await make()).toBe(false);
      vi.stubGlobal('fetch', send);
      const { held } = command.getState();
      // The attempt has to be let go of before its request arrives; the other way round, the story
      // would not be the one in the title.
      if (held) await command.discard(held);
      await arrive();
      // The lists put the newest first, so the first id belongs to the request that has just
      // arrived.
      const [late = ''] = await ids();
      await callOff(late);

      expect(await make()).toBe(true);
      expect(command.getState().made?.record.id).not.toBe(late);
      // The record called off stays in the list beside the new one: with 3 before, there are 5
      // now. Had the second attempt led back to the late record, there would be 4.
      expect(await ids()).toHaveLength(before.length + 2);
    }),
  storiesTimeout,
);
