import { demoUsers } from '#local-service/demoUsers.ts';
import { staySignedIn } from '#local-service/testClient.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu } = demoUsers;

journey('the watch shows what it measured once its wearer has agreed', async ({ service, openProfile }) => {
  const page = await openProfile(linMu).openWindow('/health/watch');
  await page.getByText('尚未绑定智能手表').first().waitFor();
  await checkScreen(page, 'health-watch-none');

  const lin = await staySignedIn(service, linMu);
  const refresh = () => page.getByRole('button', { name: '刷新', exact: true }).click();
  await lin('POST iot/device/bind', { deviceCode: 'H21-AABBCCDDEEFF', deviceType: 'H21', consentGranted: 0 });
  await refresh();
  await page.getByText('设备尚未授权').first().waitFor();

  const { data } = await lin('GET iot/device/page');
  await lin(`POST iot/device/${(data as { list: { id: bigint }[] }).list[0]?.id}/consent/grant`, { purposeCode: 'health_support' });
  service.control.health.measure(linMu.id);
  await refresh();
  await page.getByText('72 次/分钟').waitFor();
  await page.getByText('最近一次设备同步').first().waitFor();
  await checkScreen(page, 'health-watch');
});
