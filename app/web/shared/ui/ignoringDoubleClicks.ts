import type { MouseEvent } from 'react';

/**
 * Makes an `onClick` that ignores the second click of a double click, and sends no form by it either. A third click counts again. This is
 * for a button that stands there unchanged: if something has changed since the first click, `DoubleClickWatch` drops the second one.
 */
export const ignoringDoubleClicks =
  (act?: () => unknown) =>
  (event: MouseEvent): void => {
    if (event.detail === 2) event.preventDefault();
    // Called without the event, which it might take for options of its own.
    else act?.();
  };
