import { fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { CommandButton } from './CommandButton.tsx';

const doubleClick = (first: string, second = first) => {
  fireEvent.click(screen.getByRole('button', { name: first }), { detail: 1 });
  fireEvent.click(screen.getByRole('button', { name: second }), { detail: 2 });
};

test('a double click sends a form once', () => {
  const onSubmit = vi.fn((event: React.FormEvent) => event.preventDefault());
  render(
    <form onSubmit={onSubmit}>
      <CommandButton text="提交" track="test" />
    </form>,
  );
  doubleClick('提交');
  expect(onSubmit).toHaveBeenCalledOnce();
});

function Rows() {
  const [rows, setRows] = useState(['甲', '乙', '丙']);
  return rows.map((row) => (
    <CommandButton key={row} text="完成" subject={row} track="test" onPress={() => setRows(rows.filter((left) => left !== row))} />
  ));
}

test('a double click on a row does not reach the one that takes its place', () => {
  render(<Rows />);
  doubleClick('完成：甲', '完成：乙');
  expect(screen.getAllByRole('button')).toHaveLength(2);
});
