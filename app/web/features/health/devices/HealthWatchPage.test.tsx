import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { MemoryRouter } from 'react-router';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import HealthWatchPage from './HealthWatchPage.tsx';

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' }));

const devices = [
  { id: 1, deviceLabel: '备用手环', consentGranted: 0 },
  { id: 2, deviceLabel: '手表', consentGranted: 1, deviceOnline: false },
];
const telemetry = { heartRate: 72, stepCount: 200_000, receivedAt: '2026-12-31 08:00:00' };

test('values are read and shown only for a device whose wearer has agreed', async () => {
  const calls = serve(({ path }) => json({ code: 0, data: path.endsWith('/latest') ? { telemetry } : { list: devices } }));
  render(<HealthWatchPage />, { wrapper: MemoryRouter });
  await screen.findByText('200,000');
  expect([screen.getAllByText('暂无监测数据').length, screen.getByText(/设备离线，显示最近同步数据/)]).toMatchObject([2, {}]);

  await userEvent.selectOptions(screen.getByRole('combobox', { name: '监测设备' }), '备用手环');
  expect(await screen.findAllByText('设备尚未授权')).toHaveLength(4);
  expect(screen.queryByText('200,000')).toBeNull();
  expect(calls.filter(({ path }) => path.includes('/telemetry')).map(({ path }) => path.split('/').at(-3))).toEqual(['2']);
});

test('what the watch measures while somebody looks takes the place of what it measured before', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  let heartRate = 72;
  let isDown = false;
  serve(({ path }) => {
    if (isDown) return json({ code: 500, msg: '服务繁忙' });
    return json({ code: 0, data: path.endsWith('/latest') ? { telemetry: { ...telemetry, heartRate } } : { list: devices } });
  });
  render(<HealthWatchPage />, { wrapper: MemoryRouter });
  await screen.findByText('72');
  heartRate = 151;
  vi.advanceTimersByTime(30_000);
  await screen.findByText('151');
  isDown = true;
  vi.advanceTimersByTime(30_000);
  await screen.findByText('服务繁忙');
  expect(screen.queryByText('151')).toBeNull();
});

test('a list that could not be read is no empty list', async () => {
  let isDown = true;
  serve(() => json(isDown ? { code: 500, msg: '服务繁忙' } : { code: 0, data: { list: [] } }));
  render(<HealthWatchPage />, { wrapper: MemoryRouter });
  await screen.findByText('服务繁忙');
  expect(screen.queryByText('尚未绑定智能手表')).toBeNull();
  isDown = false;
  await userEvent.click(screen.getByRole('button', { name: '刷新' }));
  expect(await screen.findAllByText('尚未绑定智能手表')).toHaveLength(5);
});
