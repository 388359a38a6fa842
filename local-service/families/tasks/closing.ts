import { createHash } from 'node:crypto';
import { hour, timeText } from '#local-service/core/clock.ts';
import { type Call, type Core, type Endpoints, receipt } from '#local-service/core/family.ts';
import { found, foundIn, refuse } from '#local-service/core/refusal.ts';
import { payments } from '#local-service/families/money/payments.ts';
import { confirmationOf, nodeSettlementOf, type TaskMoney } from './closureRows.ts';
import { demoTasks } from './demo/stories.ts';
import { nodesOf, type Piece, stateOf, type Task, workOf } from './records.ts';
import { isPublisher, ownPieces } from './rights.ts';
import { tasks } from './tasks.ts';

/** What one side says of the other. It never changes. */
interface Rating {
  readonly id: bigint;
  readonly taskId: bigint;
  readonly reviewerId: bigint;
  readonly targetKey: string;
  readonly rating: number;
  readonly content: string;
  readonly tags: readonly string[];
  readonly at: number;
  readonly hash: string;
}

interface Archive {
  readonly id: bigint;
  readonly at: number;
  readonly hash: string;
  readonly snapshot: Readonly<Record<'deliveryRefs' | 'acceptanceRefs' | 'settlementRefs' | 'evidenceRefs', readonly bigint[]>>;
}

const finished = ['accepted', 'completed_with_dispute'];
const toPublisher = 'publisher';

