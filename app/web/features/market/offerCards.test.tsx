import { render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { expect, test } from 'vitest';
import { liveCatalog } from '#web/live/catalog/liveCatalog.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { AgentServiceCard } from './agents/AgentServiceCard.tsx';
import { OfferedAgents } from './agents/OfferedAgents.tsx';
import { CapabilityColumns } from './capabilities/CapabilityColumns.tsx';

const reason = '服务方案完善后可预约';

// A missing price blocks the booking even when bookable is set, and only then is the reason given.
// A capability that is closed but priced has its button disabled without a reason.
test.each([
  ['with a price, open for bookings', { referencePrice: 300, marketPriceUnit: 'hour', bookable: true }, '¥300/小时', [false, '', false]],
  ['with a price, closed', { referencePrice: 300, marketPriceUnit: 'package' }, '¥300一包', [true, '', false]],
  ['without a price', { bookable: true }, '价格待定', [true, reason, true]],
])('a capability %s', (_name, row, price, booking) => {
  const card = liveCatalog.capability({ id: 5, ...row });
  render(<CapabilityColumns items={[card]} onOpen={() => undefined} />, { wrapper: MemoryRouter });
  const { disabled, title } = screen.getByRole<HTMLButtonElement>('button', { name: /^预约：/ });
  expect(screen.getByText(price)).toBeTruthy();
  // The reason is looked for twice: as the button's title and as visible text on the card.
  expect([disabled, title, screen.queryByText(reason) !== null]).toEqual(booking);
});

test('a capability is rated once somebody has rated it', () => {
  const cards = [{ ratingCount: 2, ratingAvg: 4.25 }, { ratingCount: 0, ratingAvg: 0 }, { deliveredCount: 0 }];
  const items = cards.map((row, id) => liveCatalog.capability({ id: id + 1, ...row }));
  render(<CapabilityColumns items={items} onOpen={() => undefined} />, { wrapper: MemoryRouter });
  const factsOf = (card: HTMLElement) => card.querySelector('dl')?.textContent;
  // An average of 4.25 is shown as 4.3, and no ratings as 暂无. A delivered count of 0 reads 0 次,
  // while an absent one is a dash, so zero and unknown stay apart.
  expect(screen.getAllByRole('article').map(factsOf)).toEqual(['交付—评分4.3类型—', '交付—评分暂无类型—', '交付0 次评分暂无类型—']);
});

// The second case has a quote time of 0 hours, which must not appear as a promise; the slow
// response is shown in its place.
test.each([
  ['that has said nothing', {}, ['待定 起', '已交付—均价—', '', false]],
  ['that is slow', { slowResponse: 1, quoteSlaHours: 0, completedServiceCount: 0 }, ['待定 起', '已交付0均价—', '响应较慢', false]],
  [
    'with all that can be said',
    { priceFloorAmount: 1200, quoteSlaHours: 24, historicalAveragePrice: 90, publicSamples: [{ url: '/a.png' }] },
    ['¥1,200 起', '已交付—均价¥90', '24 小时内报价 · 超时自动关闭', true],
  ],
])('an agent %s', (_name, row, [price, history, response, hasSamples]) => {
  render(<AgentServiceCard item={liveCatalog.agent({ id: 5, ...row })} />, { wrapper: MemoryRouter });
  const card = screen.getByRole('article');
  expect(card.textContent).toContain(price);
  expect(card.textContent).toContain(history);
  // The footer is compared as a whole, so an agent that has said nothing about its response must
  // leave no text behind the dash.
  expect(card.querySelector('footer')?.textContent).toBe(`卖家离线执行智能体：—${response}`);
  expect(screen.queryByRole('region', { name: '交付样本' }) !== null).toBe(hasSamples);
});

test('the own service is not offered to its seller', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '5' });
  const list = [
    { id: 8, title: '走查' },
    { id: 9, title: '翻译' },
  ];
  // The listingId 9 is what ties this record to the market row 9; its own id 3 matches neither
  // row.
  const own = [{ id: 3, listingId: 9 }];
  // Only the request for the user's own agents ends in agent/page, as the market's path ends in
  // market/page.
  serve(({ path }) => json({ code: 0, data: path.endsWith('agent/page') ? { list: own, total: 1 } : { list, total: 2 } }));
  render(<OfferedAgents />, { wrapper: MemoryRouter });
  // This button needs both answers, the title from the market and the ownership from the own list,
  // so the count below is not taken too early.
  await screen.findByRole('button', { name: '查看我的服务：翻译' });
  // Of the two services only number 8 can still be rented.
  expect(screen.getAllByRole('button', { name: /^租用/ })).toHaveLength(1);
});
