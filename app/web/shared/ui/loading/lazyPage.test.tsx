import { act, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { json, serve } from '#web/testService.ts';
import { ErrorBoundary } from './ErrorBoundary.tsx';
import { LoadingSlot, lazyPage } from './lazyPage.tsx';

const draw = (Page: React.ComponentType<{ name: string }>) =>
  render(
    <ErrorBoundary>
      <LoadingSlot placeholder={<p>加载中</p>}>
        <Page name="任务" />
      </LoadingSlot>
    </ErrorBoundary>,
  );

test('a page is fetched when it is first drawn and then kept', async () => {
  const load = vi.fn(async () => ({ default: ({ name }: { name: string }) => <h1>{name}</h1> }));
  const Page = lazyPage(load);
  expect(load).not.toHaveBeenCalled();

  const first = draw(Page);
  expect(screen.getByText('加载中')).toBeTruthy();
  await act(async () => undefined);
  expect(screen.getByRole('heading').textContent).toBe('任务');
  first.unmount();

  draw(Page);
  expect(screen.getByRole('heading').textContent).toBe('任务');
  expect(load).toHaveBeenCalledOnce();
});

test('a page that arrives just as it is drawn again is shown', async () => {
  let arrive = () => {};
  const unit = new Promise<{ default: () => ReactNode }>((resolve) => {
    arrive = () => resolve({ default: () => <h1>任务</h1> });
  });
  const Page = lazyPage<object>(() => unit);
  render(<Page />).unmount();

  // Outside `act`, which would leave no moment between what is drawn and its effects.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', false);
  const container = document.createElement('main');
  const root = createRoot(container);
  root.render([<Page key="page" />, <i key="drawn" ref={arrive} />]);
  await vi.waitFor(() => expect(container.textContent).toBe('任务'));
  root.unmount();
  vi.unstubAllGlobals();
});

test('a page that cannot be fetched fails in its boundary', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  draw(lazyPage(() => Promise.reject(undefined)));
  await act(async () => undefined);
  expect(screen.getByRole('alert').textContent).toContain('页面遇到了意外中断');
});

test('a page that is opened while the service is away comes when it answers', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  serve((_call, count) => json('', count === 1 ? 502 : 200));
  const missing = new TypeError('Failed to fetch dynamically imported module');
  const load = vi.fn(async () => ({ default: () => <h1>任务</h1> }));
  draw(lazyPage(load.mockRejectedValueOnce(missing)));
  await act(() => vi.advanceTimersByTimeAsync(4_000));
  expect(screen.getByText('加载中')).toBeTruthy();
  await act(() => vi.advanceTimersByTimeAsync(1_000));
  expect(screen.getByRole('heading').textContent).toBe('任务');
});

test('a page that is opened without a network comes when it is back', async () => {
  const isOnline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  const load = vi.fn(async () => ({ default: ({ name }: { name: string }) => <h1>{name}</h1> }));
  draw(lazyPage(load.mockRejectedValueOnce(new TypeError('Failed to fetch dynamically imported module'))));
  await act(async () => undefined);
  expect(screen.getByText('加载中')).toBeTruthy();

  isOnline.mockReturnValue(true);
  await act(async () => void window.dispatchEvent(new Event('online')));
  expect(screen.getByRole('heading').textContent).toBe('任务');
});
