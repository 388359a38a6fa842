import { beforeEach, describe, expect, type MockInstance, test, vi } from 'vitest';
import { clearSession, currentSessionContext, saveRefreshedSession, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import type { AnalyticsEvent } from './eventQueue.ts';

let analytics: typeof import('./analytics.ts');
let flushAnalytics: () => Promise<void>;
let service: MockInstance<typeof fetch>;

// The queue, the view and the session live as long as the page: each test loads a page of its own.
beforeEach(async () => {
  vi.useFakeTimers({ now: 1_800_000_000_000 });
  service = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json({ code: 0 }));
  vi.resetModules();
  analytics = await import('./analytics.ts');
  ({ flushAnalytics } = await import('./eventQueue.ts'));
  return () => vi.useRealTimers();
});

const batches = () =>
  service.mock.calls.map(([, request]) => ({
    token: new Headers(request?.headers).get('Authorization'),
    events: JSON.parse(String(request?.body)).events as AnalyticsEvent[],
  }));

async function sentEvents(): Promise<AnalyticsEvent[]> {
  // Lets a batch that is on its way arrive.
  await vi.advanceTimersByTimeAsync(0);
  await flushAnalytics();
  return batches().flatMap((batch) => batch.events);
}

const signIn = (userId: string) => saveSignInSession({ accessToken: `token-${userId}`, refreshToken: 'r', userId });

describe('a page view', () => {
  test('opens a session, names the page before it and reports how long that was visible', async () => {
    analytics.beginPageView('/tasks');
    vi.advanceTimersByTime(1_500);
    expect(analytics.beginPageView('/tasks')).toBe(false);
    analytics.beginPageView('/tasks/9007199254740993');
    const events = await sentEvents();
    expect(events.map((event) => [event.eventType, event.pageCode, event.value, event.referrer])).toEqual([
      ['session_start', 'tasks', 0, ''],
      ['page_view', 'tasks', 0, ''],
      ['page_engagement', 'tasks', 1_500, ''],
      ['page_view', 'tasks/:taskId', 0, 'tasks'],
    ]);
    expect(new Set(events.map((event) => event.sessionId)).size).toBe(1);
    expect(new Set(events.map((event) => event.pageViewId)).size).toBe(2);
  });

  test('counts its visible time only in the foreground, and a long sleep as one minute', async () => {
    analytics.beginPageView('/messages');
    vi.advanceTimersByTime(3_600_000);
    analytics.setAppForeground(false);
    vi.advanceTimersByTime(5_000);
    analytics.reportEngagement();
    analytics.setAppForeground(true);
    vi.advanceTimersByTime(2_000);
    analytics.reportEngagement();
    const events = await sentEvents();
    expect(events.slice(2).map((event) => [event.eventType, event.value])).toEqual([
      ['page_engagement', 60_000],
      ['app_background', 0],
      // An hour went by since the last action.
      ['session_start', 0],
      ['app_foreground', 0],
      ['page_engagement', 2_000],
    ]);
  });

  test('is needed for an event: a path that is no page records nothing', async () => {
    analytics.trackEvent('click', 'early');
    analytics.beginPageView('/');
    analytics.trackEvent('click', 'late');
    expect(await sentEvents()).toEqual([]);
    expect(analytics.analyticsHeaders()).toMatchObject({ 'X-Analytics-Page': '_app', 'X-Analytics-View': expect.stringMatching(/.{36}/) });
  });
});

test.each([
  [86_400_001, 86_400_000],
  [-5, 0],
  [12.6, 13],
  [Number.NaN, 0],
])('the value %d is sent as %d', async (value, sent) => {
  analytics.beginPageView('/tasks');
  analytics.trackEvent('performance', 'lcp_ms', value);
  expect((await sentEvents()).at(-1)?.value).toBe(sent);
});

test('an element code with a blank or of more than 200 characters is not recorded', async () => {
  analytics.beginPageView('/tasks');
  for (const code of ['a b', 'a'.repeat(201), 'a'.repeat(200)]) analytics.trackEvent('click', code);
  expect((await sentEvents()).filter((event) => event.eventType === 'click')).toHaveLength(1);
});

