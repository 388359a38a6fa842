import { render, screen, waitFor } from '@testing-library/react';
import type { ReactElement } from 'react';
import { MemoryRouter } from 'react-router';
import { expect, test } from 'vitest';
import { OwnCapabilities } from '#web/features/capability-publish/cards/OwnCapabilities.tsx';
import HealthWatchPage from '#web/features/health/devices/HealthWatchPage.tsx';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';

test.each<[string, ReactElement, unknown]>([
  ['发布能力卡', <OwnCapabilities key="1" onPublish={() => {}} />, { list: [], total: 0 }],
  ['2', <OwnCapabilities key="2" onPublish={() => {}} />, { list: [{ id: 1, name: '海报设计' }], total: 21 }],
  ['尚未绑定智能手表', <HealthWatchPage key="3" />, { list: [] }],
])('"%s" stays where it is while its page reads again by itself', async (text, page, data) => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  let isSlow = false;
  const calls = serve(() => (isSlow ? new Promise(() => {}) : json({ code: 0, data })));
  render(<MemoryRouter>{page}</MemoryRouter>);
  const [shown] = await screen.findAllByText(text);
  isSlow = true;
  const before = calls.length;
  document.dispatchEvent(new Event('visibilitychange'));
  await waitFor(() => expect(calls.length).toBeGreaterThan(before));
  expect(shown?.isConnected && shown.textContent).toBe(text);
});
