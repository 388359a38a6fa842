import { beforeEach, expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { editablePublishStates, plannablePublishStates, postReviewStatus } from './publishTask.ts';
import { readLinkedSession, readWritableTask } from './readPublishBundle.ts';
import { taskPublishApi } from './taskPublishApi.ts';
import { publishTask } from './testPublish.ts';

beforeEach(() => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' }));

const { signal } = new AbortController();
const destination = { taskMode: 'market', publishVisibility: 'private', inviteUserIds: '8,9' };

test.each([
  [
    'the first session',
    () => taskPublishApi.ensureSession(false, { expectedActiveSessionId: null, signal }),
    'POST /publish-flow/session/ensure',
    { reset: false, expectedActiveSessionId: null },
  ],
  ['a new session', () => taskPublishApi.ensureSession(true), 'POST /publish-flow/session/ensure', { reset: true }],
  [
    'an abandoned session',
    () => taskPublishApi.abandonSession({ expectedActiveSessionId: '5', expectedRevision: '3' }),
    'POST /publish-flow/session/abandon',
    { expectedActiveSessionId: '5', expectedRevision: '3' },
  ],
  [
    'nodes of an unknown revision',
    () => taskPublishApi.putNodeDrafts('5', [], { expectedRevision: '' }),
    'PUT /publish-flow/session/5/node-drafts',
    { nodes: [] },
  ],
  ['a file with an odd id', () => taskPublishApi.deleteAttachment('a/b c'), 'DELETE /publish-flow/attachment/a%2Fb%20c', undefined],
  [
    'a destination',
    () => taskPublishApi.setVisibility('20', destination, { publishSessionId: '5', expectedRevision: '3' }),
    'POST /20/publish-visibility',
    { ...destination, publishSessionId: '5', expectedRevision: '3' },
  ],
  [
    'confirmed nodes',
    () =>
      taskPublishApi.confirmNodes(
        '20',
        '5',
        'request-1',
        [],
        { revisionLimit: 2, deliveryDays: 9 },
        { expectedRevision: '3', destination },
      ),
    'PUT /20/nodes/confirm',
    {
      publishSessionId: '5',
      nodes: [],
      revisionLimit: 2,
      deliveryDays: 9,
      expectedRevision: '3',
      expectedTaskMode: 'market',
      expectedPublishVisibility: 'private',
      expectedInviteUserIds: '8,9',
    },
  ],
  [
    'a submission',
    () => taskPublishApi.submitAsync('5', '20', destination, { requestId: 'request-1', expectedRevision: '3' }),
    'POST /publish-flow/session/5/submit-async',
    { taskId: '20', publishSessionId: '5', expectedRevision: '3', expectedPublishVisibility: 'private', expectedInviteUserIds: '8,9' },
  ],
])('%s', async (_name, send, line, body) => {
  const calls = serve(() => json({ code: 0 }));
  await send();
  const [call] = calls;
  expect(`${call?.method} ${call?.path.replace('/app-api/vizid/app/task', '')}`).toBe(line);
  expect(call?.body ? JSON.parse(call.body) : undefined).toEqual(body);
  if (line.endsWith('confirm') || line.endsWith('async')) expect(call?.headers.get('X-Request-Id')).toBe('request-1');
});

const file = (body: string, type: string, status = 200) => new Response(body, { status, headers: { 'Content-Type': type } });

test.each([
  ['a file', file('abc', 'image/png'), 'abc'],
  ['a refusal', file('{"code":403,"msg":"材料不属于当前会话"}', 'application/json'), '材料不属于当前会话'],
  ['a refusal that cannot be read', file('<', 'Application/JSON'), '附件无法下载，请重新读取材料状态。'],
  ['a failing service', file('', 'text/plain', 502), '附件无法下载，请重新读取材料状态。'],
  ['nothing', file('', 'image/png'), '附件下载回执无效。'],
])('a download brings %s', async (_name, answer, expected) => {
  serve(() => answer);
  const outcome = await taskPublishApi.downloadAttachment('9').then(
    (bytes) => bytes.text(),
    ({ message }: Error) => message,
  );
  expect(outcome).toBe(expected);
});

const texts = {
  unlinked: '请先保存',
  otherSession: '会话已变化',
  otherTask: '任务不存在',
  closed: '已进入审核',
  unversioned: '缺少版本',
  otherNodes: '节点不一致',
};

test.each([
  ['as they were', {}, 'ready'],
  ['though the draft was never saved', { sessionId: '' }, 'error 请先保存'],
  ['after another session was begun', { active: { sessionId: 6 } }, 'conflict 会话已变化'],
  ['after the session was given up', { active: null }, 'conflict 会话已变化'],
  ['of a service without revisions', { active: { publishRevision: null } }, 'error 缺少版本'],
  ['of somebody else', { task: { ownerUserId: 8 } }, 'blocked 任务不存在'],
  ['under review', { task: { workflowState: 'pending_publish_review' } }, 'blocked 已进入审核'],
  ['while they are checked', { task: { workflowState: 'validating' } }, 'ready'],
  [
    'while they are checked, for their plan',
    { task: { workflowState: 'validating' }, states: plannablePublishStates },
    'blocked 已进入审核',
  ],
  ['with nodes that are still being written', { listed: [{ nodeTitle: '译文' }] }, 'error 节点不一致'],
])('session and task %s', async (_name, { sessionId = '5', states = editablePublishStates, ...answers }: BundleCase, expected) => {
  const { active = {}, task = {}, listed = [] } = answers;
  const rows: Record<string, unknown> = {
    active: active && { sessionId: 5, taskId: 20, publishRevision: 3, ...active },
    detail: { id: 20, ownerUserId: 7, workflowState: 'human_editing', ...task },
    'node-drafts': listed,
  };
  serve(({ path }) => json({ code: 0, data: rows[path.split('/').at(-1) ?? ''] }));
  const outcome = await readLinkedSession({ sessionId, taskId: '20', texts, nodeList: true })
    .then(({ taskId }) => readWritableTask({ taskId, states, texts }))
    .then(
      () => 'ready',
      ({ phase, message }) => `${phase} ${message}`,
    );
  expect(outcome).toBe(expected);
});

interface BundleCase {
  readonly sessionId?: string;
  readonly states?: ReadonlySet<string>;
  readonly active?: object | null;
  readonly task?: object;
  readonly listed?: readonly object[];
}

test.each([
  [{ workflowState: 'pending_escrow', paymentStatus: '0', reviewVerified: 1 }, '审核已通过，待托管'],
  [{ workflowState: 'pending_escrow', paymentStatus: '0' }, '审核已通过，待核验'],
  [{ workflowState: 'in_progress', paymentStatus: 1 }, '审核已通过，已托管'],
  [{ workflowState: 'in_progress', paymentStatus: 0 }, undefined],
  [{ workflowState: 'pending_escrow', paymentStatus: 0, taskMode: 'private_project' }, undefined],
  [{ workflowState: 'pending_escrow', paymentStatus: 0, publishReviewStatus: 1 }, undefined],
])('a reviewed task %o', (fields, title) => {
  expect(postReviewStatus(publishTask({ publishReviewStatus: 2, ...fields }))?.title).toBe(title);
});
