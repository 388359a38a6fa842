import { useState, useSyncExternalStore } from 'react';
import { Navigate, useLocation, useNavigate } from 'react-router';
import { ApprovedTaskEditDialog } from '#web/features/task-lifecycle/publisher/ApprovedTaskEditDialog.tsx';
import { loadTaskPublishDraft, taskPublishDraftKey } from '#web/features/task-publish/draftStore.ts';
import type { PublishView } from '#web/features/task-publish/entry/publishPageController.ts';
import { PageShell } from '#web/layouts/PageShell.tsx';
import { onSessionEvent } from '#web/shared/session/accountWatch.ts';
import { RoutePort } from '#web/shared/ui/loading/RoutePort.tsx';
import { PublishBody } from './PublishBody.tsx';
import { addressBefore, belongsToChat, queryWithout } from './publishRoutes.ts';

const titles: Readonly<Record<PublishView, string>> = {
  regular: '发布任务',
  chat: '发布任务',
  materials: '任务材料',
  plan: '任务方案',
  node: '编辑节点',
  review: '发布审核',
  edit: '已审任务修改',
};

/** A task on its way to being published, in whichever view the address names. */
export default function TaskPublishPage({ view: named }: { readonly view: PublishView | 'choice' }) {
  const { search } = useLocation();
  const navigate = useNavigate();
  const draftKey = useSyncExternalStore(onSessionEvent, taskPublishDraftKey);
  const resumings = useResumings(search);
  const draft = loadTaskPublishDraft();
  const view = named === 'choice' ? draft.publishMethod : named;
  if (belongsToChat(view, search, draft)) return <Navigate to={`/tasks/publish/chat${queryWithout(search, 'node', 'taskId')}`} replace />;

  return (
    <PageShell
      page="tasks"
      title={titles[view]}
      {...(view !== 'edit' && { variant: 'task-plan', backTo: addressBefore(view, search) })}
      onPreview={(label, openDefault) => (label === '通知中心' ? navigate(`/notifications${search}`) : openDefault())}
    >
      <RoutePort key={`${view}${queryWithout(search, 'resumeTaskId')}${resumings}${draftKey}`} workspace={view === 'chat'}>
        {view === 'edit' ? (
          <ApprovedTaskEditDialog taskId={new URLSearchParams(search).get('taskId') ?? ''} />
        ) : (
          <PublishBody view={view} />
        )}
      </RoutePort>
    </PageShell>
  );
}

/**
 * How often the address has asked to go on with a task. Once that is done it asks no more, and what is typed by then must not begin anew.
 */
function useResumings(search: string): number {
  const asked = new URLSearchParams(search).get('resumeTaskId') ?? '';
  const [last, setLast] = useState({ asked, count: 0 });
  if (asked !== last.asked) setLast({ asked, count: last.count + (asked ? 1 : 0) });
  return last.count;
}
