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
    /** What was pressed, until the browser's own click comes. */
    let awaited: { readonly control: Element; readonly click: MouseEvent } | undefined;
    const makeUp = () => {
      const missed = awaited;
      awaited = undefined;
      missed?.control.dispatchEvent(missed.click);
    };
    const begin = ({ target }: MouseEvent) => {
      // On a busy machine the next press comes before any timer.
      makeUp();
      pressed = target instanceof Element ? target.closest('a, button, summary') : null;
      if (pressed) place = pressed.getBoundingClientRect();
    };
    const end = (event: MouseEvent) => {
      const control = pressed;
      pressed = null;
      if (!control || !isPlainPress(event) || !holds(place, event) || !isWithinReach(control, event)) return;
      awaited = { control, click: new MouseEvent('click', event) };
      // The browser's own click follows at once, if there is one.
      setTimeout(makeUp);
    };
    const hear = (click: MouseEvent) => {
      // What a key or the page itself presses has no count.
      if (!awaited || click.detail === 0) return;
      if (awaited.control.contains(click.target as Node)) {
        awaited = undefined;
      } else {
        click.preventDefault();
        click.stopImmediatePropagation();
      }
    };
    window.addEventListener('mousedown', begin, options);
    window.addEventListener('mouseup', end, options);
    window.addEventListener('click', hear, options);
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
