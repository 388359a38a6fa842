import { isSet, pickNumber, pickText, type Row, readEach, readList, readPage, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { textOr } from '#web/shared/format/text.ts';

export type PracticePage = ReturnType<typeof toPracticePage>;
export type PracticeRecord = ReturnType<typeof toPracticeRecord>;
export type Reputation = ReturnType<typeof toReputation>;

/** A figure as it is read at a glance: with one decimal, unless it is whole. */
export function figureText(value: unknown, unit = ''): string {
  const text = textOr(value);
  const number = Number(text);
  if (!text || Number.isNaN(number)) return text || '—';
  return `${Number.isInteger(number) ? number : number.toFixed(1)}${unit}`;
}

export function toPracticePage(answer: unknown) {
  const page = readPage(toPracticeRecord)(answer);
  const summary = recordOrEmpty(recordOrEmpty(answer).summary);
  return {
    ...page,
    count: pickNumber(summary, 'total') ?? page.total,
    firstPassRate: figureText(summary.firstPassRate, '%'),
    averageScore: figureText(summary.averageScore),
    topTags: readEach((row) => ({ tag: pickText(row, 'tag'), count: pickNumber(row, 'count') ?? 0 }))(summary.topTags).filter(
      ({ tag }) => tag,
    ),
  };
}

function toPracticeRecord(row: Row) {
  const certificate = recordOrEmpty(row.certificate);
  return {
    id: pickText(row, 'id'),
    title: pickText(row, 'practiceTitle', 'nodeTitle', 'taskTitle') || '实践履历',
    score: figureText(row.score),
    about: [
      timeText(pickText(row, 'passedTime', 'createTime'), '时间待回读'),
      pickText(row, 'categoryCode'),
      pickText(row, 'roleType'),
    ].filter(Boolean),
    tags: readList(row.capabilityTags)
      .map((tag) => textOr(tag))
      .filter(Boolean)
      .slice(0, 6),
    summary: pickText(row, 'evaluationSummary', 'deliverableSummary'),
    certificateNo: pickText(row, 'certificateNo') || pickText(certificate, 'certificateNo'),
    /** Where others can see that the certificate is true. */
    verifyUrl: pickText(row, 'verifyUrl') || pickText(certificate, 'verifyUrl'),
  };
}

export function toReputation(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    levelName: pickText(row, 'levelName'),
    nextLevel: nextLevelText(recordOrEmpty(row.nextLevelRequirement)),
    score: pickText(row, 'reputationScore') || '—',
    violations: pickText(row, 'violationCount') || '—',
    terminations: pickText(row, 'terminationCount') || '—',
    lostDisputes: pickText(row, 'disputeLostCount') || '—',
    rating: figureText(row.ratingAvg),
    orders: pickText(row, 'totalOrders') || '—',
    hasDeliveries: isSet(row, 'hasDeliveryMetrics'),
    onTimeRate: pickText(row, 'onTimeRateText') || '—',
    firstPassRate: figureText(row.firstPassRate, '%'),
    noDeliveries: pickText(row, 'deliveryMetricsEmptyText'),
  };
}

/** What leads to the next level; empty when the service does not say. */
function nextLevelText(next: Row): string {
  const level = pickText(next, 'nextLevelName');
  const orders = pickNumber(next, 'needOrders') ?? 0;
  const rating = pickNumber(next, 'needRating') ?? 0;
  const message = pickText(next, 'message');
  if (message) return message;
  if (!level) return '';
  if (orders > 0) return `再完成 ${orders} 单可升至${level}`;
  return rating > 0 ? `评分达到 ${rating} 可升至${level}` : `下一级：${level}`;
}
