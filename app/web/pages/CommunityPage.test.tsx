import { act, render, screen, waitForElementToBeRemoved } from '@testing-library/react';
import { BrowserRouter } from 'react-router';
import { expect, test } from 'vitest';
import { goTo } from '#web/shared/navigation/sections.ts';
import { announceNoticeArrived } from '#web/shared/navigation/unreadChanged.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import CommunityPage from './CommunityPage.tsx';

/** Opens the page in a new tab, on a service that answers each list by the last part of its path. */
function open(address: string, answer: (list: string) => object) {
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' });
  serve(({ path }) => json({ code: 0, data: { list: [answer(path.split('/').at(-1) ?? '')] } }));
  history.replaceState(null, '', address);
  render(
    <BrowserRouter>
      <CommunityPage />
    </BrowserRouter>,
  );
}

test.each(['mine', 'comments'])('the way from %s to everything shows none of one’s own entries there', async (view) => {
  open(`/community?view=${view}`, (list) => ({ id: list.length, content: list === 'feed' ? '大家的' : '我的' }));
  await screen.findByText('我的');
  act(() => goTo('/community'));
  await screen.findByText('大家的');
  expect(screen.queryByText('我的')).toBeNull();
});

test('one’s own post is shown as approved once a notice says so', async () => {
  let status = 'pending_review';
  open('/community?view=mine', () => ({ id: 5, content: '我的', status, author: { userId: 7 } }));
  await screen.findByText('撤回审核');
  status = 'published';
  announceNoticeArrived();
  await waitForElementToBeRemoved(() => screen.queryByText('撤回审核'));
});
