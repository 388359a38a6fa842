/*
 * Lays out the side panel of the open conversation: who it is, its members, what can be done with
 * it, push settings, the viewer's reports and the linked business object. The panel holds no state
 * of its own; data and the running action come in as props, and clicks go out through `actions`
 * and `onClose`. What it shows depends on how much is known: no detail, a detail still loading, or
 * a complete one. Members, management, push settings and reports wait for the complete one,
 * because their content and rights depend on it.
 */
import { X } from 'lucide-react';
import { Link } from 'react-router';
import { ConversationAvatar } from '#web/features/messaging/ConversationAvatar.tsx';
import type { BusinessContext, ConversationDetail } from '#web/features/messaging/conversations.ts';
import { businessTypeLabel, reportReasonLabel, reportStatusLabel, reportTargetLabel } from '#web/features/messaging/imLabels.ts';
import type { MessageReport, PushPreference } from '#web/features/messaging/imRecords.ts';
import { formatConversationTime } from '#web/shared/format/serviceTime.ts';
import { taskStatusLabel } from '#web/shared/format/statusLabels.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useOpenerState } from '#web/shared/navigation/returnPoint.ts';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { ConversationManagement } from './ConversationManagement.tsx';
import { ConversationMembers } from './ConversationMembers.tsx';
import { PanelSection, trackOf } from './PanelSection.tsx';
import { PushSettings } from './PushSettings.tsx';
import './ConversationDetailPanel.css';
import type { DetailPanelActions } from '#web/features/messaging/actions/conversationActions.ts';
import { conversationPath } from '#web/shared/navigation/conversationPath.ts';

/**
 * `detail` and `loading` are independent: a detail may already be there while loading, and then
 * just its identity is shown.
 */
interface ConversationDetailPanelProps {
  readonly onClose: () => void;
  readonly detail: ConversationDetail | undefined;
  /** Only the name of the conversation is known so far. */
  readonly loading?: boolean;
  readonly reports: readonly MessageReport[];
  readonly reportsLoading: boolean;
  readonly reportsError: string;
  readonly pushPreference: PushPreference | undefined;
  /**
   * User ids as text, compared exactly with those of the members.
   */
  readonly blockedUserIds: readonly string[];
  /** The key of the action that runs; empty for none. */
  readonly busyAction: string;
  /** Why the last action failed; empty when it did not. */
  readonly error: string;
  /**
   * Passed on whole to the members and the management section, each of which picks its own
   * handlers.
   */
  readonly actions: DetailPanelActions;
}

/** What belongs to the open conversation. */
export function ConversationDetailPanel({
  detail,
  loading = false,
  onClose,
  busyAction,
  error,
  actions,
  ...panel
}: ConversationDetailPanelProps) {
  const translate = useTranslate();
  // The business section needs no detail: once loading is over it appears even without one and
  // says that nothing is linked. The members section is left out when the list is empty. The error
  // of the last action stands outside these conditions, so it shows in every state. Push settings
  // count as saving only while the running key is `push-preference`; another action does not
  // affect them.
  return (
    <aside className="tv-details" id="conversation-details" aria-label={translate('会话详情')}>
      <section className="tv-panel">
        <div className="tv-panel-head">
          <h2>{translate('会话详情')}</h2>
          <button
            className="tv-button is-quiet is-icon is-small"
            type="button"
            aria-label={translate('关闭会话详情')}
            title={translate('关闭会话详情')}
            data-track={trackOf('onClose')}
            onClick={onClose}
          >
            <X className="tv-icon" aria-hidden />
          </button>
        </div>
        <Identity detail={detail} loading={loading} />
      </section>
      {detail && !loading && (
        <>
          {detail.members.length > 0 && <ConversationMembers detail={detail} busyAction={busyAction} actions={actions} />}
          <ConversationManagement detail={detail} blockedUserIds={panel.blockedUserIds} busyAction={busyAction} actions={actions} />
          <PushSettings saved={panel.pushPreference} saving={busyAction === 'push-preference'} onSave={actions.onSavePushPreference} />
          <Reports reports={panel.reports} loading={panel.reportsLoading} error={panel.reportsError} />
        </>
      )}
      {!loading && <BusinessObject context={detail?.businessContext} conversationId={detail?.id ?? ''} />}
      {error && <p className="details-error">{error}</p>}
    </aside>
  );
}

