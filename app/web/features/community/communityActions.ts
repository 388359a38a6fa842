import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { createWrites } from '#web/shared/commands/runOperation.ts';

export interface CommunityActionState {
  /** The name of the action that runs; empty when none does. */
  readonly busy: string;
  /** What became of the last one. */
  readonly feedback?: { readonly text: string; readonly isError: boolean } | undefined;
}

/** What the user does with one thing of the community: one action at a time, and what became of it. */
export function createCommunityActions() {
  const frame = createControllerFrame<CommunityActionState>({ initial: { busy: '' } });
  const say = (text: string, isError: boolean) => frame.set({ feedback: text ? { text, isError } : undefined });
  const write = createWrites(frame, {
    setRunning: (isRunning) => !isRunning && frame.set({ busy: '' }),
    setError: (text) => say(text, true),
  });

  return {
    getState: frame.getState,
    subscribe: frame.subscribe,
    clearOutcome: () => say('', false),
    /**
     * `act` gives what is said once it is done. `alive` tells whether the window is still that of the same account. Gives whether it is
     * done.
     */
    perform: (name: string, act: (alive: () => boolean) => Promise<string>, fallback: string) =>
      write(async (_signal, alive) => {
        frame.set({ busy: name });
        const text = await act(alive);
        if (alive()) say(text, false);
        return text;
      }, fallback),
  };
}
