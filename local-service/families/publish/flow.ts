/*
 * Serves the endpoints with which a user writes a task, from opening a session to saving its node
 * drafts. Handlers that write mostly take their session from `sessionIn`, compare the client's
 * revision where the endpoint asks for one, and hand the new parts to `change`. The talk and the
 * field endpoint fill the same `form`, from which plan and nodes are made. A newly written plan
 * waits for confirmation, and `decompose` makes nodes only from a confirmed one.
 */
import { eventAnswer, fileAnswer } from '#local-service/core/answers.ts';
import type { Call, Core, Endpoints } from '#local-service/core/family.ts';
import { foundIn, refuse } from '#local-service/core/refusal.ts';
import { assistantTurns } from '#local-service/families/assistantTurns.ts';
import { files, isInfected } from '#local-service/families/files.ts';
import { nodesFor, planFor, readinessOf, respond } from './assistant.ts';
import { blankForm, type PublishSession, type SolutionPlan } from './records.ts';
import { expectRevision, type Sessions } from './sessions.ts';

const flow = 'task/publish-flow';
const turnTime = 900;
const largestFile = 20 * 1024 * 1024;
const mostFiles = 10;

/** How a task is written: by its fields, or in a talk with the assistant. */
export function flowEndpoints(core: Core, sessions: Sessions): Endpoints {
  const { clock, newId, family } = core;
  const { activeOf, open, writable, change, row, keepTask, tell } = sessions;
  const { store } = family(files);

  const sessionIn = ({ user, path }: Call) => writable(user, path.id('sessionId'));

  /** The client names the session that it takes for the active one, or null for none. */
  function expectActive({ user, body }: Call) {
    // A missing key skips the check, while null states that no session is expected, so the two
    // have to be told apart.
    if (!('expectedActiveSessionId' in body.values)) return;
    const { session } = activeOf(user.id);
    if (body.id('expectedActiveSessionId', null) !== (session?.id ?? null)) refuse(409, '发布会话已变化，请重新读取');
    if (session) expectRevision(session, body);
  }

  function changePlan(session: PublishSession, planMarkdown: string, nodes = session.nodes) {
    // Writing the plan sets it back to pending, so an earlier confirmation does not carry over to
    // the new text and `decompose` refuses until the next one.
    const plan: SolutionPlan = { ...session.plan, planMarkdown, humanConfirmationStatus: 'pending' };
    change(session, { plan, nodes });
  }

  /** The assistant has read the publisher's words, and the session says what follows from them. */
  function answer(session: PublishSession, content: string) {
    const { form, reply } = respond(content, session.form);
    session.messages.push(
      { id: newId(), messageRole: 'user', messageType: 'manual', content },
      { id: newId(), messageRole: 'assistant', messageType: 'field_snapshot', content: reply, nextQuestion: reply },
    );
    // `launch` is filled from the first text only if it is still unset; later words do not replace
    // it.
    change(session, { form, launch: session.launch ?? { inputBody: content, attachmentUrls: [], thinkingDepth: 'medium' } });
    if (form.title) keepTask(session);
  }

  /** Why there can be no plan yet. */
  const obstacleToPlan = ({ form }: PublishSession) => (form.goal.trim() ? '' : '请先说明任务目标，再生成方案。');

  const writePlan = (session: PublishSession) =>
    changePlan(
      session,
      planFor(
        session.form,
        session.files.map(({ attachment }) => attachment.name),
      ),
    );

  async function* planEvents(session: PublishSession) {
    yield ['agent_started', { agentId: 'planner_agent', message: '正在分析任务资料…' }] as const;
    const obstacle = obstacleToPlan(session);
    // With an obstacle the loop has nothing to run over, and the stream goes straight to
    // `run_done` with `ok: false`. Otherwise three waits of 300 add up to `turnTime`.
    for (const text of obstacle ? [] : ['正在安排执行步骤…', '正在核对预算与工期…', '正在写验收要求…']) {
      await clock.wait(turnTime / 3);
      yield ['delta', { agentId: 'planner_agent', text }] as const;
    }
    // Written before the last event, so a client that reads the session on `run_done` finds the
    // plan.
    if (!obstacle) writePlan(session);
    yield ['run_done', { ok: !obstacle, message: obstacle || '方案已生成' }] as const;
  }

  const agentRuns: Readonly<Record<string, (session: PublishSession) => object>> = {
    plan(session) {
      const obstacle = obstacleToPlan(session);
      if (obstacle) return { ok: false, status: 'need_input', message: obstacle };
      writePlan(session);
      return { ok: true, status: 'done', message: '方案已生成' };
    },
    decompose(session) {
      if (session.plan?.humanConfirmationStatus !== 'confirmed') return { ok: false, message: '请先确认方案，再拆分节点。' };
      change(session, { nodes: nodesFor(session.form, newId) });
      return { ok: true, status: 'done', message: '节点已生成' };
    },
  };

  const materialIn = ({ user, path }: Call) => {
    // The path names only the material, so all of the user's sessions are searched, not just the
    // active one. The session is returned too, because removing the file needs its list.
    const id = path.id('resourceId');
    const session = sessions.all.find(({ owner, files }) => owner === user && files.some(({ attachment }) => attachment.id === id));
    const file = session?.files.find(({ attachment }) => attachment.id === id);
    return session && file ? { session, file } : refuse(404, '材料不存在或已移除');
  };

  return {
    'GET config/publish-relaxation': () => ({ marketRelaxed: true, internalRelaxed: true }),

    [`GET ${flow}/active`]: ({ user }) => {
      const { session } = activeOf(user.id);
      return session && row(session);
    },
    [`POST ${flow}/session/ensure`]: (call) => {
      expectActive(call);
      const { session } = activeOf(call.user.id);
      const kept = call.body.flag('reset', false) ? undefined : session;
      return { sessionId: (kept ?? open(call.user)).id };
    },
    [`POST ${flow}/session/abandon`]: (call) => {
      expectActive(call);
      activeOf(call.user.id).session = undefined;
      return { ok: true };
    },
    [`PUT ${flow}/session/:sessionId/launch`]: (call) => {
      change(sessionIn(call), { launch: call.body.values });
      return { ok: true };
    },
    [`PUT ${flow}/session/:sessionId/create`]: (call) => {
      const session = sessionIn(call);
      // The body replaces the whole form: a field it leaves out goes back to its value in
      // `blankForm` and does not keep the earlier one.
      change(session, { form: { ...blankForm, ...call.body.values } });
      keepTask(session);
      return { ok: true };
    },

    ...assistantTurns(core, {
      path: `${flow}/session/:sessionId`,
      talkIn: ({ user, path }) =>
        foundIn(sessions.all, ({ id, owner }) => id === path.id('sessionId') && owner === user, '发布会话不存在或已失效'),
      ask(call) {
        const session = sessionIn(call);
        expectRevision(session, call.body);
        return [session, call.body.text('content').trim()];
      },
      reading: '任务管家正在阅读你的描述…',
      // `respond` gives the same reply for the same text and form, so these words agree with what
      // `answer` stores as long as the form does not change in between.
      spoken: ({ form }, content) => respond(content, form).reply,
      answer,
      readinessOf: ({ form }) => readinessOf(form),
      rowOf: (session) => ({ activeBundle: row(session) }),
      revisionOf: ({ revision }) => revision,
      tell,
    }),

    [`POST ${flow}/session/:sessionId/attachment`]: async (call) => {
      const session = sessionIn(call);
      const file = call.body.file('file');
      // These checks come before the bytes are read. A file of exactly 20 MiB passes, and so does
      // the tenth; the eleventh is refused.
      if (file.size === 0) refuse(400, '不能上传空文件');
      if (file.size > largestFile) refuse(400, '单个文件不能超过 20 MiB');
      if (session.files.length >= mostFiles) refuse(400, `最多上传 ${mostFiles} 个材料`);
      const bytes = new Uint8Array(await file.arrayBuffer());
      const attachment = store(call.user.id, { name: file.name, mimeType: file.type || 'application/octet-stream', bytes });
      // An infected file stays in the list as rejected: it counts towards the limit, and the
      // download endpoint refuses it.
      session.files.push({ attachment, status: isInfected(bytes) ? 'rejected' : 'ready' });
      // The list was changed in place, so there are no fields to hand over; the call is there for
      // what `change` does with a changed session.
      change(session, {});
      return { resourceId: attachment.id, sessionId: session.id };
    },
    [`DELETE ${flow}/attachment/:resourceId`]: (call) => {
      const { session, file } = materialIn(call);
      // `materialIn` checks only whose material it is, so `writable` is asked as well before the
      // list is cut.
      writable(call.user, session.id);
      session.files.splice(session.files.indexOf(file), 1);
      change(session, {});
      return { ok: true };
    },
    [`GET ${flow}/attachment/:resourceId/download`]: (call) => {
      const { file } = materialIn(call);
      if (file.status !== 'ready') refuse(403, '材料未通过安全扫描');
      return fileAnswer(file.attachment.bytes, file.attachment.mimeType, file.attachment.name);
    },

    [`PUT ${flow}/session/:sessionId/solution-plan`]: (call) => {
      const session = sessionIn(call);
      expectRevision(session, call.body);
      // The revision serves the check and is not part of the plan. The remaining values are spread
      // before `humanConfirmationStatus`, so a status sent in the body does not stand.
      const { expectedRevision: _, ...suggestions } = call.body.values;
      session.plan = { ...session.plan, ...suggestions, planMarkdown: '', humanConfirmationStatus: 'pending' };
      changePlan(session, call.body.text('planMarkdown'));
      return { ok: true };
    },
    [`POST ${flow}/session/:sessionId/agent/task-planner/confirm`]: (call) => {
      const session = sessionIn(call);
      expectRevision(session, call.body);
      const plan = session.plan ?? refuse(400, '还没有可以确认的方案');
      const humanConfirmationStatus = call.body.flag('confirmed') ? 'confirmed' : 'revision_requested';
      change(session, { plan: { ...plan, humanConfirmationStatus } });
      return session.plan;
    },
    [`POST ${flow}/session/:sessionId/ensure-planning-task`]: (call) => {
      const session = sessionIn(call);
      return { taskId: session.taskId ?? keepTask(session).id };
    },
    [`POST ${flow}/session/:sessionId/agent-run`]: async (call) => {
      const session = sessionIn(call);
      expectRevision(session, call.body);
      // An unknown stage is refused at once; a known one runs after the wait, on the session as it
      // is then.
      const run = agentRuns[call.body.text('agentStage')] ?? refuse(400, '不支持的步骤');
      await clock.wait(turnTime);
      return run(session);
    },
    // `sessionIn` runs before the generator does, so an unusable session is refused before any
    // event is sent.
    [`POST ${flow}/session/:sessionId/agent-run/stream`]: (call) => eventAnswer(planEvents(sessionIn(call))),

    [`GET ${flow}/session/:sessionId/node-drafts`]: (call) => sessionIn(call).nodes,
    [`PUT ${flow}/session/:sessionId/node-drafts`]: (call) => {
      const session = sessionIn(call);
      expectRevision(session, call.body);
      // Each saved node gets a new id, placed after the spread so that it wins over the one sent.
      // Ids read before a save therefore no longer hold after it.
      const nodes = call.body.records('nodes').map(({ values }) => ({ ...values, draftNodeId: newId() }));
      change(session, { nodes });
    },
  };
}
