import { pageCodeOf } from '#web/shared/pages.ts';
import { trackEvent, trackForOpenView } from './analytics.ts';

/** The compiler's browser types do not have it yet. */
interface LayoutShift extends PerformanceEntry {
  readonly value: number;
  readonly hadRecentInput: boolean;
}

const entryTypes = ['paint', 'largest-contentful-paint', 'layout-shift'];
let isMeasured = false;

/**
 * Measures how the window loaded, on its first page only: the start address just redirects and has no page view to report to. Returns a
 * function that reports the values that grow during the visit.
 */
export function measurePageLoad(pathname: string, visit: AbortSignal): () => void {
  let largestPaintMs = 0;
  let layoutShift = 0;

  if (!isMeasured && pageCodeOf(pathname)) {
    isMeasured = true;
    const observer = new PerformanceObserver((list) => {
      for (const entry of list.getEntries()) {
        if (entry.entryType === 'paint') trackEvent('performance', entry.name.replaceAll('-', '_'), entry.startTime);
        else if (!isLayoutShift(entry)) largestPaintMs = entry.startTime;
        else if (!entry.hadRecentInput) layoutShift += entry.value;
      }
    });
    for (const type of entryTypes) if (PerformanceObserver.supportedEntryTypes.includes(type)) observer.observe({ type, buffered: true });
    visit.addEventListener('abort', () => observer.disconnect());
  }

  return () => {
    if (largestPaintMs > 0) trackForOpenView('performance', 'lcp_ms', largestPaintMs);
    if (layoutShift > 0) trackForOpenView('performance', 'layout_shift_milli', layoutShift * 1_000);
    largestPaintMs = 0;
    layoutShift = 0;
  };
}

const isLayoutShift = (entry: PerformanceEntry): entry is LayoutShift => entry.entryType === 'layout-shift';
