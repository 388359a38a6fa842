/*
 * Holds the sign-ins in memory and hands out their tokens. Opening adds a session, refreshing
 * overwrites its tokens in place, and an access token leads back to its user while it lasts.
 * Expiry is compared with the service clock, so moving that clock ends tokens too.
 */
import { randomBytes } from 'node:crypto';
import { type Clock, day } from './clock.ts';
import type { User } from './users.ts';

/** One sign-in with the tokens that hold now. A refresh replaces both, so a refresh token serves once. */
interface Session {
  readonly user: User;
  accessToken: string;
  accessUntil: number;
  refreshToken: string;
  refreshUntil: number;
}

const accessLife = 30 * 60_000;
const refreshLife = 30 * day;

export type Sessions = ReturnType<typeof createSessions>;

export function createSessions(clock: Clock) {
  const sessions = new Set<Session>();
  const find = (holds: (session: Session) => boolean) => [...sessions].find(holds);

  function answer(session: Session) {
    return {
      accessToken: session.accessToken,
      refreshToken: session.refreshToken,
      userId: session.user.id,
      expiresTime: session.accessUntil,
    };
  }

  const freshTokens = () => ({
    accessToken: randomToken(),
    accessUntil: clock.now() + accessLife,
    refreshToken: randomToken(),
    refreshUntil: clock.now() + refreshLife,
  });

  return {
    /** Signs a user in; gives what a sign-in answers. */
    open(user: User) {
      const session = { user, ...freshTokens() };
      sessions.add(session);
      return answer(session);
    },

    refresh(refreshToken: string) {
      const session = find((held) => held.refreshToken === refreshToken && held.refreshUntil > clock.now());
      // Changes the held session itself, so the old access token stops working together with the
      // old refresh token. An unknown or expired token gives undefined.
      return session && answer(Object.assign(session, freshTokens()));
    },

    end(accessToken: string) {
      // Expiry is not asked here, so an access token that has run out still ends its session.
      const session = find((held) => held.accessToken === accessToken);
      if (session) sessions.delete(session);
    },

    userOf: (accessToken: string) => find((held) => held.accessToken === accessToken && held.accessUntil > clock.now())?.user,

    expireAccess(userId: bigint) {
      // Zero lies before any current time; the refresh token stays usable.
      for (const session of sessions) if (session.user.id === userId) session.accessUntil = 0;
    },

    revokeRefresh(userId: bigint) {
      for (const session of sessions) if (session.user.id === userId) session.refreshUntil = 0;
    },
  };
}

/**
 * 24 bytes become 32 characters without padding.
 */
const randomToken = () => randomBytes(24).toString('base64url');
