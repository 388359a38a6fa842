import { render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { test, vi } from 'vitest';
import { AuthProvider } from '#web/features/auth/AuthProvider.tsx';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import ProfileHome from './ProfileHome.tsx';

test('figures that could not be read are read once the network is back', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  let isOffline = true;
  serve(({ path }) => {
    if (!path.endsWith('wallet/summary')) return json({ code: 0, data: { levelName: '金牌' } });
    if (isOffline) throw new TypeError('Failed to fetch');
    return json({ code: 0, data: { availableBalance: 20 } });
  });
  render(
    <AuthProvider>
      <ProfileHome appearance={{ id: '01', mode: 'light' }} />
    </AuthProvider>,
    { wrapper: MemoryRouter },
  );
  await screen.findByText('金牌');
  isOffline = false;
  await vi.waitFor(() => {
    // On a busy machine the page may begin to listen only after its first picture. It reads by the clock, too, but once a minute.
    window.dispatchEvent(new Event('online'));
    screen.getByText('¥20');
  }, 30_000);
});
