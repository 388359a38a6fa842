import { DeskSubject } from '#web/features/task-lifecycle/deskWidgets.tsx';
import type { FormalNode, TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import { taskStateLabel } from '#web/features/task-lifecycle/taskStates.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface NodeSubjectProps {
  /** On which desk it lies. */
  readonly eyebrow: string;
  readonly task: TaskDetail;
  readonly node: FormalNode;
  /** What is expected of it. */
  readonly text: string;
}

/** What a node is about, how it stands and what it pays. */
export function NodeSubject({ eyebrow, task, node, text }: NodeSubjectProps) {
  const translate = useTranslate();
  const { version } = node.delivery;
  const figures = [
    { label: '节点状态', value: translate(taskStateLabel(node.workflowState)) },
    { label: '正式版本', value: version > 0 ? `V${version}` : translate('尚未提交') },
    { label: '节点金额', value: task.taskMode === 'private_project' ? translate('不涉及资金') : moneyText(node.allocatedAmount, '') },
  ];
  return (
    <DeskSubject
      eyebrow={[translate(eyebrow), task.title].filter(Boolean).join(' · ')}
      title={node.title || translate('正式节点')}
      text={text}
      figures={figures}
    />
  );
}
