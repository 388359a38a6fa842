import { useState } from 'react';
import { useNavigate } from 'react-router';
import { taskApi } from '#web/features/task-lifecycle/taskApi.ts';
import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import { PrePublishStates, UnpaidStates } from '#web/features/task-lifecycle/taskRules.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useIsMounted } from '#web/shared/async/useIsMounted.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { showToast } from '#web/shared/feedback/toasts.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { EndTaskSection } from './EndTaskSection.tsx';
import { createOwnCommand } from './ownCommand.ts';
import { commandResultText } from './publisherCommands.ts';
import { cancelCommandSpec, cancelledText, readCancelRefunds } from './publisherSpecs.ts';

interface TaskPrepayCancelPanelProps {
  readonly taskId: BusinessId;
  /** The owner's view; without it the panel reads it itself. */
  readonly ownerDetail?: TaskDetail;
  readonly onChanged?: () => void;
}

const PrepayCancelStates = new Set([...PrePublishStates, ...UnpaidStates]);

/** Lets its publisher cancel a task that does not run yet. */
export function TaskPrepayCancelPanel({ taskId, ownerDetail, onChanged }: TaskPrepayCancelPanelProps) {
  const read = useLatestRead(
    async (signal) => ownerDetail ?? (await taskApi.getOwnerTaskDetail(taskId, { signal })),
    [taskId, ownerDetail],
    {
      fallback: '',
      keepOld: true,
    },
  );
  const detail = ownerDetail ?? read.data;
  const mayEnd = detail && detail.taskMode !== 'private_project' && PrepayCancelStates.has(stateOf(detail));
  if (!mayEnd || !(detail.canCancelTask || detail.cancelBlockHint)) return null;
  return <PrepayCancelSection taskId={taskId} detail={detail} onChanged={onChanged ?? read.refresh} />;
}

interface PrepayCancelSectionProps {
  readonly taskId: BusinessId;
  readonly detail: TaskDetail;
  readonly onChanged: () => void;
}

function PrepayCancelSection({ taskId, detail, onChanged }: PrepayCancelSectionProps) {
  const translate = useTranslate();
  const navigate = useNavigate();
  const isShown = useIsMounted();
  const [cancellation] = useState(() => createCancellation(taskId, detail.title));
  const { busy, error } = useController(cancellation);
  const { cancelRefunds: refunds } = detail;
  const title = titleOf(refunds);

  const cancel = () =>
    cancellation.perform(
      {
        seen: refunds,
        read: () => readCancelRefunds(taskId),
        question: (isPaid) => (isPaid ? questionWithRefund : question),
        act: titleOf,
      },
      (receipt) => {
        if (!receipt) return onChanged();
        if (!isShown.current) return;
        // The page goes, and nothing on the next one speaks of this task.
        showToast(translate(cancelledText(receipt)), 'success');
        navigate('/tasks', { replace: true });
      },
    );

  return (
    <EndTaskSection
      eyebrow="发布管理"
      title={title}
      label="取消任务"
      text={
        refunds
          ? '不想发布了可以取消。取消后任务不再发布，已托管的报酬按原支付渠道原路退回，还没付款的托管单一并作废。'
          : '不想发布了可以取消。取消后任务不再发布，还没付款的托管单一并作废，不产生任何扣款。'
      }
      isAllowed={detail.canCancelTask}
      blockedText={detail.cancelBlockHint}
      busy={busy}
      error={error}
      track="features/catalog/TaskPrepayCancelPanel.cancel"
      onEnd={cancel}
    >
      {!error && !busy && cancellation.isOpen() && (
        <p className="tv-hint" role="status">
          {translate('上次取消任务的结果待确认。再次提交会沿用同一操作编号，不会重复执行。')}
        </p>
      )}
    </EndTaskSection>
  );
}

function createCancellation(taskId: BusinessId, about: string) {
  const spec = cancelCommandSpec(taskId, 'market');
  return createOwnCommand(taskId, spec, { about, done: cancelledText, undone: (outcome) => commandResultText(outcome, spec.label) });
}

const stateOf = ({ workflowState, taskWorkflowState }: TaskDetail) => workflowState || taskWorkflowState;

const titleOf = (refunds: boolean) => (refunds ? '取消并退款' : '取消任务');
const questionWithRefund =
  '取消后任务不再发布，不可恢复。已托管的报酬会按原支付渠道原路退回到你付款时使用的账户（微信支付原路退回，通常 1–3 个工作日到账）；还没付款的托管单一并作废。确定取消并退款？';
const question = '取消后任务不再发布，不可恢复。还没付款的托管单一并作废，不产生任何扣款。确定取消任务？';
