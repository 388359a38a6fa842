import { useEffect, useRef } from 'react';
import { focusWhenIdle } from '#web/shared/ui/focusWhenIdle.ts';

/**
 * Gives the focus back to what a dialog was opened from. The dialog cannot do so itself: its button is disabled while the price is read,
 * so that nothing has the focus by the time at which the dialog opens.
 */
export function useFocusBack(isOpen: boolean): void {
  const last = useRef<HTMLElement>(null);
  useEffect(() => {
    const remember = ({ target }: FocusEvent) => {
      if (target instanceof HTMLElement && !target.closest('dialog')) last.current = target;
    };
    document.addEventListener('focusin', remember);
    return () => document.removeEventListener('focusin', remember);
  }, []);
  useEffect(() => {
    if (!isOpen) focusWhenIdle(last.current);
  }, [isOpen]);
}
