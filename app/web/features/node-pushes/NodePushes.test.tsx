import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { beforeEach, expect, test } from 'vitest';
import { announceNoticeArrived } from '#web/shared/navigation/unreadChanged.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { NodePushes } from './NodePushes.tsx';

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' }));

const offered = [1, 2].map((id) => ({ id, pushStatus: 'pending', nodeTitle: `节点 ${id}` }));
const open = (pending = offered) => {
  serve(({ method, query }) =>
    json(method === 'POST' ? { code: 409 } : { code: 0, data: { list: query.get('status')?.includes('pending') ? pending : [] } }),
  );
  render(<NodePushes />, { wrapper: MemoryRouter });
};
const buttonsOf = (name: string) => screen.findAllByRole('button', { name });

test('a reason that is being written waits for its writer, for each node its own', async () => {
  const openReason = async (at: number) => {
    cleanup();
    open();
    fireEvent.click((await buttonsOf('拒绝'))[at] as HTMLElement);
    return screen.getByLabelText<HTMLInputElement>('拒绝理由');
  };
  fireEvent.change(await openReason(0), { target: { value: '这周排满了' } });
  expect((await openReason(1)).value).toBe('');
  expect((await openReason(0)).value).toBe('这周排满了');
  fireEvent.click(screen.getByRole('button', { name: '取消' }));
  expect((await openReason(0)).value).toBe('');
});

test('a double click takes no second node, though its button has moved up meanwhile', async () => {
  open();
  const [first, second] = await buttonsOf('接受并领取节点');
  fireEvent.click(first as HTMLElement, { detail: 1 });
  fireEvent.click(second as HTMLElement, { detail: 2 });
  expect(screen.getAllByRole('button', { name: '处理中' })).toHaveLength(1);
});

test('a node that is offered while somebody looks at the others joins them', async () => {
  const pending = [...offered];
  open(pending);
  await buttonsOf('拒绝');
  pending.unshift({ id: 3, pushStatus: 'pending', nodeTitle: '节点 3' });
  act(announceNoticeArrived);
  await screen.findByText('节点 3');
});
