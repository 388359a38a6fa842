import type { Appointment, RefundNegotiation } from '#web/features/capability-appointment/appointmentRecords.ts';
import { capabilityAppointmentApi } from '#web/features/capability-appointment/capabilityAppointmentApi.ts';
import { ActionButton, type DetailPartProps, Figures } from '#web/features/capability-appointment/detail/detailParts.tsx';
import {
  negotiationProposerText,
  negotiationSplit,
  negotiationSplitText,
  negotiationStatusLabel,
  negotiationStatusTone,
} from '#web/features/capability-appointment/detail/refundProposals.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PanelHead } from '#web/shared/ui/PanelHead.tsx';
import { NextAction } from '#web/shared/ui/RecordPage.tsx';

/** Where the two sides agree on paying back a part: the proposal on the table, and those before it. */
export function NegotiationPanel({ view }: DetailPartProps) {
  const { appointment } = view;
  const { negotiation } = appointment;
  if (!negotiation) return null;
  return (
    <section className="tv-panel" aria-label="协商退款">
      <PanelHead eyebrow="协商退款" title="退一部分钱、结一部分钱" />
      <CurrentProposal view={view} negotiation={negotiation} />
      <History appointment={appointment} />
    </section>
  );
}

const StatusTag = ({ of }: { readonly of: RefundNegotiation }) => (
  <span className={`tv-tag ${negotiationStatusTone(of.status)}`}>{negotiationStatusLabel(of)}</span>
);

const answers = ['accept_refund_proposal', 'reject_refund_proposal'];

function CurrentProposal({ view, negotiation }: DetailPartProps & { readonly negotiation: RefundNegotiation }) {
  const { appointment } = view;
  const { status, reason, createTime, expiresAt, decidedTime, decisionReason } = negotiation;
  const split = negotiationSplit(negotiation, appointment);
  const decision = [`${decidedTime || '处理时间待回读'} 处理`, decisionReason].filter(Boolean).join(' · ');
  return (
    <div className="tv-well tv-stack">
      <p className="tv-buttons">
        <StatusTag of={negotiation} />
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
      {status === 'accepted' && <p className="tv-hint">结算给服务者的是含平台佣金的结算基数，服务者实得以结算凭证为准。</p>}
      {answers.some((action) => appointment.allowed.has(action)) && (
        <NextAction hint={`${negotiationSplitText(negotiation, appointment)}。`}>
          <ActionButton view={view} action="reject_refund_proposal">
            不同意
          </ActionButton>
          <ActionButton view={view} action="accept_refund_proposal" look="is-primary">
            同意退款方案
          </ActionButton>
        </NextAction>
      )}
      <div className="tv-buttons is-end">
        <ActionButton view={view} action="withdraw_refund_proposal">
          撤回提议
        </ActionButton>
      </div>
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
  const { data = [], error } = history;
  const earlier = data.filter((entry) => entry.id !== negotiation?.id);
  if (error) return <Notice tone="error" text={error} />;
  if (earlier.length === 0) return null;
  return (
    <div>
      <h4 className="tv-label">此前的协商</h4>
      <ul className="tv-rows">
        {earlier.map((entry) => (
          <HistoryRow key={entry.id} entry={entry} appointment={appointment} />
        ))}
      </ul>
    </div>
  );
}

function HistoryRow({ entry, appointment }: { readonly entry: RefundNegotiation; readonly appointment: Appointment }) {
  const { reason, createTime, decidedTime, decisionReason } = entry;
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
        <StatusTag of={entry} />
      </span>
    </li>
  );
}
