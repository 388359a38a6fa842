import { expect, test } from 'vitest';
import { RequestError } from '#web/shared/api/requestError.ts';
import { commandErrorText } from './commandErrorText.ts';

test.each([
  ['a newer state', new RequestError('任务已被领取', { code: 409 }), '下架未生效：任务已被领取。页面状态已刷新，请按最新状态重试。'],
  [
    'a newer state, in a whole sentence',
    new RequestError('任务已被领取。', { code: 409 }),
    '下架未生效：任务已被领取。页面状态已刷新，请按最新状态重试。',
  ],
  ['any other refusal', new RequestError('无权操作', { code: 403 }), '下架未完成：无权操作'],
  ['a failure without words', undefined, '下架未完成：下架请求失败'],
])('%s', (_name, failure, text) => {
  expect(commandErrorText(failure, '下架')).toBe(text);
});
