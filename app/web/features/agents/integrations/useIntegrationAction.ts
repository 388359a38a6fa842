import { useEffect, useState } from 'react';
import { createControllerFrame, useController } from '#web/shared/commands/controllerFrame.ts';
import { createOperations } from '#web/shared/commands/runOperation.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';

export interface IntegrationActionState {
  readonly busy: boolean;
  readonly error: string;
  readonly notice: string;
}

const idle: IntegrationActionState = { busy: false, error: '', notice: '' };

/** The writes of one view: one at a time, and what comes for another account or after the view was left changes nothing. */
export function useIntegrationAction(fallback = '操作失败，请刷新核对后重试') {
  const [action] = useState(() => createIntegrationAction(fallback));
  useEffect(() => action.stop, [action]);
  return { ...useController(action), run: action.run };
}

function createIntegrationAction(fallback: string) {
  const actor = currentUserId();
  const isCurrent = () => currentUserId() === actor;
  const frame = createControllerFrame<IntegrationActionState>({ initial: idle, isCurrent });
  const change = (fields: Partial<IntegrationActionState>) => frame.update((state) => ({ ...state, ...fields }));
  const perform = createOperations(frame.run, {
    setRunning: (busy) => change(busy ? { busy, notice: '' } : { busy }),
    setError: (error) => change({ error }),
  });

  return {
    ...frame,
    run<Answer>(
      operation: () => Promise<Answer>,
      onDone: (answer: Answer) => void = () => undefined,
      /** Whoever is refused may have been looking at an old record. */
      onFailed: () => void = () => undefined,
    ) {
      if (!isCurrent()) change({ error: '账号已变化，请返回重新打开' });
      return perform(async (_signal, alive) => {
        try {
          const answer = await operation();
          if (!alive()) return;
          change({ notice: '服务端已确认保存' });
          onDone(answer);
        } catch (failure) {
          if (alive()) onFailed();
          throw failure;
        }
      }, fallback);
    },
  };
}
