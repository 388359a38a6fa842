import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import type { LocalService } from '#local-service/server.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu, chenYu } = demoUsers;

/** A task of Lin Mu's without nodes, which Chen Yu has just taken. */
function takenWhole({ state, control }: LocalService) {
  const task = state.tasks.tasks.find(
    ({ publisherId, mode, stage, claimStrategy, pieces }) =>
      publisherId === linMu.id && mode === 'market' && stage === 'published' && claimStrategy === 'whole_delivery' && !pieces[0]?.owner,
  );
  const [piece] = task?.pieces ?? [];
  if (!task || !piece) throw new Error('The demo has no such task.');
  control.claims.claim(chenYu.id, task.id);
  return { piece, path: `/tasks/${task.id}` };
}

journey('a whole delivery is returned, delivered again, accepted and paid', async ({ service, openProfile }) => {
  const { piece, path } = takenWhole(service);
  const provider = await openProfile(chenYu).openWindow(path);
  await provider.getByRole('link', { name: '进入任务群' }).waitFor();
  await provider.getByRole('link', { name: '提交整单交付' }).click();
  const words = provider.getByRole('textbox', { name: '整单交付说明' });
  await words.fill('脚本已连续运行 7 天，配置说明在压缩包的 README 里。');
  await provider.getByRole('button', { name: '提交整单交付' }).click();
  await provider.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await provider.getByText('正式整单交付版本已回读确认；验收结果以当前服务端记录为准。').waitFor();

  const publisher = await openProfile(linMu).openWindow(path);
  await publisher.getByRole('link', { name: '核对整单交付并验收' }).click();
  await publisher.getByRole('textbox', { name: '整单返工意见' }).fill('第 3 天缺了一行订单，请补上原因。');
  await publisher.getByRole('button', { name: '退回重交' }).click();
  await publisher.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await publisher.getByText('本版已退回，承接方可按意见提交新版本。').waitFor();

  await provider.getByRole('button', { name: '核对服务端状态' }).click();
  await provider.getByRole('region', { name: '返工意见' }).getByText('第 3 天缺了一行订单').waitFor();
  await words.fill('第 3 天平台停机，缺的一行已补上。');
  await checkScreen(provider, 'whole-returned');
  await provider.goto(`${path}/dispute`);
  await provider.getByLabel('争议原因').waitFor();
  await checkScreen(provider, 'whole-dispute');
  await provider.goBack();
  await provider.getByRole('button', { name: '提交补交版本' }).click();
  await provider.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await provider.getByText('V2 · 待验收').waitFor();

  await publisher.getByRole('button', { name: '核对正式记录' }).click();
  await publisher.getByText('缺的一行已补上').waitFor();
  await publisher.getByRole('button', { name: '验收并结算' }).click();
  await publisher.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await publisher.getByText('整单验收与结算记录已回读确认；实际到账以渠道记录为准。').waitFor();
  await checkScreen(publisher, 'whole-accepted');
  expect(piece).toMatchObject({ progress: 'completed', settlement: { sellerId: chenYu.id } });
});

journey('lost answers neither deliver nor pay a whole task twice, and leave a way out', async ({ service, openProfile, allowError }) => {
  allowError(/ERR_EMPTY_RESPONSE/);
  const { piece, path } = takenWhole(service);
  const provider = await openProfile(chenYu).openWindow(`${path}/whole-delivery`);
  await provider.getByRole('textbox', { name: '整单交付说明' }).fill('150 组问答已整理完。');
  service.control.next({ method: 'POST', path: '/submit' }, { lose: 'answer' });
  await provider.getByRole('button', { name: '提交整单交付' }).click();
  await provider.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await provider.getByText('本次提交结果未确认，原内容已保留').waitFor();
  await checkScreen(provider, 'whole-delivery-open');
  await provider.getByRole('button', { name: '已核对，采用服务端版本' }).click();
  await provider.getByText('当前版本正在等待验收').waitFor();
  expect(piece.deliveries).toHaveLength(1);

  const publisher = await openProfile(linMu).openWindow(`${path}/whole-acceptance`);
  await publisher.getByRole('button', { name: '验收并结算' }).waitFor();
  await checkScreen(publisher, 'whole-acceptance');
  service.control.next({ method: 'POST', path: '/review' }, { lose: 'answer' });
  await publisher.getByRole('button', { name: '验收并结算' }).click();
  await publisher.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await publisher.getByText('验收结果未确认，原决定、版本和请求号已保留。请先核对记录。').waitFor();
  await checkScreen(publisher, 'whole-acceptance-open');
  await publisher.reload();
  await publisher.getByRole('button', { name: '按原请求核对重试' }).click();
  await publisher.getByText('整单验收与结算记录已回读确认；实际到账以渠道记录为准。').waitFor();
  const sent = service.control.requests({ method: 'POST', path: '/review' }).map(({ headers }) => headers['x-request-id']);
  expect(sent).toEqual([sent[0], sent[0]]);
});
