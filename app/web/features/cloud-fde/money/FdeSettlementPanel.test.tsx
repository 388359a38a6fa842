import { render, screen } from '@testing-library/react';
import { useState } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { toFdeCase, toFdeHome } from '#web/features/cloud-fde/fdeRecords.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { FdeCaseSettlementPreview, FdeEarningsPanel, FdeFundingAccountSelect } from './FdeSettlementPanel.tsx';

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' }));

const quotePreview = { chargePoints: 4_900, providerPoints: 4_200, platformPoints: 700 };
const settled = { netChargePoints: 4_200, providerNetPoints: 3_600, platformNetPoints: 600, refundedPoints: 700 };

test.each([
  ['a plan that waits for its client', { state: 'quoted', quotePreview }, ['待确认服务费4,900积分\u00a0· ¥49', '验收后计算']],
  ['a plan without a split', { state: 'quoted', ...settled }, ['服务净扣费4,200积分\u00a0· ¥42']],
  ['a case under way', { state: 'active', quotePreview }, ['服务净扣费—积分\u00a0· —']],
  [
    'a settled case',
    { state: 'completed', quotePreview, ...settled, releaseAt: '2025-09-19 10:00:00' },
    ['服务净扣费4,200积分\u00a0· ¥42', '预计收益释放：2025-09-19', '本单已退 700 积分'],
  ],
])('the split of %s', async (_name, data, texts) => {
  serve(() => json({ code: 0, data }));
  render(<FdeCaseSettlementPreview seen={toFdeCase({ id: 5, version: 1 })} />);
  await screen.findByText('平台净应得');
  const { textContent } = screen.getByRole('region', { name: '订单分账与释放预览' });
  for (const text of texts) expect(textContent).toContain(text);
});

const accounts = [
  { id: 1, type: 'team', name: '屿合设计', canManage: true },
  { id: 2, type: 'team', name: '别人的团队', canManage: false },
  { id: 3, type: 'personal', name: '林沐', canManage: true },
];

/** A choice that was made earlier, and kept. */
function KeptChoice({ chosen }: { readonly chosen: string }) {
  const [value, setValue] = useState(chosen);
  return (
    <>
      <FdeFundingAccountSelect value={value} disabled={false} onChange={setValue} />
      <output>{value || '本人'}</output>
    </>
  );
}

test.each([
  ['a team that the user manages', '1', () => json({ code: 0, data: { accounts } }), '1'],
  ['a team that the user no longer manages', '2', () => json({ code: 0, data: { accounts } }), '本人'],
  ['a team that cannot be seen', '1', () => json({ code: 500, msg: '系统异常' }), '本人'],
])('%s pays only behind its own name', async (_name, chosen, answer, payer) => {
  serve(answer);
  render(<KeptChoice chosen={chosen} />);
  await (payer === '本人' ? screen.findByText('本人') : screen.findByRole('option', { name: '屿合设计 · 团队购买积分' }));
  expect(screen.getByRole('status').textContent).toBe(payer);
  expect(screen.getByRole<HTMLSelectElement>('combobox').value).toBe(payer === '本人' ? '' : payer);
  expect(screen.queryByRole('option', { name: /别人的团队|林沐/ })).toBeNull();
});

test('while a refund is under review nobody is told that an accepted case is paid out after its acceptance', async () => {
  const list = [{ case_id: 5, provider_net_points: 3_920, provider_pending_points: 3_920 }];
  serve(({ path }) => json({ code: 0, data: path.endsWith('/settlements') ? { summary: { heldPoints: 3_920 }, list } : settled }));
  render(
    <>
      <FdeCaseSettlementPreview seen={toFdeCase({ id: 5, version: 1, refund_pending_id: 8 })} />
      <FdeEarningsPanel points={toFdeHome({}).points} />
    </>,
  );
  expect(await screen.findAllByText(/退款审核后计算/)).toHaveLength(2);
});

test('what was owed is gone from the earnings as soon as it is paid back', async () => {
  let owed = 3_200;
  serve(() => json({ code: 0, data: { summary: { refundDebtPoints: owed } } }));
  const points = () => toFdeHome({ points: { refund_debt: owed } }).points;
  const { rerender } = render(<FdeEarningsPanel points={points()} />);
  await screen.findByText('3,200');
  owed = 0;
  rerender(<FdeEarningsPanel points={points()} />);
  expect(await screen.findByText('0')).toBeDefined();
});
