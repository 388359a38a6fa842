import { render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { CapabilityTabBar } from './CapabilityTabBar.tsx';

test('an unknown capability tab shows the market', () => {
  render(<CapabilityTabBar tab="我的任务" onTabChange={vi.fn()} onPublish={vi.fn()} />);
  const tabs = screen.getAllByRole<HTMLButtonElement>('tab');
  expect(tabs.map((tab) => [tab.textContent, tab.tabIndex])).toEqual([
    ['能力市场', 0],
    ['我的能力卡', -1],
    ['我的预约', -1],
  ]);
});
