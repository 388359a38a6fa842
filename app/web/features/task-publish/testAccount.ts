import { type Row, readList, recordOrEmpty, rowsOf } from '#web/shared/api/answerReaders.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { type Call, json, serve } from '#web/testService.ts';

/** What a test does with one call: its own answer in place of the service's, before or after the write has taken effect. */
interface Fault {
  readonly after?: boolean;
  readonly answer: () => Response | Promise<Response>;
}

export const lost = () => Promise.reject(new TypeError('Failed to fetch'));
export const refusal =
  (code: number, msg = `${code}`) =>
  () =>
    json({ code, msg });

export const material = (resourceId: number, name: string) => ({
  resourceId,
  sessionId: 5,
  name,
  size: new Blob([name]).size,
  status: 'ready',
  url: `/app-api/vizid/app/task/publish-flow/attachment/${resourceId}/download`,
});

/** The account of a publisher with one task, for tests of what writes to its plan, its nodes and its materials. */
export function openAccount(fields: Row = {}) {
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' });
  const account = {
    session: {
      sessionId: 5,
      taskId: 20,
      publishRevision: 1,
      launch: {},
      createForm: {},
      nodeDrafts: [],
      attachments: [],
      ...fields,
    } as Row,
    taskState: 'draft',
    /** What else its publisher sees of the task. */
    task: {} as Row,
    /** By the last part of the path. A list is used up call by call. */
    faults: {} as Record<string, Fault[] | undefined>,
    writes: [] as string[],
    /** The names of the files that come next. Their content is their name. */
    uploads: [] as string[],
    /** What the assistant makes of the next run. */
    run: { answer: { ok: true } as Row, result: {} as Row | undefined },
    put(changed: Row) {
      account.session = { ...account.session, ...changed, publishRevision: Number(account.session.publishRevision) + 1 };
    },
  };
  const { put } = account;
  const addMaterial = (resourceId: number, name: string) =>
    put({ attachments: [...readList(account.session.attachments), material(resourceId, name)] });
  const planned = (changed: Row) => put({ solutionPlan: { ...recordOrEmpty(account.session.solutionPlan), ...changed } });
  const submit = (changed: Row) => {
    account.taskState = 'pending_publish_review';
    Object.assign(account.task, changed, { latestReview: { id: account.writes.length, reviewStatus: 1 } });
  };
  const writes: Record<string, (body: Row) => unknown> = {
    'POST publish-visibility': (destination) => void Object.assign(account.task, destination),
    'PUT confirm': ({ nodes, revisionLimit, deliveryDays }) =>
      submit({
        revisionLimit,
        deliveryDays,
        nodes: rowsOf(nodes).map((node) => ({ ...node, revisionLimit, dependsOn: String(node.dependsOnCsv).split(',').filter(Boolean) })),
      }),
    'POST submit-async': () => submit({ publishGeneration: { state: 'queued' } }),
    'POST retry': () => submit({ publishGeneration: { state: 'queued' } }),
    'PUT launch'(launch) {
      put({ launch });
      return { ok: true };
    },
    'PUT create': (createForm) => put({ createForm }),
    'PUT solution-plan'({ planMarkdown }) {
      planned({ planMarkdown, humanConfirmationStatus: 'pending' });
      return { ok: true };
    },
    'POST confirm'() {
      planned({ humanConfirmationStatus: 'confirmed' });
      return account.session.solutionPlan;
    },
    'POST ensure-planning-task': () => ({ taskId: 20 }),
    'PUT node-drafts': ({ nodes }) => put({ nodeDrafts: nodes }),
    'POST agent-run'() {
      const { answer, result } = account.run;
      if (answer.ok && result) put(result);
      return answer;
    },
    'POST attachment'() {
      const { length } = account.writes;
      addMaterial(length, account.uploads.shift() ?? '');
      return { resourceId: length, sessionId: 5 };
    },
  };

  const answer = ({ method, body }: Call, step: string) => {
    if (method === 'GET') {
      const task = { id: 20, ownerUserId: 7, workflowState: account.taskState, ...account.task };
      const relaxation = { marketRelaxed: true, internalRelaxed: true };
      const reads: Record<string, unknown> = {
        detail: task,
        'node-drafts': account.session.nodeDrafts,
        'publish-relaxation': relaxation,
      };
      return json({ code: 0, data: reads[step] ?? account.session });
    }
    account.writes.push(step);
    if (method === 'DELETE') {
      put({ attachments: readList(account.session.attachments).filter((row) => String(recordOrEmpty(row).resourceId) !== step) });
      return json({ code: 0, data: { ok: true } });
    }
    return json({ code: 0, data: writes[`${method} ${step}`]?.(body.startsWith('{') ? JSON.parse(body) : {}) });
  };
  const calls = serve((call) => {
    const step = call.path.split('/').at(-1) ?? '';
    const fault = account.faults[`${call.method} ${step}`]?.shift();
    if (!fault) return answer(call, step);
    if (fault.after) answer(call, step);
    return fault.answer();
  });
  /** The request ids under which a step was sent. */
  const idsOf = (step: string) => calls.filter(({ path }) => path.endsWith(`/${step}`)).map(({ headers }) => headers.get('X-Request-Id'));
  return Object.assign(account, { idsOf });
}
