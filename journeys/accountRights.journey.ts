import { readFile } from 'node:fs/promises';
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu, chenYu } = demoUsers;

journey('a user takes a copy of their data, and finds nobody else in it', async ({ service, openProfile }) => {
  service.control.accountRights.ask(linMu, 'account_close');
  const page = await openProfile(linMu).openWindow('/profile');
  await page.getByRole('link', { name: '数据权利' }).click();
  await page.getByRole('button', { name: '获取数据副本' }).click();
  await page.getByText('副本已备妥，可在下方「我的申请」里下载，清单 15 分钟内有效。').waitFor();

  const download = page.waitForEvent('download');
  await page.getByRole('button', { name: '下载副本' }).click();
  await page.getByText('副本已下载。').waitFor();
  const file = await download;
  expect(file.suggestedFilename()).toMatch(/\.json$/);
  const text = await readFile(await file.path(), 'utf8');
  expect(JSON.parse(text)).toMatchObject({
    data: { account: [{ mobile: linMu.mobile }], profile: [{ nickname: linMu.profile.nickname }] },
  });
  expect(text).not.toContain(chenYu.mobile);
  await page.getByText('账号信息').click();
  await page.getByText(linMu.mobile).waitFor();
  await checkScreen(page, 'data-rights');

  service.control.accountRights.expireExport(linMu.id);
  await page.getByRole('button', { name: '刷新' }).click();
  await page.getByRole('button', { name: '重新生成并下载副本' }).click();
  await page.getByText('原清单已过期或数据已变化，已按相同范围重新生成。').waitFor();

  await page.getByRole('button', { name: '撤回注销申请' }).click();
  await page.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await page.getByText('注销申请已撤回，账号保持正常使用。').waitFor();
  await page.getByText('账号注销进度').waitFor({ state: 'detached' });
});

journey('a muted user appeals once, though the answer was lost', async ({ service, openProfile, allowError }) => {
  allowError(/ERR_EMPTY_RESPONSE/);
  const { accountRights } = service.control;
  accountRights.act(linMu.id, 'mute');
  const page = await openProfile(linMu).openWindow('/notifications');
  await page.getByRole('link', { name: '去申诉' }).first().click();
  const reason = page.getByLabel('申诉理由');
  await reason.fill('这句话是在引用别人的原话，并不是我说的。');
  await checkScreen(page, 'appeals');

  service.control.next({ method: 'POST', path: 'im/appeals' }, { lose: 'answer' });
  await page.getByRole('button', { name: '提交申诉' }).click();
  await page.getByText('申诉已提交，平台会在 72 小时内复核并通知你结果。').waitFor();
  await page.getByText('申诉处理中').waitFor();
  await expect.poll(() => reason.count()).toBe(0);

  accountRights.decideAppeal(linMu.id, 'overturned', '上下文已核对，处置撤销。');
  await page.getByRole('button', { name: '刷新' }).click();
  await page.getByText('复核说明：上下文已核对，处置撤销。').waitFor();
  expect(await page.getByText('理由：').count()).toBe(1);
});
