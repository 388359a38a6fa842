import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { journey } from './harness/journey.ts';
import { openSignedIn } from './harness/openSignedIn.ts';

journey('an expired session goes on after one refresh, in every window', async ({ service, openWindow, allowError }) => {
  const page = await openSignedIn({ service, openWindow }, demoUsers.linMu, '/messages');
  const second = await openWindow('/profile');
  const windows = [page, second];
  const seesOwnName = () => Promise.all(windows.map((window) => window.getByText(demoUsers.linMu.profile.nickname).first().waitFor()));
  await seesOwnName();

  allowError(/401/);
  service.control.expireAccessTokens(demoUsers.linMu.id);
  await Promise.all(windows.map((window) => window.reload()));
  await seesOwnName();
  expect(service.control.requests({ path: /auth\/token\/refresh$/ })).toHaveLength(1);
});
