/*
 * Shows the notifications page by page and lets the user mark them as read, delete them or go to
 * what they are about. A controller, created once per mounted page, owns the list, the counts and
 * the errors; the page draws its state and calls its methods. A visit opens a page of the list,
 * and leaving stops the controller. In between, the list is read again when the network returns
 * after an error, and news is looked for while nothing else is going on. Deleting first passes
 * through a dialog, whose state is kept here.
 */
import { BellOff, CheckCheck, Trash2 } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { Link, useLocation } from 'react-router';
import { NotificationDeleteDialog } from '#web/features/notifications/NotificationDeleteDialog.tsx';
import { createNotificationController, pageSize } from '#web/features/notifications/notificationController.ts';
import type { Notification } from '#web/features/notifications/notifications.ts';
import { useOnceOnline } from '#web/shared/async/useOnceOnline.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useOpenerState } from '#web/shared/navigation/returnPoint.ts';
import { useRestoredPage } from '#web/shared/navigation/useRestoredPage.ts';
import { useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { focusNear, focusPlaceOf } from '#web/shared/ui/focusWhenIdle.ts';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageMessage } from '#web/shared/ui/PageMessage.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { StepPager } from '#web/shared/ui/StepPager.tsx';
import './NotificationsPage.css';

export default function NotificationsPage() {
  const translate = useTranslate();
  const userId = useCurrentUserId();
  // The function itself is passed, so React calls it for the first render and keeps that
  // controller afterwards.
  const [controller] = useState(createNotificationController);
  // An undefined `total` or `unreadCount` means not known, which is not the same as 0: the header
  // then leaves out its line or says that the unread count is unavailable. For the pager an
  // unknown total makes zero pages.
  const { notifications, total, unreadCount, pageNo, loading, busy, error } = useController(controller);
  // Remembers who asked for the deletion. If the account changes while the dialog is open, `actor`
  // no longer equals `userId` and the dialog disappears, so nothing is deleted in another one's
  // name.
  const [deletion, setDeletion] = useState<{ readonly id: string; readonly actor: string | null }>();

  // Whoever comes back from what a notification is about finds its page. Whoever presses the bell here wants to see what is new.
  const left = useRestoredPage(() => ({ pageNo }));
  // Holds the page for the next visit, in a ref because changing it must not render anew.
  const firstPage = useRef(left?.pageNo ?? 1);
  // The key changes with each navigation, even one to the same address, and so tells a new press
  // of the bell from a mere render.
  const { key: visit } = useLocation();
  // biome-ignore lint/correctness/useExhaustiveDependencies: each visit reads anew.
  useEffect(() => {
    void controller.open(firstPage.current);
    // The restored page counts once. Whoever comes back to page 3 gets page 3; a press of the bell
    // after that opens page 1, although the component was never unmounted.
    firstPage.current = 1;
    // Runs before the next visit opens its page as well as on leaving. It is handed over without
    // its object, so it must not rely on `this`.
    return controller.stop;
  }, [controller, visit]);
  /** Nothing was ever read, so that the reason takes the place of the list. */
  const isUnread = error !== '' && !loading && total === undefined;
  // Reads the page on display again, not the first one, and just when an error is standing.
  useOnceOnline(error !== '', () => void controller.open(pageNo));
  // A refresh in the background is held off while a command runs and while an error is shown.
  useAutoRefresh(controller.lookForNews, () => !busy && error === '');

  const head = useRef<HTMLElement>(null);
  const list = useRef<HTMLElement>(null);
  // The focus moves at once, without waiting for the read, since the pager button that was pressed
  // may be locked or vanish meanwhile.
  const openPage = (page: number) => {
    void controller.open(page);
    // One reads a page from its top, and the pager stands at its end.
    list.current?.focus({ preventScroll: true });
    // With `nearest` nothing moves if the head is already in view.
    head.current?.scrollIntoView({ block: 'nearest' });
  };

  // An error appears in one place at a time: inside the list if nothing was ever read, otherwise
  // in the notice above, with the old rows still below it.
  return (
    <div className="tv-stack notifications">
      <Notice tone="error" text={isUnread ? '' : error} />
      <section className="tv-panels">
        <header ref={head} className="tv-panel notifications-head">
          <div>
            <h2>{translate('全部通知')}</h2>
            <p>{total !== undefined && `共 ${total} 条，${unreadCount === undefined ? '未读数量暂不可用' : `未读 ${unreadCount} 条`}。`}</p>
          </div>
          <RefreshButton isReading={loading} track="pages/NotificationsPage.load" onPress={() => controller.open()} />
          <button
            className="tv-button"
            type="button"
            disabled={busy || !unreadCount}
            data-track="pages/NotificationsPage.markAllRead"
            onClick={async ({ currentTarget }) => {
              // Has to be taken before the wait: afterwards the button is locked, and a locked
              // button cannot take the focus back.
              const place = focusPlaceOf(currentTarget);
              await controller.markAllRead();
              // There is nothing left to do for the button, which stays locked.
              focusNear(place);
            }}
          >
            <CheckCheck className="tv-icon is-small" aria-hidden />
            {translate('全部已读')}
          </button>
        </header>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: from here one scrolls the list by keyboard. */}
        <section ref={list} className="tv-panel notifications-list" aria-label={translate('全部通知')} aria-busy={loading} tabIndex={0}>
          {loading && notifications.length === 0 && <LoadingSkeleton variant="rows" text="正在读取通知" />}
          {loading && notifications.length > 0 && (
            <p className="notifications-loading" role="status">
              <span className="tv-spinner" />
              {translate('正在读取通知')}
            </p>
          )}
          {!loading && total !== undefined && notifications.length === 0 && (
            <div className="tv-empty">
              <BellOff className="tv-icon" aria-hidden />
              <h3>{translate('暂无站内通知')}</h3>
              <p>{translate('任务与服务进展会在这里提醒。')}</p>
            </div>
          )}
          {isUnread && (
            <PageMessage
              error
              title="暂时看不到通知"
              detail={error}
              action={<CommandButton text="重新读取" track="pages/NotificationsPage.load" onPress={() => controller.open()} />}
            />
          )}
          <ul className="tv-rows">
            {notifications.map((notification, position) => (
              <NotificationRow
                key={notification.id || position}
                notification={notification}
                busy={busy}
                onMarkRead={controller.markRead}
                onFollow={controller.follow}
                onDelete={(id) => setDeletion({ id, actor: userId })}
              />
            ))}
          </ul>
          <StepPager
            track="pages/NotificationsPage.setPageNo"
            pageNo={pageNo}
            pageCount={Math.ceil((total ?? 0) / pageSize)}
            busy={busy}
            onOpen={openPage}
          />
        </section>
      </section>
      {deletion && deletion.actor === userId && (
        <NotificationDeleteDialog
          onCancel={() => setDeletion(undefined)}
          onConfirm={() => {
            // The dialog closes before the removal is answered. `deletion` still holds the old
            // value in this closure, so its id can be used on the next line.
            setDeletion(undefined);
            void controller.remove(deletion.id);
          }}
        />
      )}
    </div>
  );
}

