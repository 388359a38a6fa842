import { fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { Link, MemoryRouter } from 'react-router';
import { beforeEach, describe, expect, type MockInstance, test, vi } from 'vitest';
import { AnalyticsAutoCapture } from './AnalyticsAutoCapture.tsx';
import { type AnalyticsEvent, flushAnalytics } from './eventQueue.ts';

let service: MockInstance<typeof fetch>;
/** Says how much of an element is in view. */
let showInView: (element: Element, intersectionRatio: number) => void;

class ObserverByHand extends IntersectionObserver {
  private readonly observed = new Set<Element>();

  constructor(report: IntersectionObserverCallback) {
    super(report);
    showInView = (target, intersectionRatio) => {
      if (this.observed.has(target)) report([{ target, intersectionRatio } as IntersectionObserverEntry], this);
    };
  }
  override observe(element: Element) {
    this.observed.add(element);
  }
  override disconnect() {
    this.observed.clear();
  }
}

beforeEach(() => {
  vi.useFakeTimers();
  service = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json({ code: 0 }));
  vi.stubGlobal('IntersectionObserver', ObserverByHand);
  return () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  };
});

/** What was recorded since the last time it was asked, as "type code value". */
async function recorded(): Promise<string[]> {
  await vi.advanceTimersByTimeAsync(0);
  await flushAnalytics();
  const events = service.mock.calls.flatMap(([, request]): AnalyticsEvent[] => JSON.parse(String(request?.body)).events);
  service.mockClear();
  return events.map((event) => [event.eventType, event.elementCode, event.value || event.outcome].filter(Boolean).join(' '));
}

async function openPage(content: ReactNode) {
  const page = render(
    <MemoryRouter initialEntries={['/tasks']}>
      <AnalyticsAutoCapture />
      {content}
      <Link to="/community">leave</Link>
    </MemoryRouter>,
  );
  await recorded();
  return page;
}

function setHidden(isHidden: boolean) {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(isHidden);
  fireEvent(document, new Event('visibilitychange'));
}

const leavePage = () => fireEvent.click(screen.getByText('leave'));

test.each([
  ['a tracked button', <button type="button" key="" data-track="Page.save" />, ['click Page.save']],
  ['a disabled button', <button type="button" key="" data-track="Page.save" disabled />, []],
  ['a button that says it is disabled', <button type="button" key="" data-track="Page.save" aria-disabled />, []],
  ['what is not tracked', <button type="button" key="" />, []],
  ['what keeps out', <button type="button" key="" data-track="Page.save" data-track-ignore />, []],
  ['a link to a page', <Link key="" to="/tasks/123" data-track="Page.open" />, ['click navigation.tasks/:taskId']],
  ['a link to a page with pages below it', <Link key="" to="/billing/plans" data-track="Page.open" />, ['click navigation.billing']],
  ['a link out of the window app', <Link key="" to="https://example.com/tasks" data-track="Page.open" />, ['click Page.open']],
])('a click in %s', async (_name, element, events) => {
  await openPage(<div data-testid="place">{element}</div>);
  const clicked = screen.getByTestId('place').firstElementChild!;
  const label = clicked.appendChild(document.createElement('span'));
  clicked.addEventListener('click', (event) => event.preventDefault());
  fireEvent.click(label);
  expect(await recorded()).toEqual(events);
});

describe('an exposure', () => {
  test('takes a second half in view, and is recorded once for all elements of a code', async () => {
    await openPage(
      <>
        <i data-track="Card.open">one</i>
        <i data-track="Card.open">two</i>
      </>,
    );
    const [one, two] = [screen.getByText('one'), screen.getByText('two')];
    showInView(one, 0.5);
    await vi.advanceTimersByTimeAsync(900);
    showInView(one, 0.4);
    await vi.advanceTimersByTimeAsync(900);
    expect(await recorded()).toEqual([]);
    showInView(one, 1);
    showInView(two, 1);
    await vi.advanceTimersByTimeAsync(1_000);
    expect(await recorded()).toEqual(['exposure Card.open']);
  });

  test('is found on elements that come later, and starts over when the window was hidden', async () => {
    const { container } = await openPage(<p />);
    const late = container.appendChild(document.createElement('i'));
    late.dataset.track = 'Card.late';
    await vi.advanceTimersByTimeAsync(400);
    showInView(late, 1);
    await vi.advanceTimersByTimeAsync(900);
    setHidden(true);
    await vi.advanceTimersByTimeAsync(900);
    setHidden(false);
    expect(await recorded()).not.toContain('exposure Card.late');
    showInView(late, 1);
    await vi.advanceTimersByTimeAsync(1_000);
    expect(await recorded()).toEqual(['exposure Card.late']);
  });
});

