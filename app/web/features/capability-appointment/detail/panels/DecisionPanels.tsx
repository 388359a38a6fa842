import { ServiceTermsPanel } from '#web/features/capability-appointment/CapabilityAppointmentUi.tsx';
import { stateBeforeReschedule } from '#web/features/capability-appointment/detail/appointmentActions.ts';
import { ActionButton, type DetailPartProps } from '#web/features/capability-appointment/detail/detailParts.tsx';
import { serviceModeText } from '#web/features/capability-appointment/detail/detailTexts.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { PanelHead } from '#web/shared/ui/PanelHead.tsx';
import { NextAction } from '#web/shared/ui/RecordPage.tsx';

/** What was booked, and what the two sides have to decide before the work begins. */

export function BookingBasis({ view: { appointment } }: DetailPartProps) {
  const { packageName, expectedTime, serviceMode, contactName, contactMobile, message, terms } = appointment;
  return (
    <>
      <section className="tv-panel">
        <PanelHead eyebrow="预约依据" title="服务约定与联系信息" />
        <Facts
          items={[
            { label: '服务包', value: packageName || '按能力卡约定' },
            { label: '期望时间', value: expectedTime || '双方待约定' },
            { label: '服务方式', value: serviceModeText(serviceMode) },
            { label: '联系人', value: contactName || '未填写' },
            { label: '联系电话', value: contactMobile || '未填写' },
            { label: '需求说明', value: message || '未补充需求说明', isWide: true },
          ]}
        />
      </section>
      <ServiceTermsPanel
        terms={terms}
        eyebrow="本单约定"
        title="下单时锁定的服务条款"
        withUsed
        footnote="本单约定在下单时快照留存，验收与争议都以它为准；服务者之后修改能力卡不影响本单。"
      />
    </>
  );
}

export function ProviderDecision({ view }: DetailPartProps) {
  const { allowed } = view.appointment;
  if (!allowed.has('confirm') && !allowed.has('reject')) return null;
  return (
    <NextAction hint="改期不会立即覆盖原时间；拒绝预约会进入退款或终止流程。">
      <ActionButton view={view} action="reject" look="is-danger">
        拒绝预约
      </ActionButton>
      <ActionButton view={view} action="propose_reschedule">
        协商改期
      </ActionButton>
      <ActionButton view={view} action="confirm" look="is-primary">
        确认预约并履约
      </ActionButton>
    </NextAction>
  );
}

export function RescheduleResponse({ view }: DetailPartProps) {
  const { appointment } = view;
  const { allowed } = appointment;
  if (!allowed.has('accept_reschedule') && !allowed.has('reject_reschedule')) return null;
  return (
    <NextAction
      hint={`接受后服务端更新预约时间并保留版本记录；拒绝只撤销本次提议，预约恢复为「${stateBeforeReschedule(appointment)}」，不取消预约，也不发起退款。`}
    >
      <ActionButton view={view} action="reject_reschedule">
        拒绝改期
      </ActionButton>
      <ActionButton view={view} action="accept_reschedule" look="is-primary">
        接受新时间
      </ActionButton>
    </NextAction>
  );
}
