import { type Row, readList, recordOrEmpty } from '#web/shared/api/answerReaders.ts';

/** What the IM service takes more lightly than the shared readers do. */

export const readRows = (answer: unknown): readonly Row[] => readList(answer, 'items', 'data').map(recordOrEmpty);

/** The first of the named fields that reads as a number, null as 0; else 0. */
export const readNumber = (row: Row, ...names: string[]): number => names.map((name) => Number(row[name])).find(Number.isFinite) ?? 0;

export const wholeCount = (value: number): number => Math.max(0, Math.round(value));

const yes: readonly unknown[] = [true, 1, '1', 'true'];

export const isSet = (row: Row, ...names: string[]): boolean => names.some((name) => yes.includes(row[name]));

/** The first of the named parts of a row; the row itself when it has no such part. */
export function partOrRow(row: Row, ...names: string[]): Row {
  const part = recordOrEmpty(names.map((name) => row[name]).find((value) => value !== undefined && value !== null));
  return Object.keys(part).length > 0 ? part : row;
}

/** A list of texts, which may also come as one text with commas. */
export const toStringList = (value: unknown): readonly string[] =>
  (Array.isArray(value) ? value : String(value ?? '').split(',')).map((item) => String(item ?? '').trim()).filter(Boolean);