describe('another account', () => {
  test('gets a view, a session and batches of its own', async () => {
    signIn('7');
    analytics.beginPageView('/tasks');
    analytics.trackEvent('click', 'mine');
    vi.advanceTimersByTime(1_000);
    signIn('8');
    analytics.trackForOpenView('form_abandon', 'still-mine');
    analytics.trackEvent('click', 'theirs');
    await flushAnalytics();

    const [first, second, ...rest] = batches();
    expect(rest).toEqual([]);
    expect(first?.token).toBe('Bearer token-7');
    expect(first?.events.map((event) => event.elementCode || event.eventType)).toEqual([
      'session_start',
      'page_view',
      'mine',
      'still-mine',
      'visible_ms',
    ]);
    expect(second?.token).toBe('Bearer token-8');
    expect(second?.events.map((event) => event.elementCode || event.eventType)).toEqual(['session_start', 'page_view', 'theirs']);
    expect(second?.events[1]).toMatchObject({ pageCode: 'tasks', referrer: 'tasks' });
    expect(second?.events[1]?.pageViewId).not.toBe(first?.events[1]?.pageViewId);
    expect(second?.events[1]?.sessionId).not.toBe(first?.events[1]?.sessionId);
  });

  test('is not what a refreshed token means', async () => {
    signIn('7');
    analytics.beginPageView('/tasks');
    const headers = analytics.analyticsHeaders();
    saveRefreshedSession({ accessToken: 'fresh', refreshToken: 'r2' }, currentSessionContext());
    analytics.trackEvent('click', 'mine');
    await flushAnalytics();
    expect(batches().map((batch) => batch.token)).toEqual(['Bearer token-7', 'Bearer fresh']);
    expect(analytics.analyticsHeaders()).toEqual(headers);
  });
});

describe('a batch', () => {
  const json =
    (body: unknown, status = 200) =>
    () =>
      Promise.resolve(Response.json(body, { status }));

  test.each([
    [1, 'no code', json({})],
    [1, 'the code null', json({ code: null })],
    [1, 'the code 0', json({ code: 0 })],
    [1, 'the code 200', json({ code: 200 })],
    [1, 'the code 400', json({ code: 400 })],
    [1, 'status 400', json({}, 400)],
    [3, 'the code 500', json({ code: 500 })],
    [3, 'status 502', json({ code: 0 }, 502)],
    [3, 'a page for a body', () => Promise.resolve(new Response('<html>'))],
    [3, 'never come', () => Promise.reject(new TypeError('offline'))],
  ])('is sent %d times at most when the answer has %s', async (times, _name, answer) => {
    service.mockImplementation(answer);
    analytics.beginPageView('/tasks');
    for (let tries = 0; tries < 5; tries += 1) await flushAnalytics();
    expect(service).toHaveBeenCalledTimes(times);
  });

  test.each([
    ['status 401', json({}, 401)],
    ['the code 403', json({ code: 403 })],
  ])('refused with %s ends the events of its token, not those of the next', async (_name, refusal) => {
    service.mockImplementationOnce(refusal);
    signIn('7');
    analytics.beginPageView('/tasks');
    await flushAnalytics();
    analytics.trackEvent('click', 'refused');
    clearSession();
    analytics.trackEvent('click', 'anonymous');
    await flushAnalytics();
    expect(batches().map((batch) => batch.token)).toEqual(['Bearer token-7', null]);
  });

  test('holds 20 events; while the service is slow the newest 200 wait', async () => {
    let answer = (_response: Response) => {};
    service.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)));
    analytics.beginPageView('/tasks');
    for (let mark = 1; mark <= 250; mark += 1) analytics.trackEvent('scroll_depth', 'reading', mark);
    expect(service).toHaveBeenCalledOnce();
    answer(Response.json({ code: 0 }));
    await vi.waitFor(() => expect(service).toHaveBeenCalledTimes(11));
    expect(batches().every((batch) => batch.events.length === 20)).toBe(true);
    const waiting = batches()
      .slice(1)
      .flatMap((batch) => batch.events);
    expect(waiting.map((event) => event.value)).toEqual(Array.from({ length: 200 }, (_, index) => index + 51));
  });
});

test('the anonymous id outlives the page, a damaged one does not', async () => {
  localStorage.setItem('dodozu_analytics_anonymous', 'no id');
  const id = analytics.analyticsHeaders()['X-Analytics-Anonymous'];
  vi.resetModules();
  const nextPage = await import('./analytics.ts');
  expect(nextPage.analyticsHeaders()['X-Analytics-Anonymous']).toBe(id);
  expect(id).toMatch(/^[A-Za-z0-9_-]{8,64}$/);
});
