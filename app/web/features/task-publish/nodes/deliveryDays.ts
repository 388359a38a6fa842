/** How long something takes, in whole days from 1 to 365. Read out of free words in Chinese or English. */

const digits = '一二三四五六七八九';
const numerals = `[${digits}两十百千零]`;

/** How many days each unit has. The first rule that finds something decides, also when what it found is out of range. */
const rules: readonly (readonly [pattern: RegExp, days: number])[] = [
  [/(?<![\d.月])(\d{1,3}(?:\.\d+)?)\s*个?\s*(?:工作日|自然日|天|日)/, 1],
  [/(?<![\d.])(\d{1,3}(?:\.\d+)?)\s*(?:(?:business|working|calendar)\s+)?days?(?![a-z])/i, 1],
  // "3个H5页面" tells no hours.
  [/(?<![\d.])(\d{1,4}(?:\.\d+)?)\s*个?\s*(?:小时|钟头|h(?:ours?)?(?![a-z\d]))/i, 1 / 24],
  [/(?<![\d.])(\d{1,3}(?:\.\d+)?)\s*(?:个?\s*(?:周|星期|礼拜)|weeks?(?![a-z]))/i, 7],
  [/(?<![\d.])(\d{1,2})\s*个\s*月/, 30],
  [new RegExp(`(?<!月|${numerals})(${numerals}+)\\s*个?\\s*(?:工作日|天|日|(周|星期|礼拜))`), 1],
  [new RegExp(`(?<!${numerals})(${numerals}+)\\s*个\\s*月`), 30],
];

export function parseDeliveryDays(text: string): number | undefined {
  if (text.includes('半个月')) return 15;
  for (const [pattern, days] of rules) {
    const [, number, isWeek] = pattern.exec(text) ?? [];
    if (number === undefined) continue;
    const value = /\d/.test(number) ? Number(number) : (chineseNumeralValue(number) ?? 0);
    // 24 hours are one day, though 24 / 24 may come out a hair above it.
    return inRange(Math.ceil(value * (isWeek ? 7 : days) - 1e-9));
  }
  return undefined;
}

const digit = `([${digits}两])`;
/** Ones need a ten or a zero before them: "一百二" is 120 to some and 102 to others. */
const numeral = new RegExp(`^(?:${digit}千)?零?(?:${digit}百)?零?(?:${digit}?(十))?零?(?:(?<=^|[十零])${digit})?$`);

export function chineseNumeralValue(text: string): number | undefined {
  const match = numeral.exec(text);
  if (!match) return undefined;
  const [, thousands, hundreds, tens, ten, ones] = match;
  const value = digitValue(thousands) * 1000 + digitValue(hundreds) * 100 + (ten ? digitValue(tens, 1) * 10 : 0) + digitValue(ones);
  return value || undefined;
}

function digitValue(sign: string | undefined, absent = 0): number {
  if (sign === undefined) return absent;
  return sign === '两' ? 2 : digits.indexOf(sign) + 1;
}

/** The days that a node names, else those that its words tell. */
export const nodeDeliveryDays = (node: { readonly deliveryDays: string; readonly timeRequirement: string }): number | undefined =>
  (/^\d+$/.test(node.deliveryDays.trim()) ? inRange(Number(node.deliveryDays)) : undefined) ?? parseDeliveryDays(node.timeRequirement);

/** Whether a number of days was typed that may be agreed on. */
export const isDeliveryDays = (text: string): boolean => /^\d+$/.test(text.trim()) && inRange(Number(text)) !== undefined;

const inRange = (days: number): number | undefined => (days >= 1 && days <= 365 ? days : undefined);
