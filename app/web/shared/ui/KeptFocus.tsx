import { useEffect } from 'react';
import { focusWhenIdle } from './focusWhenIdle.ts';

/**
 * What is locked while an action runs loses the focus. Here it gets it back once it is free again, so that whoever works by keyboard
 * stays there.
 */
export function KeptFocus() {
  useEffect(() => {
    let last: HTMLElement | undefined;
    const remember = ({ target }: FocusEvent) => {
      last = target instanceof HTMLElement ? target : undefined;
    };
    const forget = () => {
      if (!last?.matches(':disabled')) last = undefined;
    };
    const observer = new MutationObserver(() => {
      // A frame later: an action that leads the user elsewhere comes first.
      if (last && !last.matches(':disabled')) requestAnimationFrame(() => focusWhenIdle(last));
    });
    document.addEventListener('focusin', remember);
    document.addEventListener('focusout', forget);
    observer.observe(document, { subtree: true, attributeFilter: ['disabled'] });
    return () => {
      document.removeEventListener('focusin', remember);
      document.removeEventListener('focusout', forget);
      observer.disconnect();
    };
  }, []);
  return null;
}
