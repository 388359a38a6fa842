/*
 * Checks when the identity question appears, when it goes away and where it leads. Refusals are
 * played by dispatching the window event that the dialog listens for, while a fake clock stands in
 * for the waiting time. A memory router supplies the address and the history.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { createMemoryRouter, Outlet, RouterProvider } from 'react-router';
import { expect, onTestFinished, test, vi } from 'vitest';
import { AuthProvider } from '#web/features/auth/AuthProvider.tsx';
import { identityRequiredEvent } from '#web/shared/api/httpClient.ts';
import { openerOf } from '#web/shared/navigation/returnPoint.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { IdentityRequiredDialog } from './IdentityRequiredDialog.tsx';

/** The whole window at an address, with a service that refuses for want of a verified identity whenever it is asked to. */
async function openWindow(address: string) {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  serve(() => json({ code: 0, data: {} }));
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' });
  const root = (
    <AuthProvider>
      <IdentityRequiredDialog />
      <Outlet />
    </AuthProvider>
  );
  // The dialog sits in a layout above a catch-all route, so it stays in place while the address
  // below it changes.
  const router = createMemoryRouter([{ element: root, children: [{ path: '*', element: null }] }], { initialEntries: [address] });
  render(<RouterProvider router={router} />);
  // Advancing by nothing still runs what is due and lets promises settle before the test goes on.
  await act(() => vi.advanceTimersByTimeAsync(0));
  return {
    router,
    // The clock moves first, so afterMs is the time between the previous step and this refusal.
    refuse: (afterMs = 0) => {
      vi.advanceTimersByTime(afterMs);
      act(() => void window.dispatchEvent(new CustomEvent(identityRequiredEvent)));
    },
    isAsking: () => screen.queryByRole('dialog', { name: '当前操作需要实名认证' }) !== null,
    press: (name: string) => fireEvent.click(screen.getByRole('button', { name })),
  };
}

test('whoever puts it off is asked again no sooner than 3 seconds after the last time', async () => {
  const { refuse, isAsking, press } = await openWindow('/tasks/12');
  refuse();
  refuse(1000);
  expect(isAsking()).toBe(true);
  press('稍后');
  refuse(1000);
  expect(isAsking()).toBe(false);
  // This is 3000 ms after the refusal that opened the question. Those at 1000 and 2000 ms were
  // dropped and did not start the wait anew.
  refuse(1000);
  expect(isAsking()).toBe(true);
});

test('the question stays with its page', async () => {
  const { router, refuse, isAsking } = await openWindow('/tasks/12');
  refuse();
  await act(() => router.navigate('/tasks'));
  expect(isAsking()).toBe(false);
  // Going back restores the same history entry, but the prompt is mounted afresh and starts
  // closed.
  await act(() => router.navigate(-1));
  expect(isAsking()).toBe(false);
  await act(() => router.navigate('/me/identity'));
  // Five seconds is beyond the waiting time, so the silence comes from the page itself.
  refuse(5000);
  expect(isAsking()).toBe(false);
});

test('the way to the verification knows the way back', async () => {
  // The query and the fragment are there to show that the return address keeps both.
  const { router, refuse, press } = await openWindow('/tasks/12?tab=a#nodes');
  refuse();
  press('去认证');
  await act(() => vi.advanceTimersByTimeAsync(0));
  expect(router.state.location).toMatchObject({ pathname: '/me/identity', state: { identityReturnTo: '/tasks/12?tab=a#nodes' } });
  // Also for whoever decides against it.
  expect(openerOf(router.state.location.state)?.address).toBe('/tasks/12?tab=a');
});
