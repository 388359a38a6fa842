import { useEffect } from 'react';

/** A second click on these does harm: a link or a tab adds one more step for the back button, a fold, a box or a switch turns back. */
const onceOnly = 'a, label, summary, [role="tab"], [popovertarget], [aria-expanded], [aria-pressed]';

/** What makes a button another one: its text, what it does, and whether it is disabled. React may reuse the element for the next step. */
const meaning = { subtree: true, childList: true, characterData: true, attributeFilter: ['aria-label', 'data-track', 'disabled'] };

/**
 * Drops the second click of a double click if it would do something else than the first: another control may have come under the pointer,
 * or the same one may have changed or done its work. The user has asked for neither. The same holds for further clicks as quick as that,
 * but the click after a dropped one counts.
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
    /** If the first click has moved the focus, the second one must leave it there, whatever is under the pointer by then. */
    const keepFocus = (event: MouseEvent) => {
      if (event.detail === 2 && isOnButton) event.preventDefault();
    };
    const ending = new AbortController();
    const options = { capture: true, signal: ending.signal };
    window.addEventListener('mousedown', keepFocus, options);
    // On the window, before all other listeners: for them a dropped click has never been.
    window.addEventListener('click', dropStray, options);
    return () => {
      ending.abort();
      observer.disconnect();
    };
  }, []);
  return null;
}
