import { useSyncExternalStore } from 'react';

const openDialogs: HTMLDialogElement[] = [];
const listeners = new Set<() => void>();

export const topDialog = (): HTMLDialogElement | undefined => openDialogs.at(-1);

/** While a modal dialog is open, all outside it is deaf. What has to work all the same is drawn into the topmost one. */
export const useTopDialog = () => useSyncExternalStore(subscribe, topDialog);

/**
 * The `ref` of a popover drawn there, which lies above the dialog.
 * A dialog that closes as the popover comes takes it along. At once it is drawn anew in front of what is left.
 */
export const raise = (popover: HTMLElement | null): void => {
  if (popover?.isConnected) popover.showPopover();
};

/** To be called by each modal dialog when it opens. Returns what it calls when it closes. */
export function enterTopDialog(dialog: HTMLDialogElement): () => void {
  openDialogs.push(dialog);
  for (const region of document.querySelectorAll<HTMLElement>(liveRegions)) if (!dialog.contains(region)) hush(region);
  tellAll();
  return () => {
    openDialogs.splice(openDialogs.lastIndexOf(dialog), 1);
    tellAll();
  };
}

const liveRegions = ':is([role="alert"], [role="status"], [aria-live]):not([aria-live="off"])';

/**
 * To a screen reader, all that a dialog has covered is new once it closes, and what was read out long ago would be read again. It stays silent
 * until it says something else.
 */
function hush(region: HTMLElement): void {
  const { role, ariaLive } = region;
  // An alert is read out whatever else it is marked with.
  const hushed = role === 'alert' ? 'group' : role;
  Object.assign(region, { role: hushed, ariaLive: 'off' });
  const observer = new MutationObserver(() => {
    observer.disconnect();
    // Its page may have given it another role by now.
    Object.assign(region, { role: region.role === hushed ? role : region.role, ariaLive });
  });
  observer.observe(region, { subtree: true, childList: true, characterData: true });
}

function subscribe(listener: () => void) {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

function tellAll() {
  for (const listener of listeners) listener();
}