describe('a form', () => {
  const form = (
    <form data-track="Page.form" aria-label="form" onSubmit={(event) => event.preventDefault()}>
      <input aria-label="text" />
    </form>
  );

  test('that was typed into and left is abandoned', async () => {
    await openPage(form);
    fireEvent.input(screen.getByLabelText('text'));
    leavePage();
    expect(await recorded()).toContain('form_abandon Page.form');
  });

  test('that was submitted is not', async () => {
    await openPage(form);
    fireEvent.input(screen.getByLabelText('text'));
    fireEvent.submit(screen.getByLabelText('form'));
    expect(await recorded()).toEqual(['form_submit Page.form']);
    leavePage();
    expect(await recorded()).not.toContain('form_abandon Page.form');
  });
});

test('filters, uploads and searches are recorded, a search only when its text is complete', async () => {
  await openPage(
    <div data-track="Page.filters">
      <select aria-label="filter" />
      <input aria-label="file" type="file" />
      <input aria-label="search" data-track="Page.search" data-analytics-kind="search" />
    </div>,
  );
  fireEvent.change(screen.getByLabelText('filter'));
  fireEvent.change(screen.getByLabelText('file'), { target: { files: [new File([], 'a'), new File([], 'b')] } });
  fireEvent.keyDown(screen.getByLabelText('search'), { key: 'Enter', isComposing: true });
  fireEvent.keyDown(screen.getByLabelText('search'), { key: 'Enter' });
  expect(await recorded()).toEqual(['filter_change Page.filters', 'upload_select Page.filters 2', 'search Page.search']);
});

test('each quarter of the way down is recorded once, and nothing where there is nothing to scroll', async () => {
  await openPage(<p>text</p>);
  const text = screen.getByText('text');
  const scroll = async (scrollTop: number, scrollHeight: number) => {
    Object.defineProperties(text, Object.getOwnPropertyDescriptors({ scrollTop, scrollHeight, clientHeight: 500 }));
    fireEvent.scroll(text);
    await vi.advanceTimersByTimeAsync(150);
    return recorded();
  };
  expect(await scroll(0, 500)).toEqual([]);
  expect(await scroll(600, 2_000)).toEqual(['scroll_depth reading 25', 'scroll_depth reading 50']);
  expect(await scroll(1_499.5, 2_000)).toEqual(['scroll_depth reading 75', 'scroll_depth reading 100']);
});

test('troubles and the connection are recorded', async () => {
  await openPage(<img alt="broken" src="data:," />);
  fireEvent.error(window);
  fireEvent.error(screen.getByAltText('broken'));
  fireEvent(window, new Event('unhandledrejection'));
  fireEvent(window, new Event('offline'));
  expect(await recorded()).toEqual([
    'error javascript_error failure',
    'error resource_error failure',
    'error unhandled_rejection failure',
    'network_change connectivity offline',
  ]);
});

test('a window that is closed sends what it has at once', async () => {
  await openPage(<button type="button" data-track="Page.save" />);
  await vi.advanceTimersByTimeAsync(2_000);
  fireEvent.click(screen.getByRole('button'));
  expect(service).not.toHaveBeenCalled();
  fireEvent(window, new Event('pagehide'));
  expect(service).toHaveBeenCalledOnce();
  expect(await recorded()).toEqual(['click Page.save', expect.stringContaining('page_engagement'), 'app_background']);
});
