import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import type { LocalService } from '#local-service/server.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu } = demoUsers;
const chat = '/capabilities/publish/chat';

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const agree = (page: Page) => page.getByRole('dialog').getByRole('button', { name: '确认' }).click();

/** The card that Lin Mu has made last. */
function newestCard({ state }: LocalService) {
  const card = state.capabilities.capabilities.findLast(({ owner }) => owner.id === linMu.id);
  if (!card) throw new Error('Lin Mu has no card.');
  return card;
}

journey('a card is drafted by talking, adopted, submitted, approved twice and listed', async ({ openProfile, service }) => {
  const { openWindow } = openProfile(linMu);
  const page = await openWindow(chat);
  await press(page, 'UI / 官网设计');
  await checkScreen(page, 'capability-chat-start');
  await page.getByRole('textbox', { name: '描述能力或补充约定' }).press('Enter');
  await page.getByRole('button', { name: '采用这份方案' }).waitFor();
  await checkScreen(page, 'capability-chat-offer');

  await press(page, '采用这份方案');
  await press(page, '确认送审');
  await agree(page);
  await page.getByText('已提交：可编辑对象分别进入人工审核，公开和交易门禁保持关闭。').waitFor();
  await checkScreen(page, 'capability-chat-review');

  const card = newestCard(service);
  const ownCards = await openWindow('/capabilities?view=mine');
  await ownCards.getByText('人工审核中').waitFor();
  service.control.reviews.approve('capability', card.id);
  service.control.reviews.approve('package', card.pack.id);
  await ownCards.getByText('审核通过 · 待发布').waitFor();
  await press(page, '确认上架范围');
  await agree(page);
  await page.getByRole('heading', { name: '已上架能力市场' }).waitFor();
  expect(card.state).toBe('listed');
});

journey('a package that was sent back is mended in the form, under a card that stays approved', async ({ openProfile, service }) => {
  const page = await openProfile(linMu).openWindow(chat);
  await press(page, '数据分析报告');
  await press(page, '发送');
  await press(page, '采用这份方案');
  await press(page, '确认送审');
  await agree(page);
  await page.getByRole('heading', { name: '已提交审核' }).waitFor();
  const card = newestCard(service);
  service.control.reviews.approve('capability', card.id);
  service.control.reviews.reject('package', card.pack.id, '请写明不包含的事项。');
  await page.getByText('主服务包审核未通过（能力卡已锁定）').waitFor();
  await checkScreen(page, 'capability-chat-rejected');

  await press(page, '修改主服务包');
  await page.getByRole('textbox', { name: '不包含事项' }).fill('历史数据补录\n');
  expect(await page.getByRole('textbox', { name: '能力名称' }).isDisabled()).toBe(true);
  await checkScreen(page, 'capability-form-rejected');
  await press(page, '保存并核对草稿');
  await press(page, '重新提交主服务包审核');
  await agree(page);
  await page.getByText('主服务包已重新进入人工审核；能力卡审核凭证保持不变，公开门禁仍关闭。').waitFor();
  expect(card.snapshot.servicePackage.exclusions).toEqual(['历史数据补录']);
});

journey(
  'a card is begun in the form with a picture, and found again though the answer to its save was lost',
  async ({ openProfile, service, allowError }) => {
    allowError(/ERR_EMPTY_RESPONSE/);
    const page = await openProfile(linMu).openWindow('/capabilities/publish/regular');
    await page.getByRole('textbox', { name: '能力名称' }).fill('品牌海报设计');
    const tags = page.getByRole('textbox', { name: '标签' });
    await tags.pressSequentially('海报，品牌，');
    expect(await tags.inputValue()).toBe('海报，品牌，');
    await page.reload();
    await page.getByText('编辑内容已保留，请先保存后再读取最新进度。').waitFor();
    expect([await page.getByRole('textbox', { name: '能力名称' }).inputValue(), await tags.inputValue()]).toEqual([
      '品牌海报设计',
      '海报，品牌',
    ]);
    const picture = Buffer.from(
      'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
      'base64',
    );
    await page.getByLabel('选择案例素材').setInputFiles([
      { name: 'C#海报.png', mimeType: 'image/png', buffer: picture },
      { name: '说明.exe', mimeType: 'application/octet-stream', buffer: picture },
    ]);
    await page.getByText('「说明.exe」格式不支持').waitFor();
    await page.getByText('待上传').waitFor();
    await checkScreen(page, 'capability-form');

    service.control.next({ method: 'POST', path: '/save' }, { lose: 'answer' });
    await press(page, '保存草稿');
    await press(page, '重新读取发布进度');
    await page.getByText('草稿已保存。').waitFor();
    expect(newestCard(service).snapshot).toMatchObject({
      capabilityName: '品牌海报设计',
      tags: ['海报', '品牌'],
      media: [{ name: 'C#海报.png' }],
    });

    await page.goto('/capabilities?view=mine');
    await press(page, '发布能力卡');
    await page.getByRole('dialog').getByText('品牌海报设计').waitFor();
    await checkScreen(page, 'capability-resume');
    await press(page, '继续上次');
    await page.getByRole('textbox', { name: '描述能力或补充约定' }).waitFor();
    expect(new URL(page.url()).pathname).toBe(chat);
  },
);
