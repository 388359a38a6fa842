import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { CapabilityTabBar, CatalogFilterChips, CatalogPagination, CatalogTabs } from './controls.tsx';

test.each([
  ['任务市场', 'ArrowLeft', '我承接的'],
  ['任务市场', 'ArrowRight', '我的任务'],
  ['我承接的', 'ArrowRight', '任务市场'],
  ['我的任务', 'Home', '任务市场'],
  ['我的任务', 'End', '我承接的'],
  ['我的任务', 'a', undefined],
  ['我的任务', 'ArrowLeft', undefined, true],
])('on the tab %s the key %s chooses %s', (value, key, chosen, altKey = false) => {
  const onChange = vi.fn();
  render(<CatalogTabs items={['任务市场', '我的任务', '我承接的']} value={value} onChange={onChange} label="任务范围" />);
  const tab = screen.getByRole('tab', { selected: true });
  tab.focus();
  const isLeftAlone = fireEvent.keyDown(tab, { key, altKey });
  expect(onChange.mock.calls).toEqual(chosen ? [[chosen]] : []);
  expect([document.activeElement?.textContent, isLeftAlone]).toEqual([chosen ?? value, !chosen]);
});

test('an unknown capability tab shows the market', () => {
  render(<CapabilityTabBar tab="我的任务" onTabChange={vi.fn()} onPublish={vi.fn()} />);
  const tabs = screen.getAllByRole<HTMLButtonElement>('tab');
  expect(tabs.map((tab) => [tab.textContent, tab.tabIndex])).toEqual([
    ['能力市场', 0],
    ['我的能力卡', -1],
    ['我的预约', -1],
  ]);
});

test('a chip may stand for no condition', () => {
  const onPick = vi.fn();
  const options = [
    { value: '', label: '全部' },
    { value: '5', label: '已发布' },
  ];
  render(<CatalogFilterChips label="状态" options={options} selected="5" onPick={onPick} />);
  expect(screen.getByRole('button', { pressed: true }).textContent).toBe('已发布');
  fireEvent.click(screen.getByText('全部'));
  expect(onPick).toHaveBeenCalledWith('');
});

test.each([
  [1, 1, '共 58 项'],
  [1, 2, '共 58 项 · 第 1/2 页|[上一页]|(1)|2|下一页'],
  [1, 10, '共 58 项 · 第 1/10 页|[上一页]|(1)|2|…|10|下一页'],
  [3, 10, '共 58 项 · 第 3/10 页|上一页|1|2|(3)|4|…|10|下一页'],
  [5, 10, '共 58 项 · 第 5/10 页|上一页|1|…|4|(5)|6|…|10|下一页'],
  [10, 10, '共 58 项 · 第 10/10 页|上一页|1|…|9|(10)|[下一页]'],
])('page %i of %i', (page, totalPages, shown) => {
  const { container } = render(<CatalogPagination page={page} totalPages={totalPages} total={58} onChange={vi.fn()} />);
  const parts = [...container.querySelectorAll('p, span, button')].map((part) => {
    const text = part.getAttribute('aria-label') ?? part.textContent;
    if (part.matches(':disabled')) return `[${text}]`;
    return part.getAttribute('aria-current') ? `(${text})` : text;
  });
  expect(parts.join('|')).toBe(shown);
});

test('the pager asks for the page that was pressed', () => {
  const onChange = vi.fn();
  render(<CatalogPagination page={5} totalPages={10} total={58} onChange={onChange} />);
  for (const name of ['上一页', '下一页', '10']) fireEvent.click(screen.getByRole('button', { name }));
  expect(onChange.mock.calls).toEqual([[4], [6], [10]]);
});
