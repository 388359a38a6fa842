import { useEffect } from 'react';
import { useLocation } from 'react-router';
import { capturePage } from './capturePage.ts';

/** Watches the whole window for analytics, one page at a time. Shows nothing. */
export function AnalyticsAutoCapture() {
  const { pathname } = useLocation();

  useEffect(() => {
    const visit = new AbortController();
    // Deferred, so that the page's own effects come first and a second run of this one in strict mode counts as no visit.
    const start = setTimeout(() => capturePage(pathname, visit.signal));
    return () => {
      clearTimeout(start);
      visit.abort();
    };
  }, [pathname]);

  return null;
}
