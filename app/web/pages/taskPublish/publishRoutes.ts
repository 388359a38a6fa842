import type { PublishView } from '#web/features/task-publish/entry/publishPageController.ts';
import type { TaskPublishDraft } from '#web/features/task-publish/taskDraft.ts';

/** The query without the names given, as it follows a path. */
export function queryWithout(search: string, ...names: readonly string[]): string {
  const query = new URLSearchParams(search);
  for (const name of names) query.delete(name);
  return query.size > 0 ? `?${query}` : '';
}

/** Another view of the same task. What the query asked of this one alone stays behind. */
export function viewAddress(view: PublishView, search: string, suffix = ''): string {
  const kept = queryWithout(search, 'node', 'resumeTaskId');
  return `/tasks/publish/${view}${suffix}${suffix.includes('?') ? kept.replace('?', '&') : kept}`;
}

/** Each step leads back to the one before it, and the first one to the tasks. */
export function addressBefore(view: Exclude<PublishView, 'edit'>, search: string): string {
  if (view === 'materials') return `/tasks/publish${queryWithout(search, 'node', 'resumeTaskId')}`;
  if (view === 'plan') return `/tasks/publish/materials${search}`;
  if (view === 'node' || view === 'review') return viewAddress('plan', search);
  return `/tasks${queryWithout(search, 'resumeTaskId')}`;
}

type ChatLink = Pick<TaskPublishDraft, 'publishMethod' | 'serverSessionId' | 'serverTaskId'>;

/** What is being talked over with the assistant has its plan and its nodes there too, and no view of their own. */
export function belongsToChat(view: PublishView, search: string, { publishMethod, serverSessionId, serverTaskId }: ChatLink): boolean {
  const query = new URLSearchParams(search);
  const taskId = query.get('taskId') ?? query.get('resumeTaskId') ?? serverTaskId;
  return ['plan', 'node', 'review'].includes(view) && publishMethod === 'chat' && Boolean(serverSessionId) && taskId === serverTaskId;
}
