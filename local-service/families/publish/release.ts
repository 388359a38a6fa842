import { createHash } from 'node:crypto';
import { timeText } from '#local-service/core/clock.ts';
import type { Core, Endpoints } from '#local-service/core/family.ts';
import { type Fields, fieldsOf } from '#local-service/core/fields.ts';
import { refuse } from '#local-service/core/refusal.ts';
import { im } from '#local-service/families/im/im.ts';
import { invitations } from '#local-service/families/invitations.ts';
import { payments } from '#local-service/families/money/payments.ts';
import { reviews } from '#local-service/families/reviews.ts';
import { ownerView, solutionOf } from '#local-service/families/tasks/details.ts';
import {
  amountOf,
  type Generation,
  newPiece,
  nodesOf,
  type Publishing,
  placeOf,
  rewrite,
  type Task,
  wordsIn,
  workers,
} from '#local-service/families/tasks/records.ts';
import { isPublisher, obstacleToEdit } from '#local-service/families/tasks/rights.ts';
import { tasks } from '#local-service/families/tasks/tasks.ts';
import { daysIn, nodesFor, planFor } from './assistant.ts';
import type { PublishSession } from './records.ts';
import { expectRevision, type Sessions } from './sessions.ts';
import { piecesFrom, wholeOf } from './taskOfSession.ts';

const stageTime = 1_500;
const generationStages = ['planning', 'decomposing', 'completed'] as const;
const withdrawalMark = '发布者撤回审核：';
const editableTexts = { task: ['title', 'description', 'acceptanceStandard'], node: ['nodeTitle', 'expectedOutput', 'timeRequirement'] };

