import type { Page } from 'playwright-core';
import { demoUsers } from '#local-service/demoUsers.ts';
import type { LocalService } from '#local-service/server.ts';
import { signIn } from '#local-service/testClient.ts';
import { draftFromPublishSession } from '#web/features/task-publish/draftFromSession.ts';
import { serverNodesToDraftNodes } from '#web/features/task-publish/nodes/nodeMapping.ts';
import { toPublishSession } from '#web/features/task-publish/publishRecords.ts';
import { createBlankTaskPublishDraft } from '#web/features/task-publish/taskDraft.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { fillTaskForm } from './harness/fillTaskForm.ts';
import { journey } from './harness/journey.ts';
import { taskNumberOn } from './harness/people.ts';

const { linMu, chenYu } = demoUsers;

journey('the service plans a task in the background, which then waits for its review', async ({ openProfile, service, allowError }) => {
  allowError(/submit-async/);
  const page = await openProfile(linMu).openWindow('/tasks/publish/regular');
  await fillTaskForm(page);
  await page.getByRole('button', { name: '保存并前往后台生成审核' }).click();
  const submit = page.getByRole('button', { name: '提交审核并后台生成' });
  await submit.waitFor();
  await page.getByLabel('异步发布可见范围').selectOption('受邀成员可见');
  await page.getByRole('checkbox').first().waitFor();
  await checkScreen(page, 'submit-async');
  await page.getByLabel('异步发布可见范围').selectOption('审核通过并完成托管后公开');

  // The request never arrives. It is sent again as it was once the user has looked, and then its answer is lost.
  const confirm = async () => {
    await submit.click();
    await page.getByRole('dialog', { name: '确认提交后台生成' }).getByRole('button', { name: '确认' }).click();
  };
  service.control.next({ path: '/submit-async' }, { lose: 'request' });
  await confirm();
  await page.getByRole('button', { name: '核对未完成请求并继续' }).waitFor();
  await checkScreen(page, 'submit-open');
  await page.getByRole('button', { name: '核对未完成请求并继续' }).click();
  service.control.next({ path: '/submit-async' }, { lose: 'answer' });
  service.control.holdClock();
  await confirm();
  await page.getByText('已排队，等待后台生成').waitFor();
  await checkScreen(page, 'submit-working');
  service.control.moveClock(60_000);
  await page.getByText('后台方案与节点已生成，任务仍等待人工审核，尚未公开。').waitFor();

  service.control.reviews.approve('task', BigInt(await taskNumberOn(page)));
  await page.getByRole('link', { name: '查看任务并托管' }).waitFor();
  await checkScreen(page, 'submit-approved');
});

const form = {
  title: '活动海报设计',
  goal: '为六月的读书会做三张海报',
  budget: '1000.00',
  criteria: '三张海报，印刷可用',
  deadline: '',
  priority: 'normal',
  intensityLevel: 'medium',
  skippedFields: '',
  attachmentUrls: [],
  durationValue: 9,
  durationUnit: 'day',
  difficultyLevel: 'medium',
  publicRemark: null,
  clientMemo: null,
  fromManualLaunch: true,
};

/** A task with a confirmed plan and its nodes, as the account and this computer hold it. */
async function writeTask(service: LocalService, skippedFields = '') {
  const ask = await signIn(service, linMu);
  const flow = 'task/publish-flow';
  const { data } = await ask(`POST ${flow}/session/ensure`, { reset: true });
  const session = `${flow}/session/${(data as { sessionId: bigint }).sessionId}`;
  await ask(`PUT ${session}/launch`, { inputBody: form.goal, attachmentUrls: [], thinkingDepth: 'medium' });
  await ask(`PUT ${session}/create`, { ...form, skippedFields });
  await ask(`POST ${session}/agent-run`, { sourceStage: 'launch', agentStage: 'plan' });
  await ask(`POST ${session}/agent/task-planner/confirm`, { confirmed: true });
  await ask(`POST ${session}/agent-run`, { sourceStage: 'solution_plan', agentStage: 'decompose' });
  const active = toPublishSession((await ask(`GET ${flow}/active`)).data);
  const draft = draftFromPublishSession(active, createBlankTaskPublishDraft(), { task: undefined });
  return { ...draft, nodes: serverNodesToDraftNodes(active.nodeDrafts) };
}

/** Opens the last step in a window at which that draft was written. */
async function openReview(page: Page, draft: object) {
  const key = `telvaro.task-publish.local-draft.v1.${linMu.id}`;
  await page.evaluate(([name, text]) => localStorage.setItem(name, text), [key, JSON.stringify(draft)] as const);
  await page.goto('/tasks/publish/review');
}

journey('an internal project begins with the publisher’s own nodes and a friend', async ({ openProfile, service }) => {
  const page = await openProfile(linMu).openWindow('/tasks');
  await openReview(page, await writeTask(service));
  await page.getByRole('button', { name: '确认节点并提交审核' }).waitFor();
  await page.getByLabel('确认发布去向').selectOption('内部项目');
  await page.getByRole('checkbox', { name: chenYu.profile.nickname }).check();
  await checkScreen(page, 'submit-project');
  await page.getByRole('button', { name: '确认节点并创建内部项目' }).click();
  await page.getByRole('dialog', { name: '确认创建内部项目' }).getByRole('button', { name: '确认' }).click();
  await page.getByText('内部项目已进入执行。').waitFor();
});

journey.for([
  ['by its nodes', ''],
  ['as a whole', 'nodes'],
])(
  'a task that is delivered %s waits for its review, though the answer was lost',
  async ([, skippedFields], { openProfile, service, allowError }) => {
    allowError(/nodes\/confirm/);
    const page = await openProfile(linMu).openWindow('/tasks');
    await openReview(page, await writeTask(service, skippedFields));
    service.control.next({ path: '/nodes/confirm' }, { lose: 'answer' });
    await page.getByRole('button', { name: '确认节点并提交审核' }).click();
    await page.getByRole('dialog', { name: '确认提交节点审核' }).getByRole('button', { name: '确认' }).click();
    await page.getByText('任务已提交，等待人工审核。').waitFor();
  },
);
