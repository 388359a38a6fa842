import { useCallback } from 'react';
import { type To, useLocation, useNavigate } from 'react-router';
import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';

/**
 * Changes the address of the page that is shown, and what was handed to it, as when it has done what they asked for. Somebody who is on
 * the way to another page is not called back: its address stands in the window before it is drawn.
 */
export function useOwnAddress(): (to: To, state?: unknown) => void {
  const { key } = useLocation();
  const navigate = useNavigate();
  return useCallback(
    (to, state) => {
      const addressed = pickText(recordOrEmpty(history.state), 'key');
      if (!addressed || addressed === key) navigate(to, { replace: true, state });
    },
    [key, navigate],
  );
}
