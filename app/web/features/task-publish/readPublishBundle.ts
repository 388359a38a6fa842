import type { BusinessId } from '#web/shared/api/businessId.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { afterSave } from './formSaves.ts';
import { nodeFingerprint } from './nodes/nodeMapping.ts';
import type { PublishSession } from './publishRecords.ts';
import type { PublishTask } from './publishTask.ts';
import { taskPublishApi as api } from './taskPublishApi.ts';

/** What the user is told when the account does not hold what the page works on, in the words of the page. */
export interface PublishBundleTexts {
  /** The draft was never saved to the account. */
  readonly unlinked: string;
  /** Another session is the active one by now. */
  readonly otherSession: string;
  /** The task is not there, or not the user's. */
  readonly otherTask: string;
  /** The task has gone on to its review or beyond. */
  readonly closed: string;
  readonly unversioned: string;
  /** The list of node drafts does not say what the session says. */
  readonly otherNodes?: string;
}

/** Why a step has ended: somebody has moved on (`conflict`), nothing may be written any more (`blocked`), or only this was refused (`ready`). */
export class PublishBundleError extends Error {
  override readonly name = 'PublishBundleError';
  readonly phase: 'conflict' | 'blocked' | 'error' | 'ready';

  constructor(phase: PublishBundleError['phase'], message: string) {
    super(message);
    this.phase = phase;
  }
}

interface LinkedReading<Texts extends keyof PublishBundleTexts> {
  readonly taskId: BusinessId | '' | undefined;
  readonly texts: Pick<PublishBundleTexts, Texts>;
  readonly signal?: AbortSignal | undefined;
}

interface SessionReading extends LinkedReading<'unlinked' | 'otherSession' | 'unversioned' | 'otherNodes'> {
  readonly sessionId: BusinessId | '' | undefined;
  /** Also reads the list of node drafts, which must say the same. */
  readonly nodeList?: boolean;
}

interface TaskReading extends LinkedReading<'unlinked' | 'otherTask' | 'closed'> {
  /** The states in which the task may still be written: `plannablePublishStates` or `editablePublishStates`. */
  readonly states: ReadonlySet<string>;
}

/** The active session, if it is still the one of this draft. */
export async function readLinkedSession({ sessionId, taskId, nodeList, texts, signal }: SessionReading): Promise<PublishSession> {
  if (!sessionId || !taskId) throw new PublishBundleError('error', texts.unlinked);
  await afterSave(sessionId);
  const session = await api.getActive({ signal });
  if (session?.sessionId !== sessionId || session.taskId !== taskId) throw new PublishBundleError('conflict', texts.otherSession);
  if (!session.publishRevision) throw new PublishBundleError('error', texts.unversioned);
  if (nodeList && !(await isListed(session, signal))) throw new PublishBundleError('error', texts.otherNodes ?? '');
  return session;
}

/** The task, while it may still be written. A session that has none yet needs no such look. */
export async function readWritableTask({ states, ...reading }: TaskReading): Promise<PublishTask> {
  const task = await readOwnTask(reading);
  if (!states.has(task.state)) throw new PublishBundleError('blocked', reading.texts.closed);
  return task;
}

/** The task, if it is the user's own. It can be read at any time, also when its session is long gone. */
export async function readOwnTask({ taskId, texts, signal }: LinkedReading<'unlinked' | 'otherTask'>): Promise<PublishTask> {
  if (!taskId) throw new PublishBundleError('error', texts.unlinked);
  const task = await api.getDetail(taskId, { signal });
  if (task.taskId !== taskId || task.publisherUserId !== currentUserId()) throw new PublishBundleError('blocked', texts.otherTask);
  return task;
}

/** Whether the list of node drafts says what the session says. */
export async function isListed({ sessionId, nodeDrafts }: PublishSession, signal: AbortSignal | undefined): Promise<boolean> {
  return nodeFingerprint(await api.listNodeDrafts(sessionId, { signal })) === nodeFingerprint(nodeDrafts);
}

/** What became of a write. Why it cannot be read says nothing of the write itself, so its code must not pass for a refusal. */
export async function readBack(sessionId: string, signal: AbortSignal): Promise<PublishSession> {
  const session = await api.getActive({ signal }).catch((failure: unknown) => {
    throw new Error(failureText(failure, '尚未读到结果，请重新读取。'));
  });
  if (!sessionId || session?.sessionId !== sessionId) throw new Error('发布会话已变化，请重新读取。');
  return session;
}
