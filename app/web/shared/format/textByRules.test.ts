import { expect, test } from 'vitest';
import { type TextRule, textByRules } from './textByRules.ts';

const rules: readonly TextRule[] = [
  [['无权', '参与方'], '身份门禁未通过：'],
  [['自己'], () => '不能领取自己的任务。'],
  [['状态'], '当前阶段不可操作：'],
];

test.each([
  ['当前状态下无权操作', '身份门禁未通过：当前状态下无权操作'],
  ['这是自己发布的任务', '不能领取自己的任务。'],
  ['系统繁忙', '系统繁忙'],
])('%s', (message, text) => {
  expect(textByRules(message, rules)).toBe(text);
});
