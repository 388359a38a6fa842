import { type DependencyList, useCallback, useEffect, useEffectEvent, useState } from 'react';
import { failureText } from '#web/shared/format/failureText.ts';
import { onAccountChange } from '#web/shared/session/accountWatch.ts';
import { captureUser } from '#web/shared/session/sessionStore.ts';
import { useOnceOnline } from './useOnceOnline.ts';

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
  readonly isReading: boolean;
  /** The text of the last failure, or empty. */
  readonly error: string;
  readonly refresh: () => void;
}

interface Outcome<T> {
  /** What the outcome belongs to: the epoch of the account, the round and the caller's dependencies. */
  readonly asked: DependencyList;
  readonly data: T | undefined;
  readonly error: string;
}

/**
 * Reads again whenever the dependencies or the account change, and, after a failure, when the network is back. What was read for another
 * account is never shown, not even for a moment.
 */
export function useLatestRead<T>(
  /** `known`: the data of the last read, with `keepOld`. */
  read: (signal: AbortSignal, known: T | undefined) => Promise<T>,
  deps: DependencyList,
  options: {
    readonly fallback: string;
    /** Whether what was read before stays on screen meanwhile and after a failure. */
    readonly keepOld?: boolean;
  },
): LatestRead<T> {
  const epoch = useActorEpoch();
  const [round, setRound] = useState(0);
  const [outcome, setOutcome] = useState<Outcome<T>>({ asked: [], data: undefined, error: '' });
  const [{ run, invalidate }] = useState(createLatestRequestRunner);
  const asked = [epoch, round, ...deps];
  const keptFrom = (old: Outcome<T>) => (options.keepOld && old.asked[0] === epoch ? old.data : undefined);

  const start = useEffectEvent(() => {
    void run(
      (signal) => read(signal, keptFrom(outcome)),
      captureUser(),
      (data) => setOutcome({ asked, data, error: '' }),
      (failure) => setOutcome((old) => ({ asked, data: keptFrom(old), error: failureText(failure, options.fallback) })),
    );
  });
  useEffect(() => {
    start();
    return invalidate;
  }, [invalidate, ...asked]);

  const refresh = useCallback(() => setRound((count) => count + 1), []);
  useOnceOnline(outcome.error !== '', refresh);
  const isAnswered = asked.every((value, at) => Object.is(value, outcome.asked[at]));
  if (!isAnswered) return { data: keptFrom(outcome), isReading: true, error: '', refresh };
  return { data: outcome.data, isReading: false, error: outcome.error, refresh };
}

/** Grows with each change of the account. */
function useActorEpoch(): number {
  const [epoch, setEpoch] = useState(0);
  useEffect(() => onAccountChange(() => setEpoch((count) => count + 1), { everyClear: true }), []);
  return epoch;
}
