import { act, fireEvent, screen } from '@testing-library/react';
import { beforeAll, expect, test, vi } from 'vitest';
import { runHumanVerification } from './humanVerification.ts';

const widgetReset = vi.hoisted(() => vi.fn());

/** In place of the real widget, which needs a browser. */
vi.mock('altcha/external', () => {
  customElements.define(
    'altcha-widget',
    class extends HTMLElement {
      readonly reset = widgetReset;
      connectedCallback() {
        this.innerHTML = '<input type="checkbox" />';
        queueMicrotask(() => this.dispatchEvent(new Event('load')));
      }
    },
  );
  return {};
});

// The first test would else pay for building the widget's module.
beforeAll(() => import('./VerificationDialog.tsx'));

const config = { captchaRequired: true, captchaReady: true, provider: 'altcha', challenge: { parameters: { salt: 's' }, signature: 'x' } };

async function open(signal?: AbortSignal) {
  const outcome = runHumanVerification(config, signal).catch((failure: Error) => failure.message);
  await vi.waitFor(() => expect(document.activeElement).toBe(screen.getByRole('checkbox')));
  return { outcome };
}

const report = (event: string, detail: object) =>
  document.querySelector('altcha-widget')?.dispatchEvent(new CustomEvent(event, { detail }));

test.each([
  [undefined, '无法读取登录安全配置，请稍后重试'],
  [{ captchaRequired: 'false' }, '无法读取登录安全配置，请稍后重试'],
  [{ ...config, captchaReady: undefined }, '人机验证尚未配置，请联系管理员'],
  [{ ...config, provider: 'other' }, '人机验证配置已变化，请刷新页面重试'],
  [{ ...config, challenge: { parameters: {} } }, '人机验证配置已变化，请刷新页面重试'],
])('the configuration %j ends the sign-in: %s', async (given, text) => {
  await expect(runHumanVerification(given)).rejects.toThrow(text);
});

test('without a demand nothing is shown', async () => {
  expect(await runHumanVerification({ captchaRequired: false })).toEqual({});
});

test.each<[string, () => unknown, unknown]>([
  [
    'a solved challenge',
    () => report('verified', { payload: 'dGlj' }),
    { captchaTicket: 'dGlj', captchaRandstr: 'altcha', captchaClient: 'web' },
  ],
  ['an endless ticket', () => report('verified', { payload: 'x'.repeat(4097) }), '人机验证凭证无效，请重试'],
  ['a ticket with a blank', () => report('verified', { payload: 'x ' }), '人机验证凭证无效，请重试'],
  ['a widget that fails', () => report('statechange', { state: 'error' }), '人机验证失败，请重试'],
  ['the close button', () => screen.getByRole('button', { name: '取消' }).click(), '已取消人机验证'],
  ['Escape', () => fireEvent.keyDown(screen.getByRole('checkbox'), { key: 'Escape' }), '已取消人机验证'],
  ['a page that is left', () => window.dispatchEvent(new Event('pagehide')), '已取消人机验证'],
])('%s ends the verification and leaves nothing running', async (_name, happens, result) => {
  const { outcome } = await open();
  await expect(runHumanVerification(config)).rejects.toThrow('请先完成当前的人机验证');
  widgetReset.mockClear();
  act(() => void happens());
  expect(await outcome).toEqual(result);
  expect([document.body.innerHTML, widgetReset.mock.calls.length]).toEqual(['', 1]);
});

test('whoever leaves the sign-in, or waits too long, is asked no more', async () => {
  const leaving = new AbortController();
  const left = await open(leaving.signal);
  leaving.abort();
  expect(await left.outcome).toBe('已取消人机验证');
  await expect(runHumanVerification(config, leaving.signal)).rejects.toThrow('已取消人机验证');

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const waiting = await open();
  vi.advanceTimersByTime(120_000);
  expect(await waiting.outcome).toBe('人机验证已超时，请重新验证');
  vi.useRealTimers();
});

test('whoever has the page from before a release is asked to reload it', async () => {
  vi.resetModules();
  vi.doMock('./VerificationDialog.tsx', () => {
    throw new Error('Failed to fetch dynamically imported module');
  });
  const { runHumanVerification: runInOldPage } = await import('./humanVerification.ts');
  await expect(runInOldPage(config)).rejects.toThrow('请刷新页面重试');
});
