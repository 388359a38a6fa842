/*
 * Takes labels through all steps at once: type or archive mark, then topic and time, then id.
 */
import { expect, test } from 'vitest';
import { toConversationList } from '#web/features/messaging/conversations.ts';
import { agentConversationLabels } from './agentConversationLabels.ts';

test('labels that would be the same are told apart by topic and time, and at last by the id', () => {
  const conversations = toConversationList([
    { id: 1, title: '陈屿' },
    { id: 2, title: '任务群', archived: true },
    { id: 3, title: '任务群', lastMsgContent: '术语以共享表格  第三版为准，先自查一遍', updateTime: '10:00' },
    { id: 4, title: '任务群', updateTime: '10:00' },
    { id: 5, title: '任务群', updateTime: '10:00' },
    { id: 6, title: '公告', readOnly: true },
  ]);
  // The archived group is unique after the first step. Of the three others called 任务群, 3 has a
  // topic, cut after 16 characters, while 4 and 5 still agree at 10:00 and get their ids. The
  // read-only 6 is left out.
  const labels = agentConversationLabels(conversations, { typeLabel: ({ id }) => (id === '1' ? '联系人' : ''), timeLabel: (time) => time });
  expect(labels).toEqual([
    { id: '1', label: '陈屿 · 联系人' },
    { id: '2', label: '任务群 · 已归档' },
    { id: '3', label: '任务群 · 术语以共享表格 第三版为准，先自… · 10:00' },
    { id: '4', label: '任务群 · 10:00 · #4' },
    { id: '5', label: '任务群 · 10:00 · #5' },
  ]);
});
