import { act, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { ErrorBoundary } from './ErrorBoundary.tsx';
import { LoadingSlot, pageUnit } from './pageUnit.tsx';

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
  const Page = pageUnit(load);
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

test('a page that cannot be fetched fails in its boundary', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  draw(pageUnit(() => Promise.reject(undefined)));
  await act(async () => undefined);
  expect(screen.getByRole('alert').textContent).toContain('页面遇到了意外中断');
});
