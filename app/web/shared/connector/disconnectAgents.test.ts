import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { clearSession, currentSessionContext, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { serve } from '#web/testService.ts';
import { disconnectOnUserChange } from './disconnectAgents.ts';

const signIn = (userId: string) => saveSignInSession({ accessToken: `a${userId}`, refreshToken: 'r', userId });
const signInExpires = () => clearSession(currentSessionContext());

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('telvaroDesktop', {});
});
afterEach(() => {
  vi.useRealTimers();
  localStorage.clear();
});

/** A window that can be reloaded, and a connector that holds an agent of each of these users. */
function openWindow(...owners: readonly string[]) {
  const connector = { answers: true, calls: 0, local: new Set(owners), hosted: new Set(owners) };
  serve(({ path, query, body }) => {
    connector.calls += 1;
    if (!connector.answers) throw new TypeError('Failed to fetch');
    const userId = query.get('userId') ?? JSON.parse(body).userId;
    if (path === '/local/disconnect') connector.local.delete(userId);
    if (path === '/hosted/disconnect') connector.hosted.delete(userId);
    const sessionsIn = (sessions: ReadonlySet<string>) => (sessions.has(userId) ? [{ agentId: `9${userId}` }] : []);
    return Response.json({ userId, localSessions: sessionsIn(connector.local), hostedSessions: sessionsIn(connector.hosted) });
  });
  let close = disconnectOnUserChange();
  onTestFinished(() => close());
  return {
    connector,
    reload() {
      close();
      close = disconnectOnUserChange();
    },
    /** Whose agents are here a moment later. */
    async ownersHere() {
      await vi.advanceTimersByTimeAsync(0);
      return [...new Set([...connector.local, ...connector.hosted])];
    },
  };
}

test('agents outlast an expired sign-in, but not until somebody else signs in, though the window was reloaded between the two', async () => {
  signIn('7');
  const { reload, ownersHere } = openWindow('7', '8');
  signInExpires();
  signIn('7');
  signInExpires();
  reload();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await ownersHere()).toEqual(['7', '8']);
  signIn('8');
  expect(await ownersHere()).toEqual(['8']);
});

test('a connector that does not answer is asked again until it has let go of all that others have left', async () => {
  signIn('7');
  const { connector, reload, ownersHere } = openWindow('7', '8', '9');
  signInExpires();
  connector.answers = false;
  signIn('8');
  signInExpires();
  signIn('9');
  await vi.advanceTimersByTimeAsync(60_000);
  reload();
  connector.answers = true;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await ownersHere()).toEqual(['9']);

  // Whoever has signed out is not waited for.
  clearSession();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await ownersHere()).toEqual([]);
});

test('a connector that does not run is asked nothing, and lets go of what others have left once it does', async () => {
  const host = { ok: true, running: false };
  vi.stubGlobal('telvaroDesktop', { getConnectorInfo: async () => host });
  signIn('7');
  const { connector, ownersHere } = openWindow('7');
  signInExpires();
  signIn('8');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(connector.calls).toBe(0);
  host.running = true;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await ownersHere()).toEqual([]);
});

test('whoever comes back keeps their agents, though the connector has only now been reached', async () => {
  signIn('7');
  const { connector, ownersHere } = openWindow('7');
  signInExpires();
  connector.answers = false;
  signIn('8');
  await vi.advanceTimersByTimeAsync(20_000);
  signIn('7');
  connector.answers = true;
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await ownersHere()).toEqual(['7']);
});
