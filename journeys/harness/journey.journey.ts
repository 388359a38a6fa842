import { readdir, readFile, rm } from 'node:fs/promises';
import { expect } from 'vitest';
import { journey } from './journey.ts';
import { createProfiles } from './profiles.ts';

journey('an error on a page fails the journey and leaves its record, unless it is allowed', async ({ browser, service, task }) => {
  const failing = { ...task, name: 'a page fails' };
  const folder = '.run/journeys/journey/a-page-fails';
  await rm(folder, { recursive: true, force: true });

  const runStory = async (allowError?: RegExp) => {
    const { openProfile, allowError: allow, close } = createProfiles(browser, service);
    if (allowError) allow(allowError);
    const page = await openProfile().openWindow();
    await page.evaluate(() => fetch('/app-api/missing'));
    await close(failing);
  };
  await runStory(/status of 404.*missing/);
  await expect(runStory()).rejects.toThrow(/status of 404.*\.run\/journeys\/journey\/a-page-fails$/s);
  expect(await readdir(folder)).toEqual(['console.txt', 'requests.txt', 'window-1.png']);
  expect(await readFile(`${folder}/requests.txt`, 'utf8')).toContain('/app-api/missing');
});

journey('windows of a profile share their storage, and another profile has its own', async ({ openWindow, openProfile }) => {
  const readName = () => localStorage.getItem('name');
  const first = await openWindow();
  await first.evaluate(() => localStorage.setItem('name', '林沐'));
  const second = await openWindow();
  const stranger = await openProfile().openWindow();
  expect(await second.evaluate(readName)).toBe('林沐');
  expect(await stranger.evaluate(readName)).toBeNull();
});

journey('a dialog that leaves the focus nowhere is noticed', async ({ openWindow, allowError }) => {
  allowError(/end of the dialog "退款" nothing has the focus/);
  const page = await openWindow('/login');
  const noticed = page.waitForEvent('console', (message) => message.text().includes('nothing has the focus'));
  await page.evaluate(() => {
    const dialog = document.body.appendChild(document.createElement('dialog'));
    dialog.ariaLabel = '退款';
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    dialog.showModal();
    dialog.close();
  });
  await noticed;
});

journey('a long id is noticed where it is openly shown, and not where it is folded', async ({ openWindow, allowError }) => {
  allowError(/openly shown/);
  const page = await openWindow('/login');
  const noticed: string[] = [];
  page.on('console', (message) => noticed.push(message.text()));
  await page.evaluate(() => {
    document.body.insertAdjacentHTML(
      'beforeend',
      `<details><summary>凭证信息</summary><p>1961204882017460001</p></details>
       <textarea>1961204882017460002</textarea>
       <p>订单 1961204882017460003</p><p>pending_acceptance</p><button aria-label="打开 1961204882017460004"></button>`,
    );
  });
  await expect
    .poll(() => noticed)
    .toEqual(
      ['订单 1961204882017460003', 'pending_acceptance', '打开 1961204882017460004'].map((text) => expect.stringContaining(`"${text}"`)),
    );
});
