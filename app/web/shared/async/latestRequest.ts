import { type DependencyList, useCallback, useEffect, useEffectEvent, useState } from 'react';
import { failureText } from '#web/shared/commands/failure.ts';
import { captureSession } from '#web/shared/session/sessionStore.ts';

/** Runs one request at a time; each new one stops the one before it, whose outcome is then dropped. */
export function createLatestRequestRunner() {
  let latest: AbortController | undefined;
  const invalidate = () => latest?.abort();
  return {
    invalidate,
    async run<T>(
      request: (signal: AbortSignal) => Promise<T>,
      isCurrent: () => boolean,
      onOk: (result: T) => void,
      onError: (failure: unknown) => void,
    ): Promise<void> {
      invalidate();
      const own = new AbortController();
      latest = own;
      const counts = () => !own.signal.aborted && isCurrent();
      try {
        const result = await request(own.signal);
        if (counts()) onOk(result);
      } catch (failure) {
        if (counts()) onError(failure);
      }
    },
  };
}

export interface LatestRead<T> {
  readonly data: T | undefined;
  readonly loading: boolean;
  /** The text of the last failure, or empty. */
  readonly error: string;
  readonly reload: () => void;
}

/** Reads again whenever the dependencies change. Only the newest read counts, and only for the account that began it. */
export function useLatestRead<T>(
  read: (signal: AbortSignal) => Promise<T>,
  deps: DependencyList,
  options: {
    readonly fallback: string /** Whether what was read before stays on screen meanwhile and after a failure. */;
    readonly keepOld?: boolean;
  },
): LatestRead<T> {
  const [state, setState] = useState<Omit<LatestRead<T>, 'reload'>>({ data: undefined, loading: true, error: '' });
  const [round, setRound] = useState(0);
  const [{ run, invalidate }] = useState(createLatestRequestRunner);
  const start = useEffectEvent(() => {
    const kept = (data: T | undefined) => (options.keepOld ? data : undefined);
    setState(({ data }) => ({ data: kept(data), loading: true, error: '' }));
    void run(
      read,
      captureSession(),
      (data) => setState({ data, loading: false, error: '' }),
      (failure) => setState(({ data }) => ({ data: kept(data), loading: false, error: failureText(failure, options.fallback) })),
    );
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller says what the read depends on
  useEffect(() => {
    start();
    return invalidate;
  }, [round, invalidate, ...deps]);
  return { ...state, reload: useCallback(() => setRound((count) => count + 1), []) };
}
