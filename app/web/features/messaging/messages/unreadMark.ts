import type { ChatMessage } from '#web/features/messaging/chatMessages.ts';

/** The messages above which there is room for the unread mark. */
export type MarkedIds = readonly string[];

/**
 * The mark goes on to what came last. Its old place may be in view then: away from the end the room stays open there,
 * or all that is being read would jump. At the end the list moves anyway.
 */
export function moveMark(marked: MarkedIds, unread: Pick<ChatMessage, 'id'> | undefined, isAtEnd: boolean): MarkedIds {
  const kept = isAtEnd ? marked.filter((id) => id === unread?.id) : marked;
  if (unread && !kept.includes(unread.id)) return [...kept, unread.id];
  return kept.length === marked.length ? marked : kept;
}
