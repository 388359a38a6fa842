import { expect, test, vi } from 'vitest';
import { trackEvent, trackForOpenView } from './analytics.ts';
import { measurePageLoad } from './measurePageLoad.ts';

vi.mock('./analytics.ts');

const entries = [
  { entryType: 'paint', name: 'first-contentful-paint', startTime: 80 },
  { entryType: 'largest-contentful-paint', startTime: 90 },
  { entryType: 'largest-contentful-paint', startTime: 140 },
  { entryType: 'layout-shift', value: 0.02, hadRecentInput: false },
  { entryType: 'layout-shift', value: 0.5, hadRecentInput: true },
  { entryType: 'layout-shift', value: 0.01, hadRecentInput: false },
];

test('a load is measured once, on the first path that is a page', () => {
  class LoadedPage {
    static readonly supportedEntryTypes = ['paint', 'largest-contentful-paint', 'layout-shift'];
    private readonly report: (list: object) => void;
    constructor(report: (list: object) => void) {
      this.report = report;
    }
    observe({ type }: { type: string }) {
      this.report({ getEntries: () => entries.filter((entry) => entry.entryType === type) });
    }
  }
  vi.stubGlobal('PerformanceObserver', LoadedPage);
  const { signal } = new AbortController();

  measurePageLoad('/', signal)();
  expect(trackEvent).not.toHaveBeenCalled();

  const report = measurePageLoad('/messages', signal);
  expect(vi.mocked(trackEvent).mock.calls).toEqual([['performance', 'first_contentful_paint', 80]]);
  report();
  report();
  measurePageLoad('/tasks', signal)();
  expect(vi.mocked(trackForOpenView).mock.calls).toEqual([
    ['performance', 'lcp_ms', 140],
    ['performance', 'layout_shift_milli', 30],
  ]);
  vi.unstubAllGlobals();
});