/**
 * Covers three states: a general introduction without a detail, the title without a count while
 * loading, and the title with the count afterwards.
 */
function Identity({ detail, loading }: Pick<ConversationDetailPanelProps, 'detail' | 'loading'>) {
  const translate = useTranslate();
  if (!detail) {
    return (
      <div>
        <strong>{translate('协作与回执')}</strong>
        <p className="tv-hint">{translate('管理会话、消息通知与协作成员')}</p>
      </div>
    );
  }
  const { title, avatarUrl, kind, members, viewerUserId, description, memberCount } = detail;
  // A description comes from the service and is shown as written; only the fallback label is
  // translated. The count is held back while loading, when just the name is known and a number
  // would mislead.
  return (
    <div className="tv-person">
      <ConversationAvatar className="is-large" title={title} image={avatarUrl} kind={kind} members={members} viewerUserId={viewerUserId} />
      <div>
        <strong>{title}</strong>
        <p className="tv-hint">
          {description || translate(kind === 'direct' ? '联系人会话' : '协作会话')}
          {!loading && ` · ${memberCount} ${translate('位成员')}`}
        </p>
      </div>
    </div>
  );
}

interface ReportsProps {
  readonly reports: readonly MessageReport[];
  readonly loading: boolean;
  readonly error: string;
}

/**
 * Reports that are there take precedence: with at least one, neither the error nor the loading
 * text shows. An empty list shows the error if there is one, else the loading text or the note
 * that nothing was reported. So a list already read stays visible during another read.
 */
function Reports({ reports, loading, error }: ReportsProps) {
  const translate = useTranslate();
  // Leads to the reports of all conversations, since the list here is meant for one.
  const allReports = (
    <Link to="/messages?section=contacts&contactView=reports" data-track={trackOf('Link')}>
      {translate('全部举报')}
    </Link>
  );
  // The number joins the heading only above zero. In a row, an empty status or time is filtered
  // out before joining, so no separator is left dangling.
  return (
    <PanelSection heading={`${translate('我的举报记录')}${reports.length > 0 ? ` · ${reports.length}` : ''}`} end={allReports}>
      {reports.length > 0 && (
        <ul className="details-reports">
          {reports.map(({ id, targetType, reasonCode, status, createdAt }) => (
            <li key={id}>
              {translate(reportTargetLabel(targetType))} · {translate(reportReasonLabel(reasonCode))}
              <small>{[translate(reportStatusLabel(status)), formatConversationTime(createdAt)].filter(Boolean).join(' · ')}</small>
            </li>
          ))}
        </ul>
      )}
      {reports.length === 0 && <Notice tone="error" text={error} />}
      {reports.length === 0 && !error && (
        <p className="tv-hint">{translate(loading ? '正在读取举报进度…' : '本会话还没有你提交的举报。处理结论出来后会显示在这里。')}</p>
      )}
    </PanelSection>
  );
}

interface BusinessObjectProps {
  readonly context: BusinessContext | undefined;
  /**
   * Empty when no conversation is open.
   */
  readonly conversationId: string;
}

/**
 * Shows type, title and status of the linked object, with a link if its type has a page.
 */
function BusinessObject({ context, conversationId }: BusinessObjectProps) {
  const translate = useTranslate();
  // A hook, so it runs on every render, also without a context or route. The link carries its
  // result as navigation state, made from the path of this conversation.
  const opener = useOpenerState(conversationPath(conversationId));
  // A context can lack a route: `toBusinessContext` leaves it undefined for a type it has no path
  // for. The object is then described without a link.
  const way = context?.route && (
    <Link to={context.route} state={opener} data-track={trackOf('Link.2')}>
      {translate('查看业务')}
    </Link>
  );
  return (
    <PanelSection heading={translate('业务上下文')} end={way}>
      {context ? (
        <div>
          <span className="tv-tag">{translate(businessTypeLabel(context.type))}</span> {context.title}
          {context.status && <p className="tv-hint">{taskStatusLabel(context.status)}</p>}
        </div>
      ) : (
        <p className="tv-hint">{translate('当前会话未返回可跳转的业务对象')}</p>
      )}
    </PanelSection>
  );
}
