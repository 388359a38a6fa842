import { CircleCheck, Clock } from 'lucide-react';
import { Link } from 'react-router';
import { nodeStandingLabel } from '#web/features/task-lifecycle/closure.ts';
import type { TaskDetailNode } from '#web/features/task-lifecycle/taskRecords.ts';
import type { TaskView } from '#web/features/task-lifecycle/taskView.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { NodeSheet, nodeTitleId } from './NodeSheet.tsx';
import { NodeWithdrawAction } from './NodeWithdrawAction.tsx';
import { isNodeClaimable, type NodeAction, nodeNextAction, nodeUnclaimableText } from './nodeAction.ts';

interface NodeCardProps {
  readonly node: TaskDetailNode;
  readonly index: number;
  readonly view: TaskView;
  /** A claim runs. */
  readonly busy: boolean;
  readonly onClaim: (node: TaskDetailNode) => void;
  readonly onChanged: () => void;
}

export function NodeCard({ node, index, view, busy, onClaim, onChanged }: NodeCardProps) {
  const translate = useTranslate();
  const position = node.seq ?? index + 1;
  const action = view.isArchived ? undefined : nodeNextAction(node, view);
  return (
    <NodeSheet
      position={position}
      title={node.title}
      subtitle={[node.nodeType || '人工', node.workflowState && nodeStandingLabel(node)].filter(Boolean).map(translate).join(' · ')}
      output={node.expectedOutput || translate('服务端未返回预期产出。')}
      amount={view.isPrivate ? undefined : node.allocatedAmount}
      timeRequirement={node.timeRequirement}
      dependsOn={node.dependsOn.join('、')}
      actions={
        <>
          {/* What can be done with a node, or what it waits for, says by itself that nobody can take it. */}
          {!view.isPublisher && !view.isArchived && (!action || (action.kind === 'claim' && action.isClaimable)) && (
            <ClaimableTag node={node} view={view} />
          )}
          {action && <NodeActions action={action} titleId={nodeTitleId(position)} busy={busy} onClaim={() => onClaim(node)} />}
        </>
      }
    >
      {view.isArchived && <p className="tv-hint">{translate('项目已归档，节点记录仅供查看。')}</p>}
      {view.isPublisher && !view.isPrivate && (
        <NodeWithdrawAction taskId={view.taskId} node={node} onChanged={(receipt) => receipt?.taskClosed !== 'cancelled' && onChanged()} />
      )}
    </NodeSheet>
  );
}

function ClaimableTag({ node, view }: Pick<NodeCardProps, 'node' | 'view'>) {
  const translate = useTranslate();
  if (isNodeClaimable(node, view)) return <span className="tv-tag is-success">{translate('可领取')}</span>;
  return <span className="tv-tag">{translate(nodeUnclaimableText(node, view.strategy))}</span>;
}

interface NodeActionsProps {
  readonly action: NodeAction;
  readonly titleId: string;
  readonly busy: boolean;
  readonly onClaim: () => void;
}

function NodeActions({ action, titleId, busy, onClaim }: NodeActionsProps) {
  const translate = useTranslate();
  const Mark = action.kind === 'notice' && action.isDone ? CircleCheck : Clock;
  return (
    <>
      {action.kind === 'notice' && (
        <span className="tv-person">
          <Mark className="tv-icon is-small" aria-hidden />
          {translate(action.text)}
        </span>
      )}
      {action.kind === 'link' && (
        <Link
          className={`tv-button ${action.isDanger ? 'is-danger' : 'is-soft'}`}
          to={action.to}
          aria-describedby={titleId}
          data-track={action.track}
        >
          {translate(action.text)}
        </Link>
      )}
      {action.kind === 'claim' && (
        <button
          className="tv-button is-soft"
          type="button"
          disabled={!action.isClaimable || busy}
          aria-describedby={titleId}
          data-track="pages/TaskDetailPage.onClaim"
          onClick={onClaim}
        >
          {translate(action.text)}
        </button>
      )}
      {action.disputeTo && (
        <Link
          className="tv-button is-quiet is-danger"
          to={action.disputeTo}
          aria-describedby={titleId}
          data-track="pages/TaskDetailPage.Link.7"
        >
          {translate('发起节点争议')}
        </Link>
      )}
    </>
  );
}
