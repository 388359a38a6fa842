/*
 * Renders the order panel in a memory router against canned answers and checks what a buyer reads:
 * the wording of the cards, the paging and the error text.
 */
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { MemoryRouter } from 'react-router';
import { beforeEach, expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { AgentServicePanel } from './AgentServicePanel.tsx';

// Each test starts with a signed-in user.
beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '1001' }));

test('orders and appointments stand in one list, each with its own words and ways on', async () => {
  // The last two rows share the id 2 and differ in business type, so an id alone does not tell
  // rows apart. The first is both paid and refunded, and the refund is what shows.
  const list = [
    { id: '1', businessType: 'aiagent_service_order', title: '走查', orderStatus: 'paid', refundStatus: 'refunded', paymentAmount: 500 },
    { id: '2', businessType: 'capability', title: '评审', orderStatus: 'CONFIRMED', listingId: '9' },
    { id: '2', businessType: 'other', title: '翻译', orderStatus: 'completed' },
  ];
  // The total of 13 is more than the rows sent, so the panel has to offer a second page.
  const calls = serve(() => json({ code: 0, data: { list, total: 13 } }));
  render(<AgentServicePanel onMarket={() => undefined} />, { wrapper: MemoryRouter });
  const cards = (await screen.findAllByRole('article')).map(({ textContent }) => textContent);
  expect(cards[0]).toMatch(/已全额退款.*实付 ¥500进入调用/);
  expect(cards[1]).toMatch(/履约中.*实付 ¥0再次选用（新需求）查看原服务订单/);
  expect(cards[2]).not.toContain('再次选用');
  await userEvent.click(screen.getByRole('button', { name: '下一页' }));
  await screen.findByText('2 / 2');
  // The last request must ask for page 2; a changed page label alone would not prove that.
  expect(calls.at(-1)?.query.get('pageNo')).toBe('2');
});

test('a list that cannot be read is not called empty', async () => {
  serve(() => json({ code: 500, msg: '系统繁忙' }));
  render(<AgentServicePanel onMarket={() => undefined} />, { wrapper: MemoryRouter });
  await screen.findByText('系统繁忙，请点击刷新重试。');
  // Checked after the error text has appeared, so the read is over by then. `queryByText` gives
  // null where `getByText` would throw.
  expect(screen.queryByText('还没有购买智能体服务')).toBeNull();
});
