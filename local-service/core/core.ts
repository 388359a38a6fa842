import { createClock, day, hour } from './clock.ts';
import type { Core, Family } from './family.ts';
import { createRealtime } from './realtime.ts';
import { createSessions } from './sessions.ts';
import { createTraffic } from './traffic.ts';
import type { User } from './users.ts';

/** What all families of one service share. */
export function createCore(users: readonly User[], demo: boolean) {
  const clock = createClock();
  const sessions = createSessions(clock);
  const traffic = createTraffic(clock);
  const realtime = createRealtime(sessions, traffic, clock);
  const families = new Map<unknown, Family>();
  const opening: ((core: Core) => Family)[] = [];
  let inHistory = false;
  let lastId = 1_961_000_000_000_000_000n;

  const core: Core = {
    users: new Map(users.map((user) => [user.id, structuredClone(user)])),
    sessions,
    clock,
    control: {
      next: traffic.next,
      requests: traffic.requests,
      moveClock: clock.move,
      holdClock: clock.hold,
      moveToMorning: () => clock.move(day - ((clock.now() - hour) % day)),
      expireAccessTokens: sessions.expireAccess,
      revokeRefreshTokens: sessions.revokeRefresh,
      openSockets: (userId) => realtime.socketsOf(userId).length,
      closeSockets(userId, code) {
        for (const socket of realtime.socketsOf(userId)) socket.close(code);
      },
      sendFrame: realtime.send,
    },
    newId() {
      lastId += 1n;
      return lastId;
    },
    publish: realtime.publish,
    inDemo(afterMs, act) {
      if (demo && !inHistory) clock.after(afterMs, act);
    },
    inHistory(at, act) {
      inHistory = true;
      try {
        return clock.at(at, act);
      } finally {
        inHistory = false;
      }
    },
    family<Part extends Family>(open: (core: Core) => Part) {
      const known = families.get(open);
      if (known) return known as Part;
      if (opening.includes(open)) {
        const circle = [...opening.slice(opening.indexOf(open)), open].map(({ name }) => name).join(' → ');
        throw new Error(`These families open each other: ${circle}. One of them has to call family(…) inside its endpoint.`);
      }
      opening.push(open);
      try {
        const family = open(core);
        families.set(open, family);
        return family;
      } finally {
        opening.pop();
      }
    },
  };
  return { core, traffic, realtime };
}
