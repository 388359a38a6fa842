import type { Core } from '#local-service/core/family.ts';
import { centsOf } from '#local-service/core/money.ts';
import { found } from '#local-service/core/refusal.ts';
import { type Dispute, disputes } from '#local-service/families/disputes.ts';
import { type Order, payments } from '#local-service/families/money/payments.ts';
import { type Review, reviews } from '#local-service/families/reviews.ts';
import type { Piece, Task } from './records.ts';

export type Course = ReturnType<typeof createCourse>;

/** The way of a task through review, escrow and settlement. */
export function createCourse({ clock, family }: Core) {
  const { submit, withdraw } = family(reviews);
  const payment = family(payments);
  const { open: openDispute } = family(disputes);

  const aboutOf = ({ id, title }: Task) => ({ type: 'task', id, title });
  const orderOf = ({ orderId }: Task) => payment.orderOf(found(orderId, '任务还没有托管报酬'));
  const ownerOf = ({ owner }: Piece) => found(owner, '节点还没有负责人').userId;

  return {
    submitForReview(task: Task) {
      const { id, title, publisherId: ownerId } = task;
      const onDecision = ({ state }: Review) => {
        task.stage = state === 'approved' ? 'pending_escrow' : 'human_editing';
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
      const cents = task.pieces.reduce((sum, { amount }) => sum + centsOf(amount), 0n);
      const onPaid = () => {
        task.stage = 'published';
        task.publishedAt = clock.now();
      };
      const order = payment.open({ payerId: task.publisherId, cents, about: aboutOf(task), onPaid });
      task.orderId = order.id;
      return order;
    },

    /** The publisher accepts what the owner of a piece delivered, and pays. A private project holds no money. */
    accept(task: Task, piece: Piece) {
      if (task.mode === 'market') piece.settlementId = payment.settle(orderOf(task), centsOf(piece.amount), ownerOf(piece)).id;
      piece.progress = 'completed';
    },

    /** Until it is decided, the money of the piece is frozen and nothing happens to its delivery. */
    dispute(task: Task, piece: Piece, initiatorId: bigint, reason: string): Dispute {
      const { progress } = piece;
      const dispute = openDispute({
        about: aboutOf(task),
        facts: { taskId: task.id, ...(task.claimStrategy !== 'whole_delivery' && { nodeId: piece.id }) },
        initiatorId,
        sellerId: ownerOf(piece),
        order: orderOf(task),
        cents: centsOf(piece.amount),
        reason,
        onDecision({ settlement }) {
          piece.progress = 'completed';
          piece.settlementId = settlement?.id;
        },
        onWithdrawn() {
          piece.progress = progress;
        },
      });
      piece.progress = 'arbitration';
      piece.disputeId = dispute.id;
      return dispute;
    },

    /** The task ends early. What nobody has earned goes back to the publisher. */
    close(task: Task) {
      task.stage = 'closed';
      if (!task.orderId) return;
      const order = orderOf(task);
      if (payment.restOf(order) > 0n) payment.refund(order, payment.restOf(order));
    },
  };
}
