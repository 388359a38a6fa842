import { BriefcaseBusiness, ChartBarBig, Check, CheckCheck, CircleAlert, Clock, Forward, ListChecks } from 'lucide-react';
import { type MouseEvent, memo } from 'react';
import { Link } from 'react-router';
import { ConversationAvatar } from '#web/features/messaging/ConversationAvatar.tsx';
import {
  type BusinessCard,
  type ChatMessage,
  type CollaborationCard,
  messageInWords,
  type ReplyRef,
  saysMoreThanItsParts,
} from '#web/features/messaging/chatMessages.ts';
import type { ConversationDetail } from '#web/features/messaging/conversations.ts';
import { businessTypeLabel, deliveryStatusLabel, reactionLabels } from '#web/features/messaging/imLabels.ts';
import { groupRoleLabel, mayPin } from '#web/features/messaging/memberRoles.ts';
import { formatMessageTime } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useOpenerState } from '#web/shared/navigation/returnPoint.ts';
import { ConversationTime } from '#web/shared/ui/ConversationTime.tsx';
import { InlineAttachment } from './SecureAttachmentMedia.tsx';
import './MessageBubble.css';
import type { MessageBubbleActions } from '#web/features/messaging/actions/conversationActions.ts';
import { conversationPath } from '#web/shared/navigation/conversationPath.ts';

interface MessageBubbleProps {
  readonly message: ChatMessage;
  readonly detail: ConversationDetail;
  /** An action on this message runs. */
  readonly pending: boolean;
  /** The same sender wrote the message before it, or the one after it: who and when are said once. */
  readonly isFollow?: boolean;
  readonly isFollowed?: boolean;
  readonly actions: MessageBubbleActions;
}

/** One message. Drawn again only when one of its properties is another. */
export const MessageBubble = memo((props: MessageBubbleProps) => {
  const { message, detail, isFollow, isFollowed, actions } = props;
  const translate = useTranslate();
  const { senderId, senderName, senderRole, replyTo, businessCard, collaborationCard, attachment } = message;
  return (
    <article
      className={`tv-message message-bubble${message.mine ? ' is-mine' : ''}${isFollow ? ' is-follow' : ''}${isFollowed ? ' is-followed' : ''}`}
      aria-label={messageInWords(message, translate)}
      data-message-id={message.id}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the focus shows what can be done with the message, as the pointer does.
      tabIndex={0}
    >
      <ConversationAvatar title={senderName} image={detail.members.find(({ userId }) => userId === senderId)?.avatarUrl} />
      <span className="tv-message-name">
        {senderName}
        {senderRole && senderRole !== 'member' && <em>{translate(groupRoleLabel(senderRole))}</em>}
      </span>
      <div className="tv-bubble">
        {message.forwarded && (
          <small className="message-mark">
            <Forward className="tv-icon is-small" aria-hidden />
            {translate('转发消息')}
          </small>
        )}
        {replyTo && <ReplyQuote replyTo={replyTo} members={detail.members} onJump={actions.onJumpToMessage} />}
        {businessCard && <LinkedBusiness card={businessCard} conversationId={detail.id} />}
        {collaborationCard && <Collaboration card={collaborationCard} />}
        {attachment && <InlineAttachment attachment={attachment} contentType={message.contentType} />}
        {saysMoreThanItsParts(message) && (
          <p className={message.recalled ? 'is-recalled' : undefined}>{message.recalled ? translate(message.content) : message.content}</p>
        )}
        {!message.recalled && <Reactions {...props} />}
      </div>
      <div className="tv-message-meta">
        <ConversationTime at={message.createdAt} title={formatMessageTime(message.createdAt)} />
        {message.edited && <span>{translate('已编辑')}</span>}
        <DeliveryStatusMark message={message} />
      </div>
      {!message.recalled && !detail.readOnly && <ActionRow {...props} />}
    </article>
  );
});

