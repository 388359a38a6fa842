import { useCallback, useState } from 'react';

/** Enough for any window. To draw a thousand friends at once would take long. */
const rowsAtOnce = 50;

/**
 * The rows of a long list that are to be drawn: the first ones, and more as the reader comes to their end.
 * While there are more, `end` is the `ref` of an element behind them, which has the class `tv-list-end`.
 */
export function useLongList<Row>(rows: readonly Row[]) {
  const [count, setCount] = useState(rowsAtOnce);
  const end = useCallback(
    (mark: Element | null) => {
      if (!mark) return undefined;
      // A busy window may report several changes in one call and none after it, so any of them counts.
      const observer = new IntersectionObserver(
        (changes) => changes.some(({ isIntersecting }) => isIntersecting) && setCount(count + rowsAtOnce),
      );
      observer.observe(mark);
      return () => observer.disconnect();
    },
    [count],
  );
  return { drawn: rows.slice(0, count), end: rows.length > count ? end : undefined };
}
