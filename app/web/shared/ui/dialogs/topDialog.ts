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
  tellAll();
  return () => {
    openDialogs.splice(openDialogs.lastIndexOf(dialog), 1);
    tellAll();
  };
}

function subscribe(listener: () => void) {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

function tellAll() {
  for (const listener of listeners) listener();
}
