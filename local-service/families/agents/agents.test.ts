import { expect, onTestFinished, test } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { openLocalService } from '#local-service/server.ts';
import { signIn } from '#local-service/testClient.ts';

test('an agent is hosted on the computer that has a ticket for it, for whom its owner says', async () => {
  const service = await openLocalService();
  onTestFinished(() => service.close());
  const [lin, zhao] = await Promise.all([signIn(service, demoUsers.linMu), signIn(service, demoUsers.zhaoKe)]);
  const { data } = await lin('GET aiagent/agent/page');
  const agent = `aiagent/agent/${(data as { list: { id: bigint }[] }).list[0]?.id}`;
  const device = { deviceId: 'pc-1', machineName: 'DESKTOP-01' };

  expect(await lin(`POST ${agent}/runner-scope`, { deviceId: 'pc-1', allowCommercial: true })).toMatchObject({ code: 404 });
  const { data: issued } = await lin(`POST ${agent}/runner-ticket`, { ...device, allowCommercial: false });
  expect(issued).toEqual({ ticket: expect.stringMatching(`^${demoUsers.linMu.id}\\.${agent.split('/').at(-1)}\\..+$`) });
  expect(await lin(`GET ${agent}`)).toMatchObject({ data: { hostedDevices: [{ ...device, allowCommercial: false }] } });

  await lin(`POST ${agent}/runner-scope`, { deviceId: 'pc-1', allowCommercial: true });
  expect(await lin(`GET ${agent}`)).toMatchObject({ data: { hostedDevices: [{ ...device, allowCommercial: true }] } });
  expect(await zhao(`POST ${agent}/runner-ticket`, device)).toMatchObject({ code: 404 });
});
