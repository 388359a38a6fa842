/*
 * Fills the demo with tasks by replaying their lives through the same calls that real work uses.
 * Stories are written by hand or generated from businesses, jobs and courses, then each is
 * relived: the task is created, passes review and payment, and its pieces are taken, delivered and
 * judged. Each event runs inside `inHistory` with a time before now, so the order of the calls and
 * their times have to agree. The final stage is put on the task at the very end.
 */
import { day } from '#local-service/core/clock.ts';
import type { Core } from '#local-service/core/family.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { agents } from '#local-service/families/agents/agents.ts';
import { disputes } from '#local-service/families/disputes.ts';
import { files } from '#local-service/families/files.ts';
import { payments } from '#local-service/families/money/payments.ts';
import { privateRuns } from '#local-service/families/privateRuns.ts';
import { reviews } from '#local-service/families/reviews.ts';
import type { Course } from '#local-service/families/tasks/course.ts';
import { gatesOf, newTask, type Piece, type Stage, type Step, type Task } from '#local-service/families/tasks/records.ts';
import { businesses } from './businesses.ts';
import { type Job, jobs } from './jobs.ts';
import { demoTasks, type Story } from './stories.ts';

/**
 * `open` means that nobody has the piece, `taken` that somebody has it but has delivered nothing.
 * Neither is a progress that `work` has to act out.
 */
type Progress = Piece['progress'] | 'open' | 'taken';

/** How far tasks have come: their stage, their first piece and all others. */
const courses: readonly (readonly [stage: Stage, first: Progress, others: Progress])[] = [
  ['published', 'taken', 'open'],
  ['pending_escrow', 'open', 'open'],
  ['published', 'completed', 'taken'],
  ['draft', 'open', 'open'],
  ['published', 'submitted', 'submitted'],
  ['accepted', 'completed', 'completed'],
  ['pending_publish_review', 'open', 'open'],
  ['published', 'completed', 'open'],
  ['cancelled', 'open', 'open'],
  ['published', 'completed', 'completed'],
  ['ai_decomposing', 'open', 'open'],
  ['published', 'revision_requested', 'taken'],
  ['human_editing', 'open', 'open'],
  ['published', 'arbitration', 'taken'],
  ['internal_completed', 'completed', 'completed'],
  ['pending_payment', 'open', 'open'],
  ['completed_with_dispute', 'completed', 'completed'],
  ['settling', 'completed', 'completed'],
  ['closed', 'open', 'open'],
  ['decompose_ready', 'open', 'open'],
  ['published', 'submitted', 'taken'],
  ['expired', 'open', 'open'],
  ['human_planning', 'open', 'open'],
  ['validating', 'open', 'open'],
  ['published', 'taken', 'taken'],
];

/** Businesses pay differently for the same. */
const rates = [1, 1.2, 0.85, 1.5, 0.9];

/** Every business gives away every job. Half of that waits for takers, the other half has come as far as `courses` say. */
export function demoMarket(core: Core, course: Course): Task[] {
  // Twelve jobs and twenty businesses make 240 stories.
  const rounds = Object.values(jobs);
  const stories = rounds.flatMap((_, round) =>
    businesses.map(({ publisher, ...business }, seat): Story => {
      // Numbers the stories from 0 to 239 and spreads both publishing times and takers.
      const turn = round * businesses.length + seat;
      // Adding the round gives each business all twelve jobs in turn. The factor 5 makes
      // neighbours differ within a round: in round 0, seat 0 gets job 0 and seat 1 gets job 5.
      const job = pick(rounds, round + seat * 5)(business);
      const steps = job.steps.map(
        ([title, output, days, amount, worker]) => [title, output, days, amount * pick(rates, seat), worker] as const,
      );
      // The last turn, 239, is published about 32.7 days ago and turn 0 just now.
      const story = { ...job, steps, publisher, daysAgo: turn / 7.3 };
      // Round 1, seat 0 is odd and takes entry 7 of `courses`: published, first piece completed,
      // others open. Round 0, seat 0 is even and stays as it is, waiting for takers.
      return (round + seat) % 2 === 0 ? story : advance(story, turn, pick(courses, round * 7 + seat * 3));
    }),
  );
  return [...Object.values(demoTasks), ...stories].map((story) => relive(story, core, course));
}

