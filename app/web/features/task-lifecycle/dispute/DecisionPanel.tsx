import { Hourglass } from 'lucide-react';
import { closureDateTime } from '#web/features/task-lifecycle/closure.ts';
import { TaskClosureHeading } from '#web/features/task-lifecycle/closureWidgets.tsx';
import { moneyText } from '#web/shared/format/text.ts';
import { Figures } from '#web/shared/ui/Figures.tsx';
import { channelLabel, type Dispute, decisionLabel, executionLabel, executionTone } from './disputeRecord.ts';

/** What an arbitrator has decided, and what finance has made of it. They are never the same person. */
export function DecisionPanel({ dispute }: { readonly dispute: Dispute }) {
  const { decision, execution, refund, kind, version } = dispute;
  const parties = kind === 'appointment' ? '预约双方' : '任务双方';
  const channel = channelLabel(refund.externalStatus);
  const executionText = execution && `外部状态 ${channelLabel(execution.externalStatus)}`;
  const pending = '待裁决';
  return (
    <>
      <section className="tv-panel">
        <TaskClosureHeading eyebrow="独立裁决与资金回执" title="仲裁员裁决、财务执行分离" aside={`流程版本 v${version}`} />
        <dl className="tv-facts">
          <div className="is-wide">
            <dt>不可变裁决</dt>
            <dd>
              <span className={`tv-status ${decision ? 'is-success' : ''}`}>
                {decision ? decisionLabel(decision.type) : '等待独立仲裁员'}
              </span>
              <p className="tv-hint">{decision?.reason || `双方证据封存后，由与${parties}无关的仲裁员形成裁决。`}</p>
            </dd>
          </div>
          <div className="is-wide">
            <dt>财务执行回执</dt>
            <dd>
              <span className={`tv-status ${execution ? `is-${refund.isPending ? 'warning' : executionTone(execution.status)}` : ''}`}>
                {execution ? executionLabel(execution.status) : '等待另一名财务执行员'}
              </span>
              <p className="tv-hint">{executionText ?? '财务只能按既有裁决执行，不能修改退款额、服务者收入或平台佣金。'}</p>
            </dd>
          </div>
        </dl>
        {refund.isPending && (
          <div className="tv-notice is-warning" role="status">
            <Hourglass className="tv-icon" aria-hidden />
            <div>
              <strong>退款处理中，钱还没到账</strong>
              <p>
                平台已向支付渠道发起退款，结果要等渠道回调才算数，这期间里程碑保持托管锁定。
                {`受理时间 ${closureDateTime(refund.acceptedTime)} · 渠道状态 ${channel}。`}
              </p>
            </div>
          </div>
        )}
      </section>
      <Figures
        look="tv-panel"
        label="裁决金额"
        items={[
          { label: '冻结总额', value: moneyText(decision?.frozenAmount || dispute.frozenAmount) },
          { label: '退回需求方', value: decision ? moneyText(decision.refundAmount) : pending },
          { label: '服务者净额', value: decision ? moneyText(decision.providerAmount) : pending },
          { label: '平台佣金', value: decision ? moneyText(decision.commissionAmount) : pending },
        ]}
      />
    </>
  );
}
