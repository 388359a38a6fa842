import type { PublishNodeDraft } from '#web/features/task-publish/publishRecords.ts';
import type { PublishTask } from '#web/features/task-publish/publishTask.ts';
import { draftMoneyLabel, taskNodeTypeLabel } from '#web/features/task-publish/taskDraft.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import './ConfirmedNodesTable.css';

interface ConfirmedNodesTableProps {
  /** The nodes of the account's draft, or of the task once they are confirmed. */
  readonly nodes: readonly (PublishNodeDraft | PublishTask['confirmedNodes'][number])[];
}

export function ConfirmedNodesTable({ nodes }: ConfirmedNodesTableProps) {
  const translate = useTranslate();
  if (nodes.length === 0) return null;
  return (
    <div className="tv-table-scroll">
      <table className="tv-table confirmed-nodes">
        <thead>
          <tr>
            {['顺序', '节点与交付物', '执行类型', '时限'].map((name) => (
              <th key={name} scope="col">
                {translate(name)}
              </th>
            ))}
            <th className="is-number" scope="col">
              {translate('金额')}
            </th>
          </tr>
        </thead>
        <tbody>
          {nodes.map((node, at) => (
            <tr key={node.seq ?? at}>
              <td>{node.seq ?? at + 1}</td>
              <td>
                <strong>{'nodeTitle' in node ? node.nodeTitle : node.title}</strong>
                <small className="tv-lines">{node.expectedOutput}</small>
              </td>
              <td>{translate(taskNodeTypeLabel(node.nodeType))}</td>
              <td>{node.timeRequirement}</td>
              <td className="is-number">{draftMoneyLabel(node.allocatedAmount)}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
