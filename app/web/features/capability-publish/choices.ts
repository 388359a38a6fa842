import { priceUnits } from '#web/live/catalog/priceUnits.ts';

/** What can be chosen of a card and its package: what is stored, and what it is called. */
export type Choices = readonly (readonly [code: string | number, label: string])[];

export const natureTypes: Choices = [
  [0, '个人能力'],
  [1, 'AI / Agent 能力'],
  [2, '组织能力'],
];
export const capabilityModes: Choices = [
  ['single', '单一能力'],
  ['local_ai', '本地 AI'],
  ['hybrid_cluster', '人机组合'],
];
export const scopeTypes: Choices = [
  [0, '公开能力市场'],
  [1, '私有能力'],
];
export const capabilityTypes: Choices = [
  [0, '专业服务'],
  [1, '综合交付'],
  [2, '工具 / 自动化'],
];
export const packageTypes: Choices = [
  ['human', '人工服务'],
  ['agent', 'Agent 服务'],
  ['human_ai', '人机协作'],
];
export const packagePriceUnits: Choices = [...priceUnits].map(([word, { billing }]) => [word, billing]);

export const choiceLabel = (choices: Choices, code: string | number): string =>
  choices.find(([known]) => known === code)?.[1] ?? String(code);
