import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { demoTasks } from '#local-service/families/tasks/demo/stories.ts';
import type { LocalService } from '#local-service/server.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu, chenYu, zhaoKe } = demoUsers;
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const requestIdsOf = (service: LocalService, path: string) =>
  service.control.requests({ method: 'POST', path }).map(({ headers }) => headers['x-request-id']);

journey(
  'a publisher confirms a task as a whole, rates who has worked on it, and seals it',
  async ({ service, openProfile, allowError }) => {
    allowError(/ERR_EMPTY_RESPONSE/);
    const { id } = demoTasks.newcomerAnswers;
    const taker = await openProfile(zhaoKe).openWindow(`/tasks/${id}/final-confirmation`);
    await taker.getByText('等待任务发布方整单确认').waitFor();
    expect(await taker.getByRole('button', { name: /^确认整单完成/ }).count()).toBe(0);

    const page = await openProfile(linMu).openWindow(`/tasks/${id}`);
    await page.getByRole('link', { name: '进入整单最终确认' }).click();
    await page.getByText('可以确认').waitFor();
    await checkScreen(page, 'final-confirmation');
    service.control.next({ method: 'POST', path: '/accept' }, { lose: 'request' });
    await press(page, '确认整单完成（不触发放款）');
    await page.getByText('结果未确认；再次确认不会重复执行。').waitFor();
    // It arrives now, and is found though its answer is lost.
    service.control.next({ method: 'POST', path: '/accept' }, { lose: 'answer' });
    await press(page, '确认整单完成（不触发放款）');
    await page.getByText('整单已确认完成，双方评价入口已开放').waitFor();
    const [first, second] = requestIdsOf(service, '/accept');
    expect(second).toBe(first);

    await page.getByRole('link', { name: '进入双方评价与归档' }).click();
    const form = page.getByRole('region', { name: '节点 1 · 评价打标' });
    await form.getByRole('radio', { name: '4 星' }).check();
    await form.getByRole('button', { name: '交付及时' }).click();
    await form.getByLabel('评价内容').fill('问答整理得清楚，交付及时');
    await checkScreen(page, 'rating');
    await form.getByRole('button', { name: '提交不可变评价' }).click();
    await page.getByText('评价已写入不可变事实，后续不可修改或覆盖。').waitFor();
    await press(page, '生成不可变归档');
    await page.getByText('任务交付、验收、结算和证据引用已封存；本操作资金变化为 ¥0。').waitFor();
    await page.getByText('归档完整性已校验').waitFor();
    await checkScreen(page, 'archive');
  },
);

journey('an owner disputes a node, brings evidence, and takes the dispute back', async ({ service, openProfile }) => {
  const { id } = demoTasks.copywriting;
  const page = await openProfile(chenYu).openWindow(`/tasks/${id}`);
  await page.getByRole('tab', { name: '节点拆分情况' }).click();
  await page.getByRole('link', { name: '发起节点争议' }).click();
  await page.getByLabel('争议原因').fill('第二次返工的要求超出了约定的验收标准');
  await page.reload();
  await page.getByLabel('补充说明').fill('抽检表已附在交付里');
  await checkScreen(page, 'dispute');
  await press(page, '发起争议并冻结证据');

  await page.getByRole('heading', { name: '节点争议与冻结证据' }).waitFor();
  await page.getByLabel('证据文件地址').fill('files.example.com/check.pdf');
  await page.getByText('请输入完整的 http:// 或 https:// 证据地址').waitFor();
  await checkScreen(page, 'evidence-room');
  await page.getByLabel('证据文件地址').fill('https://files.example.com/check.pdf');
  await page.getByLabel('证据说明').fill('抽检 60 条，错误 1 条');
  await press(page, '提交补充证据');
  await page.getByText('补充证据已写入证据室').waitFor();
  await page.getByRole('region', { name: '证据清单' }).getByText('抽检 60 条，错误 1 条').waitFor();

  await press(page, '撤回争议并恢复原状态');
  await page.getByText('撤回结果已由服务端确认').waitFor();
  await page.getByText('争议已撤回', { exact: true }).waitFor();
  expect(await page.getByText(/等待独立仲裁员|待裁决/).count()).toBe(0);
  expect(service.state.disputes.disputes.at(-1)?.state).toBe('withdrawn');
  await checkScreen(page, 'evidence-room-withdrawn');
});

journey('an owner reads where the money of a node went, though the task has left the market', async ({ openProfile, service }) => {
  const { id } = demoTasks.interviews;
  const [node] = service.state.tasks.tasks.find((task) => task.id === id)?.pieces ?? [];
  const page = await openProfile(chenYu).openWindow(`/tasks/${id}/nodes/${node?.id}/settlement`);
  await page.getByRole('heading', { name: '节点结算与资金释放' }).waitFor();
  await page.getByText('当前节点的钱包、佣金与里程碑已完成对账').waitFor();
  await checkScreen(page, 'node-settlement');
});
