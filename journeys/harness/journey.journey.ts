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

journey('a focus that is lost, does not come back or stands on an unexplained fault is noticed', async ({ openWindow, allowError }) => {
  allowError(/has the focus|focus is on|does not say why/);
  const page = await openWindow('/login');
  const noticed: string[] = [];
  page.on('console', (message) => noticed.push(message.text()));
  await page.evaluate(() => {
    document.body.insertAdjacentHTML(
      'beforeend',
      `<h2 tabindex="-1" id="elsewhere">别处</h2><button id="opener">退款</button><button id="lost">丢失</button>
       <input aria-label="金额" aria-invalid="true"><dialog aria-label="确认退款"><button id="cancel">取消</button></dialog>`,
    );
    const [dialog, elsewhere] = [document.querySelector('dialog'), document.getElementById('elsewhere')];
    document.getElementById('opener')?.addEventListener('click', () => dialog?.showModal());
    document.getElementById('cancel')?.addEventListener('click', () => {
      dialog?.close();
      elsewhere?.focus();
    });
    document.getElementById('lost')?.addEventListener('click', ({ currentTarget }) => (currentTarget as HTMLElement).blur());
  });
  const steps: readonly (readonly [press: () => Promise<void>, fault: string])[] = [
    [() => page.locator('#lost').click(), 'After the press of "丢失" nothing has the focus.'],
    [() => page.getByLabel('金额').focus(), 'The field "金额" is wrong, and does not say why.'],
    [
      () =>
        page
          .locator('#opener')
          .click()
          .then(() => page.locator('#cancel').click()),
      'After the end of the dialog "确认退款" the focus is on <h2 class="">, and not back on "退款".',
    ],
  ];
  for (const [press, fault] of steps) {
    await press();
    await expect.poll(() => noticed).toContain(fault);
  }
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
