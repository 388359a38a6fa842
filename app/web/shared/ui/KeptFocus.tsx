import { useEffect } from 'react';
import { focusWhenIdle } from './focusWhenIdle.ts';

/**
 * What is locked while an action runs loses the focus. Here it gets it back once it is free again, so that whoever works by keyboard
 * stays there.
 */
export function KeptFocus() {
  useEffect(() => {
    const ending = new AbortController();
    const { signal } = ending;
    let last: HTMLElement | undefined;
    let isLocked = false;
    const remember = ({ target }: FocusEvent) => {
      last = target instanceof HTMLElement ? target : undefined;
      isLocked = false;
    };
    const forget = () => {
      if (!last?.matches(':disabled')) last = undefined;
    };
    /** Whoever clicks elsewhere meanwhile has gone on. */
    const goOn = () => {
      if (last?.matches(':disabled')) last = undefined;
    };
    /** A key that is still held would press again what comes back under it. */
    const pressOnce = (event: KeyboardEvent) => {
      if (event.repeat && event.key === 'Enter' && !(event.target instanceof HTMLTextAreaElement)) event.preventDefault();
    };
    const observer = new MutationObserver(() => {
      const wasLocked = isLocked;
      isLocked = last?.matches(':disabled') === true;
      // A frame later: an action that leads the user elsewhere comes first.
      if (wasLocked && !isLocked) requestAnimationFrame(() => focusWhenIdle(last));
    });
    document.addEventListener('focusin', remember, { signal });
    document.addEventListener('focusout', forget, { signal });
    document.addEventListener('pointerdown', goOn, { signal, capture: true });
    document.addEventListener('keydown', pressOnce, { signal, capture: true });
    observer.observe(document, { subtree: true, attributeFilter: ['disabled'] });
    return () => {
      ending.abort();
      observer.disconnect();
    };
  }, []);
  return null;
}
