import { ArrowRight } from 'lucide-react';
import { Link } from 'react-router';
import { appointmentDeadlineText, deadlineTone } from '#web/features/capability-appointment/appointmentDeadline.ts';
import { appointmentPath } from '#web/features/capability-appointment/appointmentLinks.ts';
import {
  appointmentFundText,
  currentActionText,
  ownStepOf,
  standingText,
} from '#web/features/capability-appointment/appointmentProgress.ts';
import type { Appointment } from '#web/features/capability-appointment/appointmentRecords.ts';
import { appointmentStateOf } from '#web/features/capability-appointment/appointmentStates.ts';
import { counterpartName } from '#web/features/capability-appointment/detail/detailTexts.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import type { AppointmentScope } from './appointmentFilters.ts';
import './appointmentCards.css';

interface AppointmentListCardProps {
  readonly appointment: Appointment;
  readonly scope: AppointmentScope;
}

/** One appointment, and what is to be done about it. */
export function AppointmentListCard({ appointment, scope }: AppointmentListCardProps) {
  const translate = useTranslate();
  const { id, state, capabilityName, packageName, expectedTime, amount, deadline, createTime, updateTime } = appointment;
  const name = capabilityName || `能力预约 #${id}`;
  const time = updateTime ? `更新于 ${updateTime}` : createTime ? `创建于 ${createTime}` : '时间待回读';
  return (
    <li className="tv-card is-open appointment-card">
      <header className="tv-panel-head">
        <small>{packageName || translate('能力服务预约')}</small>
        <h3>{name}</h3>
        <span className={`tv-tag ${appointmentStateOf(state)?.look ?? ''}`}>{translate(standingText(appointment))}</span>
      </header>
      <p className="tv-muted">
        {translate('对方：')}
        {counterpartName({ ...appointment, viewerRole: appointment.viewerRole || scope })}
      </p>
      <Facts
        look="is-rows"
        items={[
          { label: '期望时间', value: expectedTime || '双方待约定' },
          { label: '资金状态', value: appointmentFundText(appointment, amount) },
          { label: '当前动作', value: currentActionText(appointment), tone: ownStepOf(appointment) ? 'primary' : undefined },
          // As it was when the list was read: it does not count down.
          ...(deadline
            ? [
                {
                  label: '下一步时限',
                  value: appointmentDeadlineText(deadline),
                  tone: deadlineTone(deadline, deadline.remainingSeconds),
                },
              ]
            : []),
        ]}
      />
      <footer>
        <small>{time}</small>
        {id && (
          <Link
            className="tv-button is-link"
            to={appointmentPath(id)}
            aria-label={`${translate('查看履约详情')}：${name}`}
            data-track="pages/CapabilityAppointmentsPage.Link.2"
          >
            {translate('查看履约详情')}
            <ArrowRight className="tv-icon is-small" aria-hidden />
          </Link>
        )}
      </footer>
    </li>
  );
}
