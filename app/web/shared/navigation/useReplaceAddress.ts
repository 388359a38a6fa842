import { useCallback } from 'react';
import { type To, useLocation, useNavigate } from 'react-router';
import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';

/**
 * Replaces the address and the state of the page that is shown, for example once the page has done what its address asked for. Does nothing
 * if the user is already on the way to another page, whose address stands in the window before the page is drawn.
 */
export function useReplaceAddress(): (to: To, state?: unknown) => void {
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
