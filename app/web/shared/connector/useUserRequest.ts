import { useCallback, useEffect, useRef, useState } from 'react';
import { useLocation } from 'react-router';
import { onAccountChange } from '#web/shared/session/accountWatch.ts';
import type { UserRequest } from './userRequests.ts';

/**
 * For the dialog that answers one kind of request: returns the open request, and a function that ends it with success or without. It also
 * ends without success when its operation is aborted, the page or the account changes, or the dialog goes.
 */
export function useUserRequest<Request extends UserRequest>(
  event: string,
  texts: { readonly busy: string; readonly cancelled: string },
): [Request | undefined, (success: boolean) => void] {
  const { pathname } = useLocation();
  const [request, setRequest] = useState<Request>();
  // A ref, too, because the next request may come before the next render.
  const open = useRef<Request>(undefined);
  const { busy, cancelled } = texts;

  const finish = useCallback(
    (success: boolean) => {
      const ended = open.current;
      open.current = undefined;
      setRequest(undefined);
      if (success) ended?.resolve();
      else ended?.reject(new Error(cancelled));
    },
    [cancelled],
  );

  useEffect(() => {
    const take = ({ detail: asked }: CustomEvent<Request | null>) => {
      if (!asked || asked.signal.aborted) return;
      asked.opened();
      if (open.current) return asked.reject(new Error(busy));
      open.current = asked;
      setRequest(asked);
      asked.signal.addEventListener('abort', () => open.current === asked && finish(false));
    };
    window.addEventListener(event, take as EventListener);
    const stopWatching = onAccountChange(() => finish(false));
    return () => {
      window.removeEventListener(event, take as EventListener);
      stopWatching();
    };
  }, [event, busy, finish]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what was asked on one page ends with it
  useEffect(() => () => finish(false), [pathname, finish]);

  return [request, finish];
}
