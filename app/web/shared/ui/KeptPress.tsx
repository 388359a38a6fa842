import { useEffect } from 'react';

/**
 * A list that reads again by itself, or a notice above it, may move a control while it is being pressed. The browser then gives the click to
 * what holds both places. Whoever lets go where the control was has meant the control.
 */
export function KeptPress() {
  useEffect(() => {
    const ending = new AbortController();
    const options = { capture: true, signal: ending.signal };
    let pressed: Element | null = null;
    let place = new DOMRect();
    const begin = ({ target }: MouseEvent) => {
      pressed = target instanceof Element ? target.closest('a, button, summary') : null;
      if (pressed) place = pressed.getBoundingClientRect();
    };
    const end = (event: MouseEvent) => {
      const control = pressed;
      pressed = null;
      // The second of a double click was meant for what the first one has pressed, and a key for what has the focus.
      if (event.detail !== 1 || !control || !holds(place, event)) return;
      const placeNow = control.getBoundingClientRect();
      if (holds(placeNow, event) || !isWithinReach(control, placeNow)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      control.dispatchEvent(new MouseEvent('click', event));
    };
    window.addEventListener('mousedown', begin, options);
    window.addEventListener('click', end, options);
    return () => ending.abort();
  }, []);
  return null;
}

const holds = ({ left, right, top, bottom }: DOMRect, { clientX, clientY }: MouseEvent): boolean =>
  left <= clientX && clientX <= right && top <= clientY && clientY <= bottom;

/** It is not locked, and nothing has opened above it. */
const isWithinReach = (control: Element, { left, top, width, height }: DOMRect): boolean =>
  !control.matches(':disabled') && control.contains(document.elementFromPoint(left + width / 2, top + height / 2));
