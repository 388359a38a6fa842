/*
 * Compares the terms read from a package with those of the booking made from it, by way of
 * `promisedIn` and `changedTerms`. The package side is sent through JSON first, as `changedTerms`
 * may get it out of storage. The first table expects no difference at all, the second exactly one
 * changed term for each row.
 */
import { expect, test } from 'vitest';
import { changedTerms, promisedIn } from './promisedTerms.ts';

/** Of a package that was read, and the terms of the booking that was made of it. */
const changesOf = (read: object, booked: object) =>
  changedTerms(JSON.parse(JSON.stringify(promisedIn('package', { ...read }))), promisedIn('booking', { ...booked }));

// Each pair is written differently but comes to the same after reading. A field that one side
// lacks, or a period of 0 days, gives no term and so nothing to compare. The 50 and the 20
// revisions both end at the cap `mostRevisions`, so this row holds only while the cap is not above
// 20.
test.each([
  ['numbers as text', { deliveryDays: '7', revisionCount: '2.0' }, { deliveryDays: 7, revisionLimit: 2 }],
  ['what the booking leaves out', { deliveryDays: 5, revisionCount: 2, deliverableJson: '["样稿"]' }, { exclusions: null }],
  ['what the package leaves out', {}, { deliveryDays: 7, deliveryDaysDefaulted: true, revisionLimit: 0, deliverables: ['样稿'] }],
  ['no period, in numbers', { deliveryDays: 0 }, { deliveryDays: 7 }],
  ['more revisions than a package can have', { revisionCount: 50 }, { revisionLimit: 20 }],
  ['a sorted list', { deliverableJson: '["终稿","样稿"]' }, { deliverables: ['样稿', '终稿'] }],
  ['a list as numbered lines', { acceptanceJson: '["样稿 3 页","终稿"]' }, { acceptanceCriteria: '1. 样稿3页\r\n2. 终稿\r\n' }],
  ['a list of records', { requirementJson: '["品牌手册"]' }, { buyerRequirements: { items: [{ title: '品牌手册 ' }] } }],
  ['nothing, said by both', { exclusionJson: '[]' }, { exclusions: [] }],
  ['other line ends', { packageDesc: '两轮沟通\n一次交付' }, { packageDesc: ' 两轮沟通\r\n一次交付' }],
])('the same terms differ in nothing: %s', (_name, read, booked) => expect(changesOf(read, booked)).toEqual([]));

// A row that names only the term accepts whatever texts stand before and after.
// `deliveryDaysDefaulted` does not excuse a change: 3 days against a defaulted 7 is still
// reported. Blanks are dropped in the comparison but digits are kept, so swapped page counts are
// found.
test.each([
  ['a longer wait', { deliveryDays: 7 }, { deliveryDays: '60' }, ['交付天数', '7 天', '60 天']],
  ['a period that was taken back', { deliveryDays: 3 }, { deliveryDays: 7, deliveryDaysDefaulted: true }, ['交付天数', '3 天', '7 天']],
  ['no revision any more', { revisionCount: 2 }, { revisionLimit: 0 }, ['可修改次数', '2 次', '0 次']],
  ['a price for an hour', { priceUnit: 'package' }, { priceUnit: 'hour' }, ['计价方式', '按服务包', '按小时']],
  ['less to be had', { deliverableJson: '["样稿","终稿"]' }, { deliverables: ['样稿'] }, ['交付物', '样稿；终稿', '样稿']],
  [
    'numbers that change places',
    { deliverableJson: '["样稿 3 页","终稿 5 页"]' },
    { deliverables: ['样稿 5 页', '终稿 3 页'] },
    ['交付物'],
  ],
  ['the first exclusion', { exclusionJson: '[]' }, { exclusions: ['源文件'] }, ['不包含', '无', '源文件']],
  ['nothing left to check', { acceptanceJson: '["逐条有位置"]' }, { acceptanceCriteria: [] }, ['验收标准', '逐条有位置', '无']],
])('other terms are told with what was read: %s', (_name, read, booked, [name, before, now]) =>
  expect(changesOf(read, booked)).toEqual([{ name, before: before ?? expect.anything(), now: now ?? expect.anything() }]),
);
