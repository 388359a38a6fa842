import { act, render } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ConversationTime } from './ConversationTime.tsx';

test('past midnight the hour of a message becomes its date, though nothing else changes', () => {
  vi.useFakeTimers({ now: new Date('2027-12-31T23:59:30+08:00') });
  onTestFinished(() => void vi.useRealTimers());
  const { container } = render(<ConversationTime at="2027-12-31 23:50:00" />);
  expect(container.textContent).toBe('23:50');
  act(() => vi.advanceTimersByTime(60_000));
  expect(container.textContent).toBe('12/31');
});
