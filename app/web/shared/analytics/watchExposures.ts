import { trackEvent } from './analytics.ts';

const trackedElements = '[data-track]:not([data-track-ignore], [data-track-ignore] *)';
const exposureMs = 1_000;
const rescanPauseMs = 350;

/** Records each element code that stays at least half in view for a second, once a visit. */
export function watchExposures(visit: AbortSignal): void {
  const exposed = new Set<string>();
  const pending = new Map<Element, ReturnType<typeof setTimeout>>();

  const cancel = (element: Element) => {
    clearTimeout(pending.get(element));
    pending.delete(element);
  };

  const plan = (element: Element, code: string) => {
    const timer = setTimeout(() => {
      pending.delete(element);
      if (exposed.has(code)) return;
      exposed.add(code);
      trackEvent('exposure', code);
    }, exposureMs);
    pending.set(element, timer);
  };

  const inView = new IntersectionObserver(
    (changes) => {
      for (const { target, intersectionRatio } of changes) {
        cancel(target);
        const code = target.getAttribute('data-track');
        if (intersectionRatio >= 0.5 && code && !exposed.has(code)) plan(target, code);
      }
    },
    { threshold: [0, 0.5] },
  );

  const scan = () => {
    if (document.hidden || visit.aborted) return;
    for (const element of document.querySelectorAll(trackedElements)) inView.observe(element);
  };

  const forget = () => {
    inView.disconnect();
    for (const element of pending.keys()) cancel(element);
  };

  let isScanPlanned = false;
  const changes = new MutationObserver(() => {
    if (isScanPlanned) return;
    isScanPlanned = true;
    setTimeout(() => {
      requestAnimationFrame(() => {
        isScanPlanned = false;
        scan();
      });
    }, rescanPauseMs);
  });

  scan();
  changes.observe(document.body, { childList: true, subtree: true });
  // A user who comes back to the window sees everything anew.
  document.addEventListener(
    'visibilitychange',
    () => {
      forget();
      scan();
    },
    { signal: visit },
  );
  visit.addEventListener('abort', () => {
    changes.disconnect();
    forget();
  });
}
