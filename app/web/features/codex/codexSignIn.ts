import { pause } from '#web/shared/async/pause.ts';
import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { type CodexSignInMethod, callCodexAuth, type SignInAttempt } from '#web/shared/connector/codexAccess.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { captureSession } from '#web/shared/session/sessionStore.ts';

export type SignInState =
  | { readonly phase: 'idle' | 'starting'; readonly error: string }
  | { readonly phase: 'pending'; readonly error: string; readonly attempt: SignInAttempt };

const firstPollMs = 500;
const nextPollMs = 1_500;

/** Signs the Codex program on this computer in. `stop` also calls off what the user has not finished elsewhere. */
export function createCodexSignIn(onCompleted: () => void) {
  const { run, update, set, ...frame } = createControllerFrame<SignInState>({
    initial: { phase: 'idle', error: '' },
    isCurrent: captureSession(),
  });

  return {
    ...frame,
    clearError: () => set({ error: '' }),
    start: (method: CodexSignInMethod, credential: string) =>
      run(async (signal, alive) => {
        const show = (state: SignInState) => {
          if (alive()) update(() => state);
        };
        show({ phase: 'starting', error: '' });
        try {
          // Not stopped with the dialog: only its answer tells which attempt to call off.
          const first = await callCodexAuth('start', { method, ...(credential && { token: credential }) });
          const last = first.state === 'pending' ? await followAttempt(first, signal, show) : first;
          if (last.state === 'completed' && alive()) return onCompleted();
          const fallback = last === first ? '登录未完成，请重试。' : '登录已取消，请重试。';
          show({ phase: 'idle', error: last.error || fallback });
        } catch (failure) {
          show({ phase: 'idle', error: failureText(failure, '登录启动失败，请重试。') });
        }
      }),
  };
}

async function followAttempt(first: SignInAttempt, signal: AbortSignal, show: (state: SignInState) => void): Promise<SignInAttempt> {
  let attempt = first;
  let error = '';
  for (let pauseMs = firstPollMs; attempt.state === 'pending' && !signal.aborted; pauseMs = nextPollMs) {
    show({ phase: 'pending', error, attempt });
    await pause(pauseMs, signal);
    try {
      attempt = await callCodexAuth('poll', { id: first.id }, signal);
      error = '';
    } catch (failure) {
      error = failureText(failure, '无法检查登录结果，请重试。');
    }
  }
  if (attempt.state === 'pending') callCodexAuth('cancel', { id: first.id }).catch(() => undefined);
  return attempt;
}
