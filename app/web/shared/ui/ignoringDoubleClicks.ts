import type { MouseEvent } from 'react';

/**
 * The `onClick` of a button that may come to stand where another one was pressed a moment ago: the second click of a double click
 * was meant for that one. A third click means it.
 */
export const ignoringDoubleClicks =
  (act?: () => unknown) =>
  ({ detail }: MouseEvent): void => {
    if (detail !== 2) act?.();
  };
