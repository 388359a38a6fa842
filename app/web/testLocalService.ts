import { vi } from 'vitest';
// biome-ignore-start lint/style/noRestrictedImports: stories about money are told to the service that keeps the books.
import { demoUsers } from '#local-service/demoUsers.ts';
import { type LocalService, openLocalService } from '#local-service/server.ts';
import { signIn } from '#local-service/testClient.ts';
// biome-ignore-end lint/style/noRestrictedImports: what follows is the client's own.
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';

export type { LocalService };

type Task = LocalService['state']['tasks']['tasks'][number];

const realFetch = globalThis.fetch;

/** Each story has a service of its own, which a busy machine opens slowly. */
export const storiesTimeout = 180_000;

/** What can happen to a request on its way. */
export const requestFaults = [
  { lose: 'request' },
  { lose: 'answer' },
  { lose: 'answer', says: '<html>' },
  { status: 500 },
  { status: 429 },
  { status: 401 },
] as const;

/** Plays somebody else. */
export const playedBy = (service: LocalService, name: keyof typeof demoUsers) => signIn(service, demoUsers[name]);

/** Tells a story to a service of its own, to which Lin Mu is signed in. */
export async function withLinMu(tell: (service: LocalService) => Promise<void>) {
  const service = await openLocalService();
  try {
    vi.stubGlobal('fetch', (address: string, init: RequestInit) => realFetch(new URL(address, service.url), init));
    localStorage.clear();
    sessionStorage.clear();
    saveSignInSession({ ...(await signIn(service, demoUsers.linMu)), userId: String(demoUsers.linMu.id) });
    await tell(service);
  } finally {
    vi.unstubAllGlobals();
    await service.close();
  }
}

/** The same about a task that she has published. */
export const withPublisher = (fits: (task: Task) => boolean, tell: (service: LocalService, task: Task) => Promise<void>) =>
  withLinMu(async (service) => {
    const task = service.state.tasks.tasks.find((known) => known.publisherId === demoUsers.linMu.id && fits(known));
    if (!task) throw new Error('The demo has no such task.');
    await tell(service, task);
  });

/** All accounts together: 0, or money was made or lost. */
export const sumOfBooks = ({ state }: LocalService): bigint => [...state.books.balances.values()].reduce((sum, cents) => sum + cents, 0n);