interface ReplyQuoteProps extends Pick<ConversationDetail, 'members'> {
  readonly replyTo: ReplyRef;
  readonly onJump: (messageId: string) => void;
}

function ReplyQuote({ replyTo, members, onJump }: ReplyQuoteProps) {
  const translate = useTranslate();
  const { messageId, senderUserId, summary, unavailable } = replyTo;
  const name = members.find(({ userId }) => userId === senderUserId)?.nickname;
  const subject = name ? `${translate('回复')} ${name}` : `${translate('回复用户 #')}${senderUserId || '—'}`;
  return (
    <button
      type="button"
      className="tv-quote"
      disabled={unavailable}
      data-track="features/messaging/MessageBubble.button"
      onClick={() => onJump(messageId)}
    >
      <b>{unavailable ? translate('引用消息不可用') : subject}</b>
      <span className="message-quoted">{unavailable ? translate('原消息已撤回或无权查看') : summary}</span>
    </button>
  );
}

interface LinkedBusinessProps {
  readonly card: BusinessCard;
  readonly conversationId: string;
}

function LinkedBusiness({ card: { title, summary, type, route }, conversationId }: LinkedBusinessProps) {
  const translate = useTranslate();
  const opener = useOpenerState(conversationPath(conversationId));
  return (
    <div className="tv-linked">
      <strong className="message-mark">
        <BriefcaseBusiness className="tv-icon is-small" aria-hidden />
        {title}
      </strong>
      <small>{summary || translate(businessTypeLabel(type))}</small>
      {route ? (
        <Link to={route} state={opener} data-track="features/messaging/MessageBubble.Link">
          {translate('查看业务卡片')}
        </Link>
      ) : (
        <span>{translate('仅供查看')}</span>
      )}
    </div>
  );
}

function Collaboration({ card }: { readonly card: CollaborationCard }) {
  const translate = useTranslate();
  const { collaborationType, title, status, itemCount, completedCount } = card;
  const isPoll = collaborationType === 'poll';
  const Mark = isPoll ? ChartBarBig : ListChecks;
  const facts = [
    translate(isPoll ? '协作投票' : '协作清单'),
    itemCount !== 0 && `${completedCount}/${itemCount}`,
    status && translate(status === 'open' ? '进行中' : '已结束'),
  ];
  return (
    <div className="tv-linked">
      <strong className="message-mark">
        <Mark className="tv-icon is-small" aria-hidden />
        {title}
      </strong>
      <small>{facts.filter(Boolean).join(' · ')}</small>
    </div>
  );
}

function Reactions({ message, detail, pending, actions }: MessageBubbleProps) {
  const translate = useTranslate();
  if (detail.allowedReactionCodes.length === 0) return null;
  return (
    <div className="tv-reactions message-reactions">
      {detail.allowedReactionCodes.map((code) => {
        const label = translate(reactionLabels.get(code) ?? code);
        const count = message.reactionSummary[code] ?? 0;
        const isOwn = message.viewerReactionCode === code;
        return (
          <button
            key={code}
            type="button"
            className={`${count ? 'has-count' : 'is-empty'}${isOwn ? ' is-active' : ''}`}
            aria-pressed={isOwn}
            title={count ? `${label} · ${count}` : label}
            disabled={pending || detail.readOnly}
            data-track="features/messaging/MessageBubble.button.2"
            onMouseDown={leaveFocus}
            onClick={({ currentTarget }) => {
              focusMessageOf(currentTarget);
              actions.onReaction(message, code);
            }}
          >
            {label}
            {count > 0 && <b>{count}</b>}
          </button>
        );
      })}
    </div>
  );
}

/** Whoever writes a message goes on writing after a click on what one does with another. */
const leaveFocus = (event: MouseEvent) => event.preventDefault();

/** What a button starts may disable it, or open a dialog that gives the focus back: the message is still there to take it. */
function focusMessageOf(button: HTMLElement): void {
  if (!document.activeElement?.matches('textarea, input')) button.closest('article')?.focus({ preventScroll: true });
}

