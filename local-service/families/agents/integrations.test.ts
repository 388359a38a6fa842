/*
 * Drives one local service as two signed-in users and checks two stories: an agent run by an
 * outside platform on its way into the market and out again, and an assistant that prepares an
 * order for its user. Requests go through the same routes a page would call, while the service's
 * control methods stand in for what happens elsewhere, such as a review decision or a run that
 * ends badly. Both tests share the service, and inside each test the steps build on one another,
 * so their order matters.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { type LocalService, openLocalService } from '#local-service/server.ts';
import { type Ask, signIn } from '#local-service/testClient.ts';

let service: LocalService;
let ask: Ask;
/**
 * A second user, there to show what others may read and what is hidden from them.
 */
let askOther: Ask;
beforeAll(async () => {
  service = await openLocalService();
  [ask, askOther] = await Promise.all([signIn(service, demoUsers.zhaoKe), signIn(service, demoUsers.wangLan)]);
});
afterAll(() => service.close());

type Row = Readonly<Record<string, unknown>> & { readonly id: bigint; readonly revision: number; readonly version: number };
/**
 * The cast checks nothing and the answer's code is not looked at, so use this only where the
 * request is expected to succeed.
 */
const read = async (path: string) => (await ask(`GET ${path}`)).data as Row;
const listOf = async (path: string) => (await read(path)).list as Row[];

const settings = { provider: 'coze', name: '工作台', baseUrl: 'https://api.coze.cn', credential: 'secret-1' };
const field = { name: 'topic', label: '主题', type: 'string', required: true, options: [] };
/**
 * A published version goes with an empty externalVersion; only a pinned one has to name it.
 */
const resource = { resourceType: 'workflow', resourceId: '12', versionPolicy: 'published', externalVersion: '', outputField: 'text' };
/**
 * Just enough to be accepted: 40 characters of summary and three tags are the least the route
 * takes.
 */
const offer = {
  ...{ title: '活动策划', summary: '说'.repeat(40), priceFloorAmount: 80 },
  ...{ tags: ['一', '二', '三'], contentTypes: ['text'], taskTypes: ['策划'] },
};

test('an agent with an outside platform is bound, tried and offered; what changes it afterwards takes it off the market', async () => {
  await ask('POST aiagent/connections', settings);
  const [connection] = await listOf('aiagent/connections');
  expect(connection).toMatchObject({ name: '工作台', status: 'configured', boundAgents: 0 });
  // JSON.stringify throws on a bigint, so ids are turned into text before the row is searched for
  // the credential.
  expect(JSON.stringify(connection, (_name, value) => (typeof value === 'bigint' ? String(value) : value))).not.toContain('secret');
  expect(await askOther(`GET aiagent/connections/${connection?.id}`)).toMatchObject({ code: 404 });

  const registration = { agentCode: 'event-helper', displayName: '活动助手', publicDesc: '', provider: 'coze', requestId: 'one' };
  const { data } = await ask('POST aiagent/integration/agents', registration);
  // The same requestId gives the first answer again instead of a second agent.
  expect((await ask('POST aiagent/integration/agents', registration)).data).toEqual(data);
  const agent = `aiagent/agent/${(data as Row).id}`;
  const binding = { ...resource, connectionId: connection?.id, inputs: [field], expectedRevision: 0 };
  // Two fields of one name are refused before anything is saved, so the agent's revision is still
  // 0 for the next line.
  expect(await ask(`PUT ${agent}/external-binding`, { ...binding, inputs: [field, field] })).toMatchObject({ code: 400 });
  expect(await ask(`PUT ${agent}/external-binding`, binding)).toMatchObject({ code: 0 });
  // The save above raised the agent's revision to 1, so an expected 0 no longer fits.
  expect(await ask(`PUT ${agent}/external-binding`, binding)).toMatchObject({ code: 409 });
  // Bound but never tried, the agent has no inputs to offer yet, and the listing is refused.
  expect(await ask('POST aiagent/listing/create', { ...offer, agentId: (data as Row).id })).toMatchObject({ code: 409 });

  await ask(`POST ${agent}/tests`, { requestId: 'test-1', inputs: { topic: '开业' } });
  // The first run has not ended, which blocks another one even under a new requestId.
  expect(await ask(`POST ${agent}/tests`, { requestId: 'test-2', inputs: { topic: '开业' } })).toMatchObject({ code: 409 });
  // An unknown end stops the timed steps of the run, so that only the reconcile below can finish
  // it.
  service.control.integrations.endTest((data as Row).id, 'unknown');
  const [run] = await listOf(`${agent}/tests`);
  await ask(`POST aiagent/integration/runs/${run?.id}/reconcile`, {});
  expect(await listOf(`${agent}/tests`)).toMatchObject([{ state: 'succeeded', result: expect.stringContaining('开业') }]);

  const { data: listing } = await ask('POST aiagent/listing/create', { ...offer, agentId: (data as Row).id });
  const { id: listingId } = listing as Row;
  service.control.reviews.approve('agent', listingId);
  await ask(`POST aiagent/listing/${listingId}/publish`);
  expect(await askOther(`GET aiagent/market/${listingId}`)).toMatchObject({ data: { inputs: [field], executionType: 'coze' } });
  // The first change of distribution expects revision 0 and raises it to 1, so sending the same
  // body twice gives a conflict.
  const shown = { channels: ['coze'], rightsConfirmed: true, expectedReviewRevision: 0 };
  await ask(`POST ${agent}/distribution`, shown);
  expect(await ask(`POST ${agent}/distribution`, shown)).toMatchObject({ code: 409 });
  expect(await read(agent)).toMatchObject({ externalChannels: ['coze'], listingReviewStatus: 3, listingState: 'delisted' });
  // The earlier approval no longer counts; a new listing has to be reviewed first.
  expect(await ask(`POST aiagent/listing/${listingId}/publish`)).toMatchObject({ code: 409 });
});

test('an assistant prepares an order, which its user alone places; once revoked it prepares no more', async () => {
  const wish = { channel: 'workbuddy', validDays: 30, scopes: ['intents:write'], acknowledged: true };
  const { data } = await ask('POST integrations/installations', wish);
  const { id, credential } = data as Row;
  const listingId = service.state.listings.listings[0]?.id ?? 0n;
  // Called on the service directly, as the assistant would, while confirming goes through the
  // user's own route.
  const prepare = () => service.control.assistants.prepareIntent(id, listingId, '走查登录页');
  const intent = `integrations/intents/${prepare()}`;
  expect(await askOther(`GET ${intent}`)).toMatchObject({ code: 404 });
  const { data: order } = await ask(`POST ${intent}/confirm`, { acknowledged: true });
  expect(await read(intent)).toMatchObject({ status: 'confirmed', orderId: (order as Row).id });
  expect(await read(`aiagent/service-order/${(order as Row).id}`)).toMatchObject({ status: 'requested', requirement: '走查登录页' });
  // An intent becomes an order once; a second confirmation must not place another.
  expect(await ask(`POST ${intent}/confirm`, { acknowledged: true })).toMatchObject({ code: 409 });

  const { data: rotated } = await ask(`POST integrations/installations/${id}/rotate`, { expectedVersion: 0 });
  expect((rotated as Row).credential).not.toBe(credential);
  // Rotating raised the version from 0 to 1, and revoking raises it to 2.
  await ask(`POST integrations/installations/${id}/revoke`, { expectedVersion: 1 });
  expect(await read(`integrations/installations/${id}`)).toMatchObject({ status: 'revoked', version: 2 });
  // The function itself is handed over, since expect has to make the call to catch what it throws.
  expect(prepare).toThrow('授权');
});
