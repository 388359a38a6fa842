import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import { EndTaskSection } from './EndTaskSection.tsx';
import type { PublisherCommands } from './publisherCommands.ts';

/** Lets the publisher close a private project. */
export const ProjectClosePanel = ({ detail, publisher }: { readonly detail: TaskDetail; readonly publisher: PublisherCommands }) => (
  <EndTaskSection
    eyebrow="内部项目"
    title="关闭项目"
    text="项目不做了可以关闭。已完成的节点和验收记录都保留，在途的节点会被一并收掉； 项目群还在，成员能回看历史，但不能再领节点、也不能再提交交付。"
    isAllowed={detail.canCancelTask}
    blockedText={detail.cancelBlockHint || '当前状态不能关闭项目，请刷新后重试。'}
    busy={publisher.busy}
    error={publisher.error}
    track="pages/TaskDetailPage.closeProject"
    onEnd={publisher.closeProject}
  />
);
