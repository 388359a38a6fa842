import { ListTree } from 'lucide-react';
import { useKeepStoredOption } from '#web/features/task-publish/form/fields.tsx';
import {
  draftMoneyLabel,
  isFieldSkipped,
  type TaskPublishDraft,
  type TaskPublishDraftNode,
  taskDifficultyLabel,
  taskNodeTypeLabel,
} from '#web/features/task-publish/taskDraft.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import './NodeTable.css';

interface NodeTableProps {
  readonly draft: TaskPublishDraft;
  readonly onChange: (nodes: readonly TaskPublishDraftNode[]) => void;
  readonly onOpen: (node: TaskPublishDraftNode) => void;
  readonly onRemove: (node: TaskPublishDraftNode) => void;
}

export const nodeTypeOptions = ['human', 'human_ai', 'ai'].map((code) => [code, taskNodeTypeLabel(code)] as const);

const columns = ['#', '节点名称', '执行类型', '工期', '预算', '难度', '交付物', '操作'];
const numbers: readonly string[] = ['工期', '预算'];

/** The nodes of the task as they are written on this computer. */
export function NodeTable({ draft, onChange, onOpen, onRemove }: NodeTableProps) {
  const translate = useTranslate();
  const optionsWith = useKeepStoredOption();
  const { nodes, taskMode } = draft;
  if (nodes.length === 0) {
    const isWhole = isFieldSkipped(draft, 'nodes');
    return (
      <div className="tv-empty">
        <ListTree className="tv-icon" aria-hidden />
        <h3>{translate(isWhole ? '按整单交付' : '还没有任务节点')}</h3>
        <p>{translate(isWhole ? '整单交付内容与金额仍以最终约定为准。' : '添加执行节点，分别填写交付物、工期和金额。')}</p>
      </div>
    );
  }
  return (
    <section className="tv-table-scroll" aria-label={translate('节点列表')}>
      <table className="tv-table task-nodes">
        <thead>
          <tr>
            {columns.map((name) => (
              <th key={name} className={numbers.includes(name) ? 'is-number' : undefined}>
                {translate(name)}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {nodes.map((node) => (
            <tr key={node.id}>
              <td>{node.seq}</td>
              <td>{node.nodeTitle}</td>
              <td>
                <select
                  className="tv-select is-quiet"
                  value={node.nodeType}
                  aria-label={`${translate('节点')} ${node.seq}${translate('执行类型')}`}
                  data-track="pages/TaskPublishPages.select.7"
                  onChange={({ target }) =>
                    onChange(nodes.map((known) => (known.id === node.id ? { ...node, nodeType: target.value } : known)))
                  }
                >
                  {optionsWith(node.nodeType, nodeTypeOptions).map(([code, label]) => (
                    <option key={code} value={code}>
                      {translate(label)}
                    </option>
                  ))}
                </select>
              </td>
              <td className="is-number">
                {taskMode === 'market' ? `${node.deliveryDays || '—'} ${translate('天')}` : node.timeRequirement || translate('待填写')}
              </td>
              <td className="is-number">{draftMoneyLabel(node.allocatedAmount)}</td>
              <td>
                <span className="tv-tag">{translate(taskDifficultyLabel(node.difficulty))}</span>
              </td>
              <td>{node.expectedOutput}</td>
              <td>
                <div className="tv-buttons">
                  <button
                    className="tv-button is-link is-small"
                    type="button"
                    aria-label={`${translate('编辑节点')} ${node.nodeTitle}`}
                    data-track="pages/TaskPublishPages.go.3"
                    onClick={() => onOpen(node)}
                  >
                    {translate('编辑')}
                  </button>
                  <button
                    className="tv-button is-link is-small"
                    type="button"
                    aria-label={`${translate('删除节点')} ${node.nodeTitle}`}
                    data-track="pages/TaskPublishPages.removeNode"
                    onClick={() => onRemove(node)}
                  >
                    {translate('删除')}
                  </button>
                </div>
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </section>
  );
}
