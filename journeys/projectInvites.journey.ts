import { demoUsers } from '#local-service/demoUsers.ts';
import { demoTasks } from '#local-service/families/tasks/demo/stories.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu, wangLan } = demoUsers;

journey('a friend who declined once is invited into a project again, and joins it', async ({ openProfile }) => {
  const path = `/tasks/${demoTasks.teamArticles.id}`;
  const publisher = await openProfile(linMu).openWindow(path);
  const panel = publisher.getByRole('region', { name: '项目成员邀请' });
  await panel.getByRole('checkbox', { name: wangLan.profile.nickname }).check();
  await panel.getByRole('button', { name: '邀请 1 位好友' }).click();
  await panel.getByText('已发出 1 份邀请').waitFor();
  await checkScreen(publisher, 'project-invites');

  const friend = await openProfile(wangLan).openWindow('/messages?section=contacts&contactView=projects&contactStatus=pending');
  await friend.getByRole('button', { name: '接受' }).click();
  await friend.getByText('暂无待处理的项目邀请').waitFor();
  await panel.getByRole('button', { name: '刷新好友与邀请进展' }).click();
  await panel.getByRole('listitem').filter({ hasText: '第 2 轮' }).getByText('已加入').waitFor();
});
