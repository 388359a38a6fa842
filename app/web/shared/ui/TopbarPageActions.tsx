import { type ReactNode, useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';

export const topbarPageActionsId = 'dodozu-topbar-page-actions';

/** Shows a page's own actions in the top bar, or nowhere if there is no top bar. */
export function TopbarPageActions({ children }: { readonly children: ReactNode }) {
  const [slot, setSlot] = useState<HTMLElement | null>(null);
  // Before the first paint, or the top bar would move.
  useLayoutEffect(() => setSlot(document.getElementById(topbarPageActionsId)), []);
  return slot && createPortal(children, slot);
}
