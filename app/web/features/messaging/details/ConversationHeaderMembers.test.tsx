/*
 * Checks the member strip in the conversation header: whether members can be added, which reason
 * the button gives, and how the members are named.
 */
import { render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { toConversationDetail, toConversationList } from '#web/features/messaging/conversations.ts';
import { ConversationHeaderMembers } from './ConversationHeaderMembers.tsx';

/**
 * The second member has no nickname, so the fallback name is covered too. The kind comes from
 * `type` through the real list converter.
 */
const detailOf = (type: string, viewerRole: string) => {
  const [summary] = toConversationList([{ id: 7, title: '样稿', type }]);
  return toConversationDetail({ viewerRole, members: [{ userId: 20, nickname: '陈屿' }, { userId: 21 }] }, summary!);
};

test.each([
  ['a group', detailOf('group', 'member'), '添加成员', false],
  ['a task that the viewer runs', detailOf('task', 'Owner'), '添加成员', false],
  ['a task that somebody else runs', detailOf('task', 'member'), '当前会话不支持添加成员或你没有权限', true],
  ['a conversation that is still being read', undefined, '正在读取会话权限', true],
])('members of %s', (_name, detail, hint, disabled) => {
  // One mock serves all three handlers, since nothing is clicked.
  const ignore = vi.fn();
  render(<ConversationHeaderMembers detail={detail} busy="" onInvite={ignore} onTogglePinned={ignore} onMembers={ignore} />);
  const add = screen.getByRole<HTMLButtonElement>('button', { name: '添加成员' });
  expect([add.title, add.disabled]).toEqual([hint, disabled]);
  // The pattern is anchored to the label of member buttons, which keeps the buttons for adding and
  // pinning out.
  expect(screen.queryAllByRole('button', { name: /^查看成员：/ }).map(({ title }) => title)).toEqual(detail ? ['陈屿', '用户 #21'] : []);
});
