import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { onSessionEvent } from './accountWatch.ts';
import { currentUserId } from './sessionStore.ts';

/** Binds long work to the account that was signed in when the gate was made. */
export interface AccountGate {
  /** Whether that account still holds the window; with an epoch, whether nothing has happened since it was captured. */
  current(epoch?: number | null): boolean;
  /** To be taken before a wait and handed to `current` after it. */
  capture(): number;
}

/** `onSwitch` is called on every session event for as long as another account is signed in. */
export function createAccountGate(onSwitch: () => void, owner = currentUserId()): AccountGate & { dispose(): void } {
  let epoch = 0;
  // Once lost the gate stays shut, though the first account may come back: what was on screen is gone.
  let lost = false;
  const check = () => {
    if (currentUserId() === owner) return;
    lost = true;
    epoch += 1;
    onSwitch();
  };
  const stopWatching = onSessionEvent(check);
  check();
  return {
    current: (at) => !lost && owner !== null && currentUserId() === owner && (at ?? epoch) === epoch,
    capture: () => epoch,
    dispose() {
      stopWatching();
      lost = true;
      epoch += 1;
    },
  };
}

export function useAccountGate(onSwitch: () => void): AccountGate {
  const [owner] = useState(currentUserId);
  const switched = useEffectEvent(onSwitch);
  const gate = useRef<AccountGate>(undefined);
  useEffect(() => {
    const opened = createAccountGate(() => switched(), owner);
    gate.current = opened;
    return opened.dispose;
  }, [owner]);
  return useMemo(
    () => ({
      current: (epoch) => gate.current?.current(epoch) ?? false,
      capture: () => gate.current?.capture() ?? 0,
    }),
    [],
  );
}
