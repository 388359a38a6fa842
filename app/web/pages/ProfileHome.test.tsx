import { render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { expect, test, vi } from 'vitest';
import { AuthProvider } from '#web/features/auth/AuthProvider.tsx';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import ProfileHome from './ProfileHome.tsx';

test('figures that could not be read are read once the network is back', async () => {
  // The page also reads by the clock, which would hide it.
  vi.spyOn(window, 'setInterval').mockReturnValue(0 as unknown as ReturnType<typeof setInterval>);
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
  window.dispatchEvent(new Event('online'));
  expect(await screen.findByText('¥20.00')).toBeTruthy();
});
