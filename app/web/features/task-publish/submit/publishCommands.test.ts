import { beforeEach, expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { type TriedWrite, tryLookAlikes } from '#web/testLookAlikes.ts';
import { type Call, json, serve } from '#web/testService.ts';
import { createPublishCommandJournal } from './publishCommands.ts';

const taskId = '20';
const failed = { state: 'failed', updatedAt: '10:00' };
const underReview = (publishGeneration: object) => ({
  id: taskId,
  taskMode: 'market',
  workflowState: 'pending_publish_review',
  publishGeneration,
});
const ok = (data: unknown) => json({ code: 0, data });
const lost = () => {
  throw new TypeError('Failed to fetch');
};
const refused = () => json({ code: 409, msg: '当前状态不允许重新生成' });

beforeEach(() => {
  sessionStorage.clear();
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' });
});

/** Presses the button as often as there are answers. `seen` is what the task shows from then on. */
async function retryWith(...answers: readonly { readonly answer: () => Response; readonly seen?: object }[]) {
  let generation: object = failed;
  let answer = refused;
  let seen: object | undefined;
  const calls = serve(({ path, method }: Call) => {
    if (path.endsWith('/solution-plan')) return ok({ sessionId: 5 });
    if (method === 'GET') return ok(underReview(generation));
    generation = seen ?? generation;
    return answer();
  });
  const journal = createPublishCommandJournal(taskId);
  const statuses: unknown[] = [];
  for (const next of answers) {
    ({ answer, seen } = next);
    statuses.push((await journal.retryGeneration())?.status);
  }
  const ids = calls.filter(({ method }) => method === 'POST').map(({ headers }) => headers.get('X-Request-Id'));
  return { statuses, sent: ids.length, requests: new Set(ids).size };
}

test.each([
  ['is taken', [{ answer: () => ok({ publishGeneration: { state: 'queued' } }) }], ['done'], 1, 1],
  ['is refused', [{ answer: refused }, { answer: refused }], ['rejected', 'rejected'], 2, 2],
  ['gets no answer and shows', [{ answer: lost, seen: { state: 'queued' } }], ['done'], 1, 1],
  ['gets no answer and is pressed again', [{ answer: lost }, { answer: lost }], ['failed', 'failed'], 2, 1],
  [
    'gets no answer, and its repeat is refused',
    [{ answer: lost }, { answer: refused }, { answer: refused }],
    ['failed', 'rejected', 'rejected'],
    3,
    2,
  ],
  ['fails anew', [{ answer: lost, seen: { ...failed, updatedAt: '11:00' } }, { answer: lost }], ['done', 'failed'], 2, 2],
])('a new generation that %s', async (_name, answers, statuses, sent, requests) => {
  expect(await retryWith(...answers)).toEqual({ statuses, sent, requests });
});

test('a session that is active already is gone on with, and any other one gives way to it', async () => {
  let active = { sessionId: 5, taskId: 20, publishRevision: 3 };
  const calls = serve(({ method }) => {
    if (method === 'GET') return ok(active);
    active = { sessionId: 6, taskId: 20, publishRevision: 1 };
    return lost();
  });
  const journal = createPublishCommandJournal(taskId);
  expect(await journal.resumeSession()).toMatchObject({ status: 'done', shown: { sessionId: '5' } });
  active = { sessionId: 5, taskId: 21, publishRevision: 3 };
  expect(await journal.resumeSession()).toMatchObject({ status: 'done', shown: { sessionId: '6' } });
  const [resume, ...others] = calls.filter(({ method }) => method === 'POST');
  expect(JSON.parse(resume?.body ?? '')).toEqual({ expectedActiveSessionId: '5', expectedRevision: '3' });
  expect(others).toEqual([]);
});

test.each<[string, TriedWrite<object>]>([
  [
    'a new generation',
    {
      made: { state: 'queued', updatedAt: '11:00' },
      others: [failed],
      isSingle: true,
      answer: (generation, { path }) => (path.endsWith('/solution-plan') ? { sessionId: 5 } : underReview(generation ?? failed)),
      write: async () => (await createPublishCommandJournal(taskId).retryGeneration())?.status === 'done',
    },
  ],
  [
    'the session of a task',
    {
      made: { sessionId: 6, taskId: 20, publishRevision: 1 },
      others: [{ sessionId: 6, taskId: 21, publishRevision: 1 }],
      isSingle: true,
      answer: (active) => active ?? { sessionId: 5, taskId: 22, publishRevision: 3 },
      write: async () => (await createPublishCommandJournal(taskId).resumeSession())?.status === 'done',
    },
  ],
])('nothing but what it leaves passes for %s whose answer was lost', (_name, write) => tryLookAlikes(write));