/** The end of a task: where its money went, the final confirmation, ratings and the archive. */
export function closing({ clock, newId, inHistory, family }: Core) {
  const { course, taskOf, nodeIn, ownTaskIn, publishedIn } = family(tasks);
  const { ordersFor } = family(payments);
  const confirmations = new Map<bigint, { readonly taskAcceptanceReceiptId: bigint; readonly requestKey: string }>();
  const ratings: Rating[] = [];
  const archives = new Map<bigint, Archive>();

  function moneyOf({ id }: Task): TaskMoney {
    const orders = ordersFor('task', id).filter(({ state }) => state === 'paid');
    const sumOf = (part: 'cents' | 'settled' | 'refunded') => orders.reduce((sum, order) => sum + order[part], 0n);
    const [paid, settled, refunded] = [sumOf('cents'), sumOf('settled'), sumOf('refunded')];
    return { paid, settled, refunded, locked: paid - settled - refunded };
  }

  /** A task that has come to its end, for those who took part. */
  function finishedIn(call: Call): Task {
    const task = ownTaskIn(call);
    return finished.includes(stateOf(task)) ? task : refuse(409, '任务尚未最终确认，暂不能评价与归档');
  }

  /** Whom a user can rate: the publisher each owner, an owner the publisher. */
  function targetsOf(task: Task, userId: bigint) {
    if (!isPublisher(task, userId)) return [{ targetKey: toPublisher, targetType: toPublisher }];
    const isWhole = nodesOf(task).length === 0;
    return workOf(task)
      .filter(({ owner }) => owner)
      .map((piece, index) => ({
        targetKey: keyOf(piece),
        targetType: isWhole ? 'provider_task' : 'node',
        nodeSeq: index + 1,
        nodeTitle: piece.title,
        nodeId: isWhole ? undefined : piece.id,
      }));
  }

  function rate(task: Task, reviewerId: bigint, said: Pick<Rating, 'targetKey' | 'rating' | 'content' | 'tags'>) {
    const hash = hashOf([task.id, reviewerId, said.targetKey, said.rating, said.content, said.tags]);
    ratings.push({ ...said, id: newId(), taskId: task.id, reviewerId, at: clock.now(), hash });
    const owner = task.pieces.find((piece) => keyOf(piece) === said.targetKey)?.owner;
    const what = `给了你 ${said.rating} 星：${said.content}`;
    course.tell(task, { actorId: reviewerId, to: [owner?.userId ?? task.publisherId], title: '收到新的评价', what, isPrivate: true });
  }

  function completionOf(task: Task, userId: bigint) {
    const ofTask = ratings.filter(({ taskId }) => taskId === task.id);
    const targets = targetsOf(task, userId).map((target) => {
      const review = ofTask.find(({ reviewerId, targetKey }) => reviewerId === userId && targetKey === target.targetKey);
      return { ...target, reviewed: review !== undefined, review: review && { ...review, reviewHash: review.hash } };
    });
    const archive = archives.get(task.id);
    return {
      taskTitle: task.title,
      participantRole: isPublisher(task, userId) ? 'publisher' : 'provider',
      targets,
      myRatingTargetCount: targets.length,
      myRatedTargetCount: targets.filter(({ reviewed }) => reviewed).length,
      ratings: ofTask.map(({ id, targetKey, reviewerId, content, rating, at, hash }) => ({
        id,
        targetKey,
        reviewerRole: isPublisher(task, reviewerId) ? 'task_owner' : 'provider',
        content,
        rating,
        createdAt: timeText(at),
        reviewHash: hash,
      })),
      archived: archive !== undefined,
      archiveAllowed: !archive,
      archiveSnapshotHash: archive?.hash,
    };
  }

  function archive(task: Task): Archive {
    const pieces = workOf(task);
    const delivered = pieces.flatMap(({ deliveries }) => deliveries);
    const snapshot = {
      deliveryRefs: delivered.map(({ id }) => id),
      acceptanceRefs: delivered.map(({ acceptanceId }) => acceptanceId),
      settlementRefs: pieces.flatMap(({ settlement }) => settlement?.id ?? []),
      evidenceRefs: pieces.flatMap(({ dispute }) => dispute?.id ?? []),
    };
    const made = { id: newId(), at: clock.now(), hash: hashOf([task.id, ...Object.values(snapshot)]), snapshot };
    archives.set(task.id, made);
    return made;
  }

  const archiveRow = ({ id, at, hash, snapshot }: Archive) => ({
    archiveId: id,
    archivedAt: timeText(at),
    archiveSchemaVersion: 'task-archive-v1',
    archiveSnapshotHash: hash,
    snapshot,
  });

  const endpoints: Endpoints = {
    'GET node/:nodeId/settlement': (call) => {
      const node = nodeIn(call);
      if (!isPublisher(node.task, call.user.id) && !ownPieces(node.task, call.user.id).includes(node.piece)) {
        refuse(403, '无权查看该节点结算');
      }
      return nodeSettlementOf(node, moneyOf(node.task));
    },

    'GET task/:taskId/final-confirmation': (call) => {
      const task = ownTaskIn(call);
      return confirmationOf(task, moneyOf(task));
    },
    'POST task/:taskId/accept': receipt('idempotentReplay', (call) => {
      const task = publishedIn(call);
      const known = confirmations.get(task.id);
      if (known) return { ...known, workflowState: stateOf(task), alreadyAccepted: true };
      if (stateOf(task) !== 'pending_acceptance') refuse(409, '仍有节点未完成验收与结算，或任务已经确认');
      const made = { taskAcceptanceReceiptId: newId(), requestKey: call.requestId };
      confirmations.set(task.id, made);
      task.stage = 'accepted';
      course.ended(task);
      const owners = [...new Set(workOf(task).flatMap(({ owner }) => owner?.userId ?? []))];
      course.tell(task, { actorId: call.user.id, to: owners, title: '整单已最终确认', what: '完成了整单确认，可以进入双方评价与归档' });
      return { ...made, workflowState: 'accepted', idempotentReplay: false };
    }),

    'GET task/:taskId/completion': (call) => completionOf(finishedIn(call), call.user.id),
    'POST task/:taskId/rating': receipt('idempotentReplay', (call) => {
      const task = finishedIn(call);
      const { user, body } = call;
      const [targetKey, stars, content, tags] = [
        body.text('targetKey'),
        body.number('rating'),
        body.text('content').trim(),
        body.texts('tags', []),
      ];
      const target = foundIn(completionOf(task, user.id).targets, (known) => known.targetKey === targetKey, '评价对象不存在');
      if (target.reviewed) refuse(409, '已经评价过，评价不能修改');
      if (![1, 2, 3, 4, 5].includes(stars)) refuse(400, '请选择 1 至 5 星');
      if (content.length < 5 || content.length > 500 || tags.length > 5) refuse(400, '评价内容为 5 至 500 字，最多 5 个标签');
      rate(task, user.id, { targetKey, rating: stars, content, tags });
      return { idempotentReplay: false };
    }),

    'POST task/:taskId/archive': receipt('idempotentReplay', (call) => {
      const task = finishedIn(call);
      const known = archives.get(task.id);
      return { ...archiveRow(known ?? archive(task)), alreadyArchived: known !== undefined, idempotentReplay: false };
    }),
    'GET task/:taskId/archive': (call) => archiveRow(found(archives.get(finishedIn(call).id), '任务尚未归档')),
  };

  const { id, taken } = demoTasks.dashboard;
  inHistory(clock.now() - 60 * hour, () =>
    rate(taskOf(id), taken[0]?.[0].id ?? 0n, {
      targetKey: toPublisher,
      rating: 5,
      content: '需求写得清楚，验收及时。',
      tags: ['沟通顺畅'],
    }),
  );

  /** What the publisher has said of this work. */
  const ratingOf = (task: Task, piece: Piece) => ratings.find(({ taskId, targetKey }) => taskId === task.id && targetKey === keyOf(piece));

  return {
    endpoints,
    ratingOf,
    /** What others have said of somebody, as a publisher and as an owner. */
    ratingsOf: (userId: bigint) =>
      ratings.filter(({ taskId, targetKey }) => {
        const task = taskOf(taskId);
        const owner = task.pieces.find((piece) => keyOf(piece) === targetKey)?.owner;
        return (owner?.userId ?? task.publisherId) === userId;
      }),
    state: { ratings, archives },
  };
}

const keyOf = ({ id }: Piece) => `piece-${id}`;

const hashOf = (facts: readonly unknown[]) => createHash('sha256').update(facts.join('\n')).digest('hex');
