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
    /** What of it was under the pointer. */
    let part: Element | null = null;
    let place = new DOMRect();
    let isMadeUp = false;
    const begin = ({ target, buttons, ctrlKey }: MouseEvent) => {
      isMadeUp = false;
      // With Ctrl, a Mac opens a menu.
      part = buttons === 1 && !ctrlKey && target instanceof Element ? target : null;
      pressed = part?.closest('a, button:enabled, summary') ?? null;
      if (pressed) place = pressed.getBoundingClientRect();
    };
    const end = (event: MouseEvent) => {
      const control = pressed;
      pressed = null;
      // Where the control is still under the pointer, the click is the browser's, unless a picture in it has given way to another one.
      const isHeard = part?.isConnected && control?.contains(event.target as Node);
      if (!control || isHeard || !holds(place, event) || !isWithinReach(control)) return;
      control.dispatchEvent(new MouseEvent('click', event));
      isMadeUp = true;
    };
    /** The browser's own click for the same press. What a key or the page itself presses has no count. */
    const dropSecond = (event: MouseEvent) => {
      if (!isMadeUp || event.detail === 0) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    window.addEventListener('pointerdown', begin, options);
    window.addEventListener('mouseup', end, options);
    window.addEventListener('click', dropSecond, options);
    return () => ending.abort();
  }, []);
  return null;
}

const holds = ({ left, right, top, bottom }: DOMRect, { clientX, clientY }: MouseEvent): boolean =>
  left <= clientX && clientX <= right && top <= clientY && clientY <= bottom;

/** It is not locked, and nothing has opened above it. */
function isWithinReach(control: Element): boolean {
  const { left, top, width, height } = control.getBoundingClientRect();
  return !control.matches(':disabled') && control.contains(document.elementFromPoint(left + width / 2, top + height / 2));
}
