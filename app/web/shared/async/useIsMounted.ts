import { useLayoutEffect, useRef } from 'react';

/** Whether the component is still on screen. Ask it after an `await`: a user who has left the page must not be led back to it. */
export function useIsMounted(): { readonly current: boolean } {
  const isShown = useRef(false);
  // A layout effect, because other effects are cleaned up only some time after the page is gone.
  useLayoutEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  return isShown;
}
