import { asRecord } from '#web/shared/api/answerReaders.ts';
import { parseJsonKeepingLongIds } from '#web/shared/api/longIds.ts';

/**
 * How the cards read a service row. Texts keep their blanks, and what is neither text nor number counts as none.
 * In the card tables `a || b` takes the first that is given, and 0 and "" are not; `a ?? b` turns to b only where a is missing.
 */
export const textOf = (value: unknown, fallback = ''): string =>
  (typeof value === 'string' || Number.isFinite(value) ? String(value) : '') || fallback;

export function numberOf(value: unknown): number | null {
  const number = textOf(value).trim() ? Number(value) : Number.NaN;
  return Number.isFinite(number) ? number : null;
}

export const isOn = (value: unknown): boolean => value === true || numberOf(value) === 1;

/** The label of a code. A code without one is shown as it comes. */
export function labelOf(labels: ReadonlyMap<string, string>, code: unknown, fallback = ''): string {
  const word = textOf(code, fallback);
  return labels.get(word) ?? word;
}

/** Tags come as a list, as the JSON text of one, or as words between commas. */
export function tagNames(value: unknown): string[] {
  const tags = parseJsonKeepingLongIds(value);
  if (Array.isArray(tags)) return tags.map(tagName).filter(Boolean);
  if (asRecord(tags)) return [];
  return textOf(value || '')
    .split(/[,，]/)
    .filter(Boolean);
}

function tagName(tag: unknown): string {
  const record = asRecord(tag);
  return textOf(record ? record.name || record.label : tag);
}
