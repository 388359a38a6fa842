import { render, screen, within } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { expect, test } from 'vitest';
import { HealthDeviceTruthPanel, HealthErrorLine, HealthFlowBar, HealthHeading } from './HealthUi.tsx';

test('the page of one report stands under the reports, at the end of the round', () => {
  render(
    <MemoryRouter initialEntries={['/health/reports/15']}>
      <HealthHeading eyebrow="身心健康 · 第 4 步" description="每份报告只对应一次打卡" />
      <HealthFlowBar current="report" />
      <HealthErrorLine message="" />
    </MemoryRouter>,
  );
  const tabs = within(screen.getByRole('navigation', { name: '身心健康导航' }));
  expect(tabs.getByRole('link', { current: 'page' })).toHaveProperty('textContent', '单次报告');
  const steps = within(screen.getByRole('navigation', { name: '健康闭环' })).getAllByRole('link');
  expect(steps.map(({ className }) => className)).toEqual(['is-complete', 'is-complete', 'is-complete', 'is-active']);
  expect([screen.queryByRole('alert'), screen.queryByText('仅自己可见')]).toMatchObject([null, {}]);
});

test.each([
  [undefined, '还没有读到设备状态', '查看设备与授权'],
  [{ total: 0, consented: 0, online: 0 }, '尚未绑定健康设备', '查看设备与授权'],
  [{ total: 2, consented: 1, online: 0 }, '2 台真实绑定设备', '管理设备'],
])('of the devices %j is said: %s', (truth, title, link) => {
  render(<HealthDeviceTruthPanel truth={truth} />, { wrapper: MemoryRouter });
  expect([screen.getByText(title), screen.getByRole('link', { name: link })]).toHaveLength(2);
});