function advance(story: Story, turn: number, [stage, first, others]: (typeof courses)[number]): Story {
  const takers = Object.values(demoUsers).filter((user) => user !== story.publisher);
  // The positions left after filtering must still match the pieces, as `relive` pairs them by
  // index. That holds because no course leaves the first piece open while others are taken.
  const progress = story.steps.map((_, index) => (index === 0 ? first : others)).filter((reached) => reached !== 'open');
  // Steps claimed by node move on to the next taker with each index; otherwise the turn alone
  // decides and one user has them all.
  return {
    ...story,
    stage,
    mode: stage === 'internal_completed' ? 'private_project' : 'market',
    daysAgo: daysSince(story, stage, progress.length > 0),
    taken: progress.map((reached, index) => [
      pick(takers, story.claimStrategy === 'by_node' ? turn + index : turn),
      reached === 'taken' ? undefined : reached,
    ]),
  };
}

/** The work needs its time. What is not paid for yet was approved only lately, or it would be closed by now. */
function daysSince({ daysAgo, steps }: Story, stage: Stage, isTaken: boolean) {
  // Keeps only the fraction of a day: 20.3 days become 0.3.
  if (stage === 'pending_escrow' || stage === 'pending_payment') return daysAgo % 1;
  // Twice the sum of days, because a completed piece is taken two times its own days ago. For
  // steps of 5, 6 and 3 days that adds 28, enough for the longest of them.
  return isTaken ? daysAgo + 2 * steps.reduce((sum, [, , days]) => sum + days, 0) : daysAgo;
}

/** Lets the story happen, each step at its time. */
function relive(story: Story, core: Core, course: Course): Task {
  // Written stories may leave these out; the defaults describe a listed market task that is
  // published and untaken. What remains in `job` is the plan itself.
  const { publisher, mode = 'market', stage = 'published', listed = true, daysAgo, taken = [], added, ...job } = story;
  const publishedAt = core.clock.now() - daysAgo * day;
  const steps = job.steps.map(stepOf);
  const task = core.inHistory(publishedAt, () => newTask({ ...job, steps, publisherId: publisher.id, mode }, core));

  // Review and payment come before any work.
  passGates(task, gatesOf({ ...task, stage }), publishedAt, core, course);
  for (const [index, [taker, progress, returned]] of taken.entries()) {
    // In a task that ended with a dispute, the last taken piece is refunded instead of completed.
    // It has to be the last, since the refund covers all that is frozen for the order.
    const isRefunded = stage === 'completed_with_dispute' && index === taken.length - 1;
    const piece = pick(task.pieces, index);
    work({ task, piece, userId: taker.id, progress: isRefunded ? 'refunded' : progress, returned }, core, course);
  }
  if (added) course.extend(task, stepOf(added));
  if (stage === 'internal_completed') core.inHistory(core.clock.now() - day / 2, () => course.complete(task, '全部内容已交接。'));
  // Overwrites whatever stage the calls above have led to, so it must stay behind them.
  return Object.assign(task, { stage, listed });
}

const stepOf = ([title, output, days, amount, worker = 'human']: Job['steps'][number]): Step => ({ title, output, days, amount, worker });

function passGates(task: Task, gates: ReturnType<typeof gatesOf>, publishedAt: number, core: Core, course: Course) {
  const { inHistory, family } = core;
  const { publishReviewStatus: review, paymentStatus: paid } = gates;
  const { approve, reject } = family(reviews).control;
  // Any review status other than zero means that the task was handed in; 2 then approves it and 3
  // rejects it, a day later. Payment follows at the time of publishing.
  if (review) inHistory(publishedAt - 2 * day, () => course.submitForReview(task));
  if (review === 2) inHistory(publishedAt - day, () => approve('task', task.id));
  if (review === 3) inHistory(publishedAt - day, () => reject('task', task.id, '验收标准还不够具体，请写明数量和格式。'));
  if (paid) inHistory(publishedAt, () => family(payments).control.pay(course.fund(task).id));
}

interface Work {
  readonly task: Task;
  readonly piece: Piece;
  readonly userId: bigint;
  /**
   * Left out when the piece is only taken.
   */
  readonly progress?: Piece['progress'] | 'refunded';
  /** Why the first version was sent back. */
  readonly returned?: string;
}

