import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { composerOf } from './composerController.ts';
import { UnsentMark } from './UnsentMark.tsx';

test('what failed without a network goes out once it is back, also from another page, and what is being written stays', async () => {
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '10086' });
  const composer = composerOf('61');
  const { unmount } = render(<UnsentMark conversationId="61" />);
  serve(() => Promise.reject(new TypeError()));
  composer.edit({ text: '在路上了' });
  await act(composer.send);
  screen.getByText('[未发送]');
  unmount();

  const calls = serve(() => json({ code: 0, data: { messageId: 9 } }));
  composer.edit({ text: '还有' });
  fireEvent(window, new Event('online'));
  await expect.poll(() => composer.getState().outgoing).toEqual([]);
  expect(calls.map(({ body }) => JSON.parse(body).content)).toEqual(['在路上了']);
  render(<UnsentMark conversationId="61" />);
  expect(screen.queryByText('[未发送]')).toBeNull();
  expect(composer.getState().draft.text).toBe('还有');
});

test('whoever has gone on learns that the file behind their message did not go up', async () => {
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '10086' });
  render(<UnsentMark conversationId="62" />);
  await act(() => composerOf('62').attach([new File([], '合同.txt')]));
  screen.getByText('[未发送]');
});
