import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { expect, test } from 'vitest';
import { AuthProvider } from '#web/features/auth/AuthProvider.tsx';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import TaskCommunicationPage from './TaskCommunicationPage.tsx';

function open(userId: string) {
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId });
  const { unmount } = render(
    <MemoryRouter initialEntries={['/friends/add?userId=5']}>
      <AuthProvider>
        <TaskCommunicationPage />
      </AuthProvider>
    </MemoryRouter>,
  );
  return { leave: unmount, field: screen.getByLabelText<HTMLTextAreaElement>('验证消息') };
}

test('what is written to a publisher waits until it is sent, for its writer alone', async () => {
  const usual = '你好，想和你沟通一下任务。';
  serve(() => json({ code: 0, data: [] }));
  const first = open('7');
  expect(first.field.value).toBe(usual);
  fireEvent.change(first.field, { target: { value: '我做过三个类似的看板' } });
  first.leave();

  const other = open('8');
  expect(other.field.value).toBe(usual);
  other.leave();

  const again = open('7');
  expect(again.field.value).toBe('我做过三个类似的看板');
  await waitFor(() => expect(screen.getByRole('button', { name: '发送好友申请' })).toHaveProperty('disabled', false));
  fireEvent.click(screen.getByRole('button', { name: '发送好友申请' }));
  await screen.findByRole('button', { name: '已发送好友申请' });
  again.leave();
  expect(open('7').field.value).toBe(usual);
});
