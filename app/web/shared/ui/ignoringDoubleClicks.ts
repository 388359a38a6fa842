import type { MouseEvent } from 'react';

/**
 * The `onClick` of a button that may come to stand where another one was pressed a moment ago: the second click of a double click
 * was meant for that one, and sends no form either. A third click means it.
 */
export const ignoringDoubleClicks =
  (act?: () => unknown) =>
  (event: MouseEvent): void => {
    if (event.detail === 2) event.preventDefault();
    // It may have options of its own, for which the event must not pass.
    else act?.();
  };
