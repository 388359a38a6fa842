import type { Call, Core, Endpoints } from '#local-service/core/family.ts';
import type { Fields } from '#local-service/core/fields.ts';
import { foundIn, refuse } from '#local-service/core/refusal.ts';
import { payments } from '#local-service/families/money/payments.ts';
import { fundingOf } from './funding.ts';
import { rewrite, type Task, wordsIn } from './records.ts';
import { tasks } from './tasks.ts';

/** So close to its end nobody is shown the code of an order any more, and a new one may take its place. */
const lastSeconds = 60;

/** How the reward of a task comes into escrow, and what has to be filled in before. */
export function escrow({ family }: Core) {
  const { course, publishedIn, publishedBy } = family(tasks);
  const payment = family(payments);

  const openOrderOf = ({ id }: Task) => payment.ordersFor('task', id).find((order) => payment.isPayable(order));
  const fundingNow = (task: Task) => fundingOf(task, openOrderOf(task) !== undefined);

  function expectNoOrder(task: Task) {
    const order = openOrderOf(task);
    if (order && payment.secondsLeft(order) > lastSeconds) refuse(409, '已有待支付的托管单，请继续支付或先取消');
  }

  /** The task, when its publisher may still write these things down. */
  function patchableIn(call: Call): Task {
    const task = publishedIn(call);
    const { patchable, amountLocked } = fundingNow(task);
    if (!patchable) refuse(409, '当前任务状态不能补齐资料');
    if (amountLocked) refuse(409, '托管单已创建，金额已锁定；修改前请先取消未支付订单');
    return task;
  }

  function amountIn(body: Fields, name: string): number {
    const amount = body.number(name);
    return amount > 0 && Number(amount.toFixed(2)) === amount ? amount : refuse(400, '金额需大于 0，最多两位小数');
  }

  const endpoints: Endpoints = {
    'GET task/:taskId/readiness': (call) => fundingNow(publishedIn(call)),
    'PATCH task/:taskId/definition': (call) => {
      const task = patchableIn(call);
      const [whole] = task.pieces;
      if (task.claimStrategy !== 'whole_delivery' || !whole) refuse(400, '该任务按节点金额托管');
      whole.amount = amountIn(call.body, 'budgetAmount');
    },
    'PATCH task/:taskId/definition/nodes': (call) => {
      const { pieces } = patchableIn(call);
      const changes = call.body.records('nodes').map((fields) => {
        const nodeId = fields.id('nodeId');
        const node = foundIn(pieces, ({ id }) => id === nodeId, '节点不存在');
        const amount = fields.values.allocatedAmount == null ? node.amount : amountIn(fields, 'allocatedAmount');
        return { node, words: wordsIn(fields), amount };
      });
      for (const { node, words, amount } of changes) rewrite(node, words, amount);
    },

    'POST payment/escrow/create': ({ user, body }) => {
      const task = publishedBy(user, body.id('taskId'));
      const { patchable, ready } = fundingNow(task);
      if (!patchable || task.mode !== 'market') refuse(409, '当前任务不在已审核待托管阶段');
      if (!ready) refuse(409, '任务资料尚未补齐，不能托管');
      expectNoOrder(task);
      return course.fund(task).id;
    },
    'POST payment/escrow/:taskId/supplement': (call) => {
      const task = publishedIn(call);
      if (task.stage !== 'published') refuse(409, '当前项目状态不允许追加托管');
      expectNoOrder(task);
      return { taskId: task.id, businessType: 'task_scope_supplement', orderId: course.supplement(task).id };
    },
    'GET payment/escrow/task/:taskId/latest': (call) => {
      const { orderId } = publishedIn(call);
      return orderId && payment.rowOf(payment.orderOf(orderId));
    },
  };

  return { endpoints };
}
