import { useState } from 'react';
import { BillingDetail } from '#web/features/billing/BillingDetail.tsx';
import { billingApi } from '#web/features/billing/billingApi.ts';
import { billingLabel } from '#web/features/billing/billingLabels.ts';
import { code } from '#web/features/billing/billingParts.tsx';
import { type BillingJob, toJob } from '#web/features/billing/billingRecords.ts';
import { recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { runOperation } from '#web/shared/commands/runOperation.ts';
import { pointsText } from '#web/shared/format/text.ts';
import { DataTable } from '#web/shared/ui/DataTable.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';

interface JobDetailProps {
  readonly opened: BillingJob;
  readonly accountId: string;
  readonly onClose: () => void;
}

/** A job as it was when it was opened, until the user reads it again. */
export function JobDetail({ opened, accountId, onClose }: JobDetailProps) {
  const [job, setJob] = useState(opened);
  const [isReading, setReading] = useState(false);
  const [error, setError] = useState('');
  const read = async () => setJob(toJob(recordOrEmpty(await billingApi.get(`/jobs/${job.id}`, accountId))));
  const refresh = () => runOperation(read, { setRunning: setReading, setError, fallback: '任务明细读取失败' });

  const facts = [
    { label: '最高预算', value: pointsText(job.maxPoints) },
    { label: '实际扣点', value: pointsText(job.actualPoints) },
  ];
  return (
    <BillingDetail title="任务用量与结果" record={job} facts={facts} className="is-wide" onClose={onClose}>
      <Notice tone="info" text={job.synthetic ? '该结果来自本地合成计量协议供给，用于核验资金与额度，不代表真实AI产物。' : ''} />
      <Notice tone="error" text={error} />
      <div>
        <RefreshButton label="刷新任务明细" isReading={isReading} track={`${code}.refreshJobDetail`} onPress={refresh} />
      </div>
      <section>
        <h3>任务需求</h3>
        <p className="tv-lines">{job.instruction}</p>
      </section>
      <section>
        <h3>可核对用量</h3>
        <Facts
          look="is-rows"
          items={job.usage.map(({ name, amount }) => ({ label: usageLabels[name] ?? name, value: pointsText(amount) }))}
        />
      </section>
      <section>
        <h3>消费来源拆分</h3>
        <DataTable label="消费来源拆分" columns={allocationColumns} rows={job.allocations} keyOf={({ id }) => id} empty="暂无来源记录。" />
        <p className="tv-hint">未使用预占是否释放，以当前状态和权益流水为准；原来源不会转换为可提现现金。</p>
      </section>
      <section>
        <h3>实际结果</h3>
        <p className="tv-lines">{job.reply || job.error || '该作业尚无可展示的执行结果。'}</p>
      </section>
    </BillingDetail>
  );
}

const usageLabels: Readonly<Record<string, string>> = {
  inputTokens: '普通输入token',
  cachedTokens: '缓存输入token',
  outputTokens: '可计费输出token',
  uncachedInputTokens: '非缓存输入token',
  cachedInputTokens: '缓存输入token',
  billableOutputTokens: '可计费输出token',
};

type Allocation = BillingJob['allocations'][number];

const allocationColumns = [
  { name: '来源', cell: ({ sourceKind }: Allocation) => billingLabel(sourceKind) },
  { name: '原预占', isNumber: true, cell: ({ reservedPoints }: Allocation) => pointsText(reservedPoints) },
  { name: '已确认扣点', isNumber: true, cell: ({ consumedPoints }: Allocation) => pointsText(consumedPoints) },
];
