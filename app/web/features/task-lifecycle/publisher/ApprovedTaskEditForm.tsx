import { useEffect, useRef } from 'react';
import type { ApprovedEditForm, ApprovedNodeTexts } from '#web/features/task-lifecycle/approvedTask.ts';
import { TaskClosureHeading } from '#web/features/task-lifecycle/closureWidgets.tsx';
import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { ApprovedText } from './ApprovedText.tsx';
import type { PublisherCommands } from './publisherCommands.ts';

interface ApprovedTaskEditFormProps {
  readonly detail: TaskDetail;
  readonly words: ApprovedEditForm;
  readonly publisher: PublisherCommands;
}

const taskFields = [
  { name: 'title', label: '任务标题', track: 'pages/TaskDetailPage.input.2' },
  { name: 'description', label: '任务说明', rows: 3, track: 'pages/TaskDetailPage.textarea.2' },
  { name: 'acceptanceStandard', label: '验收标准', rows: 3, track: 'pages/TaskDetailPage.textarea.3' },
] as const;

const nodeFields = [
  { name: 'nodeTitle', label: '节点名称', track: 'pages/TaskDetailPage.input.3' },
  { name: 'expectedOutput', label: '交付物', rows: 2, track: 'pages/TaskDetailPage.textarea.4' },
  { name: 'timeRequirement', label: '时间要求', track: 'pages/TaskDetailPage.input.4' },
] as const;

/** Lets the publisher change the texts of an approved task, which is then reviewed again. */
export function ApprovedTaskEditForm({ detail, words, publisher }: ApprovedTaskEditFormProps) {
  const translate = useTranslate();
  const { busy, error, edit } = publisher;
  // It opens far below the button that opens it.
  const form = useRef<HTMLElement>(null);
  useEffect(() => form.current?.focus(), []);
  const editNode = (edited: ApprovedNodeTexts) =>
    edit({ ...words, nodes: words.nodes.map((node) => (node.nodeId === edited.nodeId ? edited : node)) });
  return (
    <section ref={form} className="tv-panel" aria-label={translate('修改任务内容')} tabIndex={-1}>
      <TaskClosureHeading eyebrow="修改内容" title="改完直接重新送审" aside={`共 ${words.nodes.length} 个节点`} />
      <p className="tv-hint">
        {translate(
          '任务已托管付款，金额与节点数量已和支付记录绑定，改不了。需要调整金额或增删节点， 只能取消任务退款后重新发布。提交后任务进入人工审核，审核期间不可被领取。',
        )}
      </p>
      {taskFields.map(({ name, ...field }) => (
        <ApprovedText
          key={name}
          text={name}
          {...field}
          value={words[name]}
          disabled={busy}
          onChange={(text) => edit({ ...words, [name]: text })}
        />
      ))}
      {words.nodes.map((node, index) => {
        const { seq = index + 1, allocatedAmount = '' } =
          detail.decomposeDraftNodes.find(({ appNodeId }) => appNodeId === node.nodeId) ?? {};
        return (
          <div key={node.nodeId} className="tv-stack">
            <h4>
              {translate('节点')} {seq} · {moneyText(allocatedAmount)}
            </h4>
            <div className="tv-pair">
              {nodeFields.map(({ name, ...field }) => (
                <ApprovedText
                  key={name}
                  text={name}
                  {...field}
                  value={node[name]}
                  disabled={busy}
                  onChange={(text) => editNode({ ...node, [name]: text })}
                />
              ))}
            </div>
          </div>
        );
      })}
      <Notice tone="error" text={translate(error)} />
      <div className="tv-buttons is-end">
        <CommandButton text="取消" disabled={busy} track="pages/TaskDetailPage.onCancel.5" onPress={publisher.closeEdit} />
        <CommandButton
          look="is-primary"
          text="保存并重新送审"
          busyText="提交中…"
          isBusy={busy}
          disabled={!words.title.trim()}
          track="pages/TaskDetailPage.submit"
          onPress={publisher.submitEdit}
        />
      </div>
    </section>
  );
}
