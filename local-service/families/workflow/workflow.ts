import type { Call, Core, Endpoints } from '#local-service/core/family.ts';
import { once } from '#local-service/core/family.ts';
import { fieldsOf } from '#local-service/core/fields.ts';
import { refuse } from '#local-service/core/refusal.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { tasks } from '#local-service/families/tasks/tasks.ts';
import { drafting } from './drafting.ts';
import { hosting } from './hosting.ts';
import type { Moves, Seen } from './moves.ts';
import { digestOf, missingField, packs, type WorkflowCase } from './records.ts';
import { phaseOfTask, publishTask } from './taskOfCase.ts';

const tracePage = 100;

/** Cases that users and the service put together in turns, until the platform or a simulated host takes them on. */
export function workflow(core: Core) {
  const { users, clock } = core;
  const cases = new Map<string, WorkflowCase>();
  const events = new Set<string>();
  const staff = new Set([demoUsers.zhouYining.id]);
  let simulates = false;

  const moves: Moves = { ...drafting(submit), ...hosting(core) };

  function submit(one: WorkflowCase) {
    if (one.host === 'telvaro') {
      const task = publishTask(one, core);
      one.receipt = { workflowState: task.stage, taskId: task.id };
      one.work = { taskId: task.id, phase: phaseOfTask(task), observation: {} };
    } else {
      const phase = one.packId === 'facility-repair' ? 'registered' : 'review';
      one.receipt = { workflowState: phase, simulated: true };
      one.work = { phase, observation: {} };
    }
    one.phase = 'submitted';
    one.preview = undefined;
  }

  /** What waits for somebody of the staff, or is in their hands. */
  const isQueued = ({ phase, work }: WorkflowCase) =>
    phase === 'handoff_pending' || work?.handoff !== undefined || work?.phase === 'registered';

  function seenBy({ user }: Call, one: WorkflowCase): Seen {
    // The task goes its own way.
    if (one.work?.taskId) one.work.phase = phaseOfTask(core.family(tasks).taskOf(one.work.taskId));
    return { one, userId: user.id, isStaff: staff.has(user.id) };
  }

  function seenIn(call: Call): Seen {
    const one = cases.get(call.path.text('caseId'));
    return one && (one.ownerId === call.user.id || staff.has(call.user.id)) ? seenBy(call, one) : refuse(404, '任务不存在', 404);
  }

  function act(call: Call) {
    const seen = seenIn(call);
    const { one } = seen;
    const kind = call.body.text('kind');
    if (call.body.number('expected_revision') !== one.revision) refuse(409, '任务已更新，请核对最新内容', 409);
    const move = Object.hasOwn(moves, kind) ? moves[kind] : undefined;
    if (!move?.may(seen)) refuse(409, '当前不能进行此操作', 409);
    const data = call.body.record('data', fieldsOf({}));
    const resultCode = String(move.act(seen, data) ?? 'done');
    if (resultCode === 'done') one.revision += 1;
    one.trace.push({
      seq: one.trace.length + 1,
      actor_ref: call.user.profile.nickname,
      action: kind,
      lifecycle: one.work?.phase ?? one.phase,
      details: { ...data.values, result_code: resultCode },
    });
    events.add(call.body.text('event_id'));
    return { ...row(seen), result_code: resultCode };
  }

  function row(seen: Seen) {
    const { one, isStaff } = seen;
    const asked = missingField(one);
    const { questions } = packs[one.packId];
    return {
      case_id: one.id,
      pack_id: one.packId,
      host_mode: one.host,
      phase: one.phase,
      revision: one.revision,
      next_owner: nextOwner(one),
      fields: one.fields,
      plan_proposal: one.proposal && { patch: one.proposal, proposal_digest: digestOf(one.proposal) },
      prepared_preview: one.preview,
      question: one.phase === 'awaiting_clarification' ? questions[asked as keyof typeof questions] : undefined,
      receipt: one.receipt,
      allowed_actions: Object.keys(moves).filter((kind) => moves[kind]?.may(seen)),
      confirmation_digest: one.preview && digestOf(one.preview),
      lifecycle: one.work && lifecycleRow(one),
      can_view_ops: isStaff,
      can_view_handoffs: isStaff,
    };
  }

  function lifecycleRow({ work }: WorkflowCase) {
    if (!work) return undefined;
    const { handoff } = work;
    return {
      phase: work.phase,
      next_due_at: work.dueAt,
      observation: work.observation,
      advice: work.advice,
      handoff: handoff && {
        id: handoff.id,
        reason: handoff.reason,
        owner: handoff.ownerId && users.get(handoff.ownerId)?.profile.nickname,
        due_at: handoff.dueAt,
      },
      last_handoff: work.resolution ? { resolution: work.resolution } : undefined,
    };
  }

  function onlyForStaff({ user }: Call) {
    if (!staff.has(user.id)) refuse(403, '没有查看权限', 403);
  }

  const endpoints: Endpoints = {
    'POST /workflow-api/v1/cases': (call) => {
      const id = call.body.text('case_id');
      const packId = call.body.text('pack_id');
      if (packId !== 'telvaro-task' && packId !== 'facility-repair') refuse(422, '未知的业务类型', 422);
      const one = cases.get(id) ?? {
        id,
        ownerId: call.user.id,
        packId,
        host: simulates || packId === 'facility-repair' ? 'simulation' : 'telvaro',
        fields: {},
        trace: [],
        phase: 'awaiting_clarification',
        revision: 1,
      };
      if (one.ownerId !== call.user.id) refuse(404, '任务不存在', 404);
      cases.set(id, one);
      return row(seenBy(call, one));
    },
    'GET /workflow-api/v1/cases': (call) => ({
      cases: [...cases.values()].filter(({ ownerId }) => ownerId === call.user.id).map((one) => row(seenBy(call, one))),
      can_view_handoffs: staff.has(call.user.id),
      can_view_ops: staff.has(call.user.id),
    }),
    'GET /workflow-api/v1/cases/:caseId': (call) => row(seenIn(call)),
    'POST /workflow-api/v1/cases/:caseId/events': once('event_id', act),
    'GET /workflow-api/v1/cases/:caseId/events/:eventId/result': (call) => {
      seenIn(call);
      return events.has(call.path.text('eventId')) ? { status: 'done' } : refuse(404, '没有此事件的结果', 404);
    },
    'GET /workflow-api/v1/cases/:caseId/trace': (call) => {
      const after = call.query.number('after', 0);
      const page = seenIn(call)
        .one.trace.filter(({ seq }) => seq > after)
        .slice(0, tracePage);
      return { events: page, next_after: page.at(-1)?.seq };
    },
    'GET /workflow-api/v1/handoffs': (call) => {
      onlyForStaff(call);
      return [...cases.values()].filter(isQueued).map((one) => row(seenBy(call, one)));
    },
    'GET /workflow-api/v1/ops/summary': (call) => {
      onlyForStaff(call);
      const all = [...cases.values()];
      const countOf = (holds: (one: WorkflowCase) => boolean) => all.filter(holds).length;
      return {
        as_of_unix: Math.floor(clock.now() / 1000),
        unfinished_commands: 0,
        stalled_threshold_seconds: 300,
        stalled_commands: 0,
        untraced_commands: 0,
        receipt_unknown_cases: 0,
        unclaimed_handoffs: countOf((one) => isQueued(one) && !one.handlerId && !one.work?.handoff?.ownerId),
        switches: { accept_new: true, live_writes: !simulates },
        phases: Object.fromEntries(all.map(({ phase }) => [phase, countOf((one) => one.phase === phase)])),
      };
    },
  };

  return {
    endpoints,
    control: {
      /** From now on no new case reaches the platform: whoever has begun it plays all that would happen there. */
      simulate() {
        simulates = true;
      },
    },
  };
}

const nextOwners: Partial<Record<WorkflowCase['phase'], string>> = {
  awaiting_clarification: '你',
  collecting: '你',
  plan_proposed: '你',
  awaiting_approval: '你',
  handoff_pending: '服务人员',
  submitted: '承接方',
};

const nextOwner = ({ phase, work }: WorkflowCase) => (work?.phase === 'closed' ? '' : (nextOwners[phase] ?? ''));
