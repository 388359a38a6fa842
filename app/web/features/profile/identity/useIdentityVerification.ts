/*
 * Keeps one identity controller for as long as the component is mounted, reads the status on mount
 * and stops the controller on unmount.
 */
import { useEffect, useState } from 'react';
import { useOnceOnline } from '#web/shared/async/useOnceOnline.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { createIdentityController } from './identityController.ts';

/** Reads the user's identity status, and lets them verify. */
export function useIdentityVerification() {
  const [controller] = useState(createIdentityController);
  const { read, verify, stop } = controller;
  useEffect(() => {
    void read();
    return stop;
  }, [read, stop]);
  const state = useController(controller);
  // An error beside a known status, such as one for a badly formed claim, does not meet this
  // condition.
  useOnceOnline(state.error !== '' && !state.status, () => void read());
  return { ...state, read, verify };
}
