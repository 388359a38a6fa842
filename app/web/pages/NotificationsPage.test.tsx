/*
 * Renders the page against a served API in which paths ending in `page` give the list and the
 * others the unread count. The tests keep an empty list apart from one that could not be read,
 * read a failed one again, and follow links to see which notification is marked as read.
 */
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { MemoryRouter } from 'react-router';
import { expect, test } from 'vitest';
import { json, serve } from '#web/testService.ts';
import NotificationsPage from './NotificationsPage.tsx';

test.each([
  ['that has none says so', { code: 0, data: { list: [], total: 0 } }, '共 0 条，未读 0 条。', 1],
  ['that could not be read is not called empty', { code: 500, msg: '服务繁忙' }, '服务繁忙', 0],
])('a list %s', async (_name, answer, text, emptyNotes) => {
  // The unread count succeeds in both cases, so the list alone makes the difference.
  serve(({ path }) => json(path.endsWith('page') ? answer : { code: 0, data: { unreadCount: 0 } }));
  render(<NotificationsPage />, { wrapper: MemoryRouter });
  await screen.findByText(text);
  // An empty list matches twice, in the line with the count and in the empty note: 2 × 1. A failed
  // one must show neither: 2 × 0.
  expect(screen.queryAllByText(/暂无站内通知|共 0 条/)).toHaveLength(2 * emptyNotes);
});

test('a list that could not be read is read again where it is missing', async () => {
  const answers = [{ code: 500, msg: '服务繁忙' }];
  // The first read of the list takes the one failure out of the array; later reads find it empty
  // and get the good answer.
  serve(({ path }) => json((path.endsWith('page') && answers.pop()) || { code: 0, data: { list: [], total: 0, unreadCount: 0 } }));
  render(<NotificationsPage />, { wrapper: MemoryRouter });
  await userEvent.click(await screen.findByRole('button', { name: '重新读取' }));
  await screen.findByText('暂无站内通知');
  expect(screen.queryByText('服务繁忙')).toBeNull();
});

test('whoever goes to what a notification is about has read it', async () => {
  // Number 4 is unread and number 5 has been read, so following 5 must write nothing.
  const rows = [
    { id: 4, status: 0, noticeTitle: '预约已确认', refBizType: 'capability_appointment', refBizId: 9 },
    { id: 5, status: 1, noticeTitle: '提现已到账', refBizType: 'withdraw' },
  ];
  const calls = serve(({ path }) => json({ code: 0, data: path.endsWith('page') ? { list: rows, total: 2 } : { unreadCount: 1 } }));
  render(<NotificationsPage />, { wrapper: MemoryRouter });
  // No routes are defined, so the page stays mounted when the address changes and the second link
  // can still be pressed.
  await userEvent.click(await screen.findByRole('link', { name: '查看钱包' }));
  await userEvent.click(await screen.findByRole('link', { name: '查看预约' }));
  // Polled, because the link does not wait for its write. The exact list proves that there was a
  // single one, for number 4.
  await expect
    .poll(() => calls.filter(({ method }) => method !== 'GET').map(({ path }) => path))
    .toEqual([expect.stringContaining('/4/read')]);
});
