import { useState } from 'react';
import { cancellable } from '#web/features/billing/billingCommands.ts';
import { billingLabel } from '#web/features/billing/billingLabels.ts';
import { ActButton, BillingSection, type BillingViewProps, inRow, isLocked, StatusTag } from '#web/features/billing/billingParts.tsx';
import type { BillingJob } from '#web/features/billing/billingRecords.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { pointsText } from '#web/shared/format/text.ts';
import { DataTable } from '#web/shared/ui/DataTable.tsx';
import { businessDialog } from '#web/shared/ui/dialogs/businessDialog.ts';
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
      <BillingSection title="任务与扣点记录">
        <DataTable
          label="任务与扣点记录"
          columns={columns}
          rows={home.jobs}
          keyOf={({ id }) => id}
          empty="暂无任务。确认预算后创建的真实作业会显示在这里。"
        />
      </BillingSection>
      {shown && <JobDetail opened={shown} accountId={home.selectedAccount.id} onClose={() => setShown(undefined)} />}
    </div>
  );
}

interface JobActionsProps extends BillingViewProps {
  readonly job: BillingJob;
  readonly onShow: () => void;
}

function JobActions({ job, desk, state, onShow }: JobActionsProps) {
  const subject = job.instruction.slice(0, 20);
  async function cancel() {
    const rules = '已经发生的可计费用量将按开始前确认的规则处理，未使用的预占会释放。';
    const isMeant = await businessDialog.confirm(`取消当前任务「${subject}」？${rules}`);
    if (isMeant) await desk.perform({ name: 'cancelJob', of: [job.id] });
  }
  return (
    <div className="tv-buttons">
      <ActButton look={inRow} subject={subject} track="setDetail" act={onShow}>
        查看明细
      </ActButton>
      {job.status === 'budget_paused' && (
        <ActButton look={inRow} subject={subject} disabled={isLocked(state)} track="setForm" act={() => desk.continueJob(job)}>
          追加预算继续
        </ActButton>
      )}
      {job.status === 'pending_review' && (
        <ActButton
          look={inRow}
          subject={subject}
          disabled={isLocked(state)}
          track="command"
          act={() => desk.perform({ name: 'askJobReview', of: [job.id] })}
        >
          申请用量复核
        </ActButton>
      )}
      {cancellable.includes(job.status) && (
        <ActButton look={inRow} subject={subject} disabled={isLocked(state)} track="readUserId.2" act={cancel}>
          取消任务
        </ActButton>
      )}
    </div>
  );
}
