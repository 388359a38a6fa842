import type { Core } from '#local-service/core/family.ts';
import { perUser } from '#local-service/core/users.ts';

/** Someone asks to be a friend, or writes without being one. */
export interface ContactRequest {
  readonly id: bigint;
  readonly kind: 'friend' | 'message';
  readonly fromId: bigint;
  readonly toId: bigint;
  readonly text: string;
  readonly at: number;
  status: 'pending' | 'accepted' | 'rejected';
}

export type People = ReturnType<typeof createPeople>;

/** Who knows whom, who wants to, and who would rather not. */
export function createPeople({ clock, newId }: Core) {
  const friendsOf = perUser(() => new Map<bigint, number>());
  const blocksOf = perUser(() => new Map<bigint, number>());
  const requests: ContactRequest[] = [];

  const asks = (fromId: bigint, toId: bigint) =>
    requests.some(
      (request) => request.kind === 'friend' && request.fromId === fromId && request.toId === toId && request.status === 'pending',
    );

  return {
    /** Friends, and since when. */
    friendsOf,
    /** Blocked users, and since when. */
    blocksOf,

    befriend(one: bigint, other: bigint, since = clock.now()) {
      friendsOf(one).set(other, since);
      friendsOf(other).set(one, since);
    },

    request(kind: ContactRequest['kind'], fromId: bigint, toId: bigint, text: string, at = clock.now()) {
      const request: ContactRequest = { id: newId(), kind, fromId, toId, text, at, status: 'pending' };
      requests.unshift(request);
      return request;
    },

    /** What a user has to answer. Nobody hears of those whom they block. */
    requestsTo: (userId: bigint, kind: ContactRequest['kind']) =>
      requests.filter(
        ({ kind: known, toId, fromId, status }) =>
          known === kind && toId === userId && status === 'pending' && !blocksOf(userId).has(fromId),
      ),

    relation(viewerId: bigint, otherId: bigint) {
      if (viewerId === otherId) return 'self';
      if (friendsOf(viewerId).has(otherId)) return 'friends';
      if (asks(otherId, viewerId)) return 'incoming_pending';
      return asks(viewerId, otherId) ? 'outgoing_pending' : 'none';
    },
  };
}
