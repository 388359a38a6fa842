import { useEffect, useState } from 'react';
import { createControllerFrame, useController } from '#web/shared/commands/controllerFrame.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { focusWhenIdle } from '#web/shared/ui/focusWhenIdle.ts';

export interface FormFault<Field = string> {
  readonly text: string;
  /** The field to mend; absent for what the service refused. */
  readonly field?: Field;
}

interface FormState<Call, Field> {
  readonly running?: Call;
  readonly fault?: FormFault<Field> | undefined;
}

/** The calls of one form: one at a time, and none outlives the form. */
export function useFormCalls<Call extends string, Field extends string = string>() {
  const [frame] = useState(() => createControllerFrame<FormState<Call, Field>>({ initial: {}, isCurrent: () => true }));
  useEffect(() => frame.stop, [frame]);

  const setFault = (fault?: FormFault<Field>) => frame.update(() => ({ fault }));

  /** After a failure the focus goes back to `origin`, which may have lost it by being disabled meanwhile. */
  const call = (name: Call, origin: HTMLElement | null, fallback: string, request: (signal: AbortSignal) => Promise<void>) =>
    frame.run(async (signal, alive) => {
      frame.update(() => ({ running: name }));
      try {
        await request(signal);
        if (alive()) setFault();
      } catch (failure) {
        if (!alive()) return;
        setFault({ text: failureText(failure, fallback) });
        focusWhenIdle(origin);
      }
    });

  return { ...useController(frame), setFault, call };
}
