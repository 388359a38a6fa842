import { useEffect } from 'react';
import { type FocusPlace, focusNear, focusPlaceOf, focusWhenIdle, isChoosingTab, isFocusIdle, watchActs } from './focusWhenIdle.ts';

/**
 * Lets users who work by keyboard stay where they are. A control that is disabled while its action runs loses the focus, and gets it back
 * here once it is enabled. If it stays disabled or is gone, the focus goes to a place nearby.
 */
export function KeptFocus() {
  useEffect(() => {
    const ending = new AbortController();
    const { signal } = ending;
    let last: HTMLElement | undefined;
    let isLocked = false;
    let place: FocusPlace = [];
    let isWorking = false;
    /** Whether the user has pressed anything since the focus came there. Then the control may be disabled only until that is done. */
    let hasPressed = false;
    const remember = ({ target }: FocusEvent) => {
      // A heading or dialog only stands in for a control that is disabled, or will be drawn again. That control stays remembered.
      const standsIn = target instanceof HTMLHeadingElement || target instanceof HTMLDialogElement;
      if (standsIn && (last?.matches(':disabled') || place[0]?.[0].isConnected === false)) return;
      last = target instanceof HTMLElement ? target : undefined;
      isLocked = false;
      hasPressed = false;
      place = focusPlaceOf(last ?? null);
    };
    const forget = () => {
      if (last?.matches(':disabled')) return;
      // It may be hidden: in a narrow window one part of a page takes the place of another.
      if (last?.checkVisibility() === false) focusNear(place);
      last = undefined;
    };
    /** A user who clicks elsewhere meanwhile has moved on, and is not called back. The second click of a double click does not count. */
    const goOn = ({ target, detail }: MouseEvent) => {
      if (detail === 2) return;
      if (last?.matches(':disabled')) last = undefined;
      if (!place[0]?.[0].contains(target as Node)) place = [];
    };
    /** A press on a disabled button, such as the second click of a double click, must not take the focus from where it is. */
    const stay = (event: PointerEvent) => {
      if (event.target instanceof Element && event.target.closest('button:disabled')) event.preventDefault();
    };
    /** Enter that is still held down would press again the button that gets the focus back. */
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
      // The control stays disabled, because its action is done or somebody else has done the same.
      if (isLocked && !isWorking && (wasWorking || !(wasLocked || hasPressed))) focusNear(place);
      const [[gone] = []] = place;
      if (!gone || gone.isConnected || !isFocusIdle()) return;
      const successor = tabInPlaceOf(gone) ?? retryInPlaceOf(gone);
      if (successor) successor.focus({ preventScroll: true });
      // What takes its place may still be loading. Then the next change of the page comes back here.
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

/** The page behind a tab may draw the list of tabs anew. Then the chosen tab in the new list gets the focus. */
function tabInPlaceOf(gone: Element): HTMLElement | undefined {
  if (!isChoosingTab() || !gone.matches('[role="tab"]')) return undefined;
  const chosen = [...document.querySelectorAll<HTMLElement>('[role="tab"][aria-selected="true"]')];
  return chosen.find(({ parentElement }) => parentElement?.ariaLabel === gone.parentElement?.ariaLabel);
}

/** The notice of a failure goes away during a retry, and comes anew if that fails, too. Then its new button gets the focus. */
function retryInPlaceOf(gone: Element): HTMLElement | null {
  const wasInMessage = gone.matches('button:is(.tv-notice *, .tv-empty *, [role="alert"] ~ *)');
  return wasInMessage ? document.querySelector<HTMLElement>(`[data-track="${gone.getAttribute('data-track')}"]`) : null;
}
