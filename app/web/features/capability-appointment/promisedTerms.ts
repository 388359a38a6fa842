import { priceUnits } from '#web/live/catalog/priceUnits.ts';
import { pickNumber, type Row } from '#web/shared/api/answerReaders.ts';
import { textOr } from '#web/shared/format/text.ts';
import { mostRevisions, parseTermList } from './serviceTerms.ts';

/**
 * What a provider has really promised, by the name of each term. What the service leaves out is missing here: for that the pages show
 * something usual, and not the same for a package as for a booking.
 */
export type PromisedTerms = Readonly<Record<string, readonly string[]>>;

/** One that reads differently in a booking than it did before. */
export type ChangedTerm = Readonly<Record<'name' | 'before' | 'now', string>>;

/** A package and the terms that are written down with a booking have other fields for the same. */
const terms = [
  { name: '服务说明', package: 'packageDesc', booking: 'packageDesc', read: textIn },
  { name: '计价方式', package: 'priceUnit', booking: 'priceUnit', read: unitIn },
  { name: '交付天数', package: 'deliveryDays', booking: 'deliveryDays', read: daysIn },
  { name: '可修改次数', package: 'revisionCount', booking: 'revisionLimit', read: revisionsIn },
  { name: '交付物', package: 'deliverableJson', booking: 'deliverables', read: listIn },
  { name: '验收标准', package: 'acceptanceJson', booking: 'acceptanceCriteria', read: listIn },
  { name: '需求方需提供', package: 'requirementJson', booking: 'buyerRequirements', read: listIn },
  { name: '不包含', package: 'exclusionJson', booking: 'exclusions', read: listIn },
] as const;

export const promisedIn = (kind: 'package' | 'booking', row: Row): PromisedTerms =>
  Object.fromEntries(
    terms.flatMap(({ name, [kind]: field, read }) => {
      const items = read(row[field]);
      return items ? [[name, items]] : [];
    }),
  );

function textIn(value: unknown) {
  const text = textOr(value);
  return text ? [text] : undefined;
}

function unitIn(value: unknown) {
  return textIn(priceUnits.get(textOr(value))?.billing ?? value);
}

function daysIn(value: unknown) {
  const days = Math.floor(pickNumber({ value }, 'value') ?? 0);
  return days > 0 ? [`${days} 天`] : undefined;
}

function revisionsIn(value: unknown) {
  const count = pickNumber({ value }, 'value');
  return count === undefined ? undefined : [`${Math.min(mostRevisions, Math.max(0, Math.floor(count)))} 次`];
}

/** An empty list says that there is nothing of the kind. */
function listIn(value: unknown) {
  return (value ?? '') === '' ? undefined : parseTermList(value);
}

/** Only what both sides say can differ. `read` may come out of storage. */
export const changedTerms = (read: Row, booked: PromisedTerms): readonly ChangedTerm[] =>
  Object.entries(booked).flatMap(([name, now]) => {
    if (!Array.isArray(read[name])) return [];
    const before = read[name].map((item) => textOr(item));
    return meaningOf(before) === meaningOf(now) ? [] : [{ name, before: shown(before), now: shown(now) }];
  });

/** The service may write a list sorted, numbered or as lines, and a text with other blanks. */
const meaningOf = (items: readonly string[]): string =>
  [...new Set(items.flatMap(parseTermList).map((item) => item.replace(/\s/g, '')))].sort().join('\n');

const shown = (items: readonly string[]): string => items.join('；') || '无';