/** A piece is taken, delivered and reviewed, as far as its owner has come. */
function work({ task, piece, userId, progress, returned }: Work, core: Core, course: Course) {
  const { clock, inHistory, family } = core;
  // Read once, so all times of the piece are measured from the same moment.
  const now = clock.now();
  const ago = (days: number, act: () => void) => inHistory(now - days * day, act);
  const agentId = piece.worker === 'ai' ? family(agents).readyAgentsOf(userId)[0]?.id : undefined;
  // A completed piece of 5 days was taken 10 days ago; one still in progress 2.5 days ago, halfway
  // through its time.
  piece.owner = { userId, agentId, since: now - piece.days * day * (progress === 'completed' ? 2 : 0.5) };
  if (task.mode === 'private_project') task.memberIds.add(userId);
  // What is only taken needs no delivery, so no file is stored for it either.
  if (!progress) return;

  // The summary is stored once, and each version of the piece carries the same attachment.
  const delivered = { content: `${piece.output}。\n\n已按约定全部完成，请对照验收标准核对。`, files: [summaryOf(piece, userId, core)] };
  /** What an agent has to do is delivered with the run that did it. */
  const runOf = (agent: bigint) => {
    // The run is added and finished within the delivery's own moment. It must be finished first,
    // as the delivery refers to it by id.
    const { add, finish } = family(privateRuns);
    const { id } = add(userId, { nodeId: piece.id, agentId: agent, instruction: `${piece.title}\n${piece.output}` });
    finish(userId, id, delivered.content, delivered.files);
    return id;
  };
  const deliver = (days: number) =>
    ago(days, () => void course.deliver(task, piece, { ...delivered, agentRunId: agentId && runOf(agentId) }));
  const reviewerId = task.publisherId;
  const sendBack = (days: number, reason: string) => ago(days, () => void course.sendBack(task, piece, { reviewerId, reason }));
  // An earlier round, two days and one day ago, which leaves room for the new version a quarter of
  // a day ago.
  if (returned) {
    deliver(2);
    sendBack(1, returned);
  }
  // For a piece of 5 days: delivered 5.5 days ago and accepted 5 days ago, after it was taken 10
  // days ago.
  if (progress === 'completed') {
    deliver(piece.days + 0.5);
    ago(piece.days, () => void course.accept(task, piece, { reviewerId }));
  }
  if (progress === 'submitted') deliver(0.25);
  if (progress === 'revision_requested') {
    deliver(1);
    sendBack(0.5, '有三处与约定的格式不一致，请对照验收标准补齐。');
  }
  // Both begin with the publisher's dispute about a delivery. In arbitration it stays undecided;
  // for a refund it is carried through in the same moment.
  if (progress === 'arbitration' || progress === 'refunded') {
    deliver(2);
    ago(1, () => {
      const { id } = course.dispute(task, piece, task.publisherId, '交付与约定的验收标准不符。');
      if (progress === 'refunded') refundAll(id, task, core);
    });
  }
}

function summaryOf({ title, output }: Piece, userId: bigint, { family }: Core) {
  // The file repeats the step's title and output, so that a download has something readable in it.
  const bytes = new TextEncoder().encode(`# ${title}\n\n${output}\n`);
  return family(files).store(userId, { name: `${title}.md`, mimeType: 'text/markdown', bytes });
}

function refundAll(disputeId: bigint, { orderId }: Task, { family }: Core) {
  // The dispute is sealed, decided and executed in this order, and the refund arrives last. The
  // amount is read from the order when the decision is made.
  const { seal, decide, execute } = family(disputes).control;
  seal(disputeId);
  decide(disputeId, family(payments).orderOf(orderId ?? 0n).frozen, '交付缺少约定的内容，全额退还。');
  execute(disputeId);
  family(payments).control.refundArrives(orderId ?? 0n);
}

function pick<Item>(items: readonly Item[], index: number): Item {
  // Indexes beyond the end wrap around: 27 in a list of 25 gives entry 2. An empty list yields NaN
  // as the index and ends in the error.
  const item = items[index % items.length];
  if (item === undefined) throw new Error('There is nothing to pick from.');
  return item;
}
