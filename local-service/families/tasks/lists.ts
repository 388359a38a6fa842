import { page } from '#local-service/core/answers.ts';
import { day } from '#local-service/core/clock.ts';
import type { Fields } from '#local-service/core/fields.ts';
import { refuse } from '#local-service/core/refusal.ts';
import { amountOf, daysOf, isOpen, nodesOf, type PieceOfTask, placeOf, stateOf, type Task, workerOf } from './records.ts';
import { isInvited, isPublisher, ownPieces } from './rights.ts';
import { nodeRow, publisherTurn, takenRow } from './rows.ts';

/** What the market offers: tasks of which something can still be taken. */
export const offeredTasks = (tasks: readonly Task[], userId: bigint, query: Fields) =>
  tasks
    .filter((task) => isInvited(task, userId))
    .filter((task) => task.mode === 'market' && placeOf(task) === 'market' && task.listed && task.pieces.some(isOpen))
    .filter(
      (task) =>
        hasWord(query, task.title, ...task.tags) &&
        is(query, 'categoryCode', task.category) &&
        is(query, 'nodeType', workerOf(task)) &&
        is(query, 'acceptanceComplexity', task.acceptance),
    )
    .sort(orderIn(query));

const finished = ['accepted', 'completed_with_dispute', 'internal_completed', 'cancelled', 'closed', 'expired'];

/** The group in which publishers find a task. */
function groupOf(task: Task): string {
  if (task.stage === 'pending_publish_review') return 'review';
  return finished.includes(stateOf(task)) ? 'done' : 'progress';
}

/** Whoever asks for no other order finds first what waits for them. */
export function publishedTasks(tasks: readonly Task[], userId: bigint, query: Fields) {
  const own = tasks
    .filter((task) => isPublisher(task, userId) && hasWord(query, task.title) && is(query, 'mineGroup', groupOf(task)))
    .sort(orderIn(query));
  return query.text('sort', 'newest') === 'newest' ? own.sort((one, other) => turnOf(one).localeCompare(turnOf(other))) : own;
}

/** When their publishers have to act, as texts that sort: what would be done without them comes first. */
function turnOf(task: Task): string {
  const turn = publisherTurn(task);
  return turn ? (turn.deadlineText ?? 'later') : 'never';
}

/** What a user has taken, with the size of each group: first what they have to deliver next, then the newest. */
export function takenPage(tasks: readonly Task[], userId: bigint, query: Fields) {
  const rows = tasks
    .flatMap((task) => ownPieces(task, userId).map((piece) => ({ task, piece })))
    .filter(({ task, piece }) => hasWord(query, task.title, piece.title))
    .sort((one, other) => takenAt(other) - takenAt(one))
    .map(takenRow)
    .sort((one, other) => ownTurnOf(one).localeCompare(ownTurnOf(other)));
  const countOf = (group: string) => rows.filter((row) => row.group === group).length;
  const counts = { all: rows.length, progress: countOf('progress'), review: countOf('review'), done: countOf('done') };
  const shown = rows.filter((row) => is(query, 'group', row.group));
  return { ...page(shown, query), counts };
}

/** Texts that sort: what has to be delivered comes first, and at its end what still waits for another node. */
const ownTurnOf = ({ group, deadlineText }: ReturnType<typeof takenRow>) => (group === 'progress' ? `1 ${deadlineText}` : '2');
const takenAt = ({ piece }: PieceOfTask) => piece.owner?.since ?? 0;

const nodeGroups = new Map<string, (node: PieceOfTask, userId: bigint) => boolean>([
  ['', ({ piece }, userId) => piece.owner?.userId === userId],
  ['owner_review', ({ task, piece }, userId) => isPublisher(task, userId) && piece.progress === 'submitted'],
  [
    'owner_review_done',
    ({ task, piece }, userId) => isPublisher(task, userId) && ['completed', 'revision_requested'].includes(piece.progress ?? ''),
  ],
]);

/** The nodes that a user owns, or those of their tasks that wait for them or have been reviewed. */
export function nodePage(tasks: readonly Task[], userId: bigint, query: Fields) {
  const isAsked = nodeGroups.get(query.text('mineGroup', '')) ?? refuse(400, '不支持的分组');
  const nodes = tasks.flatMap((task) => nodesOf(task).map((piece) => ({ task, piece }))).filter((node) => isAsked(node, userId));
  return { ...page(nodes, query, nodeRow), hasMore: nodes.length > query.number('pageNo', 1) * query.number('pageSize', 20) };
}

const orders = new Map<string, (task: Task) => number>([
  ['newest', ({ publishedAt }) => -publishedAt],
  ['reward_desc', (task) => -amountOf(task)],
  ['budget_desc', (task) => -amountOf(task)],
  ['duration_asc', daysOf],
  ['node_asc', ({ pieces }) => pieces.length],
  ['deadline_asc', (task) => task.publishedAt + daysOf(task) * day],
]);

function orderIn(query: Fields) {
  const rank = orders.get(query.text('sort', 'newest')) ?? refuse(400, '不支持的排序');
  return (one: Task, other: Task) => rank(one) - rank(other);
}

/** The query asks for this value, or for none. */
const is = (query: Fields, field: string, value: string) => [value, ''].includes(query.text(field, ''));

const hasWord = (query: Fields, ...texts: readonly string[]) =>
  texts.some((text) => text.toLowerCase().includes(query.text('keyword', '').toLowerCase()));
