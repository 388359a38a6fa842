import { type ReactNode, useSyncExternalStore } from 'react';

let kept: ReactNode = null;
const listeners = new Set<() => void>();

/** Lets something of a page that the user has left stand above every other page. It stays until `null` takes its place. */
export function keepInFrame(piece: ReactNode): void {
  kept = piece;
  for (const redraw of listeners) redraw();
}

export const useKeptInFrame = (): ReactNode => useSyncExternalStore(subscribe, () => kept);

function subscribe(redraw: () => void) {
  listeners.add(redraw);
  return () => void listeners.delete(redraw);
}
