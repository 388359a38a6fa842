import { expect, test } from 'vitest';
import { publishStatusLabel, reviewStatusLabel, taskStatusLabel } from './statusLabels.ts';

test.each([
  ['PENDING_PAYMENT', '服务端', '待托管'],
  ['in_progress', ' 服务端 ', '服务端'],
  ['in_progress', ' ', '履约中'],
  ['review_rejected', null, '人工审核中'],
  ['accepted', null, '已完成 · 待评价'],
  ['settled_accepted', null, '已完成'],
  ['ai_decomposing', null, '草稿'],
  ['validating', null, '校验中'],
  ['abandoned', null, '已放弃'],
  ['unavailable', null, '暂不可领取'],
  ['Toasted', null, '状态待回读'],
  ['等待开工', null, '等待开工'],
  [null, null, '状态待回读'],
])('a task in state %j that the service calls %j is labelled %s', (state, serverLabel, label) => {
  expect(taskStatusLabel(state, serverLabel)).toBe(label);
});

test.each([
  [5, 3, '已发布'],
  [1, 2, '审核通过 · 待发布'],
  ['1', 4, '人工审核中'],
  [null, undefined, '草稿'],
  [7, 0, '待完善'],
  [undefined, undefined, '待完善'],
])('a capability with status %j and review status %j is labelled %s', (status, reviewStatus, label) => {
  expect(publishStatusLabel(status, reviewStatus)).toBe(label);
});

test.each([
  ['Published', '审核通过 · 已公开'],
  ['hidden', '已隐藏'],
  ['toasted', '状态待回读'],
  ['', '状态待回读'],
])('a post with review status %j is labelled %s', (status, label) => {
  expect(reviewStatusLabel(status)).toBe(label);
});
