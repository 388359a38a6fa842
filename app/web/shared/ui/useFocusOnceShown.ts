import { useEffect, useRef } from 'react';
import { leadFocus } from './focusWhenIdle.ts';

/** What the user pressed stands far below, and goes with the form: the focus, and with it the page, follows to what became of it. */
export function useFocusOnceShown<Panel extends HTMLElement = HTMLElement>() {
  const panel = useRef<Panel>(null);
  useEffect(() => leadFocus(panel.current), []);
  return panel;
}
