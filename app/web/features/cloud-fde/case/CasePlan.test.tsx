import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { MemoryRouter } from 'react-router';
import { expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { CasePlan, UnsentPlan } from './CasePlan.tsx';
import { fdeCaseControllerOf } from './fdeCaseController.ts';

test('whoever lets a team pay is led to the points of that team', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  const accounts = [{ id: 512, type: 'team', name: '屿合设计', canManage: true }];
  const row = { id: '5', version: 1, state: 'quoted', isOwner: true, quote_json: { plan: '统一列名', servicePoints: 4_900 } };
  serve(({ path }) => json({ code: 0, data: path.includes('/billing/') ? { accounts } : row }));
  const controller = fdeCaseControllerOf('5');
  const seen = await controller.refresh();
  if (!seen?.quote) throw new Error('nothing was read');
  render(<CasePlan controller={controller} seen={seen} quote={seen.quote} />, { wrapper: MemoryRouter });
  const shop = () => screen.getByRole('link', { name: '购买消费积分' }).getAttribute('href');
  expect(shop()).toBe('/cloud-fde?view=earnings');
  await screen.findByRole('option', { name: '屿合设计 · 团队购买积分' });
  await userEvent.selectOptions(screen.getByRole('combobox'), '512');
  expect(shop()).toBe('/billing?view=plans&accountId=512');
});

test('a plan that was being written when the case ended can still be copied, and one that was submitted is no such', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  const written = { plan: '统一列名', acceptance: '两周无差异' };
  const row = { id: '6', version: 1, state: 'cancelled', isProvider: true, quote_json: written };
  serve(() => json({ code: 0, data: row }));
  const controller = fdeCaseControllerOf('6');
  controller.edit(written);
  await controller.refresh();
  render(<UnsentPlan controller={controller} />);
  expect(screen.queryByText(/两周无差异/)).toBeNull();
  row.quote_json = { ...written, acceptance: '一周无差异' };
  await controller.refresh();
  await screen.findByText('两周无差异');
  await userEvent.click(screen.getByRole('button', { name: '不再保留' }));
  expect(screen.queryByText(/两周无差异/)).toBeNull();
});
