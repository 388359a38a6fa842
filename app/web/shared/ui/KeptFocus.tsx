import { useEffect } from 'react';
import { type FocusPlace, focusNear, focusPlaceOf, focusWhenIdle, isChoosingTab, isFocusIdle, watchActs } from './focusWhenIdle.ts';

/**
 * Keeps whoever works by keyboard where they are. What is locked while an action runs loses the focus, and gets it back here once it is
 * free again. When it is gone for good, the focus stays near.
 */
export function KeptFocus() {
  useEffect(() => {
    const ending = new AbortController();
    const { signal } = ending;
    let last: HTMLElement | undefined;
    let isLocked = false;
    let place: FocusPlace = [];
    let isWorking = false;
    /** Whether the user has pressed anything since the focus came there: then what is locked may wait for that. */
    let hasPressed = false;
    const remember = ({ target }: FocusEvent) => {
      // A heading or dialog stands in for what is locked, or will be there again once it was read.
      const standsIn = target instanceof HTMLHeadingElement || target instanceof HTMLDialogElement;
      if (standsIn && (last?.matches(':disabled') || place[0]?.[0].isConnected === false)) return;
      last = target instanceof HTMLElement ? target : undefined;
      isLocked = false;
      hasPressed = false;
      place = focusPlaceOf(last ?? null);
    };
    const forget = () => {
      if (last?.matches(':disabled')) return;
      // In a narrow window one part of a page takes the place of another.
      if (last?.checkVisibility() === false) focusNear(place);
      last = undefined;
    };
    /** Whoever clicks elsewhere meanwhile has gone on, unless it is the second click of a double click. */
    const goOn = ({ target, detail }: MouseEvent) => {
      if (detail === 2) return;
      if (last?.matches(':disabled')) last = undefined;
      if (!place[0]?.[0].contains(target as Node)) place = [];
    };
    /** Whoever presses a locked button, as by the second click of a double click, is called away from nothing. */
    const stay = (event: PointerEvent) => {
      if (event.target instanceof Element && event.target.closest('button:disabled')) event.preventDefault();
    };
    /** A key that is still held would press again what comes back under it. */
    const pressOnce = (event: KeyboardEvent) => {
      hasPressed = true;
      if (event.repeat && event.key === 'Enter' && !(event.target instanceof HTMLTextAreaElement)) event.preventDefault();
    };
    const observer = new MutationObserver(() => {
      const [wasLocked, wasWorking] = [isLocked, isWorking];
      isLocked = last?.matches(':disabled') === true;
      isWorking = isLocked && last?.ariaBusy === 'true';
      // A frame later: an action that leads the user elsewhere comes first.
      if (wasLocked && !isLocked) requestAnimationFrame(() => last?.isConnected && focusWhenIdle(last));
      // It has done its work, or somebody else has, and there is nothing more to press for now.
      if (isLocked && !isWorking && (wasWorking || !(wasLocked || hasPressed))) focusNear(place);
      const [[gone] = []] = place;
      if (!gone || gone.isConnected || !isFocusIdle()) return;
      const successor = tabInPlaceOf(gone) ?? retryInPlaceOf(gone);
      if (successor) successor.focus({ preventScroll: true });
      // There may be no place for the focus yet: what comes instead is still being read.
      else focusNear(place);
    });
    document.addEventListener('focusin', remember, { signal });
    document.addEventListener('focusout', forget, { signal });
    document.addEventListener('pointerdown', stay, { signal, capture: true });
    document.addEventListener('mousedown', goOn, { signal, capture: true });
    document.addEventListener('keydown', pressOnce, { signal, capture: true });
    document.addEventListener('click', () => (hasPressed = true), { signal, capture: true });
    watchActs(signal);
    observer.observe(document, { subtree: true, childList: true, attributeFilter: ['disabled', 'aria-busy'] });
    return () => {
      ending.abort();
      observer.disconnect();
    };
  }, []);
  return null;
}

/** The page behind a tab may bring the list of tabs anew. */
function tabInPlaceOf(gone: Element): HTMLElement | undefined {
  if (!isChoosingTab() || !gone.matches('[role="tab"]')) return undefined;
  const chosen = [...document.querySelectorAll<HTMLElement>('[role="tab"][aria-selected="true"]')];
  return chosen.find(({ parentElement }) => parentElement?.ariaLabel === gone.parentElement?.ariaLabel);
}

/** The message of a failure goes while one tries again, and comes anew when that has failed as well. */
function retryInPlaceOf(gone: Element): HTMLElement | null {
  const wasInMessage = gone.matches('button:is(.tv-notice *, .tv-empty *, [role="alert"] ~ *)');
  return wasInMessage ? document.querySelector<HTMLElement>(`[data-track="${gone.getAttribute('data-track')}"]`) : null;
}
