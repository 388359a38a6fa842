import { type RefObject, useEffect, useRef } from 'react';
import { focusWhenIdle } from '#web/shared/ui/focusWhenIdle.ts';

/** An incoming call never takes the focus: whoever writes goes on writing. F6 leads to the panel of a call, and back, as does its end. */
export function useCallFocus(isIncoming: boolean): RefObject<HTMLElement | null> {
  const panel = useRef<HTMLElement>(null);

  useEffect(() => {
    const view = panel.current;
    let left: HTMLElement | null = null;
    const come = ({ relatedTarget: from }: FocusEvent) => {
      // What has begun the call is locked. Pressed once more after its end, it would begin another one.
      if (from instanceof HTMLElement && !from.matches(':disabled') && !view?.contains(from)) left = from;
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
