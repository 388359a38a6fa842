import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import type { LocalService } from '#local-service/server.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { chenYu } = demoUsers;

/** A task whose nodes are taken one by one, and of which nobody has taken any. */
function freeTask({ state }: LocalService) {
  const task = state.tasks.tasks.find(
    ({ claimStrategy, stage, publisherId, pieces }) =>
      claimStrategy === 'by_node' && stage === 'published' && publisherId !== chenYu.id && pieces.every(({ owner }) => !owner),
  );
  if (!task) throw new Error('The demo has no such task.');
  return task;
}

/** Some people click everything twice. */
async function chooseFirstNode(page: Page) {
  await page.getByRole('button', { name: '选择可领取节点' }).click();
  await page.getByRole('button', { name: '确认领取此节点' }).first().dblclick();
}

journey('a taker claims a node, which then waits for them', async ({ service, openProfile }) => {
  const page = await openProfile(chenYu).openWindow(`/tasks/${freeTask(service).id}`);
  await page.getByRole('region', { name: '下一步' }).getByText('分节点领取').waitFor();
  await checkScreen(page, 'task');
  await chooseFirstNode(page);
  await checkScreen(page, 'claim-dialog');
  await page.getByRole('button', { name: '确认并生成回执' }).click();

  const receipt = page.getByRole('status').filter({ hasText: '领取成功，已生成不可变回执' });
  await receipt.waitFor();
  await page.getByRole('link', { name: '进入执行并提交' }).waitFor();
  await expect.poll(() => receipt.evaluate((element) => element === document.activeElement)).toBe(true);
  await page.getByRole('tab', { name: '任务详情' }).click();
  await page.getByRole('region', { name: '下一步' }).getByText('负责人执行与提交').waitFor();
});

journey(
  'a claim that never arrived is carried on after a reload, and made once though its answer is lost',
  async ({ service, openProfile, allowError }) => {
    allowError(/ERR_EMPTY_RESPONSE/);
    const page = await openProfile(chenYu).openWindow(`/tasks/${freeTask(service).id}`);
    service.control.next({ method: 'POST', path: '/claim' }, { lose: 'request' });
    await chooseFirstNode(page);
    await page.getByRole('button', { name: '确认并生成回执' }).click();
    await page.getByText('本次领取结果尚未核对，原请求已保留').waitFor();
    await checkScreen(page, 'claim-open');

    await page.reload();
    await page.getByText('原领取决定已按本机账号和任务保存').waitFor();
    service.control.next({ method: 'POST', path: '/claim' }, { lose: 'answer' });
    await page.getByRole('button', { name: '按原请求恢复领取结果' }).click();
    await page.getByText('领取状态已确认').waitFor();

    const sent = service.control.requests({ method: 'POST', path: '/claim' }).map(({ headers }) => headers['x-request-id']);
    expect(sent).toEqual([sent[0], sent[0]]);
    expect(service.state.claims.made).toMatchObject([{ userId: chenYu.id, requestKey: sent[0] }]);
  },
);

journey('a whole task, with nodes or without, says what it pays before it is taken', async ({ service, openProfile }) => {
  const { openWindow } = openProfile(chenYu);
  for (const [strategy, action, yes] of [
    ['whole_task', '确认整单领取', '确认并生成回执'],
    ['whole_delivery', '领取整单', '确认领取'],
  ] as const) {
    const task = service.state.tasks.tasks.find(
      ({ claimStrategy, stage, mode, publisherId, pieces }) =>
        claimStrategy === strategy &&
        stage === 'published' &&
        mode === 'market' &&
        publisherId !== chenYu.id &&
        pieces.every(({ owner, worker }) => !owner && worker !== 'ai'),
    );
    const page = await openWindow(`/tasks/${task?.id}`);
    await page.getByRole('button', { name: action }).click();
    await page.getByRole('dialog').getByText('整单报酬').waitFor();
    await checkScreen(page, `claim-${strategy}`);
    await page.getByRole('button', { name: yes }).click();
    await page.getByRole('region', { name: '下一步' }).getByText('负责人执行与提交').waitFor();
    expect(task?.pieces.every(({ owner }) => owner?.userId === chenYu.id)).toBe(true);
  }
});
