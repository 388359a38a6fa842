import { type RefObject, useEffect, useRef } from 'react';
import { focusWhenIdle } from '#web/shared/ui/focusWhenIdle.ts';

/** An incoming call never takes the focus: whoever writes goes on writing. F6 leads to the panel of a call, and back, as does its end. */
export function useCallFocus(isIncoming: boolean): RefObject<HTMLElement | null> {
  const panel = useRef<HTMLElement>(null);

  useEffect(() => {
    const view = panel.current;
    let left: HTMLElement | null = null;
    const come = ({ relatedTarget }: FocusEvent) => {
      if (relatedTarget instanceof HTMLElement && !view?.contains(relatedTarget)) left = relatedTarget;
    };
    const jump = (event: KeyboardEvent) => {
      if (event.key !== 'F6') return;
      event.preventDefault();
      if (view?.contains(document.activeElement)) left?.focus();
      else firstControl(panel)?.focus();
    };
    view?.addEventListener('focusin', come);
    window.addEventListener('keydown', jump);
    return () => {
      view?.removeEventListener('focusin', come);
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
