/*
 * Turns a task row into a card with fixed texts for what is missing. Some values appear under two
 * names, such as `nodeCount` and `nodes` or `nature` and `executor`; they are read once and
 * shared, so the two cannot differ.
 */
import { type Row, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { labelOf, numberOf, textOf } from './reading.ts';

export type TaskCatalogCard = Readonly<ReturnType<typeof taskCard>>;

export function taskCard(answer: unknown) {
  const row = recordOrEmpty(answer);
  // A reward of 0 stands, so reward 0 with budget 9 gives ¥0. An empty reward text also stops the
  // search and ends as 待定.
  const amount = numberOf(row.rewardAmount ?? row.budgetAmount);
  const nodeCount = numberOf(row.nodeCount ?? row.nodeTotal);
  const nodeType = textOf(row.nodeTypeLabel, '—');
  const remark = textOf(row.publicRemark, '暂无备注');
  return {
    raw: row,
    key: textOf(row.taskId || row.id),
    title: textOf(row.title, '未命名任务'),
    description: textOf(row.summary || row.taskGoal || row.description),
    amount,
    price: moneyText(amount, '待定'),
    duration: textOf(row.durationText) || durationOf(row),
    days: numberOf(row.durationSortDays),
    nodeCount,
    nodes: nodeCount,
    categoryCode: textOf(row.categoryCode),
    difficulty: labelOf(difficulties, row.difficultyLevel, '—'),
    nature: nodeType,
    executor: nodeType,
    acceptance: textOf(row.acceptanceComplexityLabel, '—'),
    kind: row.taskMode === 'private_project' ? '内部' : '公开',
    publisher: {
      key: textOf(row.publisherUserId || row.ownerUserId),
      name: textOf(row.publisherName, '用户'),
      avatar: textOf(row.publisherAvatar),
      role: '',
      headline: '',
      bio: textOf(row.publisherBio),
    },
    publishedAt: textOf(row.publishedAt || row.createTime, '—'),
    publisherNote: remark,
    publisherRemark: remark,
  };
}

/**
 * Used only when the row has no duration text. 0 counts as no duration, and every unit but month
 * is shown as days: 3 with month gives 3 个月, 14 with day gives 14 天.
 */
const durationOf = ({ durationValue, durationUnit }: Row) =>
  durationValue ? `${textOf(durationValue)} ${durationUnit === 'month' ? '个月' : '天'}` : '—';

/**
 * Two sets of words share three labels; a level outside both is shown as it comes.
 */
const difficulties = new Map([
  ['low', '简单'],
  ['easy', '简单'],
  ['medium', '中等'],
  ['normal', '中等'],
  ['high', '困难'],
  ['hard', '困难'],
]);
