import { Banknote, CalendarClock, CircleX, Scale } from 'lucide-react';
import { Link } from 'react-router';
import { reasonCodeLabel, terminationTypeLabel } from '#web/features/capability-appointment/appointmentLabels.ts';
import { disputeStandingOf, isBeingPaidOut } from '#web/features/capability-appointment/appointmentProgress.ts';
import { stateBeforeReschedule } from '#web/features/capability-appointment/detail/appointmentActions.ts';
import { ActionButton, type DetailPartProps, track } from '#web/features/capability-appointment/detail/detailParts.tsx';
import {
  agreedTimeText,
  disputePath,
  disputeStateText,
  proposedTimeText,
  terminationDetailText,
} from '#web/features/capability-appointment/detail/detailTexts.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { NextAction } from '#web/shared/ui/RecordPage.tsx';
import { WholeDates } from '#web/shared/ui/WholeDates.tsx';

/** What has left the straight way from the payment to the review. */

export function DisputeBanner({ view: { appointment } }: DetailPartProps) {
  const standing = disputeStandingOf(appointment);
  if (!standing) return null;
  const room = (look: string) => (
    <Link className={`tv-button ${look}`} to={disputePath(appointment)} data-track={`${track}.Link`}>
      进入争议证据室
    </Link>
  );
  if (standing === 'running') {
    const hint = isBeingPaidOut(appointment)
      ? '平台已作出裁决，款项到账后争议结束。双方各得多少，见争议证据室。'
      : '预约已进入争议流程。正常验收与结算已锁定；双方仍可在证据阶段追加可核验材料。';
    return <NextAction hint={hint}>{room('is-primary')}</NextAction>;
  }
  return (
    <section className="tv-notice" aria-label="预约争议">
      <Scale className="tv-icon" aria-hidden />
      <div>
        <strong>{`争议${disputeStateText(appointment.disputeState)}`}</strong>
        <p>裁决已执行，结算、退款与评价按裁决结果开放；争议证据与裁决可随时查看。</p>
      </div>
      {room('')}
    </section>
  );
}

export function RescheduleBanner({ view }: DetailPartProps) {
  const { appointment } = view;
  const { allowed, state, rescheduleDecision, rescheduleReason, rescheduleProposedTime } = appointment;
  const isPending = state === 'reschedule_proposed' && ['', 'pending'].includes(rescheduleDecision);
  const mayWithdraw = allowed.has('withdraw_reschedule');
  if (!isPending && !mayWithdraw && !allowed.has('accept_reschedule') && !allowed.has('reject_reschedule')) return null;
  const proposal = [
    rescheduleReason || '服务者已发起改期，等待需求方确认。',
    rescheduleProposedTime && `提出于 ${timeText(rescheduleProposedTime)}`,
  ];
  return (
    <section className="tv-notice is-warning" aria-label="预约改期">
      <CalendarClock className="tv-icon" aria-hidden />
      <div>
        <small className="tv-muted">改期协商中 · 原时间继续有效</small>
        <strong>{`${agreedTimeText(appointment)} → ${proposedTimeText(appointment)}`}</strong>
        <p>
          <WholeDates text={proposal.filter(Boolean).join(' · ')} />
        </p>
        {mayWithdraw && <p>{`需求方还没回应。你可以撤回这次改期申请，预约会恢复为「${stateBeforeReschedule(appointment)}」。`}</p>}
      </div>
      <ActionButton view={view} action="withdraw_reschedule">
        撤回改期申请
      </ActionButton>
    </section>
  );
}

export function TerminationBanner({ view: { appointment } }: DetailPartProps) {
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
