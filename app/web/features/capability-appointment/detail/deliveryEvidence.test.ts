import { expect, test } from 'vitest';
import { readDeliveryEvidence } from './deliveryEvidence.ts';

const report = 'https://files.example/a/report.pdf';

/** Each entry in a line: its kind, its label, what it says and where it leads. */
const read = (value: unknown) =>
  readDeliveryEvidence(value).entries.map(({ kind, label, text, url }) => [kind, label, text, url].filter(Boolean).join(' '));

test.each<[string, unknown, string[]]>([
  [
    'what this client sends',
    { attachmentUrls: [report], evidenceItems: [{ type: 'note', label: '交付验证说明', value: '已在测试环境验证' }] },
    [`file report.pdf ${report}`, 'note 交付验证说明 已在测试环境验证'],
  ],
  ['an address that gets its name later', [report, { name: '走查报告', url: report }], [`file 走查报告 ${report}`]],
  ['a name that comes first', [{ name: '走查报告', url: report }, report], [`file 走查报告 ${report}`]],
  ['plain texts', ['甲', '乙'], ['note 证据 1 甲', 'note 证据 2 乙']],
  ['plain texts among attachments', { attachmentUrls: ['甲', '乙'] }, ['note 附件 1 甲', 'note 附件 2 乙']],
  ['JSON in JSON', JSON.stringify({ items: JSON.stringify([report]) }), [`file report.pdf ${report}`]],
  ['an address beside the note', { deliveryNote: '首版', url: 'https://demo.example' }, ['link demo.example https://demo.example']],
  ['an address that a text describes', { text: '演示', url: 'https://demo.example/x' }, ['link x 演示 https://demo.example/x']],
  ['a file by its size', [{ url: 'https://demo.example/1', size: 12 }], ['file 1 https://demo.example/1']],
  ['an address of another kind', [{ url: 'javascript:alert(1)' }], ['note 证据 1 javascript:alert(1)']],
  ['nesting without an end', [[[[[['太深']]]]]], []],
  ['nothing', undefined, []],
])('reads %s', (_name, value, entries) => {
  expect(read(value)).toEqual(entries);
});

const deep = '['.repeat(20_000) + ']'.repeat(20_000);

test('what cannot be read is shown as it came, unless it is empty', () => {
  const raws = [
    { foo: 1 },
    { deliveryNote: '首版' },
    '{"attachmentUrls":[],"evidenceItems":[]}',
    '[]',
    'null',
    { foo: '字'.repeat(600) },
    JSON.stringify({ attachmentUrls: [deep] }),
    { attachmentUrls: JSON.parse(deep) },
    { versionNote: '修正了导出' },
  ];
  const read = raws.map(readDeliveryEvidence);
  expect(read.map(({ unparsed }) => unparsed.length)).toEqual([9, 0, 0, 0, 0, 501, 501, 12, 0]);
  expect(read.at(-1)?.versionNote).toBe('修正了导出');
});
