import { useLayoutEffect, useRef } from 'react';

/** Whether the component is still on screen, for what goes on after a wait: whoever has left must not be called back. */
export function useIsShown(): { readonly current: boolean } {
  const isShown = useRef(false);
  // Other effects are cleaned up only some time after the page is gone.
  useLayoutEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  return isShown;
}
