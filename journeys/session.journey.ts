import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { journey } from './harness/journey.ts';

const { linMu } = demoUsers;

journey(
  'an expired session goes on after one refresh and over one socket, in every window',
  async ({ service, openWindow, allowError }) => {
    allowError(/401/);
    const page = await openWindow('/login');
    await page.getByLabel('手机号').fill(linMu.mobile);
    await page.getByLabel('密码').fill(linMu.password);
    await page.getByLabel('密码').press('Enter');
    await page.waitForURL('/messages');
    const windows = [page, await openWindow('/messages')];
    const goOn = () => Promise.all(windows.map((window) => window.getByText(linMu.profile.nickname).first().waitFor()));
    const sockets = () => service.control.openSockets(linMu.id);
    await goOn();
    await expect.poll(sockets).toBe(1);

    const accessToken = () => page.evaluate(() => localStorage.getItem('telvaro_access_token'));
    const expired = await accessToken();
    service.control.expireAccessTokens(linMu.id);
    service.control.closeSockets(linMu.id, 1008);
    await Promise.all(windows.map((window) => window.getByRole('button', { name: '刷新', exact: true }).click()));
    await expect.poll(accessToken).not.toBe(expired);
    await Promise.all(windows.map((window) => window.reload()));
    await goOn();
    await expect.poll(sockets).toBe(1);
    expect(service.control.requests({ path: /auth\/token\/refresh$/ })).toHaveLength(1);

    // The window that holds the socket closes: the other one takes it over.
    await windows.shift()?.close();
    await expect.poll(sockets).toBe(1);
    await goOn();
  },
);
