/*
 * Draws one task as a card, both for tasks on offer and for the user's own. Which of the two it is
 * follows from the item: one with a state gets status tags and the action its owner should take
 * next, the other an invitation to take the task. The footer adds the publisher, if the caller
 * supplies actions for that, then a time and a remark. The publisher's avatar is exported for use
 * outside the card as well.
 */
import { useId } from 'react';
import type { TaskCatalogCard } from '#web/live/catalog/taskCard.ts';
import { designAssetUrl } from '#web/shared/appearance/assetUrl.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { ignoringDoubleClicks } from '#web/shared/ui/ignoringDoubleClicks.ts';
import { UserAvatar } from '#web/shared/ui/UserAvatar.tsx';
import type { PublishedTaskCard } from './publishedTasks.ts';

export type TaskPublisher = TaskCatalogCard['publisher'];

/**
 * Both come together or not at all: without them the card shows neither the publisher nor the
 * button for talking.
 */
interface PublisherActions {
  readonly onPublisher: () => void;
  readonly onCommunicate: () => void;
}

interface TaskMarketCardProps {
  readonly item: TaskCatalogCard | PublishedTaskCard;
  readonly onTask: () => void;
  /** Left out where the tasks are the user's own. */
  readonly publisherActions?: PublisherActions;
}

/**
 * Two buttons lead to onTask: the cover, whose label contains the title, and the visible action,
 * which names what will be done.
 */
export function TaskMarketCard({ item, onTask, publisherActions }: TaskMarketCardProps) {
  const translate = useTranslate();
  // The action's text is the same on many cards, so the button is described by the title, under an
  // id that is unique to this card.
  const titleId = useId();
  // A user's own task can turn up in the market too; the action then offers viewing in place of
  // taking.
  const isOwn = useCurrentUserId() === item.publisher.key;
  // Only a published card has a state, and this check also narrows the type for the code below.
  const standing = 'state' in item ? item : undefined;
  return (
    <article className="tv-card tv-offer">
      <button
        type="button"
        className="tv-card-cover"
        aria-label={translate('查看任务详情：') + item.title}
        data-track="MarketPages.onTask"
        onClick={onTask}
      />
      <header>
        <h2 id={titleId} className="tv-clamp">
          {item.title}
        </h2>
        <span className="tv-money">{item.price}</span>
      </header>
      <Facts items={metricsOf(item)} />
      <button type="button" className="tv-button is-primary" aria-describedby={titleId} data-track="MarketPages.onTask.2" onClick={onTask}>
        {translate(standing ? ownActionText(standing) : isOwn ? '查看任务' : '接任务')}
      </button>
      <p className="tv-clamp">{item.description}</p>
      <footer>
        {standing && (
          <>
            <span className="tv-tag">{translate('发布方')}</span>
            <span className={`tv-tag ${standing.awaitsEscrow || standing.nextAction ? 'is-warning' : 'is-info'}`}>
              {standing.awaitsEscrow ? translate('审核通过 · 待托管') : standing.state}
            </span>
          </>
        )}
        <TaskPublication item={item} publisherActions={publisherActions} isOwn={isOwn} />
      </footer>
    </article>
  );
}

/**
 * Escrow comes first, even if the service names another next action. An empty next action falls
 * back to viewing the task.
 */
const ownActionText = ({ awaitsEscrow, nextAction }: PublishedTaskCard) => (awaitsEscrow ? '去托管' : nextAction || '查看任务');

/**
 * An unknown number of nodes is null and shown as a dash, while 0 would read 0 个.
 */
const metricsOf = (item: TaskCatalogCard) => [
  { label: '工期', value: item.duration },
  { label: '节点', value: item.nodes === null ? '—' : `${item.nodes} 个` },
  { label: '难度', value: item.difficulty },
  { label: '协作方式', value: item.executor },
  { label: '验收方式', value: item.acceptance },
];

interface TaskPublicationProps extends Pick<TaskMarketCardProps, 'item' | 'publisherActions'> {
  /** Nobody talks with themselves. */
  readonly isOwn: boolean;
}

/**
 * A deadline for automatic acceptance takes the place of the publication time. For the time
 * element, the space between day and time is replaced by a T to give the machine-readable form.
 */
function TaskPublication({ item, publisherActions, isOwn }: TaskPublicationProps) {
  const translate = useTranslate();
  const { publisher, publishedAt, publisherRemark } = item;
  // Market cards may have no such field at all, so its absence is treated like an empty deadline.
  const deadline = 'deadline' in item ? item.deadline : '';
  return (
    <>
      {publisherActions && (
        <>
          <span className="tv-hidden-text">{translate('用户：')}</span>
          <PublisherButton publisher={publisher} onOpen={publisherActions.onPublisher} />
          {!isOwn && (
            <button
              type="button"
              className="tv-button is-link is-small"
              aria-label={`与${publisher.name}沟通`}
              data-track="MarketPages.onCommunicate"
              onClick={ignoringDoubleClicks(publisherActions.onCommunicate)}
            >
              {translate('沟通')}
            </button>
          )}
        </>
      )}
      {deadline ? (
        <span>
          {translate('自动验收')} {deadline}
        </span>
      ) : (
        <>
          <span className="tv-hidden-text">{translate('时间：')}</span>
          <time dateTime={publishedAt.replace(' ', 'T')}>{timeText(publishedAt)}</time>
        </>
      )}
      <span className="tv-cut">
        {translate('备注：')}
        {publisherRemark}
      </span>
    </>
  );
}

interface PublisherButtonProps {
  readonly publisher: TaskPublisher;
  readonly onOpen: () => void;
}

/**
 * The label replaces the button's visible content for screen readers, so it has to contain the
 * name itself.
 */
const PublisherButton = ({ publisher, onOpen }: PublisherButtonProps) => (
  <button
    type="button"
    className="tv-person"
    aria-label={`查看用户${publisher.name}的资料`}
    aria-haspopup="dialog"
    data-track="MarketPages.onOpen"
    onClick={onOpen}
  >
    <PublisherAvatar publisher={publisher} className="is-small" />
    <span className="tv-cut">{publisher.name}</span>
  </button>
);

/**
 * An empty avatar is passed on as it is and not turned into an asset address; the name goes along
 * in either case.
 */
export const PublisherAvatar = ({ publisher, className }: { readonly publisher: TaskPublisher; readonly className: string }) => (
  <UserAvatar src={publisher.avatar && designAssetUrl(publisher.avatar)} name={publisher.name} className={className} />
);
