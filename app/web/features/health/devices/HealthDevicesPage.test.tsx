import { act, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { MemoryRouter } from 'react-router';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import HealthDevicesPage from './HealthDevicesPage.tsx';

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
});

const field = () => screen.getByRole('textbox', { name: '设备编号' });

test('nothing is bound before it is known what it would replace', async () => {
  let isDown = true;
  const worn = { id: 1, deviceCode: 'H21-0001', consentGranted: 0 };
  const calls = serve(() => json(isDown ? { code: 500, msg: '服务繁忙' } : { code: 0, data: { list: [worn] } }));
  const confirm = vi.spyOn(businessDialog, 'confirm').mockReturnValue(new Promise(() => undefined));
  render(<HealthDevicesPage />, { wrapper: MemoryRouter });
  await screen.findByText('服务繁忙');
  expect(screen.queryByText('尚未绑定健康设备')).toBeNull();
  await userEvent.type(field(), 'H21-0002{Enter}');
  await vi.waitFor(() => expect(calls).toHaveLength(2));
  expect(confirm).not.toHaveBeenCalled();

  isDown = false;
  // Pressed twice, it asks once.
  await userEvent.type(field(), '{Enter}{Enter}');
  await screen.findByText('H21-0001');
  expect(confirm.mock.calls).toEqual([['更换后当前设备将被解绑，是否继续绑定新设备？']]);
  expect([field(), calls.filter(({ method }) => method === 'POST')]).toMatchObject([{ value: 'H21-0002' }, []]);
});

test('a refused write shows what was changed elsewhere, and leaves the page free', async () => {
  let devices = [{ id: 1, deviceCode: 'H21-0001', consentGranted: 0 }];
  serve(({ method }) => {
    if (method === 'GET') return json({ code: 0, data: { list: devices } });
    devices = [];
    return json({ code: 404, msg: '设备不存在或已解绑' });
  });
  vi.spyOn(businessDialog, 'confirm').mockResolvedValue(true);
  render(<HealthDevicesPage />, { wrapper: MemoryRouter });
  await userEvent.click(await screen.findByRole('button', { name: '授权读取健康数据' }));
  await screen.findByText('设备不存在或已解绑');
  await screen.findByText('尚未绑定健康设备');
  expect(field()).toHaveProperty('disabled', false);
});

test('whoever writes a number goes on while another window saves, and hears of that only when its outcome stays open', async () => {
  let endThere = () => {};
  const work = new Promise<void>((end) => {
    endThere = end;
  });
  const request = (_name: string, use: () => unknown) => work.then(use);
  Object.defineProperty(navigator, 'locks', { configurable: true, value: { request } });
  onTestFinished(() => void Reflect.deleteProperty(navigator, 'locks'));
  serve(() => json({ code: 0, data: { list: [] } }));
  render(<HealthDevicesPage />, { wrapper: MemoryRouter });
  await userEvent.type(field(), 'H21-0');
  const key = 'telvaro-health-support:7:device';
  localStorage.setItem(key, JSON.stringify({ requestId: 'r1' }));
  act(() => void window.dispatchEvent(new StorageEvent('storage', { key })));
  await userEvent.keyboard('042');
  expect(field()).toHaveProperty('value', 'H21-0042');
  expect(screen.getByRole('button', { name: '手动绑定' })).toHaveProperty('disabled', true);
  expect(screen.queryByText('上次操作回执未确认。')).toBeNull();
  endThere();
  await screen.findByText('上次操作回执未确认。');
});
