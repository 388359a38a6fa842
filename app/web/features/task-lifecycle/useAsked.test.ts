import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { useAsked } from './useAsked.ts';

test('nothing is asked before there is anything to ask about, and no longer once that has changed', () => {
  const { result, rerender } = renderHook((about: unknown) => useAsked<'submit'>(about));
  expect(result.current[0]).toBeUndefined();
  rerender({ title: '官网' });
  act(() => result.current[1]('submit'));
  expect(result.current[0]).toBe('submit');
  rerender({ title: '官网二期' });
  expect(result.current[0]).toBeUndefined();
});
