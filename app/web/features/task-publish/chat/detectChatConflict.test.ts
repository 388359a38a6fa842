import { expect, test } from 'vitest';
import { detectChatConflict } from './detectChatConflict.ts';

test.each([
  ['如果预算改成¥5000，工期缩短到10天', ['预算：5000元，工期：10天']],
  ['如果预算改成¥10,000', ['预算：10000元']],
  ['假设工期改为 7 天，预算3000元或者5000元', ['工期：7天']],
  ['假设预算3000元或者5000元', []],
  ['预算是3000元还是5000元', ['预算：3000元', '预算：5000元']],
])('"%s" is asked about', (text, messages) => {
  const conflict = detectChatConflict(text);
  expect(conflict?.choices.map(({ message }) => message)).toEqual(messages);
  // What is offered can be sent.
  expect(messages.filter(detectChatConflict)).toEqual([]);
});

test.each(['如果用户未登录，跳转登录页', '预算3000元，报价3,000元', '报价3000元还是5000元', '预算 12800 元，两周内完成', '如果工期0天'])(
  '"%s" goes to the assistant',
  (text) => {
    expect(detectChatConflict(text)).toBeUndefined();
  },
);
