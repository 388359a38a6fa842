import { randomUUID } from 'node:crypto';

/**
 * JSON whose long ids stay exact: an integer beyond 2^53 is a bigint here and a bare number on the wire.
 * It passes through the platform's own JSON functions as a text with a mark that no sender can know.
 */
const mark = `${randomUUID()}:`;
const markedText = new RegExp(`"${mark}(-?\\d+)"`, 'g');
const textOrNumber = /"(?:[^"\\]|\\.)*"|-?\d[\d.eE+-]*/g;

export function readJson(text: string): unknown {
  const marked = text.replace(textOrNumber, (token) => (isLongInteger(token) ? `"${mark}${token}"` : token));
  return JSON.parse(marked, (_key, value) =>
    typeof value === 'string' && value.startsWith(mark) ? BigInt(value.slice(mark.length)) : value,
  );
}

export function writeJson(value: unknown): string {
  const marked = JSON.stringify(value, (_key, member) => (typeof member === 'bigint' ? `${mark}${member}` : member));
  return marked.replace(markedText, '$1');
}

const isLongInteger = (token: string) => /^-?\d{16,}$/.test(token) && !Number.isSafeInteger(Number(token));
