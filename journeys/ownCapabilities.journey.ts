import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { wangLan } = demoUsers;

journey('an owner takes a card off the market, and opens it to change it', async ({ service, openProfile }) => {
  const card = service.state.capabilities.capabilities.find(({ owner, state }) => owner.id === wangLan.id && state === 'listed');
  if (!card) throw new Error('Wang Lan offers nothing.');
  const page = await openProfile(wangLan).openWindow('/capabilities?view=mine');
  const tile = page.getByRole('article').filter({ hasText: card.snapshot.capabilityDesc });
  await tile.waitFor();
  await checkScreen(page, 'own-capabilities');
  // It is renamed elsewhere, and the user comes back to the window.
  card.snapshot = { ...card.snapshot, capabilityName: '走查与复盘' };
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await tile.getByRole('button', { name: '走查与复盘' }).waitFor();

  await tile.getByRole('button', { name: '下架' }).click();
  await page.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await page.getByText('「走查与复盘」已下架，能力卡退出市场。').waitFor();
  await tile.getByText('已过审但不在市场里，点开卡片可重新上架。').waitFor();
  await page.getByRole('button', { name: '待发布' }).click();
  await page.getByRole('searchbox').fill('没有这样的能力');
  await page.getByRole('heading', { name: '没有匹配能力' }).waitFor();
  await page.getByRole('button', { name: '查看全部' }).click();

  await tile.getByRole('button', { name: '修改' }).click();
  await page.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await page.waitForURL('**/capabilities/publish/chat*');
  expect(card).toMatchObject({ state: 'draft', revisedFrom: 'approved' });

  await page.goBack();
  await tile.getByText('这张卡是点「修改」下架的').waitFor();
  await checkScreen(page, 'own-capabilities-revised');

  await page.getByRole('tab', { name: '我的预约' }).click();
  await page.getByRole('searchbox').waitFor();
  await checkScreen(page, 'own-capabilities-appointments');
  await page.getByRole('tab', { name: '能力市场' }).click();
  await page.waitForURL('**/capabilities');
});
