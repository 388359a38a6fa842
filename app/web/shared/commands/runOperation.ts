import type { ControllerFrame } from './controllerFrame.ts';
import { failureText } from './failure.ts';

/** How an action shows itself on the screen. */
interface OperationView {
  readonly setRunning: (isRunning: boolean) => void;
  readonly setError: (text: string) => void;
  /** For a failure that brings no text. */
  readonly fallback: string;
  /** Whether the screen still shows what the action is about. */
  readonly isCurrent?: () => boolean;
}

/** Runs one action of the user's and shows that it runs and, if so, why it failed. */
export async function runOperation(
  action: () => Promise<unknown>,
  { setRunning, setError, fallback, isCurrent = () => true }: OperationView,
): Promise<void> {
  setRunning(true);
  setError('');
  try {
    await action();
  } catch (failure) {
    if (isCurrent()) setError(failureText(failure, fallback));
  } finally {
    if (isCurrent()) setRunning(false);
  }
}

/** The same for the operations of a controller: one at a time, and none once another account has the window. */
export const createOperations =
  (run: ControllerFrame<unknown>['run'], view: Pick<OperationView, 'setRunning' | 'setError'>) =>
  (operation: (signal: AbortSignal, alive: () => boolean) => Promise<unknown>, fallback: string): Promise<void> =>
    run(async (signal, alive) => {
      if (alive()) await runOperation(() => operation(signal, alive), { ...view, fallback, isCurrent: alive });
    });
