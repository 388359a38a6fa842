import type { MouseEvent } from 'react';

/** What a click does. The second one of a double click means nothing new, and by then another button may stand there. */
export const pressOnce = (act: () => unknown) => (event: MouseEvent) => {
  if (event.detail === 2) event.preventDefault();
  // It may have options of its own, for which the event must not pass.
  else act();
};
