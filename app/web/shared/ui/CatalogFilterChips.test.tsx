import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { CatalogFilterChips } from './CatalogFilterChips.tsx';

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
