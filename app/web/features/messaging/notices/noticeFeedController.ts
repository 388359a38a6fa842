import { pageBackToSeq, pageForwardFromSeq } from '#web/features/messaging/chat/messagePages.ts';
import { createReceiptSyncer, isWindowFocused } from '#web/features/messaging/chat/receiptSyncer.ts';
import { type MessageSyncPage, toMessageSyncPage } from '#web/features/messaging/chatMessages.ts';
import { imApi, type SyncQuery } from '#web/features/messaging/imApi.ts';
import { MessageList } from '#web/features/messaging/messageList.ts';
import {
  confirmReceiptLenient,
  isReceiptBehind,
  type MessageSeq,
  mergeMessages,
  newestSeq,
  oldestSeq,
} from '#web/features/messaging/messageSeq.ts';
import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { onAccountChange } from '#web/shared/session/accountWatch.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';

export interface NoticeFeedState {
  readonly notices: MessageList;
  readonly hasOlder: boolean;
  readonly loading: boolean;
  readonly olderLoading: boolean;
  /** Why the notices could not be read. */
  readonly error: string;
  /** Why the service does not know how far the user has read. */
  readonly receiptError: string;
}

/** Gives null when nobody waits for the page any more. */
type ReadPage = (cursor: SyncQuery) => Promise<MessageSyncPage | null>;

interface Reading extends Pick<NoticeFeedState, 'notices' | 'hasOlder'> {
  readonly lastReadSeq: MessageSeq;
}

const pageSize = 30;

/** The notices of one conversation in which only the platform writes. */
export function createNoticeFeedController(conversationId: string) {
  const owner = currentUserId();
  const isOwners = () => currentUserId() === owner;
  const { getState, subscribe, set, run, stop } = createControllerFrame<NoticeFeedState>({
    initial: { notices: MessageList.empty, hasOlder: false, loading: true, olderLoading: false, error: '', receiptError: '' },
    isCurrent: isOwners,
  });

  let receipts: ReturnType<typeof createReceiptSyncer> | undefined;
  /** The service knows of an earlier position than was read here, so the notices are no longer those in the list. */
  let isOutdated = false;

  async function readNewer(readPage: ReadPage): Promise<Reading | null> {
    const { notices, hasOlder } = getState();
    const newest = newestSeq(notices);
    if (newest && !isOutdated) {
      const news = await pageForwardFromSeq((afterSeq) => readPage({ afterSeq }), newest);
      return news && { notices: mergeMessages(notices, news.messages), hasOlder, lastReadSeq: news.lastReadSeq };
    }
    const all = await pageBackToSeq((beforeSeq) => readPage({ beforeSeq }), oldestSeq(notices));
    if (all) isOutdated = false;
    return all && { notices: all.messages, hasOlder: all.hasMore, lastReadSeq: all.lastReadSeq };
  }

  async function readOlder(readPage: ReadPage): Promise<Reading | null> {
    const { notices } = getState();
    const page = await readPage({ beforeSeq: oldestSeq(notices) });
    return page && { notices: mergeMessages(notices, page.messages), hasOlder: page.hasMore, lastReadSeq: page.lastReadSeq };
  }

  async function load(read: typeof readNewer, whileRunning: 'ignore' | 'replace', shown: Partial<NoticeFeedState> = {}): Promise<void> {
    if (!isOwners()) return;
    await run(
      async (_signal, alive) => {
        set(shown);
        try {
          const found = await read(async (cursor) => {
            const answer = await imApi.syncMessages(conversationId, { limit: pageSize, ...cursor });
            return alive() ? toMessageSyncPage(answer) : null;
          });
          if (!found) return;
          const { lastReadSeq, ...list } = found;
          set({ ...list, error: '' });
          receipts?.seed(lastReadSeq);
          receipts?.retry();
        } catch (failure) {
          if (alive()) set({ error: failureText(failure, '消息加载失败，请重试') });
        } finally {
          if (alive()) set({ loading: false, olderLoading: false });
        }
      },
      { whileRunning },
    );
  }

  /** Reads what is new without a sign of it, unless something is being read anyway. */
  const refreshQuietly = () => load(readNewer, 'ignore');

  return {
    getState,
    subscribe,
    refreshQuietly,
    refresh: () => load(readNewer, 'replace', { loading: true }),
    loadOlder: () => load(readOlder, 'replace', { olderLoading: true }),

    /** Begins to read and to tell the service how far the user has read. Returns its end. */
    open(onRead: () => void): () => void {
      const opened = createReceiptSyncer({
        kind: 'read',
        post: (seq, signal) => imApi.markRead(conversationId, seq, signal),
        isCurrent: isOwners,
        canAdvance: isWindowFocused,
        confirm: confirmReceiptLenient,
        onConfirmed(seq, answer) {
          onRead();
          if (!receipts || !isReceiptBehind(seq, answer)) return;
          isOutdated = true;
          void load(readNewer, 'replace');
        },
        onError: (text) => set({ receiptError: text && `已读状态未同步：${text}` }),
      });
      receipts = opened;
      /** What was read is told to the service all the same. */
      const end = () => {
        receipts = undefined;
        stop();
      };
      const stopWatching = onAccountChange(() => {
        opened.stop();
        end();
        set({ notices: MessageList.empty, hasOlder: false, loading: false, olderLoading: false, error: '账号已切换，请重新进入消息' });
      });
      void refreshQuietly();
      return () => {
        stopWatching();
        end();
      };
    },

    /** The user has seen the notices up to here. */
    markSeen: (seq: MessageSeq) => receipts?.advance(seq),
    retryReceipts: () => receipts?.retry(),
  };
}
