import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { MemoryRouter, Route, Routes } from 'react-router';
import { expect, test, vi } from 'vitest';
import { AuthProvider } from '#web/features/auth/AuthProvider.tsx';
import { signInApi } from '#web/features/auth/signInApi.ts';
import { userApi } from '#web/shared/account/userApi.ts';
import LoginPage from './LoginPage.tsx';

test('a refused sign-in keeps what was typed, an accepted one opens the page that was asked for', async () => {
  vi.spyOn(userApi, 'getProfile').mockResolvedValue({});
  const passwordLogin = vi
    .spyOn(signInApi, 'passwordLogin')
    .mockRejectedValueOnce(new Error('账号或密码不正确'))
    .mockResolvedValue({ accessToken: 'a', refreshToken: 'r', userId: '9007199254740993123' });
  render(
    <MemoryRouter initialEntries={[{ pathname: '/login', state: { from: '/tasks/12' } }]}>
      <AuthProvider>
        <Routes>
          <Route path="/login" element={<LoginPage mode="login" />} />
          <Route path="/tasks/12" element={<h1>任务</h1>} />
        </Routes>
      </AuthProvider>
    </MemoryRouter>,
  );

  await userEvent.type(screen.getByLabelText('手机号'), '13800138000{Enter}');
  expect(screen.getByRole('alert').textContent).toBe('请输入账户密码');
  await userEvent.type(screen.getByLabelText('密码'), 'secret{Enter}');
  expect((await screen.findByText('账号或密码不正确')).role).toBe('alert');
  expect(screen.getByLabelText<HTMLInputElement>('密码').value).toBe('secret');

  await userEvent.click(screen.getByRole('button', { name: '登录工作台' }));
  expect(await screen.findByRole('heading', { name: '任务' })).toBeTruthy();
  expect(passwordLogin.mock.calls).toEqual([
    ['13800138000', 'secret'],
    ['13800138000', 'secret'],
  ]);
});
