import { Banknote, CalendarClock, CircleX, Scale } from 'lucide-react';
import { Link } from 'react-router';
import { reasonCodeLabel, terminationTypeLabel } from '#web/features/capability-appointment/appointmentLabels.ts';
import { disputeStandingOf } from '#web/features/capability-appointment/appointmentProgress.ts';
import { stateBeforeReschedule } from '#web/features/capability-appointment/workbench/appointmentActions.ts';
import { ActionButton, track, type WorkbenchPieceProps } from '#web/features/capability-appointment/workbench/workbenchParts.tsx';
import {
  agreedTimeText,
  disputePath,
  disputeStateText,
  proposedTimeText,
  terminationDetailText,
} from '#web/features/capability-appointment/workbench/workbenchTexts.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';

/** What has left the straight way from the payment to the review. */

export function DisputeBanner({ view: { appointment } }: WorkbenchPieceProps) {
  const { allowed, activeDisputeId, disputeState } = appointment;
  const standing = disputeStandingOf(appointment);
  if (!standing && !allowed.has('open_dispute')) return null;
  const { kicker, text } = disputeTexts[standing ?? (appointment.state === 'confirmed' ? 'refused' : 'open')];
  return (
    <section className="tv-notice" aria-label="预约争议">
      <Scale className="tv-icon" aria-hidden />
      <div>
        <small className="tv-muted">{kicker}</small>
        <strong>
          {standing ? `争议 #${activeDisputeId || '待回读'} · ${disputeStateText(disputeState)}` : '冻结当前预约资金并提交独立仲裁'}
        </strong>
        <p>{text}</p>
      </div>
      <Link className="tv-button" to={disputePath(appointment)} data-track={`${track}.Link`}>
        {standing ? '进入争议证据室' : '发起预约争议'}
      </Link>
    </section>
  );
}

const disputeTexts = {
  resolved: { kicker: '争议已裁决', text: '裁决已执行，结算、退款与评价按裁决结果开放；争议证据与裁决可随时查看。' },
  running: { kicker: '预约已进入争议流程', text: '正常验收与结算已锁定；双方仍可在证据阶段追加可核验材料。' },
  refused: { kicker: '协商未达成', text: '协商退款被拒绝或逾期未答复，可固化当前沟通与支付证据，申请平台独立仲裁。' },
  open: { kicker: '验收前争议入口', text: '交付范围无法协商一致时，可固化当前版本、支付和沟通证据。' },
};

export function RescheduleBanner({ view }: WorkbenchPieceProps) {
  const { appointment } = view;
  const { allowed, state, rescheduleDecision, rescheduleReason, rescheduleProposedTime } = appointment;
  const isPending = state === 'reschedule_proposed' && ['', 'pending'].includes(rescheduleDecision);
  const mayWithdraw = allowed.has('withdraw_reschedule');
  if (!isPending && !mayWithdraw && !allowed.has('accept_reschedule') && !allowed.has('reject_reschedule')) return null;
  const proposal = [
    rescheduleReason || '服务者已发起改期，等待需求方确认。',
    rescheduleProposedTime && `提出于 ${timeText(rescheduleProposedTime)}`,
  ];
  const before = stateBeforeReschedule(appointment);
  return (
    <section className="tv-notice is-warning" aria-label="预约改期">
      <CalendarClock className="tv-icon" aria-hidden />
      <div>
        <small className="tv-muted">改期协商中 · 原时间继续有效</small>
        <strong>{`${agreedTimeText(appointment)} → ${proposedTimeText(appointment)}`}</strong>
        <p>{proposal.filter(Boolean).join(' · ')}</p>
        <p>
          {mayWithdraw
            ? `需求方还没回应。你可以撤回这次改期申请，预约会恢复为「${before}」。`
            : `需求方拒绝或服务者撤回后，预约恢复为「${before}」，不产生退款。`}
        </p>
      </div>
      <ActionButton view={view} action="withdraw_reschedule">
        撤回改期申请
      </ActionButton>
    </section>
  );
}

export function TerminationBanner({ view: { appointment } }: WorkbenchPieceProps) {
  const { state, terminationType, terminationReasonCode, terminationReason, terminatedTime } = appointment;
  const type = terminationTypeLabel(terminationType);
  if (!type && !terminationReason) return null;
  const Icon = state.startsWith('partial') ? Banknote : CircleX;
  const reasons = [reasonCodeLabel(terminationReasonCode), terminationReason].filter(Boolean);
  return (
    <section className="tv-notice" aria-label="预约终止">
      <Icon className="tv-icon" aria-hidden />
      <div>
        <small className="tv-muted">{[type || '预约终止', terminatedTime].filter(Boolean).join(' · ')}</small>
        <strong>{reasons.join('：') || '服务端未记录具体原因'}</strong>
        <p>{terminationDetailText(appointment)}</p>
      </div>
    </section>
  );
}
