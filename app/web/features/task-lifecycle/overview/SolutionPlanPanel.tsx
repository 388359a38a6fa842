import { TaskClosureHeading } from '#web/features/task-lifecycle/closureWidgets.tsx';
import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { payloadSignature } from '#web/shared/commands/requestKeys.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { RichText } from '#web/shared/ui/RichText.tsx';

interface SolutionPlanPanelProps {
  readonly taskId: BusinessId;
  /** What was read of the task last. The plan is read again once the task has changed, for it names the same nodes. */
  readonly task?: TaskDetail;
}

/** The plan by which the task is to be done. */
export function SolutionPlanPanel({ taskId, task }: SolutionPlanPanelProps) {
  const translate = useTranslate();
  const {
    data: plan,
    error,
    isReading,
    refresh,
  } = useLatestRead((signal) => readPlan(taskId, signal), [taskId, payloadSignature(task)], { fallback: '方案读取失败', keepOld: true });
  return (
    <section className="tv-panels">
      <div className="tv-panel">
        <TaskClosureHeading title="任务方案" />
        {isReading && plan === undefined && <LoadingSkeleton variant="detail" count={1} text="正在读取方案…" />}
        {error && (
          <div className="tv-formfoot">
            <p className="tv-error" role="alert">
              {translate(error)}
            </p>
            <CommandButton text="重新读取" track="features/catalog/TaskDetailFrame.setAttempt" onPress={refresh} />
          </div>
        )}
        {plan === '' && <p className="tv-hint">{translate('方案尚未生成；异步发布的任务可在上方查看处理进度。')}</p>}
        {plan && <RichText text={plan} />}
      </div>
    </section>
  );
}

const readPlan = async (taskId: BusinessId, signal: AbortSignal) =>
  pickText(recordOrEmpty(await httpClient.get(`/app-api/vizid/app/task/${pathPart(taskId)}/solution-plan`, { signal })), 'planMarkdown');
