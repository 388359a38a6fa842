import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { CatalogPagination } from './CatalogPagination.tsx';

test.each([
  [1, 1, '共 58 项'],
  [1, 2, '共 58 项 · 第 1/2 页|[上一页]|(1)|2|下一页'],
  [4, 7, '共 58 项 · 第 4/7 页|上一页|1|2|3|(4)|5|6|7|下一页'],
  // From here on each page has as many parts.
  [1, 10, '共 58 项 · 第 1/10 页|[上一页]|(1)|2|3|4|5|…|10|下一页'],
  [4, 10, '共 58 项 · 第 4/10 页|上一页|1|2|3|(4)|5|…|10|下一页'],
  [5, 10, '共 58 项 · 第 5/10 页|上一页|1|…|4|(5)|6|…|10|下一页'],
  [10, 10, '共 58 项 · 第 10/10 页|上一页|1|…|6|7|8|9|(10)|[下一页]'],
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
