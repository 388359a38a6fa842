import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { NodeSheet } from './NodeSheet.tsx';

/** The planned nodes of a task that only its publisher sees yet. */
export function TaskNodeBoard({ task }: { readonly task: TaskDetail }) {
  const translate = useTranslate();
  const nodes = task.nodes.length > 0 ? task.nodes : task.decomposeDrafts;
  const emptyText = task.publishGeneration
    ? '后台正在准备节点拆分结果，可在上方查看处理进度。'
    : '当前没有节点拆分记录；整单交付任务无需拆分节点。';
  return (
    <section className="tv-panels">
      <header className="tv-panel">
        <h3>{translate('节点拆分情况')}</h3>
        <p className="tv-hint">{nodes.length > 0 ? `共 ${nodes.length} 个节点` : translate(emptyText)}</p>
      </header>
      {nodes.map((node, index) => (
        <NodeSheet
          key={node.id || index}
          position={node.nodeSeq ?? index + 1}
          title={node.nodeTitle}
          subtitle={translate(node.nodeType || '人工')}
          output={node.expectedOutput || translate('未填写预期产出')}
          amount={task.taskMode === 'private_project' ? undefined : node.allocatedAmount}
          timeRequirement={node.timeRequirement}
          dependsOn={node.dependsOnCsv}
        />
      ))}
    </section>
  );
}
