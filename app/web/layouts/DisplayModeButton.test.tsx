import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { userApi } from '#web/shared/account/userApi.ts';
import { applyAppearance } from '#web/shared/appearance/appearance.ts';
import { onToast } from '#web/shared/feedback/toasts.ts';
import { DisplayModeButton } from './DisplayModeButton.tsx';

vi.mock('#web/features/auth/AuthProvider.tsx', () => ({ useAuth: vi.fn() }));

const signInStatus = (status: 'checking' | 'authenticated' | 'anonymous') =>
  vi.mocked(useAuth).mockReturnValue({ status } as ReturnType<typeof useAuth>);

beforeEach(() => applyAppearance({ id: '11', mode: 'light' }));

test('follows the page, whoever changes its mode', async () => {
  signInStatus('anonymous');
  render(<DisplayModeButton />);
  fireEvent.click(screen.getByRole('button', { name: '切换到暗色', pressed: false }));
  await screen.findByRole('button', { name: '切换到亮色', pressed: true });
  applyAppearance({ id: '02', mode: 'light' });
  await screen.findByRole('button', { name: '切换到暗色', pressed: false });
});

test('waits for the sign-in to be known', () => {
  signInStatus('checking');
  render(<DisplayModeButton />);
  fireEvent.click(screen.getByRole('button'));
  expect(document.documentElement.dataset.mode).toBe('light');
});

test('takes one press at a time and says what went wrong', async () => {
  const told = vi.fn();
  const stopListening = onToast(told);
  signInStatus('authenticated');
  let refuse = (_failure: Error) => {};
  const save = vi.spyOn(userApi, 'saveSettings').mockReturnValue(new Promise((_, reject) => (refuse = reject)));
  render(<DisplayModeButton />);
  const button = screen.getByRole('button');
  fireEvent.click(button);
  fireEvent.click(button);
  expect([save.mock.calls, button.title]).toEqual([[[{ theme: 'dark' }]], '正在保存显示模式…']);

  await act(async () => refuse(new Error('服务繁忙，请稍后再试')));
  expect(told.mock.calls).toMatchObject([[{ message: '服务繁忙，请稍后再试', tone: 'error' }]]);
  stopListening();
});
