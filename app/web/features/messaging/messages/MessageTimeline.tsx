import { defaultRangeExtractor, type Range, useVirtualizer } from '@tanstack/react-virtual';
import { ArrowDown, ArrowUp, CircleAlert } from 'lucide-react';
import { type Ref, useCallback, useEffect, useEffectEvent, useImperativeHandle, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { MessageBubbleActions } from '#web/features/messaging/actions/conversationActions.ts';
import { type Chat, type ChatState, countNewMessages, unreadAtEntry } from '#web/features/messaging/chat/chat.ts';
import { useReadCheck } from '#web/features/messaging/chat/useReadCheck.ts';
import { isSystemNotice } from '#web/features/messaging/chatMessages.ts';
import { messageKey } from '#web/features/messaging/messageList.ts';
import { backToUnreadVisible, type MessageSeq, newestSeq } from '#web/features/messaging/messageSeq.ts';
import { PrivateAgentPanel } from '#web/features/messaging/runs/PrivateAgentPanel.tsx';
import type { PrivateAgentRuns } from '#web/features/messaging/runs/usePrivateAgentRuns.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { MessageBubble } from './MessageBubble.tsx';
import { mergeRunTimeline, type TimelineEntry } from './runTimeline.ts';
import './MessageTimeline.css';

export interface TimelineHandle {
  /** Shows a message in the middle and marks it for a moment. False when it is not loaded. */
  scrollToMessage(messageId: string): boolean;
  scrollToEnd(): void;
}

interface MessageTimelineProps {
  readonly chat: Chat;
  readonly state: ChatState;
  readonly runs: PrivateAgentRuns;
  readonly actions: MessageBubbleActions;
  readonly pendingMessageIds: ReadonlySet<string>;
  readonly onForwarded: () => void;
  readonly ref: Ref<TimelineHandle>;
}

/** This near to the end new messages are followed, and this near to the beginning older ones are fetched. */
const nearEndPx = 120;
const nearBeginningPx = 600;
const highlightMs = 1_800;

/** What was said, of which only what is in view is drawn. */
export function MessageTimeline({ chat, state, runs, actions, pendingMessageIds, onForwarded, ref }: MessageTimelineProps) {
  const translate = useTranslate();
  const { messages, detail } = state;
  const scroll = useRef<HTMLDivElement>(null);
  const checkWhatIsSeen = useReadCheck(chat, scroll);
  /** The newest message when the reader left the end; none while there. */
  const [leftAtSeq, setLeftAtSeq] = useState<MessageSeq>();
  const [highlightedId, highlight] = useHighlight();

  const isWhole = !state.hasOlder && !state.loading;
  const entries = useMemo(() => mergeRunTimeline(messages, runs.runs, isWhole), [messages, runs.runs, isWhole]);
  const list = useVirtualizer({
    count: entries.length,
    getScrollElement: () => scroll.current,
    getItemKey: useCallback((index: number) => keyOf(entries[index]), [entries]),
    estimateSize: () => 88,
    gap: 16,
    paddingStart: 64,
    paddingEnd: 16,
    overscan: 5,
    rangeExtractor: useCallback((range: Range) => drawnRows(range, scroll.current), []),
    // Older messages move nothing that is in view, and new ones are followed from the end.
    anchorTo: 'end',
    followOnAppend: true,
    scrollEndThreshold: nearEndPx,
  });

  const height = useRef(0);
  const stayAtEnd = useEffectEvent(() => {
    height.current = scroll.current?.clientHeight ?? 0;
    if (leftAtSeq === undefined) list.scrollToEnd();
  });
  useLayoutEffect(() => {
    // Called at once too: who comes back to a conversation finds its messages already here.
    const observer = new ResizeObserver(() => stayAtEnd());
    if (scroll.current) observer.observe(scroll.current);
    return () => observer.disconnect();
  }, []);

  function scrollToMessage(messageId: string): boolean {
    const index = entries.findIndex((entry) => entry.kind === 'public' && entry.message.id === messageId);
    if (index < 0) return false;
    list.scrollToIndex(index, { align: 'center', behavior: 'smooth', onSettled: () => highlight(messageId) });
    return true;
  }
  useImperativeHandle(ref, () => ({ scrollToMessage, scrollToEnd: () => list.scrollToEnd() }));

  function follow({ scrollHeight, scrollTop, clientHeight }: HTMLElement) {
    const isAtEnd = scrollHeight - scrollTop - clientHeight < nearEndPx;
    // When a call or a larger composer takes room from the list, it is not the reader who leaves the end.
    if (clientHeight === height.current) setLeftAtSeq((seq) => (isAtEnd ? undefined : (seq ?? newestSeq(messages))));
    // After a failure only the button tries again.
    if (scrollTop < nearBeginningPx && !state.error) void chat.loadOlder();
    checkWhatIsSeen();
  }

  const unread = unreadAtEntry(state);
  // Those before it may be unread too: its mark would go as they come, and all below it would jump.
  const isUnreadBeginKnown = !state.hasOlder || unread !== messages.at(0);
  return (
    <>
      <div
        ref={scroll}
        className="message-scroll messages-scroll"
        role="log"
        aria-label={translate('消息')}
        // Away from the end, what appears is what the reader scrolls to.
        aria-live={leftAtSeq === undefined ? 'polite' : 'off'}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable by keyboard.
        tabIndex={0}
        onScroll={({ currentTarget }) => follow(currentTarget)}
      >
        {entries.length === 0 && <EmptyTimeline loading={state.loading} error={state.error} onRetry={chat.refresh} />}
        <div className="messages-canvas" style={{ blockSize: entries.length && list.getTotalSize() }}>
          {state.hasOlder && <OlderButton loading={state.olderLoading} onLoad={chat.loadOlder} />}
          {list.getVirtualItems().map(({ index, key, start }) => {
            const entry = entries[index];
            const message = entry?.kind === 'public' ? entry.message : undefined;
            return (
              <div
                key={key}
                ref={list.measureElement}
                className={`messages-row${message && message.id === highlightedId ? ' is-highlighted' : ''}`}
                data-index={index}
                data-seq={message?.seq}
                style={{ insetBlockStart: start }}
              >
                {message && message === unread && isUnreadBeginKnown && (
                  <div className="tv-message-unread">{translate('以下是未读消息')}</div>
                )}
                {message && isSystemNotice(message) && <p className="tv-message-line">{message.content}</p>}
                {message && !isSystemNotice(message) && (
                  <MessageBubble message={message} detail={detail} pending={pendingMessageIds.has(message.id)} actions={actions} />
                )}
                {entry?.kind === 'private' && (
                  <PrivateAgentPanel run={entry.run} part={entry.part} onChanged={runs.load} onForwarded={onForwarded} />
                )}
              </div>
            );
          })}
        </div>
      </div>
      <div className="messages-float">
        {unread && backToUnreadVisible(0, newestSeq(messages), state.confirmedReadSeq) && (
          <button
            className="tv-button is-small"
            type="button"
            data-track="pages/MessagesPage.jumpToUnread"
            onClick={() => scrollToMessage(unread.id)}
          >
            <ArrowUp className="tv-icon is-small" aria-hidden />
            {translate('回到未读')}
          </button>
        )}
        <NewMessages
          count={leftAtSeq === undefined ? 0 : countNewMessages(messages, leftAtSeq)}
          onShow={() => list.scrollToEnd({ behavior: 'smooth' })}
        />
      </div>
    </>
  );
}

/** What is drawn of the list. What was opened from a message, such as its picture, stays when new ones push its row out of view. */
function drawnRows(range: Range, list: HTMLElement | null): number[] {
  const row = list?.querySelector<HTMLElement>('[data-index]:has(dialog[open])');
  const index = Number(row?.dataset.index ?? range.count);
  const drawn = defaultRangeExtractor(range);
  return index < range.count ? [...new Set([...drawn, index])].sort((one, other) => one - other) : drawn;
}

function keyOf(entry: TimelineEntry | undefined): string {
  if (entry?.kind === 'private') return `run:${entry.run.traceId || entry.run.id}:${entry.part}`;
  return entry ? messageKey(entry.message) : '';
}

function useHighlight() {
  const [id, setId] = useState('');
  useEffect(() => {
    if (!id) return;
    const timer = setTimeout(() => setId(''), highlightMs);
    return () => clearTimeout(timer);
  }, [id]);
  return [id, setId] as const;
}

interface EmptyTimelineProps {
  readonly loading: boolean;
  readonly error: string;
  readonly onRetry: () => void;
}

function EmptyTimeline({ loading, error, onRetry }: EmptyTimelineProps) {
  const translate = useTranslate();
  if (loading) {
    return (
      <p className="messages-note" role="status">
        <span className="tv-spinner" aria-hidden="true" />
        {translate('正在同步消息游标')}
      </p>
    );
  }
  if (error) {
    return (
      <div className="messages-note is-error" role="alert">
        <CircleAlert className="tv-icon" aria-hidden />
        {error}
        <button className="tv-button is-small" type="button" data-track="pages/MessagesPage.loadConversation" onClick={onRetry}>
          {translate('重试')}
        </button>
      </div>
    );
  }
  return <p className="messages-note">{translate('当前会话还没有消息')}</p>;
}

/** For the keyboard, and for another try after a failure: scrolling fetches older messages by itself. */
function OlderButton({ loading, onLoad }: { readonly loading: boolean; readonly onLoad: () => void }) {
  const translate = useTranslate();
  return (
    <button
      className="tv-button is-small messages-older"
      type="button"
      disabled={loading}
      data-track="pages/MessagesPage.loadOlderMessages"
      onClick={onLoad}
    >
      {loading && <span className="tv-spinner" aria-hidden="true" />}
      {translate('加载更早的消息')}
    </button>
  );
}

function NewMessages({ count, onShow }: { readonly count: number; readonly onShow: () => void }) {
  const translate = useTranslate();
  if (count === 0) return null;
  return (
    <button className="tv-button is-small is-primary" type="button" data-track="pages/MessagesPage.setNewMessageCount" onClick={onShow}>
      <ArrowDown className="tv-icon is-small" aria-hidden />
      {count} {translate('条新消息')}
    </button>
  );
}
