import { render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { expect, test } from 'vitest';
import { json, serve } from '#web/testService.ts';
import NotificationsPage from './NotificationsPage.tsx';

test.each([
  ['that has none says so', { code: 0, data: { list: [], total: 0 } }, '共 0 条，未读 0 条。', 1],
  ['that could not be read is not called empty', { code: 500, msg: '服务繁忙' }, '服务繁忙', 0],
])('a list %s', async (_name, answer, text, emptyNotes) => {
  serve(({ path }) => json(path.endsWith('page') ? answer : { code: 0, data: { unreadCount: 0 } }));
  render(<NotificationsPage />, { wrapper: MemoryRouter });
  await screen.findByText(text);
  expect(screen.queryAllByText(/暂无站内通知|共 0 条/)).toHaveLength(2 * emptyNotes);
});
