import type { Appointment, RefundNegotiation } from '#web/features/capability-appointment/appointmentRecords.ts';
import { capabilityAppointmentApi } from '#web/features/capability-appointment/capabilityAppointmentApi.ts';
import {
  negotiationProposerText,
  negotiationSplit,
  negotiationSplitText,
  negotiationStatusLabel,
  negotiationStatusTone,
} from '#web/features/capability-appointment/workbench/refundProposals.ts';
import {
  ActionButton,
  Figures,
  panelId,
  track,
  type WorkbenchPieceProps,
} from '#web/features/capability-appointment/workbench/workbenchParts.tsx';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { PanelHead } from '#web/shared/ui/PanelHead.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';

/** Where the two sides agree on paying back a part: the proposal on the table, and those before it. */
export function NegotiationPanel({ view }: WorkbenchPieceProps) {
  const { appointment } = view;
  const { negotiation, allowed, amount } = appointment;
  if (!negotiation && !allowed.has('propose_refund')) return null;
  return (
    <section id={panelId('accept_refund_proposal')} className="tv-panel" aria-label="协商退款">
      <PanelHead
        eyebrow="协商退款"
        title="退一部分钱、结一部分钱"
        aside={negotiation ? negotiationStatusLabel(negotiation.status) : '本单还没有协商记录'}
      />
      <p className="tv-hint">
        {
          '交付结果只完成了一部分时，双方可以直接谈一个退款金额：对方在答复期内同意后， 服务端在同一个事务里把协商金额原路退回、按剩余金额向服务者结算，不用走争议仲裁。'
        }
      </p>
      {negotiation ? (
        <CurrentProposal view={view} negotiation={negotiation} />
      ) : (
        <p>本单还没有协商退款提议。双方都可以先提出方案，由对方决定是否接受。</p>
      )}
      {allowed.has('propose_refund') && (
        <div className="tv-formfoot">
          <p className="tv-hint">
            {negotiation?.status === 'pending'
              ? '当前已有一条待答复的提议，先由对方答复。'
              : `实付 ${moneyText(amount)}，可提出任意不超过实付金额的退款方案。`}
          </p>
          <ActionButton view={view} action="propose_refund">
            {negotiation ? '提出新的退款方案' : '协商退款'}
          </ActionButton>
        </div>
      )}
      <History appointment={appointment} />
    </section>
  );
}

const StatusTag = ({ status }: Pick<RefundNegotiation, 'status'>) => (
  <span className={`tv-tag ${negotiationStatusTone(status)}`}>{negotiationStatusLabel(status)}</span>
);

const answers = ['withdraw_refund_proposal', 'reject_refund_proposal', 'accept_refund_proposal'];

function CurrentProposal({ view, negotiation }: WorkbenchPieceProps & { readonly negotiation: RefundNegotiation }) {
  const { appointment } = view;
  const { status, reason, createTime, expiresAt, decidedTime, decisionReason } = negotiation;
  const split = negotiationSplit(negotiation, appointment);
  const decision = [`${decidedTime || '处理时间待回读'} 处理`, decisionReason].filter(Boolean).join(' · ');
  return (
    <div className="tv-well tv-stack">
      <p className="tv-buttons">
        <StatusTag status={status} />
        {`${negotiationProposerText(negotiation)} · ${createTime || '提出时间待回读'}`}
      </p>
      <Figures
        items={[
          ['退还需求方', moneyText(split?.refundAmount)],
          ['结算给服务者', moneyText(split?.settleAmount)],
        ]}
      />
      <p className="tv-lines">{reason || '提议人未填写理由'}</p>
      <p className="tv-hint">{status === 'pending' ? `答复期至 ${expiresAt || '待回读'}，逾期未答复视为放弃本次协商。` : decision}</p>
      {status === 'accepted' && (
        <p>
          {negotiationSplitText(negotiation, appointment)} <strong>结算给服务者的是含平台佣金的结算基数，服务者实得以结算凭证为准。</strong>
        </p>
      )}
      {answers.some((action) => appointment.allowed.has(action)) && (
        <div className="tv-buttons is-end">
          <ActionButton view={view} action="withdraw_refund_proposal">
            撤回提议
          </ActionButton>
          <ActionButton view={view} action="reject_refund_proposal">
            不同意
          </ActionButton>
          <ActionButton view={view} action="accept_refund_proposal" look="is-primary">
            同意退款方案
          </ActionButton>
        </div>
      )}
    </div>
  );
}

function History({ appointment }: { readonly appointment: Appointment }) {
  const { id, negotiation } = appointment;
  const history = useLatestRead(
    (signal) => capabilityAppointmentApi.getNegotiations(id, signal),
    // Whatever either side does about the money changes the proposal on the table.
    [id, negotiation?.id, negotiation?.status],
    { fallback: '协商退款记录读取失败', keepOld: true },
  );
  const { data = [], loading, error, reload } = history;
  return (
    <div>
      <div className="tv-panel-head">
        <h4 className="tv-label">协商历史</h4>
        <RefreshButton
          label="刷新协商记录"
          look="is-link is-small"
          isReading={loading}
          track={`${track}.loadNegotiations`}
          onPress={reload}
        />
      </div>
      {error && <p className="tv-error">{error}</p>}
      {data.length === 0 && !error && <p className="tv-hint">{loading ? '正在读取本单协商退款记录。' : '本单还没有协商退款记录。'}</p>}
      <ul className="tv-rows">
        {data.map((entry) => (
          <HistoryRow key={entry.id} entry={entry} appointment={appointment} />
        ))}
      </ul>
    </div>
  );
}

function HistoryRow({ entry, appointment }: { readonly entry: RefundNegotiation; readonly appointment: Appointment }) {
  const { status, reason, createTime, decidedTime, decisionReason } = entry;
  const split = negotiationSplit(entry, appointment);
  const amounts = `退还需求方 ${moneyText(split?.refundAmount)}、结算给服务者 ${moneyText(split?.settleAmount)}`;
  const course = [reason || '未填写理由', createTime || '提出时间待回读', decidedTime && `${decidedTime} 处理`, decisionReason];
  return (
    <li className="tv-row">
      <div className="tv-row-main">
        <strong>{`${negotiationProposerText(entry)} · ${amounts}`}</strong>
        <small>{course.filter(Boolean).join(' · ')}</small>
      </div>
      <span className="tv-row-end">
        <StatusTag status={status} />
      </span>
    </li>
  );
}
