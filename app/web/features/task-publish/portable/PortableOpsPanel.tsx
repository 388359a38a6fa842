import { useEffect, useState } from 'react';
import type { Row } from '#web/shared/api/answerReaders.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { createOpsController, type OpsSummary } from './opsController.ts';

/** The figures of the service, for those who run it. `labels` names the phases of a case. */
export function PortableOpsPanel({ labels }: { readonly labels: Readonly<Record<string, string>> }) {
  const translate = useTranslate();
  const [controller] = useState(createOpsController);
  const { summary, running, error } = useController(controller);
  useEffect(() => controller.stop, [controller]);

  return (
    <Panel title="运营指标" aria-label={translate('运营指标')}>
      <Notice tone="error" text={error} />
      {summary && (
        <>
          <p className="tv-hint">{`${translate('统计时间')}\u3000${timeText(summary.asOf.getTime())}`}</p>
          <Facts look="is-rows" items={figuresOf(summary)} />
          <Facts look="is-rows" items={factsOf(summary.phases).map(({ label, value }) => ({ label: labels[label] ?? label, value }))} />
        </>
      )}
      <CommandButton
        look="is-small"
        text="读取运营指标"
        busyText="读取运营指标"
        isBusy={running}
        track="features/task-publish/PortableOpsPanel.read"
        onPress={controller.read}
      />
    </Panel>
  );
}

const figuresOf = (summary: OpsSummary) =>
  factsOf({
    未完成命令: summary.unfinishedCommands,
    [`超过 ${summary.stalledThresholdSeconds} 秒无进展`]: summary.stalledCommands,
    未关联事件的命令: summary.untracedCommands,
    回执待核对: summary.receiptUnknownCases,
    等待认领: summary.unclaimedHandoffs,
    接收新任务: summary.acceptsNew ? '开启' : '关闭',
    真实宿主写入: summary.writesLive ? '开启' : '关闭',
  });

const factsOf = (values: Row) => Object.entries(values).map(([label, value]) => ({ label, value: String(value) }));
