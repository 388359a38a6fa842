import { fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, test } from 'vitest';
import { CommandButton } from './CommandButton.tsx';

function Rows() {
  const [rows, setRows] = useState(['甲', '乙', '丙']);
  return rows.map((row) => (
    <CommandButton key={row} text="完成" subject={row} track="test" onPress={() => setRows(rows.filter((left) => left !== row))} />
  ));
}

test('a double click on the button of a row does not reach the row that takes its place', () => {
  render(<Rows />);
  fireEvent.click(screen.getByRole('button', { name: '完成：甲' }), { detail: 1 });
  fireEvent.click(screen.getByRole('button', { name: '完成：乙' }), { detail: 2 });
  expect(screen.getAllByRole('button').map(({ ariaLabel }) => ariaLabel)).toEqual(['完成：乙', '完成：丙']);
});
