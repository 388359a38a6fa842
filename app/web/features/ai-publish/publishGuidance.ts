import { asRecord, pickFlag, pickNumber, pickText, type Row, readList, rowsOf } from '#web/shared/api/answerReaders.ts';

/** What the services of tasks, capabilities and posts say beside an assistant's words. */

export type RiskLevel = 'green' | 'yellow' | 'red';

/** How far what is written would get in its review. */
export type PublishReadiness = Readonly<ReturnType<typeof readinessOf>>;

/** An answer that can be picked. An immediate one is sent at once; any other is put before the user, who goes on writing. */
export interface DynamicChip {
  readonly id: string;
  readonly label: string;
  readonly value: string;
  readonly immediate: boolean;
  /** What it is for, where the service says so. */
  readonly kind?: string;
}

export function toPublishReadiness(value: unknown): PublishReadiness | undefined {
  const row = asRecord(value);
  return row && readinessOf(row);
}

const readinessOf = (row: Row) => ({
  riskLevel: riskLevelOf(pickText(row, 'riskLevel').toLowerCase()),
  readinessScore: pickNumber(row, 'readinessScore') ?? 0,
  checklist: rowsOf(row.checklist).map(toCheck),
  blockers: textsIn(row, 'blockers'),
  warnings: textsIn(row, 'warnings'),
  rewriteSuggestions: textsIn(row, 'rewriteSuggestions'),
});

const toCheck = (row: Row) => ({
  key: pickText(row, 'key', 'label'),
  label: pickText(row, 'label'),
  passed: pickFlag(row, 'passed') === true,
  detail: pickText(row, 'detail'),
});

const riskLevelOf = (word: string): RiskLevel => (word === 'green' || word === 'red' ? word : 'yellow');

/** Whether the service would refuse it as it is. */
export const isBlocked = (readiness: PublishReadiness | undefined): boolean =>
  readiness?.riskLevel === 'red' && readiness.blockers.length > 0;

export const toDynamicChips = (value: unknown): readonly DynamicChip[] =>
  rowsOf(value)
    .map(toDynamicChip)
    .filter(({ label, value: words }) => label && words);

const toDynamicChip = (row: Row): DynamicChip => ({
  id: pickText(row, 'id', 'label'),
  label: pickText(row, 'label'),
  value: pickText(row, 'value'),
  immediate: pickFlag(row, 'immediate') === true,
  kind: pickText(row, 'kind'),
});

export const textsIn = (row: Row, name: string): readonly string[] =>
  readList(row[name])
    .map((text) => (typeof text === 'string' ? text.trim() : ''))
    .filter(Boolean);
