import { fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { MemoryRouter } from 'react-router';
import { beforeEach, expect, test, vi } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import HealthAssessmentPage from './HealthAssessmentPage.tsx';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2026-06-01T15:50:00Z'), toFake: ['Date'] });
  sessionStorage.clear();
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  return () => void vi.useRealTimers();
});

async function answerAll() {
  for (const name of ['恢复充分', '比较充足', '规律', '轻松', '容易专注']) await userEvent.click(screen.getByRole('radio', { name }));
  await userEvent.click(screen.getByRole('button', { name: '提交自评并生成今日计划' }));
}

test.each([
  ['was taken', true, '没有收到提交结果，但已读到今日新的自评，请核对。', '今日自评结果'],
  ['never arrived', false, '网络连接失败，请检查网络后重试', '最近一次结果'],
])('an assessment without an answer that %s', async (_name, isTaken, outcome, heading) => {
  let today: object = { todayCompleted: false, latestAssessmentId: 4, latestResult: { score: 70 } };
  serve(({ method, path }) => {
    if (method === 'GET') return json({ code: 0, data: path.endsWith('/assessment/today') ? today : {} });
    if (isTaken) today = { todayCompleted: true, latestAssessmentId: 5, score: 78 };
    throw new TypeError('Failed to fetch');
  });
  render(<HealthAssessmentPage />, { wrapper: MemoryRouter });
  await screen.findByText('70');
  await answerAll();
  await screen.findByText(outcome);
  await screen.findByRole('heading', { name: heading });
  // Another window may have sent the one that was read, and then these answers are still to be sent.
  expect(JSON.stringify(sessionStorage)).toContain('answerSleep');
});

test('what was answered yesterday is no answer for today', async () => {
  let today: object = {};
  serve(({ method }) => {
    if (method === 'POST') today = { todayCompleted: true };
    return json({ code: 0, data: today });
  });
  render(<HealthAssessmentPage />, { wrapper: MemoryRouter });
  await screen.findByText('暂无可用自评');
  await answerAll();
  await screen.findByText('自评已提交，今日计划已生成。');
  expect(screen.getByRole('radio', { name: '轻松' })).toHaveProperty('checked', true);
  today = {};
  vi.setSystemTime(Date.parse('2026-06-01T16:10:00Z'));
  fireEvent.focus(window);
  await screen.findByText('还有 5 题未选');
});
