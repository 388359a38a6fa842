import { demoUsers } from '#local-service/demoUsers.ts';
import type { LocalService } from '#local-service/server.ts';
import { type PageAddress, pageCodeRoutes } from '#web/shared/pages.ts';

/** Whoever is signed in is led on from these. */
const signedOut: ReadonlySet<PageAddress> = new Set(['/login', '/register', '/forgot-password']);

/** The address of every page, with records of Lin Mu's where it names one. */
export function allPages({ state }: LocalService): string[] {
  const { id } = demoUsers.linMu;
  const task = state.tasks.tasks.find(({ publisherId, pieces }) => publisherId === id && pieces.some(({ owner }) => owner));
  const records: Record<string, bigint | string | undefined> = {
    taskId: task?.id,
    nodeId: task?.pieces.find(({ owner }) => owner)?.id,
    disputeId: state.disputes.disputes.find(({ initiatorId }) => initiatorId === id)?.id,
    capabilityId: state.capabilities.capabilities.find(({ state }) => state === 'listed')?.id,
    appointmentId: state.appointments.appointments.find(({ requesterId }) => requesterId === id)?.id,
    listingId: state.listings.listings[0]?.id,
    orderId: state.serviceOrders.orders.find(({ buyerId }) => buyerId === id)?.id,
    id: state.agents.agentsOf(id)[0]?.id,
    mode: 'chat',
  };
  return pageCodeRoutes
    .filter((path) => !signedOut.has(path))
    .map((path) => path.replace('/*', '').replace(/:(\w+)/g, (_, name) => String(records[name] ?? 1)));
}

/** Runs in the page: goes to an address as a link does, and waits until what stood there has made way for what was painted. */
export const goTo = `async (address) => {
  if (location.pathname + location.search === address) return;
  const left = document.querySelector('.tv-page > *');
  history.pushState(null, '', address);
  dispatchEvent(new PopStateEvent('popstate'));
  do await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  while (left?.isConnected || !document.querySelector('.tv-page > *'));
}`;