const deliveryMarks = new Map([
  ['failed', { Mark: CircleAlert, style: 'is-failed' }],
  ['pending', { Mark: Clock, style: '' }],
  ['sending', { Mark: Clock, style: '' }],
  ['delivered', { Mark: CheckCheck, style: 'is-read' }],
  ['read', { Mark: CheckCheck, style: 'is-read' }],
]);
const sentMark = { Mark: Check, style: '' };

function DeliveryStatusMark({ message: { mine, recalled, deliveryStatus } }: { readonly message: ChatMessage }) {
  const translate = useTranslate();
  if (!mine || recalled) return null;
  const { Mark, style } = deliveryMarks.get(deliveryStatus.toLowerCase()) ?? sentMark;
  return (
    <span className={style}>
      <Mark className="tv-icon is-small" aria-hidden />
      {translate(deliveryStatusLabel(deliveryStatus))}
    </span>
  );
}

interface MessageAction {
  readonly text: string;
  /** The last part of its element code. */
  readonly code: string;
  /** Whose messages it is for; without it, everybody's. */
  readonly on?: 'own' | 'others';
  readonly needsPinRight?: boolean;
  /** For messages that are written, and not made up by the service of what they lead to. */
  readonly needsText?: boolean;
  /** Changes the message, and so waits until another change is through. */
  readonly changes?: boolean;
  readonly danger?: boolean;
  readonly run: (actions: MessageBubbleActions, message: ChatMessage) => void;
}

const messageActions: readonly MessageAction[] = [
  { text: '回复', code: 'button.3', run: (actions, message) => actions.onReply(message) },
  { text: '转发', code: 'button.4', run: (actions, message) => actions.onForward(message) },
  { text: '撤回', code: 'button.5', on: 'own', changes: true, run: (actions, message) => actions.onRecall(message) },
  { text: '编辑', code: 'button.6', on: 'own', needsText: true, changes: true, run: (actions, message) => actions.onEdit(message) },
  { text: '仅对我删除', code: 'button.7', changes: true, run: (actions, message) => actions.onHide(message) },
  { text: '收藏', code: 'button.8', run: (actions, message) => actions.onSave(message, false) },
  { text: '稍后处理', code: 'button.9', run: (actions, message) => actions.onSave(message, true) },
  { text: '置顶', code: 'button.10', needsPinRight: true, changes: true, run: (actions, message) => actions.onPin(message, false) },
  { text: '设为公告', code: 'button.11', needsPinRight: true, changes: true, run: (actions, message) => actions.onPin(message, true) },
  { text: '举报', code: 'button.12', on: 'others', danger: true, run: (actions, message) => actions.onReport(message) },
];

function ActionRow({ message, detail, pending, actions }: MessageBubbleProps) {
  const translate = useTranslate();
  const side = message.mine ? 'own' : 'others';
  const isCard = message.businessCard !== undefined || message.collaborationCard !== undefined;
  const offered = messageActions.filter(
    ({ on = side, needsPinRight, needsText }) => on === side && (!needsPinRight || mayPin(detail)) && !(needsText && isCard),
  );
  return (
    <div className="tv-message-actions">
      {pending && (
        <span className="message-mark" role="status">
          <span className="tv-spinner" aria-hidden="true" />
          {translate('处理中')}
        </span>
      )}
      {offered.map(({ text, code, changes, danger, run }) => (
        <button
          key={code}
          type="button"
          className={danger ? 'is-danger' : undefined}
          disabled={pending && changes}
          data-track={`features/messaging/MessageBubble.${code}`}
          onMouseDown={leaveFocus}
          onClick={({ currentTarget }) => {
            focusMessageOf(currentTarget);
            run(actions, message);
          }}
        >
          {translate(text)}
        </button>
      ))}
    </div>
  );
}
