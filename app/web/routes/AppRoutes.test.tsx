import { render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { expect, test, vi } from 'vitest';
import { AuthProvider } from '#web/features/auth/AuthProvider.tsx';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { AppRoutes } from './AppRoutes.tsx';

vi.mock('./routeTable.tsx', () => ({
  default() {
    throw new Error('broken');
  },
}));

test('a failure in the frame of the pages leaves what stands around them, such as the title bar of the desktop window', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  vi.spyOn(httpClient, 'get').mockResolvedValue({ nickname: '林沐' });
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' });
  render(
    <MemoryRouter initialEntries={['/tasks']}>
      <AuthProvider>
        <button type="button">关闭窗口</button>
        <AppRoutes />
      </AuthProvider>
    </MemoryRouter>,
  );
  await screen.findByRole('alert');
  expect(screen.getByRole('button', { name: '关闭窗口' })).toBeTruthy();
});
