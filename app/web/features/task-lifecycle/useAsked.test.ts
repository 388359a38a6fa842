import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { useAsked } from './useAsked.ts';

test('a question goes with what it was about, and does not come back with it', () => {
  const { result, rerender } = renderHook((about: object) => useAsked<'approve'>(about), { initialProps: { version: 1 } });
  act(() => result.current[1]('approve'));
  rerender({ version: 1 });
  expect(result.current[0]).toBe('approve');
  for (const version of [2, 1]) {
    rerender({ version });
    expect(result.current[0]).toBeUndefined();
  }
});

test('nothing is asked about what has not been read yet', () => {
  expect(renderHook(() => useAsked(undefined)).result.current[0]).toBeUndefined();
});
