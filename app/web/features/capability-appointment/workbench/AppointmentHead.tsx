import { RefreshCw } from 'lucide-react';
import { type AppointmentAction, appointmentStateLabel, viewerRoleLabel } from '#web/features/capability-appointment/appointmentLabels.ts';
import { nextResponsibilityText } from '#web/features/capability-appointment/appointmentProgress.ts';
import type { Appointment } from '#web/features/capability-appointment/appointmentRecords.ts';
import {
  AppointmentDeadlineCard,
  AppointmentLifecycleStepper,
  AppointmentResponsibilityStrip,
} from '#web/features/capability-appointment/CapabilityAppointmentUi.tsx';
import { moneyText } from '#web/shared/format/text.ts';
import { Figures, goToPanel, track } from './workbenchParts.tsx';
import { counterpartName, workbenchFundText } from './workbenchTexts.ts';

interface AppointmentHeadProps {
  readonly appointment: Appointment;
  readonly isReading: boolean;
  readonly isBusy: boolean;
  readonly onRead: () => unknown;
}

/** What the appointment is about, how it stands, and who has to act until when. */
export function AppointmentHead({ appointment, isReading, isBusy, onRead }: AppointmentHeadProps) {
  const { id, state, viewerRole, deliveryVersion, deadline, amount } = appointment;
  const stateLabel = appointmentStateLabel(state);
  const role = viewerRoleLabel(viewerRole);
  const extension = appointment.isExtended
    ? '验收期已延长过一次，本单不能再延长；到期未处理将由系统代为验收并向服务者放款。'
    : `还没验收也不用急：验收期可延长一次，最多再加 ${appointment.extraDays} 天。`;
  return (
    <>
      <header className="tv-subject appointment-head">
        <div>
          <small>{`${role}履约工作台 · AP-${id}`}</small>
          <h2>{appointment.capabilityName || `能力预约 #${id}`}</h2>
          <p>{`${appointment.packageName || '按能力卡约定提供服务'} · 对方：${counterpartName(appointment)}`}</p>
        </div>
        <Figures
          items={[
            ['预约状态', stateLabel],
            ['当前版本', `V${deliveryVersion}`],
            ['预约金额', moneyText(amount)],
          ]}
        />
        <NextStep appointment={appointment} />
        <button
          className="tv-button is-quiet"
          type="button"
          aria-label="刷新服务端状态"
          title="刷新服务端状态"
          aria-busy={isReading}
          disabled={isBusy}
          data-track={`${track}.load.2`}
          onClick={onRead}
        >
          <RefreshCw className="tv-icon" aria-hidden />
          <span>刷新服务端状态</span>
        </button>
      </header>
      <AppointmentDeadlineCard deadline={deadline} extra={deadline?.kind === 'auto_accept' ? extension : undefined} />
      <div className="tv-panels">
        <AppointmentLifecycleStepper {...appointment} />
        <AppointmentResponsibilityStrip
          items={[
            { label: '当前状态', value: `${stateLabel} · V${deliveryVersion}`, tone: state === 'completed' ? 'success' : 'warning' },
            { label: '我的角色', value: role, tone: 'blue' },
            { label: '下一责任', value: nextResponsibilityText(appointment), tone: 'blue' },
            { label: '约定时间', value: appointment.expectedTime || '双方待约定' },
            { label: '资金状态', value: workbenchFundText(appointment) },
          ]}
        />
      </div>
    </>
  );
}

/** What waits for the viewer, and far below. What is to be paid stands on top, and a narrow window has the dock. */
const nextSteps: readonly (readonly [action: AppointmentAction, label: string])[] = [
  ['accept_refund_proposal', '去答复退款方案'],
  ['confirm', '去确认预约'],
  ['accept_reschedule', '去答复改期'],
  ['deliver', '去交付'],
  ['accept', '去验收'],
  ['review', '去评价'],
];

function NextStep({ appointment: { allowed } }: Pick<AppointmentHeadProps, 'appointment'>) {
  const next = nextSteps.find(([action]) => allowed.has(action));
  if (!next) return null;
  const [action, label] = next;
  return (
    <button
      className="tv-button is-primary appointment-docked"
      type="button"
      data-track={`${track}.goToPanel`}
      onClick={() => goToPanel(action)}
    >
      {label}
    </button>
  );
}
