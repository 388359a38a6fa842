import { expect, onTestFinished, test } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { openLocalService } from '#local-service/server.ts';
import { signIn } from '#local-service/testClient.ts';

const { linMu, chenYu, zhouYining } = demoUsers;

test('a case takes each event once, on its newest revision, and only its owner and the staff see it', async () => {
  const service = await openLocalService();
  onTestFinished(service.close);
  const ask = await signIn(service, linMu);
  const path = '/workflow-api/v1/cases';
  await ask(`POST ${path}`, { case_id: 'c1', pack_id: 'telvaro-task' });

  const send = (kind: string, data: object, event_id: string, expected_revision: number) =>
    ask(`POST ${path}/c1/events`, { kind, data, event_id, expected_revision });
  const first = await send('message', { text: '翻译手册，3,000 元，10 天内' }, 'e1', 1);
  expect(first.data).toMatchObject({
    revision: 2,
    fields: { title: '翻译手册', budget: '3000', duration_days: 10 },
    question: expect.stringContaining('验收条件'),
  });
  expect(await send('message', { text: '翻译手册，3,000 元，10 天内' }, 'e1', 1)).toEqual(first);
  expect(await send('edit', { fields: { criteria: '无错字' } }, 'e2', 1)).toMatchObject({ status: 409 });
  expect(await ask(`GET ${path}/c1/events/e2/result`)).toMatchObject({ status: 404 });

  expect(await (await signIn(service, chenYu))(`GET ${path}/c1`)).toMatchObject({ status: 404 });
  await send('handoff', {}, 'e3', 2);
  expect((await (await signIn(service, zhouYining))('GET /workflow-api/v1/handoffs')).data).toMatchObject([
    { case_id: 'c1', allowed_actions: ['claim'] },
  ]);
});