interface NotificationRowProps {
  readonly notification: Notification;
  readonly busy: boolean;
  readonly onMarkRead: (id: string) => void;
  /**
   * Called while the link navigates, for an unread notification; unlike `onMarkRead` it is not
   * held back by `busy`.
   */
  readonly onFollow: (id: string) => void;
  readonly onDelete: (id: string) => void;
}

/**
 * Draws one notification with the actions that it allows. An empty `id` leaves nothing to address
 * a command to, so marking and deleting are not offered, and its link navigates without calling
 * `onFollow`.
 */
function NotificationRow({ notification, busy, onMarkRead, onFollow, onDelete }: NotificationRowProps) {
  const translate = useTranslate();
  // Travels in the state of the link, so that the page it opens can tell where the reader came
  // from.
  const opener = useOpenerState();
  // `link` and `hint` exclude each other on screen: the hint is shown where there is nowhere to
  // go.
  const { id, unread, title, type, body, time, sender, pushStatus, link, hint } = notification;
  return (
    <li className={`notifications-row${unread ? ' is-unread' : ''}`}>
      <h3>
        {unread && <span className="tv-hidden-text">{translate('未读')}</span>}
        {title}
        {type && <span className="tv-tag">{type}</span>}
      </h3>
      {body && <p className="tv-lines">{body}</p>}
      <small>{[time, sender, pushStatus && `${translate('推送状态')} ${pushStatus}`].filter(Boolean).join(' · ')}</small>
      {/* What goes once it is pressed stands at the open end: nothing else takes its place under a second click. */}
      <div className="tv-buttons is-end">
        {unread && id && (
          <button
            className="tv-button is-quiet is-small"
            type="button"
            aria-description={title}
            disabled={busy}
            data-track="pages/NotificationsPage.markRead"
            onClick={() => onMarkRead(id)}
          >
            {translate('标记已读')}
          </button>
        )}
        {link ? (
          <Link
            className="tv-button is-link is-small"
            to={link.to}
            state={opener}
            aria-description={title}
            data-track="pages/NotificationsPage.Link"
            onClick={() => unread && id && onFollow(id)}
          >
            {translate(link.label)}
          </Link>
        ) : (
          <small title={translate(hint)}>{translate(hint)}</small>
        )}
        {id && (
          <button
            className="tv-button is-quiet is-small"
            type="button"
            aria-description={title}
            disabled={busy}
            data-track="pages/NotificationsPage.askRemove"
            onClick={() => onDelete(id)}
          >
            <Trash2 className="tv-icon is-small" aria-hidden />
            {translate('删除')}
          </button>
        )}
      </div>
    </li>
  );
}
