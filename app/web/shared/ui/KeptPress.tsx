import { useEffect } from 'react';

/**
 * A list that reads again by itself, or a new notice above it, may move a control between press and release. The browser then sends no
 * click, or sends it to an element around both places. If the mouse is released where the control was, the control gets its click here.
 */
export function KeptPress() {
  useEffect(() => {
    const ending = new AbortController();
    const options = { capture: true, signal: ending.signal };
    let pressed: Element | null = null;
    /** The element within the control that was under the pointer. */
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
      // While the control is under the pointer, the browser sends the click, unless the icon that was pressed has been replaced.
      const isHeard = part?.isConnected && control?.contains(event.target as Node);
      if (!control || isHeard || !holds(place, event) || !isWithinReach(control)) return;
      control.dispatchEvent(new MouseEvent('click', event));
      isMadeUp = true;
    };
    /** Drops the browser's own click for the same press. Clicks by a key or by the page itself have the `detail` 0, and pass. */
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
