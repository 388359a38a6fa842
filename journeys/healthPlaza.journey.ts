import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu } = demoUsers;
const publication = { method: 'POST', path: '/plaza/summary' };

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const agree = (page: Page) => page.getByRole('checkbox', { name: /^我确认主动公开/ }).check();

journey('a summary whose answer was lost is public once, and can be taken back', async ({ service, openProfile, allowError }) => {
  allowError(/ERR_EMPTY_RESPONSE/);
  const profile = openProfile(linMu);
  const page = await profile.openWindow('/health/plaza');
  await page.getByRole('radio', { name: /^走了一段路/ }).check();
  await press(page, '轻快');
  await agree(page);
  await checkScreen(page, 'health-plaza');
  service.control.next(publication, { lose: 'answer' });
  await press(page, '确认匿名发布');
  await page.getByText('上次发布回执未确认。').waitFor();

  // It is still open in the next window.
  await page.close();
  const next = await profile.openWindow('/health/plaza');
  await next.getByText('走了一段路').first().waitFor();
  expect(await next.getByRole('checkbox').isDisabled()).toBe(true);
  await checkScreen(next, 'health-plaza-open');
  await press(next, '核对上次发布结果');
  await next.getByText('已核对原发布结果，没有重复摘要').waitFor();
  const [first, second] = service.control.requests(publication).map(({ body }) => body);
  expect(first).toEqual({
    requestKey: expect.stringMatching(/^health-plaza-./),
    ...{ templateCode: 'walk', toneCode: 'cheerful', consentGranted: true },
  });
  expect(second).toEqual(first);

  await next.getByRole('button', { name: /^撤回：/ }).click();
  await next.getByRole('alertdialog').getByRole('button', { name: '撤回公开摘要' }).click();
  await next.getByText('已撤回，不再公开展示').waitFor();
  await next.getByText('已撤回', { exact: true }).waitFor();
  await checkScreen(next, 'health-plaza-revoked');
});

journey('whoever has changed their mind lets go of a summary that never arrived', async ({ service, openProfile, allowError }) => {
  allowError(/ERR_EMPTY_RESPONSE/);
  const page = await openProfile(linMu).openWindow('/health/plaza');
  await agree(page);
  service.control.next(publication, { lose: 'request' });
  await press(page, '确认匿名发布');
  await press(page, '放弃这次发布');
  await press(page, '确认');
  await page.getByText('已核对，可以开始新的操作').waitFor();
  expect([await page.getByRole('checkbox').isDisabled(), service.control.requests(publication).length]).toEqual([false, 1]);
});

journey('a refused summary does not close the plaza', async ({ service, openProfile, allowError }) => {
  allowError(/ERR_EMPTY_RESPONSE|500/);
  const page = await openProfile(linMu).openWindow('/health/plaza');
  await agree(page);
  service.control.next(publication, { code: 429, msg: '操作太频繁，请稍后再试' });
  await press(page, '确认匿名发布');
  await page.getByText('操作太频繁，请稍后再试').waitFor();
  await press(page, '确认匿名发布');
  await page.getByText('匿名模板摘要已发布').waitFor();
  const keys = service.control.requests(publication).map(({ body }) => body.requestKey);
  expect([keys.length, new Set(keys).size]).toEqual([2, 2]);
});
