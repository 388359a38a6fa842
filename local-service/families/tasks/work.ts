/*
 * Moves a piece of a task through delivery, acceptance, return and dispute, and keeps its record,
 * its timers, its money and the news about it in step. A delivery halts the owner's time and, on
 * the market, starts the publisher's; sending it back lets the owner's time go on. Accepting
 * completes the piece, and a dispute suspends it until it is decided or withdrawn. The functions
 * change the piece they are given and take its progress as it stands, so whether a step is due has
 * to be settled before the call.
 */
import { day, hour } from '#local-service/core/clock.ts';
import type { Core } from '#local-service/core/family.ts';
import { centsOf } from '#local-service/core/money.ts';
import { found } from '#local-service/core/refusal.ts';
import { type Dispute, disputes } from '#local-service/families/disputes.ts';
import { payments } from '#local-service/families/money/payments.ts';
import type { TellNews } from './news.ts';
import { type Delivered, type Delivery, dueAt, nodesOf, type Piece, type Review, type Task } from './records.ts';
import { autoAcceptHours } from './rights.ts';

/**
 * `passed` is left out because accepting or sending back already settles it.
 */
type Decision = Partial<Omit<Review, 'passed'>>;

/** What happens to a piece between its owner and the publisher. */
export function createWork({ clock, newId, family }: Core, tell: TellNews, ended: (task: Task) => void) {
  const payment = family(payments);
  const { open: openDispute } = family(disputes);

  // A piece that was added with an order of its own is paid from that one, any other from the
  // order of the task. With neither, the request is refused.
  const orderOf = ({ orderId }: Task, { addition }: Piece) => payment.orderOf(found(addition?.orderId ?? orderId, '任务还没有托管报酬'));
  const ownerOf = ({ owner }: Piece) => found(owner, '节点还没有负责人').userId;
  // A piece that is not among the nodes of the task stands for the whole order and is called so in
  // the news.
  const nameOf = (task: Task, piece: Piece) => (nodesOf(task).includes(piece) ? `「${piece.title}」` : '整单');

  function deliver(task: Task, piece: Piece, delivered: Delivered): Delivery {
    const providerId = ownerOf(piece);
    // Counts from one: with two deliveries made before, this one is V3.
    const version = piece.deliveries.length + 1;
    const at = clock.now();
    // Without a due time so far, the days of the piece count from now, so such a delivery is not
    // late.
    const due = dueAt(piece) ?? at + piece.days * day;
    // If the publisher lets this time pass, the delivery is accepted for them. A task outside the
    // market has no such limit and waits for a decision.
    const timeToReview = task.mode === 'market' ? clock.limit(autoAcceptHours * hour, () => acceptLate(task, piece)) : undefined;
    // The fields set here come after `delivered` and so win over fields of the same name in it.
    // `isLate` is strict: a delivery at the very moment it is due is on time.
    const delivery = { ...delivered, id: newId(), acceptanceId: newId(), version, providerId, at, isLate: due < at, timeToReview };
    piece.deliveries = [...piece.deliveries, delivery];
    // Made if the piece has no timer yet and held straight away, so that `sendBack` finds one it
    // can let go on.
    piece.timeToDeliver ??= clock.limit(due - at);
    piece.timeToDeliver.hold();
    piece.progress = 'submitted';
    // What is delivered is no longer taken back for being late.
    piece.reclaim = undefined;
    const what = `提交了${nameOf(task, piece)}的交付 V${version}`;
    tell(task, { actorId: providerId, to: [task.publisherId], title: '交付待验收', what });
    return delivery;
  }

  function acceptLate(task: Task, piece: Piece) {
    // The task may have left the published stage while the time ran; then nothing is accepted or
    // paid.
    if (task.stage === 'published') accept(task, piece, { reason: '超过约定时间未处理，自动验收通过' });
  }

  function review(piece: Piece, passed: boolean, decision: Decision): Review {
    // `passed` stands last so that nothing in the decision can override it, while an id or a time
    // given there replaces the default.
    const done = { id: newId(), at: clock.now(), ...decision, passed };
    const delivery = piece.deliveries.at(-1);
    // Once there is a decision the timer must not run on, or a delivery that was sent back could
    // still be accepted automatically.
    delivery?.timeToReview?.hold();
    if (delivery) delivery.review = done;
    return done;
  }

  const complete = (piece: Piece) => Object.assign(piece, { progress: 'completed', completedAt: clock.now() });

  /** What was delivered is good, and is paid. A private project holds no money. */
  function accept(task: Task, piece: Piece, decision: Decision = {}): Review {
    const isPaid = task.mode === 'market';
    // Comes before `complete`: if there is no order or no owner, the refusal leaves the piece as
    // it was.
    if (isPaid) piece.settlement = payment.settle(orderOf(task, piece), centsOf(piece.amount), ownerOf(piece));
    complete(piece);
    const what = `验收通过了${nameOf(task, piece)}的交付${isPaid ? '，款项已结算' : ''}`;
    // Where the time ran out it was not the publisher who accepted it, and the money is theirs.
    tell(task, { actorId: decision.reviewerId, to: [ownerOf(piece), task.publisherId], title: '交付已验收', what });
    return review(piece, true, decision);
  }

  /** Its owner has to deliver once more. */
  function sendBack(task: Task, piece: Piece, decision: Decision): Review {
    piece.progress = 'revision_requested';
    // The owner's time was held at the delivery and now continues, so the days the publisher took
    // to answer do not count against it.
    piece.timeToDeliver?.goOn();
    const what = `退回了${nameOf(task, piece)}的交付：${decision.reason}`;
    tell(task, { actorId: decision.reviewerId, to: [ownerOf(piece)], title: '交付需要修改', what });
    return review(piece, false, decision);
  }

  /** Until it is decided, the money of the piece is frozen and nothing happens to its delivery. */
  function dispute(task: Task, piece: Piece, initiatorId: bigint, reason: string, remark?: string): Dispute {
    const { id, title } = task;
    // Remembered here because it is overwritten below; a withdrawn dispute has to put it back.
    const { progress } = piece;
    const delivery = piece.deliveries.at(-1);
    // Picks the timer that is running: the publisher's while a delivery awaits review, otherwise
    // the owner's. The same one is held below and resumed on withdrawal.
    const time = progress === 'submitted' ? delivery?.timeToReview : piece.timeToDeliver;
    // Opened before the piece is touched, so a missing owner or order refuses the dispute without
    // leaving the piece in arbitration.
    const opened = openDispute({
      about: { type: 'task', id, title },
      facts: { taskId: id, ...(nodesOf(task).includes(piece) && { nodeId: piece.id }) },
      snapshot: { 交付版本: delivery && `V${delivery.version}`, 交付说明: delivery?.content, 验收标准: task.standard },
      initiatorId,
      sellerId: ownerOf(piece),
      order: orderOf(task, piece),
      cents: centsOf(piece.amount),
      reason,
      remark,
      // Whichever way it is decided, the piece is complete. Its settlement is the one the decision
      // brings, so `accept` is not called and pays nothing a second time.
      onDecision({ settlement }) {
        complete(piece);
        piece.settlement = settlement;
        ended(task);
      },
      onWithdrawn() {
        piece.progress = progress;
        time?.goOn();
      },
    });
    piece.progress = 'arbitration';
    time?.hold();
    // Now the platform decides who has the work and the money.
    piece.reclaim = undefined;
    piece.dispute = opened;
    return opened;
  }

  return { deliver, accept, sendBack, dispute };
}
