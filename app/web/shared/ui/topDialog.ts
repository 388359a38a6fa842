import { useSyncExternalStore } from 'react';

const openDialogs: HTMLDialogElement[] = [];
const listeners = new Set<() => void>();

export const topDialog = (): HTMLDialogElement | undefined => openDialogs.at(-1);

/** Nothing outside an open modal dialog can be used. What has to work all the same, such as toasts, is drawn into the top dialog. */
export const useTopDialog = () => useSyncExternalStore(subscribe, topDialog);

/**
 * The `ref` of a popover that is drawn into the top dialog, and lies above it. If the dialog closes at that moment, the popover is gone
 * with it, and is drawn anew at once.
 */
export const raise = (popover: HTMLElement | null): void => {
  if (popover?.isConnected) popover.showPopover();
};

/** To be called by each modal dialog when it opens. Returns what it calls when it closes. */
export function enterTopDialog(dialog: HTMLDialogElement): () => void {
  openDialogs.push(dialog);
  for (const region of document.querySelectorAll<HTMLElement>(liveRegions)) if (!dialog.contains(region)) silenceRegion(region);
  tellAll();
  return () => {
    openDialogs.splice(openDialogs.lastIndexOf(dialog), 1);
    tellAll();
  };
}

const liveRegions = ':is([role="alert"], [role="status"], [aria-live]):not([aria-live="off"])';

/**
 * To a screen reader, everything behind a dialog is new once the dialog closes, and old messages would be read out again. So each stays
 * silent until its text changes.
 */
function silenceRegion(region: HTMLElement): void {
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
