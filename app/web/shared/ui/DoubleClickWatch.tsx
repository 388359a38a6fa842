import { useEffect } from 'react';

/** What a control says and does, and whether it is locked or has opened something. React may give the next step the button of the last one. */
const meaning = {
  subtree: true,
  childList: true,
  characterData: true,
  attributeFilter: ['aria-expanded', 'aria-label', 'aria-pressed', 'data-track', 'disabled', 'href', 'open'],
};

/**
 * The second click of a double click was meant for what the first one pressed. If another control has come to stand there meanwhile, or
 * the same one does something else or has done its work, nobody has asked for that, and the click is dropped. A third one means it.
 */
export function DoubleClickWatch() {
  useEffect(() => {
    let pressed: Element | null = null;
    let isOnButton = false;
    const forget = () => {
      pressed = null;
    };
    const observer = new MutationObserver(forget);
    const dropStray = (event: MouseEvent) => {
      const control = event.target instanceof Element ? event.target.closest('a, button, label, summary') : null;
      // A link or a tab would lead to the same place again, as one more step for the way back.
      const isStray = event.detail === 2 && (control !== pressed || control?.matches('a, [role="tab"]'));
      observer.disconnect();
      pressed = control;
      isOnButton = control?.matches('a, button, summary') === true;
      // What a summary opens is marked around it.
      if (control) observer.observe(control.closest('a, button, label, details') ?? control, meaning);
      if (!control || !isStray) return;
      event.preventDefault();
      event.stopPropagation();
    };
    /** Where a button has led the focus, the second click leaves it, though it may meet something else by then. */
    const keepFocus = (event: MouseEvent) => {
      if (event.detail === 2 && isOnButton) event.preventDefault();
    };
    const ending = new AbortController();
    const options = { capture: true, signal: ending.signal };
    window.addEventListener('mousedown', keepFocus, options);
    // At the window it comes before all others, for whom a dropped click has never been.
    window.addEventListener('click', dropStray, options);
    // No attribute says whether a box is ticked.
    window.addEventListener('change', forget, options);
    return () => {
      ending.abort();
      observer.disconnect();
    };
  }, []);
  return null;
}
