import { useState } from 'react';
import { type NavigateOptions, useNavigate } from 'react-router';
import { useIsMounted } from '#web/shared/async/useIsMounted.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { createRecordController } from '#web/shared/commands/recordController.ts';
import { currentUserId, newRequestId } from '#web/shared/session/sessionStore.ts';

export type IntegrationActionState = Readonly<Record<'error' | 'notice', string>> & { readonly busy: boolean };

/** The writes of one view, one at a time. The view reads its own record. */
export function useIntegrationAction(fallback = '操作失败，请刷新核对后重试') {
  const isShown = useIsMounted();
  const navigate = useNavigate();
  const [controller] = useState(() => createRecordController({ read: async () => undefined, fallback }));
  const [actor] = useState(currentUserId);
  const { busy, outcome } = useController(controller);

  async function run<Answer>(
    operation: (requestId: string) => Promise<Answer>,
    onDone: (answer: Answer) => void = () => undefined,
    /** Whoever is refused may have been looking at an old record. */
    onFailed: () => void = () => undefined,
    /** The same again, while its outcome is open, goes out under the same request id. */
    content: unknown = newRequestId(),
  ): Promise<void> {
    if (currentUserId() !== actor) return controller.showProblem('write', '账号已变化，请返回重新打开');
    const done = await controller.perform({
      name: 'write',
      content,
      send: async (requestId) => ({ answer: await operation(requestId) }),
      done: () => '服务端已确认保存',
      refused: fallback,
      rereads: [],
    });
    if (done) onDone(done.answer);
    else onFailed();
  }
  return {
    busy: busy !== '',
    error: outcome?.isError ? outcome.text : '',
    notice: outcome && !outcome.isError ? outcome.text : '',
    run,
    /** Leads on from what was done, unless its user has left the view meanwhile. */
    goOn: (to: string, options?: NavigateOptions) => void (isShown.current && navigate(to, options)),
  };
}
