import { type RefObject, useEffect, useRef } from 'react';
import { focusWhenIdle } from '#web/shared/ui/focusWhenIdle.ts';

/** An incoming call never takes the focus: whoever writes goes on writing. F6 leads to the panel of a call, and back. */
export function useCallFocus(isIncoming: boolean): RefObject<HTMLElement | null> {
  const panel = useRef<HTMLElement>(null);

  useEffect(() => {
    let left: HTMLElement | null = null;
    const jump = (event: KeyboardEvent) => {
      if (event.key !== 'F6') return;
      event.preventDefault();
      const focused = document.activeElement instanceof HTMLElement ? document.activeElement : null;
      if (panel.current?.contains(focused)) {
        left?.focus();
      } else {
        left = focused;
        firstControl(panel)?.focus();
      }
    };
    window.addEventListener('keydown', jump);
    return () => {
      window.removeEventListener('keydown', jump);
      focusWhenIdle(left);
    };
  }, []);

  useEffect(() => {
    // The button that began the call, or took it, has gone or is disabled.
    if (!isIncoming) focusWhenIdle(firstControl(panel));
  }, [isIncoming]);
  return panel;
}

const firstControl = ({ current }: RefObject<HTMLElement | null>) => current?.querySelector('button');