/** From a written task to one that others see: its destination, its nodes, the review, and what its publisher may still change. */
export function releaseEndpoints({ clock, newId, users, family }: Core, sessions: Sessions) {
  const { course, taskOf, ownTaskIn, publishedIn, viewing } = family(tasks);
  const { historyOf } = family(reviews);
  const { people, conversations } = family(im).chat;
  const { writable, ofTask, reviewRowsOf, tell, activeOf } = sessions;

  function expectDraft(task: Task): Task {
    return placeOf(task) === 'draft' ? task : refuse(409, '任务已进入审核或后续流程，不能修改');
  }

  const publishingOf = (task: Task): Publishing => task.publishing ?? { visibility: 'market', invited: '', revisionLimit: 2 };

  /** The publisher has confirmed what they saw; anything else would be published unseen. */
  function expectDestination(task: Task, body: Fields) {
    const { visibility, invited } = publishingOf(task);
    const mode = body.text('expectedTaskMode', task.mode);
    if (mode !== task.mode || body.text('expectedPublishVisibility') !== visibility || body.text('expectedInviteUserIds', '') !== invited) {
      refuse(409, '发布去向已变化，请重新核对');
    }
  }

  function sendToReview(task: Task, ready: Partial<Task>) {
    Object.assign(task, ready);
    course.submitForReview(task);
  }

  /** Brings back the words that a task has now. */
  function keepWords({ title, summary, standard, pieces }: Task) {
    const kept = pieces.map(({ title, output, formal }) => ({ title, output, formal }));
    return (task: Task) => {
      Object.assign(task, { title, summary, standard });
      for (const [index, words] of kept.entries()) Object.assign(task.pieces[index] ?? {}, words);
    };
  }

  /** What is taken as a whole, or by its nodes. An internal project has at least one node. */
  function workOf(task: Task, session: PublishSession, nodes: readonly Fields[], deliveryDays?: number): Partial<Task> {
    const days = deliveryDays ?? daysIn(session.form);
    if (nodes.length > 0) return { claimStrategy: 'by_node', formerNodes: undefined, pieces: piecesFrom(nodes, days, newId) };
    const whole = newPiece(wholeOf(task.title, task.standard, days, amountOf(task)), newId);
    return { claimStrategy: task.mode === 'market' ? 'whole_delivery' : 'by_node', pieces: [whole] };
  }

  function startProject(task: Task, ready: Partial<Task>) {
    const { id, title, publisherId } = task;
    const business = { type: 'task', id, title, status: '履约中' } as const;
    const group = conversations.open({ bridgeType: 'task', title: `${title} · 项目群`, business }, [[publisherId, 'owner']]);
    conversations.tell(group, publisherId, '内部项目已创建');
    for (const userId of publishingOf(task).invited.split(',').filter(Boolean)) {
      family(invitations).control.invite(publisherId, BigInt(userId), business);
    }
    const publishing = { ...publishingOf(task), ...ready.publishing, groupId: group.id };
    Object.assign(task, ready, { publishing, stage: 'published', publishedAt: clock.now() });
  }

  /** The plan and the nodes are made in the background, one stage after the other. */
  function generate(session: PublishSession, task: Task, attempt: number) {
    const show = (state: Generation['state'], errorMessage?: string) => {
      const generation = { state, attempt, errorMessage, updatedAt: timeText(clock.now()) };
      task.generation = generation;
      tell(session, 'publish.generation_stage', { state });
      return generation;
    };
    const goOn = (held: Generation, [stage, ...later]: readonly Generation['state'][]) =>
      clock.after(stageTime, () => {
        // It may have failed, or begun anew.
        if (!stage || task.generation !== held) return;
        if (stage === 'completed') finish();
        const next = show(stage);
        goOn(next, later);
      });
    const finish = () => {
      const nodes = nodesFor(session.form, newId);
      const names = session.files.map(({ attachment }) => attachment.name);
      sessions.change(session, { nodes, plan: { planMarkdown: planFor(session.form, names), humanConfirmationStatus: 'pending' } });
      Object.assign(
        task,
        workOf(
          task,
          session,
          nodes.map((node) => fieldsOf(node)),
        ),
      );
    };
    goOn(show('queued'), generationStages);
  }

  const contractOf = (task: Task) => ({
    taskId: task.id,
    budgetAmount: amountOf(task),
    nodes: nodesOf(task).map((node, index) => ({
      nodeId: node.id,
      seq: index + 1,
      nodeType: workers[node.worker],
      allocatedAmountExact: node.amount,
      deliveryDays: node.days,
      revisionLimit: publishingOf(task).revisionLimit,
    })),
  });

  /** An approved task keeps its contract; until somebody has taken it, its words may change. */
  function approvedEditOf(task: Task) {
    const obstacle = obstacleToEdit({ task, userId: task.publisherId });
    const texts = [task.title, task.summary, task.standard, ...task.pieces.flatMap(({ title, output }) => [title, output])];
    return {
      canEdit: !obstacle,
      allowedFields: editableTexts.task,
      allowedNodeFields: editableTexts.node,
      version: hashOf([texts, historyOf('task', task.id)[0]?.id]),
      contractFingerprint: hashOf(contractOf(task)),
      contract: contractOf(task),
      blockReason: obstacle?.message,
    };
  }

  const endpoints: Endpoints = {
    'GET task/:taskId/detail': (call) => {
      const task = ownTaskIn(call);
      const approvedEdit = approvedEditOf(task);
      const rows = reviewRowsOf(task.id);
      return {
        ...ownerView(viewing(task, call.user.id), historyOf('task', task.id)[0]),
        approvedEdit,
        latestReview: rows[0],
        reviewHistory: rows,
        previousFormalNodes: rows.length > 0 && placeOf(task) === 'draft' ? formerNodesOf(task).map((title) => ({ title })) : undefined,
      };
    },
    'GET task/:taskId/solution-plan': (call) => {
      const task = family(tasks).readableIn(call);
      const { id, plan } = sessions.all.find(({ taskId }) => taskId === task.id) ?? {};
      return { sessionId: isPublisher(task, call.user.id) ? id : undefined, planMarkdown: plan?.planMarkdown ?? solutionOf(task) };
    },
    'GET task/:taskId/review/history': (call) => reviewRowsOf(publishedIn(call).id),
    'GET task/:taskId/invite-candidates': (call) => ({
      candidates: [...people.friendsOf(publishedIn(call).publisherId).keys()].map((userId, index) => ({
        userId,
        nickname: users.get(userId)?.profile.nickname,
        matchScore: 96 - 7 * index,
      })),
    }),

    'POST task/publish-flow/session/resume-task/:taskId': (call) => {
      const task = expectDraft(publishedIn(call));
      const session = ofTask(call.user, task);
      activeOf(call.user.id).session = session;
      return sessions.row(session);
    },

    'POST task/:taskId/publish-visibility': (call) => {
      const task = expectDraft(publishedIn(call));
      if (call.body.id('publishSessionId', null)) expectRevision(writable(call.user, call.body.id('publishSessionId')), call.body);
      const visibility = call.body.text('publishVisibility') === 'private' ? 'private' : 'market';
      const mode = call.body.text('taskMode', '') === 'private_project' ? 'private_project' : 'market';
      Object.assign(task, { mode, publishing: { ...publishingOf(task), visibility, invited: call.body.text('inviteUserIds', '') } });
    },

    'PUT task/:taskId/nodes/confirm': (call) => {
      const { body } = call;
      const task = expectDraft(publishedIn(call));
      const session = writable(call.user, body.id('publishSessionId'));
      expectRevision(session, body);
      expectDestination(task, body);
      const deliveryDays = body.number('deliveryDays', undefined);
      const ready = {
        ...workOf(task, session, body.records('nodes'), deliveryDays),
        publishing: { ...publishingOf(task), revisionLimit: body.number('revisionLimit', 2), deliveryDays },
      };
      if (task.mode === 'market') sendToReview(task, ready);
      else startProject(task, ready);
    },

    'POST task/publish-flow/session/:sessionId/submit-async': ({ user, path, body }) => {
      const session = writable(user, path.id('sessionId'));
      expectRevision(session, body);
      const task = expectDraft(taskOf(session.taskId ?? refuse(400, '请先保存任务信息')));
      expectDestination(task, body);
      sendToReview(task, {});
      generate(session, task, 1);
      return { taskId: task.id };
    },
    'POST task/:taskId/publish-generation/retry': (call) => {
      const task = publishedIn(call);
      if (task.stage !== 'pending_publish_review' || task.generation?.state !== 'failed') refuse(409, '当前状态不允许重新生成');
      generate(ofTask(call.user, task), task, task.generation.attempt + 1);
      return { publishGeneration: task.generation };
    },

    'POST task/:taskId/publish-review': (call) => {
      const task = publishedIn(call);
      const [review] = historyOf('task', task.id);
      const { action, expectedReviewId } = call.body.values;
      if (action !== 'withdraw') refuse(400, '不支持的操作');
      if (expectedReviewId && call.body.id('expectedReviewId') !== review?.id) refuse(409, '审核批次已变化，请重新核对');
      course.withdrawFromReview(task, withdrawalMark + call.body.text('reason').trim());
    },

    'POST task/:taskId/approved-edit': (call) => {
      const task = publishedIn(call);
      const { canEdit, version, blockReason } = approvedEditOf(task);
      if (!canEdit) refuse(409, blockReason ?? '');
      if (call.body.text('expectedVersion', version) !== version) refuse(409, '任务已有新的版本，请重新读取');
      const { body } = call;
      const ready = { title: body.text('title'), summary: body.text('description'), standard: body.text('acceptanceStandard') };
      const restore = keepWords(task);
      const words = new Map(body.records('nodes').map((node) => [node.id('nodeId'), wordsIn(node)]));
      for (const piece of task.pieces) rewrite(piece, words.get(piece.id) ?? {});
      Object.assign(task, ready);
      course.submitForReview(task, restore);
    },
  };

  return {
    endpoints,
    control: {
      /** The reward is in escrow, and the market shows the task. */
      pay: (taskId: bigint) => family(payments).control.pay(course.fund(taskOf(taskId)).id),
      failGeneration(taskId: bigint, errorMessage: string) {
        const task = taskOf(taskId);
        if (task.generation) task.generation = { ...task.generation, state: 'failed', errorMessage, updatedAt: timeText(clock.now()) };
      },
    },
  };
}

/** What an earlier submission agreed on. */
const formerNodesOf = (task: Task) => task.formerNodes ?? nodesOf(task).map(({ title }) => title);

const hashOf = (value: unknown) =>
  createHash('sha256')
    .update(JSON.stringify(value, (_name, part) => (typeof part === 'bigint' ? String(part) : part)))
    .digest('hex');
