import { beginPageView, reportEngagement, setAppForeground, trackEvent } from './analytics.ts';
import { flushAnalytics } from './eventQueue.ts';
import { measurePageLoad } from './measurePageLoad.ts';
import { watchActions } from './watchActions.ts';
import { watchExposures } from './watchExposures.ts';

const flushEveryMs = 5_000;
const engagementEveryMs = 15_000;

/** Records the visit of one page, from now until the signal ends it. */
export function capturePage(pathname: string, visit: AbortSignal): void {
  beginPageView(pathname);
  watchActions(visit);
  watchExposures(visit);
  watchTroubles(visit);

  const reportPageLoad = measurePageLoad(pathname, visit);
  const enterBackground = () => {
    // First, because `setAppForeground` sends what is queued: the window may be closing.
    reportPageLoad();
    setAppForeground(false);
  };
  document.addEventListener('visibilitychange', () => (document.hidden ? enterBackground() : setAppForeground(true)), { signal: visit });
  window.addEventListener('pagehide', enterBackground, { signal: visit });

  const timers = [setInterval(flushAnalytics, flushEveryMs), setInterval(reportEngagement, engagementEveryMs)];
  visit.addEventListener('abort', () => {
    for (const timer of timers) clearInterval(timer);
    reportPageLoad();
    reportEngagement();
  });
}

function watchTroubles(visit: AbortSignal): void {
  // Only the capture phase sees resources that fail: their error event stays at the element.
  window.addEventListener(
    'error',
    ({ target }) => trackEvent('error', target instanceof Element ? 'resource_error' : 'javascript_error', 0, 'failure'),
    { capture: true, signal: visit },
  );
  window.addEventListener('unhandledrejection', () => trackEvent('error', 'unhandled_rejection', 0, 'failure'), { signal: visit });
  for (const state of ['online', 'offline'])
    window.addEventListener(state, () => trackEvent('network_change', 'connectivity', 0, state), { signal: visit });
}
