import { toMessageSyncPage } from '#web/features/messaging/chatMessages.ts';
import { imApi } from '#web/features/messaging/imApi.ts';
import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { createWrites } from '#web/shared/commands/runOperation.ts';
import { sendOnce } from '#web/shared/commands/sendOnce.ts';
import { storedText } from '#web/shared/commands/storedRecord.ts';
import { showToast } from '#web/shared/feedback/toasts.ts';
import { translate } from '#web/shared/i18n/displayLanguage.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { privateRunApi } from './privateRunApi.ts';
import { privateRunsOf } from './privateRunStore.ts';
import type { PrivateRun } from './privateRuns.ts';

interface ReplyControllerState {
  /** The reply as the user changes it before it is forwarded; none while they do not. */
  readonly draft: string | undefined;
  readonly busy: boolean;
  readonly error: string;
}

export type ReplyController = ReturnType<typeof createReplyController>;

const controllers = new Map<string, ReplyController>();

/** What the user does with a reply. It outlasts the row, which goes whenever it is scrolled out of view, and its text also the window. */
export function replyControllerOf({ id }: PrivateRun): ReplyController {
  const key = `${currentUserId()}:${id}`;
  const controller = controllers.get(key) ?? createReplyController(key);
  controllers.set(key, controller);
  return controller;
}

function createReplyController(key: string) {
  const owner = currentUserId();
  const stored = storedText(`telvaro-reply-draft-v1:${key}`);
  const frame = createControllerFrame<ReplyControllerState>({ initial: { draft: stored.read(), busy: false, error: '' } });
  const { getState, subscribe, set } = frame;
  const perform = createWrites(frame, { setRunning: (busy) => set({ busy }), setError: (error) => set({ error }) });

  /** What was forwarded last, while nobody knows whether it has arrived. */
  let unanswered = '';

  async function isSaidIn(conversationId: string, text: string): Promise<boolean> {
    const { messages } = toMessageSyncPage(await imApi.syncMessages(conversationId), owner ?? '');
    return messages.some(({ mine, content }) => mine && content.trim() === text.trim());
  }

  function write(draft: string | undefined): void {
    set({ draft, error: '' });
    if (draft === undefined) stored.remove();
    else stored.write(draft);
  }

  return {
    getState,
    subscribe,
    write,

    forward: ({ id, conversationId }: PrivateRun, content: string, onForwarded: () => void) =>
      perform(async () => {
        // The others would read it beside what it was changed into.
        if (unanswered && unanswered !== content && (await isSaidIn(conversationId, unanswered))) {
          unanswered = '';
          onForwarded();
          throw new Error('修改前的内容已转发，修改后的内容未转发；再次转发会另发一条。');
        }
        unanswered = content;
        await sendOnce([id, content], (requestId) => privateRunApi.forwardReply(id, requestId, content));
        unanswered = '';
        // The reply may have gone out as it was, beside a text that is still being written.
        if (getState().draft === content) write(undefined);
        showToast(translate('已转发到当前会话'), 'success');
        onForwarded();
        return '';
      }, '转发失败'),

    cancel: ({ id, agentId, liveRunId }: PrivateRun, onChanged: () => void) =>
      perform(async () => {
        await (liveRunId ? privateRunsOf(owner ?? '').cancel(agentId, liveRunId) : privateRunApi.cancelRun(id));
        onChanged();
        return '';
      }, '取消失败'),
  };
}
