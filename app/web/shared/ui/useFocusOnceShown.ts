import { useEffect, useRef } from 'react';
import { focusOutcome } from './focusWhenIdle.ts';

/** Moves the focus, and so the page, to a panel when it appears: the pressed button stands far below, and goes with its form. */
export function useFocusOnceShown<Panel extends HTMLElement = HTMLElement>() {
  const panel = useRef<Panel>(null);
  useEffect(() => focusOutcome(panel.current), []);
  return panel;
}
