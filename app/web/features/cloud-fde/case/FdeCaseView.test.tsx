import { render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import FdeCaseView from './FdeCaseView.tsx';

test.each([
  ['active', 0, '4,900 积分'],
  ['completed', 2_000, '2,000 积分'],
])('the price of a case that is %s is what was agreed on, or what was charged in the end', async (state, charge_points, price) => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  const quote_json = { plan: '统一列名', servicePoints: 4_900 };
  serve(() => json({ code: 0, data: { id: '5', version: 1, state, isOwner: true, quote_json, charge_points } }));
  render(<FdeCaseView caseId="5" onLeave={() => undefined} />, { wrapper: MemoryRouter });
  const label = await screen.findByText('服务费');
  expect(label.parentElement?.textContent).toBe(`服务费${price}`);
});
