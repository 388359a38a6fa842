import { Link } from 'react-router';
import { nextResponsibilityText } from '#web/features/capability-appointment/appointmentProgress.ts';
import type { Appointment } from '#web/features/capability-appointment/appointmentRecords.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import type { WorkbenchAction } from './appointmentWorkbench.ts';
import { ActionButton, goToPanel, track, type WorkbenchPieceProps } from './workbenchParts.tsx';
import { disputePath, isRefundShown, refundPath } from './workbenchTexts.ts';

type DockButton = readonly [action: WorkbenchAction, label: string, look?: string];

/** Questions that wait for an answer. Until one has it, nothing else is offered here. */
const questions: readonly { readonly answers: readonly WorkbenchAction[]; readonly buttons: readonly DockButton[] }[] = [
  {
    answers: ['confirm', 'reject'],
    buttons: [
      ['reject', '拒绝', 'is-danger'],
      ['propose_reschedule', '改期'],
      ['confirm', '确认', 'is-primary'],
    ],
  },
  {
    answers: ['accept_reschedule', 'reject_reschedule'],
    buttons: [
      ['reject_reschedule', '拒绝改期'],
      ['accept_reschedule', '接受新时间', 'is-primary'],
    ],
  },
];

const proposalButtons: readonly DockButton[] = [
  ['withdraw_refund_proposal', '撤回提议'],
  ['reject_refund_proposal', '不同意'],
  ['accept_refund_proposal', '同意退款方案', 'is-primary'],
];

const generalButtons = ({ allowed, isPaid }: Appointment): readonly DockButton[] => [
  ['withdraw_reschedule', '撤回改期'],
  ...proposalButtons,
  ...(proposalButtons.some(([action]) => allowed.has(action)) ? [] : [['propose_refund', '协商退款'] as const]),
  ['terminate', '终止并退款', 'is-danger'],
  ['overdue_cancel', '超期取消并退款', 'is-danger'],
  ['extend_accept', '延长验收期'],
  ['cancel', isPaid ? '申请取消' : '取消预约', 'is-danger'],
];

/** On a narrow window the decision stays in reach while the page scrolls. */
export function DecisionDock({ view }: WorkbenchPieceProps) {
  const { appointment } = view;
  const { allowed } = appointment;
  const question = questions.find(({ answers }) => answers.some((action) => allowed.has(action)));
  const buttons = (question?.buttons ?? generalButtons(appointment)).filter(([action]) => allowed.has(action));
  const hasLinks = isRefundShown(appointment) || linkedActions.some((action) => allowed.has(action));
  if (buttons.length === 0 && !hasLinks) return null;
  return (
    <section className="tv-dock" aria-label="当前预约操作">
      <p>
        <small>当前责任</small>
        {nextResponsibilityText(appointment)}
      </p>
      <div className="tv-buttons">
        {buttons.map(([action, label, look]) => (
          <ActionButton key={action} view={view} action={action} look={look}>
            {label}
          </ActionButton>
        ))}
        {!question && <DockLinks view={view} />}
      </div>
    </section>
  );
}

const linkedActions = ['open_dispute', 'view_dispute', 'deliver', 'pay'];

/** What leads to another page, or to another place on this one. */
function DockLinks({ view }: WorkbenchPieceProps) {
  const { appointment } = view;
  const { allowed, activeDisputeId, state } = appointment;
  return (
    <>
      {isRefundShown(appointment) && (
        <Link className="tv-button is-primary" to={refundPath(appointment)} data-track={`${track}.Link.5`}>
          查看退款进度
        </Link>
      )}
      {allowed.has('open_dispute') && (
        <Link className="tv-button" to={disputePath(appointment)} data-track={`${track}.Link.6`}>
          发起预约争议
        </Link>
      )}
      {allowed.has('view_dispute') && activeDisputeId && (
        <Link
          className={`tv-button ${isRefundShown(appointment) ? '' : 'is-primary'}`}
          to={`/disputes/${pathPart(activeDisputeId)}`}
          data-track={`${track}.Link.7`}
        >
          查看争议进度
        </Link>
      )}
      {allowed.has('deliver') && (
        <>
          <ActionButton view={view} action="propose_reschedule">
            改期
          </ActionButton>
          <button
            className="tv-button is-primary"
            type="button"
            disabled={view.busy !== undefined}
            data-track={`${track}.focusDeliveryForm`}
            onClick={() => goToPanel('deliver')}
          >
            {state === 'supplement_requested' ? '提交补充版本' : '提交交付'}
          </button>
        </>
      )}
      {allowed.has('pay') && (
        <button className="tv-button is-primary" type="button" data-track={`${track}.focusPayPanel`} onClick={() => goToPanel('pay')}>
          扫码支付
        </button>
      )}
    </>
  );
}
