import type { ComponentProps } from 'react';
import { nodeStandingLabel } from '#web/features/task-lifecycle/closure.ts';
import type { FormalNode, TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { RecordPage } from '#web/shared/ui/RecordPage.tsx';

interface NodeRecordProps extends Pick<ComponentProps<typeof RecordPage>, 'next' | 'track' | 'children'> {
  /** What the page is for: to deliver the node, or to review it. */
  readonly eyebrow: string;
  readonly task: TaskDetail;
  readonly node: FormalNode;
  /** What is expected of it. */
  readonly text: string;
}

/** A node on the page that delivers or reviews it: what it is about, how it stands, what it pays, and what is done with it. */
export function NodeRecord({ eyebrow, task, node, text, ...page }: NodeRecordProps) {
  const translate = useTranslate();
  const { version, receiptId, evidenceSnapshotId, files } = node.delivery;
  return (
    <RecordPage
      eyebrow={[translate(eyebrow), task.title].filter(Boolean).join(' · ')}
      title={node.title || translate('正式节点')}
      text={text}
      figures={[
        { label: '节点状态', value: translate(nodeStandingLabel(node)) },
        { label: '正式版本', value: version > 0 ? `V${version}` : translate('尚未提交') },
        { label: '节点金额', value: task.taskMode === 'private_project' ? translate('不涉及资金') : moneyText(node.allocatedAmount, '') },
      ].filter(({ value }) => value)}
      proof={[
        { label: '任务 ID', value: task.taskId },
        { label: '节点 ID', value: node.id },
        { label: '交付回执', value: receiptId },
        { label: '证据快照', value: evidenceSnapshotId },
        { label: '验收编号', value: node.review.id },
        ...files.map(({ name, sha256 }) => ({ label: `SHA256 · ${name || translate('交付文件')}`, value: sha256 })),
      ]}
      {...page}
    />
  );
}
