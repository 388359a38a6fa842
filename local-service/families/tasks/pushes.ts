import { page } from '#local-service/core/answers.ts';
import { day, hour, timeText } from '#local-service/core/clock.ts';
import type { Call, Core, Endpoints } from '#local-service/core/family.ts';
import { foundIn, refuse } from '#local-service/core/refusal.ts';
import type { User } from '#local-service/core/users.ts';
import { demoPeople, demoUsers } from '#local-service/demoUsers.ts';
import { account } from '#local-service/families/account/account.ts';
import { claims } from './claims.ts';
import { timeOf } from './funding.ts';
import { amountOf, isOpen, nodesOf, type Piece, placeOf, type Task } from './records.ts';
import { isPublisher } from './rights.ts';
import { tasks } from './tasks.ts';

/** A node that the platform thinks somebody could do. */
interface Push {
  readonly id: bigint;
  readonly userId: bigint;
  readonly task: Task;
  readonly node: Piece;
  /** The capability card that fits. */
  readonly card: string;
  readonly score: number;
  readonly at: number;
  answeredAt?: number;
  answer?: 'viewed' | 'accepted' | 'rejected';
  reason?: string;
}

type Card = readonly [owner: User, category: Task['category'], name: string];

/** Who offers what, by the category of the tasks that it is for. */
const cards: readonly Card[] = [
  [demoUsers.linMu, 'design', '小程序流程与原型评审'],
  [demoUsers.linMu, 'media', '访谈剪辑与字幕'],
  [demoUsers.chenYu, 'copywriting', '独立站商品文案与翻译服务'],
  [demoUsers.zhouYining, 'software', '把业务流程搬进智能体'],
  [demoUsers.zhouYining, 'service', '客服流程与知识库'],
  [demoUsers.zhaoKe, 'data', '数据清洗与经营看板'],
  [demoUsers.wangLan, 'media', '品牌访谈与短片剪辑'],
  [demoPeople.guQing, 'software', '小程序前端开发'],
  [demoPeople.sunZhiyuan, 'copywriting', '英语与日语翻译'],
];

const answerTime = 2 * day;

