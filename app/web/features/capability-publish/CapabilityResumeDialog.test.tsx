import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { createMemoryRouter, RouterProvider } from 'react-router';
import { expect, test, vi } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { CapabilityResumeDialog } from './CapabilityResumeDialog.tsx';
import { capabilityConversationHasContent, toCapabilitySession } from './capabilityRecords.ts';

const begun = { sessionId: '5', publishRevision: 3, snapshot: { capabilityName: '官网设计' } };

function openDialog(active: object | null, start: () => Response = () => json({ code: 0, data: { sessionId: '6' } })) {
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' });
  const calls = serve(({ method }) => (method === 'GET' ? json({ code: 0, data: active }) : start()));
  const onClose = vi.fn();
  const router = createMemoryRouter([{ path: '*', element: <CapabilityResumeDialog onClose={onClose} /> }]);
  render(<RouterProvider router={router} />);
  const place = () => router.state.location.pathname + router.state.location.search;
  return { calls, onClose, place };
}

test.each([
  ['nothing', null],
  ['an empty conversation', { sessionId: '5', snapshot: {}, messages: [{ role: 'user', content: ' ' }] }],
])('with %s to go on with, the assistant opens at once', async (_name, active) => {
  const { onClose, place } = openDialog(active);
  await waitFor(() => expect(onClose).toHaveBeenCalled());
  expect([place(), screen.queryByRole('dialog')]).toEqual(['/capabilities/publish/chat', null]);
});

test('a new card takes the place of one that was never saved', async () => {
  const { calls, place } = openDialog(begun);
  fireEvent.click(await screen.findByRole('button', { name: '重新发起' }));
  await waitFor(() => expect(place()).toBe('/capabilities/publish/chat?sessionId=6'));
  expect(JSON.parse(calls.at(-1)?.body ?? '')).toEqual({
    resume: false,
    expectedActiveSessionId: '5',
    expectedRevision: 3,
    replaceUnsaved: true,
    sourceChannel: 'telvaro-web',
  });
});

test('after a new beginning that failed nothing can be chosen before it is looked up', async () => {
  const { place } = openDialog(begun, () => json({ code: 0, data: {} }));
  fireEvent.click(await screen.findByRole('button', { name: '重新发起' }));
  await screen.findByText('未能确认发布会话，请重新读取。');
  expect(screen.queryByRole('button', { name: '继续上次' })).toBeNull();
  fireEvent.click(screen.getAllByRole('button', { name: '重新读取' })[0]!);
  fireEvent.click(await screen.findByRole('button', { name: '继续上次' }));
  await waitFor(() => expect(place()).toBe('/capabilities/publish/chat?sessionId=5'));
});

test.each([
  [{ id: '5', capabilityEditable: false }, true],
  [{ sessionId: '5', snapshot: { composition: { nodes: 1 } } }, true],
  [{ sessionId: '5', snapshot: { servicePackage: [1], tags: [] } }, false],
  [{ sessionId: '5', messages: [{ messageRole: ' USER ', content: '你好' }] }, true],
  [{ snapshot: { capabilityName: '官网设计' } }, false],
])('%o is worth going on with: %s', (row, isWorth) => {
  expect(capabilityConversationHasContent(toCapabilitySession(row))).toBe(isWorth);
});
