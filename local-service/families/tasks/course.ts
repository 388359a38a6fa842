import type { Core } from '#local-service/core/family.ts';
import { centsOf } from '#local-service/core/money.ts';
import { refuse } from '#local-service/core/refusal.ts';
import { type Order, payments } from '#local-service/families/money/payments.ts';
import { type Review, reviews } from '#local-service/families/reviews.ts';
import { createNews } from './news.ts';
import type { Piece, Stage, Task } from './records.ts';
import { createWork } from './work.ts';

export type Course = ReturnType<typeof createCourse>;

/** The way of a task through review and escrow, the work on it, and its end. */
export function createCourse(core: Core) {
  const { clock, family } = core;
  const { submit, withdraw } = family(reviews);
  const payment = family(payments);
  const tell = createNews(core);
  const whenPublished: ((task: Task) => void)[] = [];

  /** An order for these pieces. An older one that is still open is closed, or both could be paid. */
  function openOrder({ id, title, publisherId }: Task, pieces: readonly Piece[], facts: Order['facts'], onPaid: () => void): Order {
    const cents = pieces.reduce((sum, { amount }) => sum + centsOf(amount), 0n);
    for (const order of payment.ordersFor('task', id)) if (order.state === 'pending') payment.cancel(order);
    const about = { type: 'task', id, title };
    return payment.open({ payerId: publisherId, cents, about, facts: { escrowTaskId: id, ...facts }, onPaid });
  }

  return {
    ...createWork(core, tell),
    tell,
    /** Calls this for every task that comes into the market. */
    whenPublished: (act: (task: Task) => void) => void whenPublished.push(act),

    submitForReview(task: Task) {
      const { id, title, publisherId: ownerId } = task;
      const onDecision = ({ state }: Review) => {
        const approved = task.funded ? 'published' : 'pending_escrow';
        task.stage = state === 'approved' ? approved : 'human_editing';
        task.reviewStatus = undefined;
      };
      const { submitNo } = submit({ kind: 'task', id, title, ownerId, onDecision });
      task.stage = 'pending_publish_review';
      task.reviewStatus = submitNo > 1 ? 4 : undefined;
    },

    /** Its publisher wants to write on before anything is decided. */
    withdrawFromReview(task: Task, reason: string) {
      withdraw('task', task.id, reason);
      task.stage = 'human_editing';
      task.reviewStatus = 0;
    },

    /** Opens the order for the whole reward. Once it is paid the task is in the market. */
    fund(task: Task): Order {
      if (task.funded) refuse(409, '任务报酬已经托管，无需重复支付');
      const order = openOrder(task, task.pieces, {}, () => {
        Object.assign(task, { stage: 'published', publishedAt: clock.now(), funded: true });
        for (const act of whenPublished) act(task);
      });
      task.orderId = order.id;
      return order;
    },

    /** Opens the order for nodes that came later. */
    supplement(task: Task): Order {
      const added = task.pieces.filter(({ addition }) => addition && !addition.paid);
      if (added.length === 0) refuse(409, '没有需要补充托管的新增节点');
      const orderMemo = `新增${added.map(({ title }) => `「${title}」`).join('')}`;
      const order = openOrder(task, added, { businessType: 'task_scope_supplement', orderMemo }, () => {
        for (const { addition } of added) if (addition) addition.paid = true;
      });
      for (const { addition } of added) if (addition) addition.orderId = order.id;
      return order;
    },

    /** The task ends early. What nobody has earned goes back to the publisher. */
    close(task: Task, stage: Stage = 'closed') {
      task.stage = stage;
      for (const order of payment.ordersFor('task', task.id)) {
        if (order.state === 'pending') payment.cancel(order);
        if (payment.restOf(order) > 0n) payment.refund(order, payment.restOf(order));
      }
    },
  };
}
