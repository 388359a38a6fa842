/*
 * Renders the detail panel from raw service answers, passed through the real converters, and
 * checks what a viewer is offered and told. The first table compares the buttons of a group with
 * those of a conversation of two. The second changes a member's role and gives separate answers to
 * the change and to the read after it, since the outcome shown depends on both.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { beforeEach, expect, test, vi } from 'vitest';
import type { DetailPanelActions } from '#web/features/messaging/actions/conversationActions.ts';
import { toConversationDetail, toConversationList } from '#web/features/messaging/conversations.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { BusinessDialogHost } from '#web/shared/ui/dialogs/BusinessDialogHost.tsx';
import { json, serve } from '#web/testService.ts';
import { ConversationDetailPanel } from './ConversationDetailPanel.tsx';

type Answer = () => Response | Promise<Response>;

/**
 * Builds a function instead of a response, so that every request gets a fresh one; a response body
 * can be read only once.
 */
const data = (value: unknown) => () => json({ code: 0, data: value });
/**
 * Rejects the way `fetch` does when no answer arrives, as opposed to an answer that refuses.
 */
const lost = () => Promise.reject(new TypeError('Failed to fetch'));

/**
 * The viewer, 10, owns the group and has both rights; only the role of the other member varies.
 */
const groupOf = (role: string) => ({
  bridgeType: 'group',
  viewerUserId: 10,
  viewerRole: 'owner',
  groupCapabilities: { manageRoles: true, removeMembers: true },
  members: [
    { userId: 10, nickname: '林沐', role: 'owner' },
    { userId: 20, nickname: '陈屿', role },
  ],
});

/**
 * Hands out a new mock for whichever action is read, so the actions need not be listed. As each
 * read gives another mock, calls cannot be checked through it.
 */
const actions = new Proxy({} as DetailPanelActions, { get: () => vi.fn() });

function draw(answer: object, type = 'group') {
  // The ids go in as numbers and come out as text, which is why the blocked user below is given as
  // '20'.
  const detail = toConversationDetail(answer, toConversationList([{ id: 5, title: '原型小组', type }])[0]!);
  render(
    <MemoryRouter>
      <ConversationDetailPanel
        detail={detail}
        reports={[]}
        reportsLoading={false}
        reportsError=""
        pushPreference={undefined}
        blockedUserIds={['20']}
        busyAction=""
        error=""
        actions={actions}
        onClose={vi.fn()}
      />
      <BusinessDialogHost />
    </MemoryRouter>,
  );
}

/**
 * The async `act` lets the updates that follow a click settle before the next button is looked up.
 */
const press = (name: string | RegExp) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));

beforeEach(() => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '10' }));

// The type "friend" matches no kind pattern and so becomes `direct`. User 20 is blocked in `draw`,
// hence the offer to unblock rather than to block.
test.each([
  ['a group offers what concerns its members', 'group', groupOf('member'), ['角色', '转让群主', '移出', '举报群聊', '退出群聊']],
  ['a conversation of two offers what concerns the other one', 'friend', { members: [{ userId: 20 }] }, ['解除屏蔽', '举报用户']],
])('%s', (_name, type, answer, offered) => {
  draw(answer, type);
  const all = ['角色', '转让群主', '移出', '解除屏蔽', '举报用户', '举报群聊', '退出群聊'];
  // Filtering the fixed list makes the comparison independent of where the buttons stand on the
  // page.
  expect(all.filter((name) => screen.queryByRole('button', { name }))).toEqual(offered);
});

const unread = '操作已返回，详情读取失败，请刷新确认当前状态';

// The read decides over the change: a lost answer still counts as success once the read shows the
// new role. A different role, an invalid result, a failed read or a refusal leaves the picker
// open.
test.each<[string, Answer, Answer, string, string, boolean]>([
  // what happens, the answer to the change, the answer to the read after it, what is said, the role shown, whether one can choose again
  ['a changed role', data(true), data(groupOf('Admin')), '群角色已按服务端回读更新', '管理员', false],
  ['a changed role whose answer was lost', lost, data(groupOf('admin')), '群角色已按服务端回读更新', '管理员', false],
  ['a role that others changed meanwhile', data(true), data(groupOf('moderator')), '角色未读回，请刷新确认', '协管员', true],
  ['a change without a result', data(false), data(groupOf('member')), '操作未返回有效结果，请刷新确认', '成员', true],
  ['a change that cannot be read', data(true), lost, unread, '成员', true],
  ['a refusal', () => json({ code: 403, msg: '没有权限' }), lost, '没有权限', '成员', true],
])('%s is told as the service has it', async (_name, change, read, text, role, canChoose) => {
  // Only the change is a POST, so the method is enough to tell the two requests apart.
  serve(({ method }) => (method === 'POST' ? change : read)());
  draw(groupOf('member'));
  await press('角色');
  await press('管理员');
  await press('确认');
  await screen.findByText(text);
  expect(screen.getByText('陈屿').parentElement?.querySelector('small')?.textContent).toBe(role);
  // A `fieldset` has the role `group`, so this finds the open role picker by its label.
  expect(screen.queryAllByRole('group', { name: '设置 陈屿 的角色' })).toHaveLength(canChoose ? 1 : 0);
});
