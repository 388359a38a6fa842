import { useEffect } from 'react';

/**
 * A list that reads again by itself, or a notice above it, may move a control while it is being pressed. The browser then tells nobody of the
 * click, or only what holds both places. Whoever lets go where the control was has meant the control.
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
      if (!control || !isPlainPress(event) || !holds(place, event) || !isWithinReach(control, event)) return;
      // The browser's own click follows at once, if there is one.
      let isClicked = false;
      const hearing = new AbortController();
      const hear = (click: MouseEvent) => {
        isClicked = control.contains(click.target as Node);
        if (isClicked) return;
        click.preventDefault();
        click.stopImmediatePropagation();
      };
      window.addEventListener('click', hear, { capture: true, signal: hearing.signal });
      setTimeout(() => {
        hearing.abort();
        if (!isClicked) control.dispatchEvent(new MouseEvent('click', event));
      });
    };
    window.addEventListener('mousedown', begin, options);
    window.addEventListener('mouseup', end, options);
    return () => ending.abort();
  }, []);
  return null;
}

/** The second of a double click was meant for what the first one has pressed. With Ctrl, a Mac opens a menu. */
const isPlainPress = ({ button, detail, ctrlKey }: MouseEvent): boolean => button === 0 && detail === 1 && !ctrlKey;

const holds = ({ left, right, top, bottom }: DOMRect, { clientX, clientY }: MouseEvent): boolean =>
  left <= clientX && clientX <= right && top <= clientY && clientY <= bottom;

/** It is not locked, and nothing has opened above it: neither under the pointer nor, if it has moved from there, where it stands now. */
function isWithinReach(control: Element, event: MouseEvent): boolean {
  const now = control.getBoundingClientRect();
  const [x, y] = holds(now, event) ? [event.clientX, event.clientY] : [now.left + now.width / 2, now.top + now.height / 2];
  return !control.matches(':disabled') && control.contains(document.elementFromPoint(x, y));
}
