import { useEffect } from 'react';

/** A link or a tab would lead to the same place again, as one more step for the way back. A fold, a box or a switch would turn back. */
const onceOnly = 'a, label, summary, [role="tab"], [popovertarget], [aria-expanded], [aria-pressed]';

/** What a button says and does, and whether it is locked. React may give the next step the button of the last one. */
const meaning = { subtree: true, childList: true, characterData: true, attributeFilter: ['aria-label', 'data-track', 'disabled'] };

/**
 * The second click of a double click was meant for what the first one pressed, and so is each that follows as quickly. If another control has
 * come to stand there meanwhile, or the same one does something else or has done its work, nobody has asked for that, and the click is
 * dropped. The one after it means it.
 */
export function DoubleClickWatch() {
  useEffect(() => {
    let pressed: Element | null = null;
    let isOnButton = false;
    const observer = new MutationObserver(() => {
      pressed = null;
    });
    const dropStray = (event: MouseEvent) => {
      const control = event.target instanceof Element ? event.target.closest('a, button, label, summary') : null;
      const isStray = event.detail > 1 && (control !== pressed || (event.detail === 2 && control?.matches(onceOnly)));
      observer.disconnect();
      pressed = control;
      isOnButton = control?.matches('a, button, summary') === true;
      if (control) observer.observe(control, meaning);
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
    return () => {
      ending.abort();
      observer.disconnect();
    };
  }, []);
  return null;
}
