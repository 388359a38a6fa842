import { pageCodeOf } from '#web/shared/pages.ts';
import { currentUserId, newRequestId, readAccessToken } from '#web/shared/session/sessionStore.ts';
import { analyticsIdentity } from './analyticsIdentity.ts';
import { type AnalyticsEventType, flushAnalytics, queueEvent } from './eventQueue.ts';

const noPageCode = '_app';
const sessionIdleMs = 30 * 60_000;
const maxEngagementMs = 60_000;
const maxValue = 24 * 60 * 60_000;
const elementCodeForm = /^[A-Za-z0-9_./:-]{0,200}$/;
/** What only an active user does. It keeps the analytics session alive. */
const userActions: ReadonlySet<AnalyticsEventType> = new Set(['click', 'search', 'filter_change', 'form_submit', 'app_foreground']);

/** The page view that is open. Without an id while the window shows a path that is no page. */
let view = { pathname: '', code: noPageCode, id: '', actor: '', token: '' };
let session = { id: '', actor: '', activeAt: 0 };
/** Since when the page's visible time has not been reported yet; 0 while the page is hidden or none is open. */
let visibleSince = 0;

/** Ties a request to the page view that made it. */
export function analyticsHeaders(): Record<string, string> {
  const { anonymousId, platform, channel, appVersion } = analyticsIdentity();
  return {
    'X-Analytics-Anonymous': anonymousId,
    'X-Analytics-Platform': platform,
    'X-Analytics-Channel': channel,
    'X-Analytics-Version': appVersion,
    'X-Analytics-Page': view.code,
    'X-Analytics-View': view.id || newRequestId(),
    'X-Analytics-Session': session.id || newRequestId(),
  };
}

export function trackEvent(type: AnalyticsEventType, elementCode = '', value = 0, outcome = ''): void {
  if (view.pathname && view.actor !== analyticsActor()) beginPageView(view.pathname);
  trackForOpenView(type, elementCode, value, outcome);
}

/**
 * For what built up during the page view, such as a form left unsent. It counts for the account that opened the view, even after a new
 * sign-in.
 */
export function trackForOpenView(type: AnalyticsEventType, elementCode = '', value = 0, outcome = ''): void {
  if (!view.id || !elementCodeForm.test(elementCode)) return;
  if (userActions.has(type)) touchAnalyticsSession();
  enqueueAnalyticsEvent(type, elementCode, value, outcome);
}

/** Tells whether a new view was opened: the same page for the same account goes on. */
export function beginPageView(pathname: string): boolean {
  const actor = analyticsActor();
  if (view.id && view.pathname === pathname && view.actor === actor) return false;
  reportEngagement();
  visibleSince = 0;
  const referrer = view.id && view.code;
  const code = pageCodeOf(pathname);
  view = { pathname, code: code || noPageCode, id: code && newRequestId(), actor, token: readAccessToken() ?? '' };
  if (code) {
    touchAnalyticsSession();
    enqueueAnalyticsEvent('page_view', '', 0, '', referrer);
    if (!document.hidden) visibleSince = Date.now();
  }
  return true;
}

export function reportEngagement(): void {
  if (!visibleSince || !view.id) return;
  const now = Date.now();
  // A computer that slept counts as no more than one long look.
  const elapsed = Math.min(now - visibleSince, maxEngagementMs);
  visibleSince = now;
  if (elapsed > 0) enqueueAnalyticsEvent('page_engagement', 'visible_ms', elapsed);
}

export function setAppForeground(visible: boolean): void {
  if (visible === visibleSince > 0) return;
  if (visible) {
    visibleSince = Date.now();
    trackEvent('app_foreground');
  } else {
    reportEngagement();
    visibleSince = 0;
    trackEvent('app_background');
    void flushAnalytics();
  }
}

const analyticsActor = () => (readAccessToken() ? (currentUserId() ?? 'authenticated') : 'anonymous');

function touchAnalyticsSession(): void {
  const actor = analyticsActor();
  const now = Date.now();
  const goesOn = session.actor === actor && now - session.activeAt <= sessionIdleMs;
  session = { id: goesOn ? session.id : newRequestId(), actor, activeAt: now };
  if (!goesOn) enqueueAnalyticsEvent('session_start');
}

function enqueueAnalyticsEvent(eventType: AnalyticsEventType, elementCode = '', value = 0, outcome = '', referrer = ''): void {
  // A refresh replaces the token under the same account. Another account's token never carries this view's events.
  if (view.actor === analyticsActor()) view = { ...view, token: readAccessToken() ?? '' };
  const event = {
    eventId: newRequestId(),
    eventType,
    pageCode: view.code,
    elementCode,
    pageViewId: view.id,
    sessionId: session.id,
    occurredAt: Date.now(),
    value: Math.min(Math.max(Math.round(value) || 0, 0), maxValue),
    outcome,
    referrer,
  };
  queueEvent(event, view.token);
}
