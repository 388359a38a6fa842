import { expect, test } from 'vitest';
import { parseAcceptanceCriteria } from './acceptanceChecks.ts';

const fallback = '按预期产出';

test.each<[string, unknown, readonly (readonly [id: string, seq: number, text: string])[]]>([
  ['words', '首屏 2 秒内打开', [['criterion-1', 1, '首屏 2 秒内打开']]],
  ['a number', '3', [['criterion-1', 1, '3']]],
  [
    'a list with a blank in it',
    '["甲"," ","丙"]',
    [
      ['criterion-1', 1, '甲'],
      ['criterion-3', 3, '丙'],
    ],
  ],
  ['rows under a name', { acceptanceChecks: [{ key: 'a', criterion: '甲' }] }, [['a', 1, '甲']]],
  ['a name with its value', '{"格式":"分层 PSD"}', [['criterion-1', 1, '格式：分层 PSD']]],
  ['nothing', undefined, [['criterion-1', 1, fallback]]],
])('criteria may be %s', (_name, raw, criteria) => {
  expect(parseAcceptanceCriteria(raw, fallback)).toEqual(criteria.map(([id, seq, text]) => ({ id, seq, text, status: 'pending' })));
});

test.each([
  ['too many', Array.from({ length: 101 }, () => '甲')],
  [
    'alike',
    [
      { id: 'a', text: '甲' },
      { id: 'a', text: '乙' },
    ],
  ],
])('criteria that are %s open no controller', (_name, raw) => {
  expect(() => parseAcceptanceCriteria(raw, fallback)).toThrow('验收标准编号或数量无效');
});
