/*
 * Follows one private run over the service's endpoints, from its recording by one signed-in user
 * to the forwarded reply that the other user reads. The steps build on each other: the run's id
 * gives the paths, the listing gives the attachment id for the preview, and the privacy checks
 * come before the forwarding. Requests repeated on purpose show which effects happen once.
 */
import { expect, onTestFinished, test } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { openLocalService } from '#local-service/server.ts';
import { signIn } from '#local-service/testClient.ts';

const { linMu, zhaoKe } = demoUsers;

test('a run is recorded once with its files, and stays private until its reply is forwarded', async () => {
  const service = await openLocalService();
  onTestFinished(() => service.close());
  const [lin, zhao] = await Promise.all([signIn(service, linMu), signIn(service, zhaoKe)]);
  const conversationId = service.control.im.direct(linMu.id, zhaoKe.id);
  const { data: agents } = await lin('GET aiagent/agent/page?pageSize=100');
  const [agent] = (agents as { list: { id: bigint }[] }).list;

  const request = {
    requestId: 'r-1',
    agentId: String(agent?.id),
    conversationId,
    instruction: '整理配色',
    status: 'completed',
    reply: '改成橙色',
  };
  const { data: run } = await lin('POST aiagent/private-run/record-local', request);
  const place = `aiagent/private-run/${(run as { id: bigint }).id}`;
  // The same `requestId` must give back the first run; a second one would also break the listing
  // below, which expects exactly one.
  expect(await lin('POST aiagent/private-run/record-local', request)).toMatchObject({ data: run });
  // Two files under one name leave one artifact with the later bytes: `第二次` is three characters of
  // three UTF-8 bytes each, hence the size 9.
  for (const text of ['第一次', '第二次']) {
    const form = new FormData();
    form.set('file', new File([text], '配色.md', { type: 'text/markdown' }));
    expect(await lin(`POST ${place}/local-artifact`, form)).toMatchObject({ code: 0 });
  }

  const page = `GET aiagent/private-run/page?conversationId=${conversationId}`;
  const { data } = await lin(page);
  const runs = (data as { list: { artifacts: { attachmentId: bigint }[] }[] }).list;
  expect(runs).toMatchObject([{ agentName: '小助手', reply: '改成橙色', artifacts: [{ name: '配色.md', byteSize: 9 }] }]);
  const preview = `GET ${place}/artifact/${runs[0]?.artifacts[0]?.attachmentId}/preview`;
  expect(await lin(preview)).toMatchObject({ data: { text: '第二次', truncated: false } });
  // Runs are kept per user, so even the other member of this conversation gets an empty list, and
  // the preview that worked above answers 404.
  expect(await zhao(page)).toMatchObject({ data: { list: [] } });
  expect(await zhao(preview)).toMatchObject({ code: 404 });

  await lin(`POST ${place}/forward`, { requestId: 'f-1', content: '改成橙色' });
  await lin(`POST ${place}/forward`, { requestId: 'f-1', content: '改成橙色' });
  expect(await zhao(`GET im/conversation/${conversationId}/messages/sync?limit=2`)).toMatchObject({
    data: { list: [{ contentType: 'image' }, { content: '改成橙色', senderNickname: '林沐' }] },
  });
});
