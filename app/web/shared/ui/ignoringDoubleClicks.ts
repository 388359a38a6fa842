import type { MouseEvent } from 'react';

/**
 * The `onClick` of a button that does nothing new at the second click of a double click, and sends no form by it either, though it stands
 * there unchanged. Where something has changed since the first click, `DoubleClickWatch` drops the second one. A third click means it.
 */
export const ignoringDoubleClicks =
  (act?: () => unknown) =>
  (event: MouseEvent): void => {
    if (event.detail === 2) event.preventDefault();
    // It may have options of its own, for which the event must not pass.
    else act?.();
  };
