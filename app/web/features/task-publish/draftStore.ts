import { asRecord } from '#web/shared/api/answerReaders.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { createBlankTaskPublishDraft, type TaskPublishDraft } from './taskDraft.ts';

/** The one draft of the signed-in user. Take the key when a page opens, and write under it: then nothing reaches another account's draft. */
export const taskPublishDraftKey = (): string =>
  `telvaro.task-publish.local-draft.v1.${encodeURIComponent(currentUserId() ?? 'anonymous')}`;

/** Where a command about a task that is being published waits until its outcome is known. */
export const publishCommandKey = (command: 'node-confirm' | 'async-submit', taskId: string, sessionId: string): string =>
  `${taskPublishDraftKey()}.${command}.${encodeURIComponent(taskId)}.${encodeURIComponent(sessionId)}`;

export const loadTaskPublishDraft = (): TaskPublishDraft => draftRecord(taskPublishDraftKey()).read() ?? createBlankTaskPublishDraft();

/** Gives the draft as it was stored. */
export function saveTaskPublishDraft(draft: TaskPublishDraft, key = taskPublishDraftKey()): TaskPublishDraft {
  return write(key, key, { ...draft, savedAt: new Date().toISOString() });
}

/** Hands over the draft when another window has stored it. Returns its stop. */
export function watchTaskPublishDraft(key: string, follow: (draft: TaskPublishDraft) => void): () => void {
  const stored = draftRecord(key);
  return stored.watch(() => {
    const draft = stored.read();
    if (draft) follow(draft);
  });
}

/** What was on the screen before something else took its place. */
export const loadTaskPublishDraftBackup = (key = taskPublishDraftKey()): TaskPublishDraft | undefined =>
  key === taskPublishDraftKey() ? draftRecord(backupKey(key)).read() : undefined;

export const saveTaskPublishDraftBackup = (draft: TaskPublishDraft, key = taskPublishDraftKey()): TaskPublishDraft =>
  write(key, backupKey(key), draft);

const backupKey = (key: string) => `${key}.recovery-backup`;

function write(owner: string, key: string, draft: TaskPublishDraft): TaskPublishDraft {
  if (owner !== taskPublishDraftKey()) throw new Error('账号已变化，请刷新页面后再继续编辑。');
  if (!draftRecord(key).write(draft)) throw new Error('本机草稿保存失败，请检查浏览器存储设置。');
  return draft;
}

const draftRecord = (key: string) => storedRecord('local', key, readDraft);

/** An earlier release may have stored fewer fields. */
function readDraft(value: unknown): TaskPublishDraft | undefined {
  const stored = asRecord(value);
  const isDraft = stored?.schemaVersion === 1 && [stored.nodes, stored.materials, stored.messages].every(Array.isArray);
  return isDraft ? { ...createBlankTaskPublishDraft(), ...stored } : undefined;
}
