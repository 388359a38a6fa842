import { demoUsers } from '#local-service/demoUsers.ts';
import { clientOf } from '#local-service/testClient.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu, chenYu } = demoUsers;

journey('a user shows others what they have done, by a certificate and its link', async ({ openProfile }) => {
  const page = await openProfile(chenYu).openWindow('/profile');
  await page.getByRole('link', { name: '全部履历' }).click();
  await page.getByRole('button', { name: '生成证明' }).first().click();
  await page.getByText(/^实践证明已生成，核验链接/).waitFor();
  await page.getByRole('button', { name: '复制核验链接' }).waitFor();
  await checkScreen(page, 'practice');
});

journey('a user invites a friend by their code, and sees them arrive', async ({ service, openProfile }) => {
  const page = await openProfile(linMu).openWindow('/profile');
  await page.getByRole('link', { name: '邀请奖励' }).click();
  await page.getByText('还没有人通过你的邀请码注册').waitFor();
  await page.getByRole('button', { name: '复制邀请码' }).click();
  await page.getByText('邀请码已复制').waitFor();
  const inviteCode = await page.getByRole('definition').first().innerText();

  const [mobile, friend] = ['13700137000', clientOf(service)];
  await friend('POST auth/sms/send', { mobile, scene: 22 });
  const code = service.control.auth.smsCode(mobile, 'register');
  const consent = { acceptedUserService: true, acceptedPrivacy: true };
  await friend('POST auth/sms/register', { mobile, code, password: 'Newcomer@2026', inviteCode, ...consent });
  await page.getByRole('button', { name: '刷新' }).click();
  await page.getByText('待完成首单').waitFor();
  await checkScreen(page, 'invites');
});
