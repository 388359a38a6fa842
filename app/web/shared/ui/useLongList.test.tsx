import { act, render, screen } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { useLongList } from './useLongList.ts';

const rows = Array.from({ length: 120 }, (_, index) => index);

function List() {
  const { drawn, end } = useLongList(rows);
  return (
    <ul>
      {drawn.map((row) => (
        <li key={row}>{row}</li>
      ))}
      {end && <li ref={end} hidden />}
    </ul>
  );
}

test('of many rows only the first are drawn, and more as the reader comes to them, however fast', () => {
  let tell = (_changes: object[]) => {};
  class Observer extends IntersectionObserver {
    constructor(listener: IntersectionObserverCallback) {
      super(listener);
      tell = (changes) => listener(changes as IntersectionObserverEntry[], this);
    }
  }
  vi.stubGlobal('IntersectionObserver', Observer);
  onTestFinished(() => void vi.unstubAllGlobals());
  render(<List />);
  const countAfter = (...areInView: boolean[]) => {
    act(() => tell(areInView.map((isIntersecting) => ({ isIntersecting }))));
    return screen.getAllByRole('listitem').length;
  };
  expect([countAfter(false), countAfter(true), countAfter(false, true)]).toEqual([50, 100, 120]);
});
