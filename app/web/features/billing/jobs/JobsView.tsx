import { useState } from 'react';
import { cancellable } from '#web/features/billing/billingCommands.ts';
import { billingLabel } from '#web/features/billing/billingLabels.ts';
import { type BillingViewProps, code, inRow, isLocked, StatusTag } from '#web/features/billing/billingParts.tsx';
import type { BillingJob } from '#web/features/billing/billingRecords.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { pointsText } from '#web/shared/format/text.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { DataTable } from '#web/shared/ui/DataTable.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { JobDetail } from './JobDetail.tsx';
import { JobForm } from './JobForm.tsx';

export function JobsView(props: BillingViewProps) {
  const { home } = props.data;
  const [shown, setShown] = useState<BillingJob>();
  const columns = [
    {
      name: '任务',
      cell: ({ instruction, tier, synthetic }: BillingJob) => (
        <>
          {instruction.slice(0, 80)}
          <br />
          <small className="tv-muted">
            {billingLabel(tier)}
            {synthetic && ' · 合成计量验证'}
          </small>
        </>
      ),
    },
    {
      name: '状态',
      cell: ({ status, error }: BillingJob) => (
        <>
          <StatusTag status={status} />
          {error && <small className="tv-error">{error}</small>}
        </>
      ),
    },
    { name: '最高预算', isNumber: true, cell: ({ maxPoints }: BillingJob) => pointsText(maxPoints) },
    { name: '实际扣点', isNumber: true, cell: ({ actualPoints }: BillingJob) => pointsText(actualPoints) },
    { name: '创建时间', isUnbroken: true, cell: ({ createdAt }: BillingJob) => timeText(createdAt) },
    { name: '操作', cell: (job: BillingJob) => <JobActions job={job} onShow={() => setShown(job)} {...props} /> },
  ];
  return (
    <div className="tv-panels">
      <JobForm {...props} />
      <Panel title="任务与扣点记录">
        <DataTable
          label="任务与扣点记录"
          columns={columns}
          rows={home.jobs}
          keyOf={({ id }) => id}
          empty="暂无任务。确认预算后创建的真实作业会显示在这里。"
        />
      </Panel>
      {shown && <JobDetail opened={shown} accountId={home.selectedAccount.id} onClose={() => setShown(undefined)} />}
    </div>
  );
}

interface JobActionsProps extends BillingViewProps {
  readonly job: BillingJob;
  readonly onShow: () => void;
}

function JobActions({ job, controller, state, onShow }: JobActionsProps) {
  const subject = job.instruction.slice(0, 20);
  async function cancel() {
    const rules = '已经发生的可计费用量将按开始前确认的规则处理，未使用的预占会释放。';
    const isMeant = await businessDialog.confirm(`取消当前任务「${subject}」？${rules}`);
    if (isMeant) await controller.perform({ name: 'cancelJob', of: [job.id] });
  }
  const button = { look: inRow, subject };
  const step = { ...button, disabled: isLocked(state) };
  return (
    <div className="tv-buttons">
      <CommandButton {...button} text="查看明细" track={`${code}.setDetail`} onPress={onShow} />
      {job.status === 'budget_paused' && (
        <CommandButton {...step} text="追加预算继续" track={`${code}.setForm`} onPress={() => controller.continueJob(job)} />
      )}
      {job.status === 'pending_review' && (
        <CommandButton
          {...step}
          text="申请用量复核"
          track={`${code}.command`}
          onPress={() => controller.perform({ name: 'askJobReview', of: [job.id] })}
        />
      )}
      {cancellable.includes(job.status) && <CommandButton {...step} text="取消任务" track={`${code}.readUserId.2`} onPress={cancel} />}
    </div>
  );
}
