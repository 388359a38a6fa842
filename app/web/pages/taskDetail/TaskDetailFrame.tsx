import { type ComponentProps, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { useParams } from 'react-router';
import { SolutionPlanPanel } from '#web/features/task-lifecycle/overview/SolutionPlanPanel.tsx';
import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import { PublishGenerationStatus } from '#web/features/task-publish/submit/PublishGenerationStatus.tsx';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CatalogTabs } from '#web/shared/ui/CatalogTabs.tsx';
import { RecordRefresh } from '#web/shared/ui/RecordPage.tsx';
import { type TaskHead, TaskRecord } from './TaskRecord.tsx';
import './TaskDetailFrame.css';

interface TaskDetailFrameProps {
  readonly detail: TaskDetail;
  readonly head: TaskHead;
  /** Reads the task again, where that may bring something new. */
  readonly refresh?: Pick<ComponentProps<typeof RecordRefresh>, 'disabled' | 'onPress' | 'track'>;
  /** What can be done with the task. */
  readonly children: ReactNode;
  /** What stands above the plan of the task, and the column beside both. */
  readonly main?: ReactNode;
  readonly side?: ReactNode;
  /** What is rarely needed, folded below all that. */
  readonly rare?: ReactNode;
  readonly nodes: ReactNode;
  readonly generation?: TaskDetail['publishGeneration'];
  readonly onGenerationCompleted?: () => void;
  /** Without it the frame keeps its own. */
  readonly activeTab?: number;
  readonly onTabChange?: (tab: number) => void;
  readonly feedback?: ReactNode;
  readonly overlays?: ReactNode;
}

const tabs = ['任务详情', '节点拆分情况'] as const;

/** A task in two tabs: its details and its nodes. */
export function TaskDetailFrame({
  detail,
  head,
  refresh,
  children,
  main,
  side,
  rare,
  nodes,
  generation,
  onGenerationCompleted,
  feedback,
  overlays,
  ...control
}: TaskDetailFrameProps) {
  const translate = useTranslate();
  const { taskId = '' } = useParams();
  const [ownTab, setOwnTab] = useState(0);
  const { activeTab = ownTab, onTabChange = setOwnTab } = control;
  const details = useRef<HTMLDivElement>(null);
  const nodesPanel = useRef<HTMLDivElement>(null);
  // A button of the details that leads to the nodes goes with the details.
  useLayoutEffect(() => {
    if (activeTab === 1 && details.current?.contains(document.activeElement)) nodesPanel.current?.focus();
  }, [activeTab]);
  return (
    <div className="tv-stack">
      {refresh && <RecordRefresh label="刷新状态" isReading={false} {...refresh} />}
      {generation && onGenerationCompleted && (
        <PublishGenerationStatus taskId={taskId} initial={generation} onCompleted={onGenerationCompleted} />
      )}
      <CatalogTabs
        items={tabs}
        value={tabs[activeTab] ?? ''}
        onChange={(tab) => onTabChange(tab === tabs[0] ? 0 : 1)}
        label="任务详情视图"
        track="features/catalog/TaskDetailFrame.selectTab"
      />
      {feedback}
      {/* Both stay, so that nothing typed in one is lost by a look at the other. */}
      <div ref={details} className="tv-stack task-details" role="tabpanel" aria-label={translate(tabs[0])} hidden={activeTab !== 0}>
        <TaskRecord taskId={taskId} detail={detail} head={head}>
          {children}
          <div className={side ? 'tv-columns' : undefined}>
            <div className="tv-stack">
              {main}
              <SolutionPlanPanel taskId={taskId} task={detail} />
            </div>
            {side}
          </div>
          {rare}
        </TaskRecord>
      </div>
      <div ref={nodesPanel} className="tv-stack" role="tabpanel" aria-label={translate(tabs[1])} tabIndex={-1} hidden={activeTab !== 1}>
        {activeTab === 1 && detail.title && <h2>{detail.title}</h2>}
        {nodes}
      </div>
      {overlays}
    </div>
  );
}
