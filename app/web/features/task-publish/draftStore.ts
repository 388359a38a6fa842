import { asRecord, readList } from '#web/shared/api/answerReaders.ts';
import { isEqual } from '#web/shared/commands/mergeEdits.ts';
import { type StoredRecord, storedRecord, storedText } from '#web/shared/commands/storedRecord.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { createBlankTaskPublishDraft, type TaskPublishDraft, writtenIn } from './taskDraft.ts';

/**
 * The draft on which the signed-in user has written last. Take the key when a page opens, and write under it: then nothing reaches another
 * account's draft.
 */
export const taskPublishDraftKey = (): string =>
  `telvaro.task-publish.local-draft.v1.${encodeURIComponent(currentUserId() ?? 'anonymous')}`;

/** Where a command about a task that is being published waits until its outcome is known. */
export const publishCommandKey = (command: 'node-confirm' | 'async-submit', taskId: string, sessionId: string): string =>
  `${taskPublishDraftKey()}.${command}.${encodeURIComponent(taskId)}.${encodeURIComponent(sessionId)}`;

/** The draft on which this window goes on. In another one the user may have begun another task since. */
export function loadTaskPublishDraft(): TaskPublishDraft {
  const key = taskPublishDraftKey();
  const latest = draftRecord(key).read() ?? createBlankTaskPublishDraft();
  const shown = shownSession(key).read() ?? sessionOf(latest);
  return asWrittenHere((shown !== sessionOf(latest) && loadDraftAside(shown, key)) || latest, key);
}

/** Gives the draft as it was stored. The text of another task that stands in its place is put aside. */
export function saveTaskPublishDraft(draft: TaskPublishDraft, key = taskPublishDraftKey()): TaskPublishDraft {
  const there = draftRecord(key).read();
  if (there && sessionOf(there) !== sessionOf(draft) && !isEqual(writtenIn(there), writtenIn(draft))) {
    const others = draftsAside(key).filter((other) => sessionOf(other) !== sessionOf(there));
    write(key, asideRecord(key), [there, ...others].slice(0, mostAside));
  }
  shownSession(key).write(sessionOf(draft));
  ownMethod(key).write(draft.publishMethod);
  return write(key, draftRecord(key), { ...draft, savedAt: new Date().toISOString() });
}

/** What was written in a session until another task took its place. */
export const loadDraftAside = (sessionId: string, key: string): TaskPublishDraft | undefined =>
  draftsAside(key).find((draft) => sessionOf(draft) === sessionId);

/** Hands over the draft when another window has stored it. Returns its stop. */
export function watchTaskPublishDraft(key: string, follow: (draft: TaskPublishDraft) => void): () => void {
  const stored = draftRecord(key);
  return stored.watch(() => {
    const draft = stored.read();
    if (draft) follow(asWrittenHere(draft, key));
  });
}

/** What was on the screen before something else took its place. Another window leaves a copy of its own, and does not replace this one's. */
export function loadTaskPublishDraftBackup(key = taskPublishDraftKey()): TaskPublishDraft | undefined {
  if (key !== taskPublishDraftKey()) return undefined;
  return ownBackup(key).read() ?? draftRecord(backupKey(key)).read();
}

export function saveTaskPublishDraftBackup(draft: TaskPublishDraft, key = taskPublishDraftKey()): TaskPublishDraft {
  write(key, draftRecord(backupKey(key)), draft);
  ownBackup(key).write(draft);
  return draft;
}

const ownBackup = (key: string) => storedRecord('session', backupKey(key), readDraft);
const backupKey = (key: string) => `${key}.recovery-backup`;

function write<Value>(owner: string, record: StoredRecord<Value>, value: Value): Value {
  if (owner !== taskPublishDraftKey()) throw new Error('账号已变化，请刷新页面后再继续编辑。');
  if (!record.write(value)) throw new Error('本机草稿保存失败，请检查浏览器存储设置。');
  return value;
}

const draftRecord = (key: string) => storedRecord('local', key, readDraft);

const mostAside = 5;
const asideRecord = (key: string) => storedRecord('local', `${key}.aside`, (list) => readList(list).flatMap((row) => readDraft(row) ?? []));
const draftsAside = (key: string) => asideRecord(key).read() ?? [];

/** Empty for a task that the account does not know yet. */
const sessionOf = ({ serverSessionId = '' }: TaskPublishDraft): string => serverSessionId;
/** The session on whose draft this window has written last. */
const shownSession = (key: string) => storedText(`${key}.shown`);

/** Whoever opens the form stays in it, whichever way has led there, and though the same task is talked over in another window. */
export const keepPublishMethod = (method: TaskPublishDraft['publishMethod']): boolean => ownMethod(taskPublishDraftKey()).write(method);

const ownMethod = (key: string) =>
  storedRecord('session', `${key}.method`, (value) => (['regular', 'chat'] as const).find((method) => method === value));
const asWrittenHere = (draft: TaskPublishDraft, key: string): TaskPublishDraft => ({
  ...draft,
  publishMethod: ownMethod(key).read() ?? draft.publishMethod,
});

/** An earlier release may have stored fewer fields. */
function readDraft(value: unknown): TaskPublishDraft | undefined {
  const stored = asRecord(value);
  const isDraft = stored?.schemaVersion === 1 && [stored.nodes, stored.materials, stored.messages].every(Array.isArray);
  return isDraft ? { ...createBlankTaskPublishDraft(), ...stored } : undefined;
}
