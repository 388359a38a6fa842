import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { demoTasks } from '#local-service/families/tasks/demo/stories.ts';
import { signIn } from '#local-service/testClient.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu, wangLan } = demoUsers;
const { id, title } = demoTasks.brandBook;

journey('a taker searches and filters the market and opens a task', async ({ openProfile }) => {
  const page = await openProfile(linMu).openWindow('/tasks');
  await page.getByRole('article').first().waitFor();
  await page.getByRole('button', { name: '筛选' }).click();
  await checkScreen(page, 'market');

  await page.getByRole('searchbox').fill('品牌手册');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: '设计', exact: true }).click();
  await page.getByRole('button', { name: '工期最短' }).click();
  await page.getByRole('button', { name: '下一页' }).click();
  await page.getByText(/第 2\/\d+ 页/).waitFor();
  await page.getByRole('button', { name: '最新发布' }).click();
  await page.getByRole('button', { name: `查看任务详情：${title}`, exact: true }).click();
  await page.waitForURL(`/tasks/${id}`);

  const backTo = async (text: string) => {
    await page.getByText(text).waitFor();
    expect(await page.getByRole('searchbox').inputValue()).toBe('品牌手册');
    await page.getByRole('button', { name: '设计', exact: true, pressed: true }).waitFor();
  };
  await page.goBack();
  await page.getByRole('heading', { name: title, exact: true }).waitFor();
  await page.getByRole('button', { name: '下一页' }).click();
  await backTo('第 2/');
  await page
    .getByRole('button', { name: /^查看任务详情：/ })
    .first()
    .click();
  await page.getByRole('link', { name: '返回' }).click();
  await backTo('第 2/');

  await page.getByRole('tab', { name: '我承接的' }).click();
  await page.getByRole('article').first().waitFor();
  await checkScreen(page, 'undertaken-tasks');
});

journey('whoever presses on through the pages finds the buttons where they were, however quickly', async ({ openProfile }) => {
  const page = await openProfile(linMu).openWindow('/tasks');
  const pager = page.getByRole('navigation', { name: '分页' });
  for (const width of [1440, 900, 400]) {
    await page.setViewportSize({ width, height: 900 });
    for (const [name, pages] of [
      ['下一页', [2, 3, 4, 5, 6]],
      ['上一页', [5, 4, 3, 2, 1]],
    ] as const) {
      const button = pager.getByRole('button', { name });
      await button.hover();
      const place = await button.boundingBox();
      for (const [at, number] of pages.entries()) {
        // As many clicks in a row as a quick hand makes of them.
        await page.mouse.down({ clickCount: at + 1 });
        await page.mouse.up({ clickCount: at + 1 });
        await pager.getByText(new RegExp(`第 ${number}/`)).waitFor();
        expect(await button.boundingBox()).toEqual(place);
      }
    }
  }
});

journey('a friend gets one card of the task, though its answer was lost at first', async ({ service, openProfile, allowError }) => {
  allowError(/business-card/);
  const page = await openProfile(linMu).openWindow('/tasks');
  await page.getByRole('searchbox').fill(title);
  await page.keyboard.press('Enter');
  const card = page.getByRole('article').filter({ has: page.getByRole('heading', { name: title, exact: true }) });
  const talk = card.getByRole('button', { name: `与${wangLan.profile.nickname}沟通` });

  service.control.next({ path: '/business-card' }, { lose: 'answer' });
  await talk.click();
  await page.getByText('网络连接失败，请检查网络后重试').waitFor();
  await talk.dblclick();
  await page.waitForURL(/\/messages\?conversation=\d+$/);

  const ask = await signIn(service, wangLan);
  const conversation = service.control.im.direct(linMu.id, wangLan.id);
  const { data } = await ask(`GET im/conversation/${conversation}/messages/sync?limit=100`);
  const { list } = data as { list: { businessCard?: { entityId: bigint } }[] };
  expect(list.filter(({ businessCard }) => businessCard?.entityId === id)).toHaveLength(1);

  // Whoever looks at the task goes on talking.
  await page.getByRole('link', { name: '查看业务卡片' }).last().click();
  await page.waitForURL(`/tasks/${id}`);
  await page.getByRole('tab', { name: '节点拆分情况' }).click();
  await page.getByRole('link', { name: '返回' }).click();
  await page.getByRole('link', { name: '查看业务卡片' }).last().waitFor();
});
