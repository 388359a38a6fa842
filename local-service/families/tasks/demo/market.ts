import type { Core } from '#local-service/core/family.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { day, type Piece, type Stage, type Task } from '#local-service/families/tasks/records.ts';
import { businesses } from './businesses.ts';
import { jobs } from './jobs.ts';
import { demoTasks, type Story } from './stories.ts';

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
export function demoMarket(core: Core): Task[] {
  const rounds = Object.values(jobs);
  const stories = rounds.flatMap((_, round) =>
    businesses.map(({ publisher, ...business }, seat): Story => {
      const turn = round * businesses.length + seat;
      const job = pick(rounds, round + seat * 5)(business);
      const steps = job.steps.map(
        ([title, output, days, amount, worker]) => [title, output, days, amount * pick(rates, seat), worker] as const,
      );
      const story = { ...job, steps, publisher, daysAgo: turn / 7.3 };
      return (round + seat) % 2 === 0 ? story : advance(story, turn, pick(courses, round * 7 + seat * 3));
    }),
  );
  return [...Object.values(demoTasks), ...stories].map((story) => taskOf(story, core));
}

function advance(story: Story, turn: number, [stage, first, others]: (typeof courses)[number]): Story {
  const takers = Object.values(demoUsers).filter((user) => user !== story.publisher);
  const workdays = story.steps.reduce((sum, [, , days]) => sum + days, 0);
  const progress = story.steps.map((_, index) => (index === 0 ? first : others)).filter((reached) => reached !== 'open');
  return {
    ...story,
    stage,
    mode: stage === 'internal_completed' ? 'private_project' : 'market',
    daysAgo: progress.length > 0 ? story.daysAgo + 2 * workdays : story.daysAgo,
    taken: progress.map((reached, index) => [
      pick(takers, story.claimStrategy === 'by_node' ? turn + index : turn),
      reached === 'taken' ? undefined : reached,
    ]),
  };
}

function taskOf(story: Story, { clock, newId }: Core): Task {
  const { id, publisher, mode = 'market', stage = 'published', listed = true, daysAgo, taken = [], steps, ...plan } = story;
  const pieces: Piece[] = [];
  for (const [title, output, days, amount, worker = 'human'] of steps) {
    const [taker, progress] = taken[pieces.length] ?? [];
    pieces.push({
      id: newId(),
      title,
      output,
      worker,
      days,
      amount,
      after: pieces.at(-1),
      owner: taker && { userId: taker.id, since: clock.now() - days * day * (progress === 'completed' ? 2 : 0.5) },
      progress,
    });
  }
  return {
    ...plan,
    id: id ?? newId(),
    publisherId: publisher.id,
    mode,
    stage,
    listed,
    publishedAt: clock.now() - daysAgo * day,
    pieces,
    memberIds: new Set(mode === 'private_project' ? taken.map(([taker]) => taker.id) : []),
  };
}

function pick<Item>(items: readonly Item[], index: number): Item {
  const item = items[index % items.length];
  if (item === undefined) throw new Error('There is nothing to pick from.');
  return item;
}
