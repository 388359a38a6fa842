import { render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { TaskLifecycleStrip } from './closureWidgets.tsx';

test.each([
  ['final', 6, '整单确认'],
  ['settlement', 5, '验收结算'],
] as const)('the strip of a task at "%s" shows what is behind it and where it stands', (active, complete, current) => {
  render(<TaskLifecycleStrip active={active} />);
  const steps = screen.getAllByRole('listitem');
  expect(steps.filter(({ className }) => className === 'is-complete')).toHaveLength(complete);
  expect(steps.filter((step) => step.hasAttribute('aria-current')).map(({ textContent }) => textContent)).toEqual([
    expect.stringContaining(current),
  ]);
});
