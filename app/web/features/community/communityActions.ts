import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { failureText } from '#web/shared/commands/failure.ts';

export interface CommunityActionState {
  /** The name of the action that runs; empty when none does. */
  readonly busy: string;
  /** What became of the last one. */
  readonly feedback?: { readonly text: string; readonly isError: boolean };
}

/** What the user does with one thing of the community: one action at a time, and what became of it. */
export function createCommunityActions() {
  const { getState, subscribe, update, run } = createControllerFrame<CommunityActionState>({
    initial: { busy: '' },
  });
  const end = (text: string, isError: boolean) => update(() => ({ busy: '', ...(text && { feedback: { text, isError } }) }));

  return {
    getState,
    subscribe,
    forget: () => end('', false),
    /** `act` gives what is said once it is done. `alive` tells whether the window is still that of the same account. */
    perform: (name: string, act: (alive: () => boolean) => Promise<string>, fallback: string) =>
      run(async (_signal, alive) => {
        update(() => ({ busy: name }));
        try {
          const text = await act(alive);
          if (alive()) end(text, false);
        } catch (failure) {
          if (alive()) end(failureText(failure, fallback), true);
        }
      }),
  };
}