/** When a task comes into the market, its first free node is shown to those whose capabilities fit. */
export function pushes({ clock, newId, inHistory, family }: Core) {
  const { course, state } = family(tasks);
  const { take } = family(claims);
  const { notify } = family(account);
  const all: Push[] = [];

  /** The node of a task that can be offered by itself. */
  function offeredNodeOf(task: Task) {
    return task.mode === 'market' && task.claimStrategy === 'by_node' ? nodesOf(task).find(({ worker }) => worker !== 'ai') : undefined;
  }

  function offer(task: Task, node: Piece, [{ id: userId }, , card]: Card, score: number) {
    const push: Push = { id: newId(), userId, task, node, card, score, at: clock.now() };
    all.unshift(push);
    notify(userId, {
      noticeTitle: '有新的节点与你匹配',
      noticeBody: `「${task.title}」的「${node.title}」与你的能力卡「${card}」相符，请在 48 小时内处理。`,
      refBizType: 'node_match_push',
      refBizId: node.id,
    });
    return push;
  }

  const fits = ([{ id }, category]: Card, task: Task) => category === task.category && !isPublisher(task, id);

  course.whenPublished((task) => {
    const node = offeredNodeOf(task);
    if (node) for (const [index, card] of cards.filter((known) => fits(known, task)).entries()) offer(task, node, card, 96 - 7.5 * index);
  });

  for (const card of cards) seed(card);
  /** At the start there are two to answer for each card, and older ones whose nodes have been taken. */
  function seed(card: Card) {
    const fitting = state.tasks.flatMap((task) => {
      const node = fits(card, task) ? offeredNodeOf(task) : undefined;
      return node ? [{ task, node }] : [];
    });
    const seeds = [
      ...fitting.filter(({ node }) => !isOpen(node)).slice(0, 3),
      ...fitting.filter(({ task, node }) => placeOf(task) === 'market' && task.listed && isOpen(node)).slice(0, 2),
    ];
    for (const [index, { task, node }] of seeds.entries()) {
      const hoursAgo = isOpen(node) ? 6 * (seeds.length - index) : 24 * (8 - index);
      inHistory(clock.now() - hoursAgo * hour, () => {
        const push = offer(task, node, card, 96 - 6.5 * index);
        if (node.owner?.userId === push.userId) push.answer = 'accepted';
      });
    }
  }

  const canAccept = ({ task, node, at }: Push) =>
    clock.now() < at + answerTime && isOpen(node) && placeOf(task) === 'market' && task.listed;

  /** Once its node is gone or its time is over, nobody can answer a push any more. */
  function statusOf(push: Push) {
    const { answer = 'pending' } = push;
    return answer === 'accepted' || answer === 'rejected' || canAccept(push) ? answer : 'expired';
  }

  const pushIn = ({ user, path }: Call) => foundIn(all, ({ id, userId }) => id === path.id('pushId') && userId === user.id, '推送不存在');

  function openPushIn(call: Call): Push {
    const push = pushIn(call);
    return canAccept(push) && push.answer !== 'accepted' && push.answer !== 'rejected' ? push : refuse(409, '节点已被领走，或推送已经失效');
  }

  const changedAt = ({ at, answeredAt = at }: Push) => answeredAt;

  function rowOf(push: Push) {
    const { id, task, node, card, score, at, reason } = push;
    return {
      id,
      pushStatus: statusOf(push),
      nodeId: node.id,
      nodeTitle: node.title,
      taskId: task.id,
      taskTitle: task.title,
      matchScore: score,
      allocatedAmount: node.amount,
      budgetAmount: amountOf(task),
      timeRequirement: timeOf(node),
      matchReasonText: `你的能力卡「${card}」与这个节点的要求相符。`,
      nodeDetail: node.output,
      requiredCapabilityTags: task.tags.join('、'),
      createTime: timeText(at),
      expiryTime: timeText(at + answerTime),
      capabilityName: card,
      rejectReason: reason,
    };
  }

  const labels = { pending: '待处理', viewed: '待处理', accepted: '已接受', rejected: '已拒绝', expired: '已失效' };

  const endpoints: Endpoints = {
    'GET node/match/pushes': ({ user, query }) => {
      const asked = query.text('status', '').split(',').filter(Boolean);
      const own = all.filter(({ userId }) => userId === user.id);
      const rows = own.toSorted((one, other) => changedAt(other) - changedAt(one)).map(rowOf);
      const shown = rows.filter(({ pushStatus }) => asked.length === 0 || asked.includes(pushStatus));
      return page(shown, query);
    },
    'GET node/match/push/:pushId': (call) => {
      const push = pushIn(call);
      push.answer ??= 'viewed';
      const status = statusOf(push);
      return {
        ...rowOf(push),
        actions: { statusLabel: labels[status], canAccept: status === 'viewed' },
        taskNodes: nodesOf(push.task).map(({ id, title }) => ({ nodeId: id, title })),
      };
    },
    'POST node/match/push/:pushId/accept': (call) => {
      const push = openPushIn(call);
      const { task, node, userId } = push;
      const workloadAck = call.query.flag('workloadAck', false);
      take({ userId, taskId: task.id, nodeId: node.id, workloadAck, requestKey: call.requestId, source: 'match' });
      Object.assign(push, { answer: 'accepted', answeredAt: clock.now() });
      return { nodeId: node.id };
    },
    'POST node/match/push/:pushId/reject': (call) => {
      const push = openPushIn(call);
      Object.assign(push, { answer: 'rejected', answeredAt: clock.now(), reason: call.body.text('reason', undefined)?.slice(0, 100) });
    },
  };

  return { endpoints, state: { pushes: all } };
}
