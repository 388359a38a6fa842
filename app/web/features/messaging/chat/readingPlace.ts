import { isSeqAfter, type MessageSeq, maxSeqOf } from '#web/features/messaging/messageSeq.ts';
import { type Loaded, mayCount } from './unread.ts';

/** What the user has had before them in a conversation, and so what a receipt may say: it covers all messages before its position. */
export function createReadingPlace() {
  /** The newest message on the screen when it was last looked at, as long as it only scrolls from there. */
  let lastSeen: MessageSeq = '';
  let newestSeen: MessageSeq = '';
  let isDone = false;

  return {
    /** Empty before the first look. */
    newestSeen: () => newestSeen,
    /** The view goes elsewhere at once, or nobody looks at it: what lies between is not seen. */
    leave(): void {
      lastSeen = '';
    },
    /** Whoever answers, or asks for the newest message, is done with what waited unread, up to the newest one that is here. */
    finish(newest: MessageSeq): void {
      isDone = true;
      newestSeen = maxSeqOf([newestSeen, newest]);
    },
    /** Takes what is on the screen, and tells whether a receipt for its newest message is true. What was scrolled past counts as seen. */
    look(newest: MessageSeq, oldest: MessageSeq, loaded: Loaded, readSeq: MessageSeq): boolean {
      const seenFrom = lastSeen && isSeqAfter(oldest, lastSeen) ? lastSeen : oldest;
      const counts = isDone || mayCount(loaded, readSeq, seenFrom);
      isDone = false;
      lastSeen = newest;
      newestSeen = maxSeqOf([newestSeen, newest]);
      return counts;
    },
  };
}
