import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { Link } from 'react-router';
import {
  appointmentActionLabel,
  appointmentPaymentStatusLabel,
  appointmentSettlementStatusLabel,
  viewerRoleLabel,
} from '#web/features/capability-appointment/appointmentLabels.ts';
import { disputeStandingOf } from '#web/features/capability-appointment/appointmentProgress.ts';
import type { Appointment } from '#web/features/capability-appointment/appointmentRecords.ts';
import { firstCharacter, moneyText } from '#web/shared/format/text.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { isOffered, type WorkbenchAction } from './appointmentWorkbench.ts';
import { ActionButton, track, type WorkbenchPieceProps } from './workbenchParts.tsx';
import { appointmentRefundWord, counterpartName, disputePath, isRefundShown, refundPath, refundStatusText } from './workbenchTexts.ts';

interface SideColumnProps extends WorkbenchPieceProps {
  /** Of the request that was sent last; empty before the first. */
  readonly requestId: string;
}

/** Who the other side is, how the booking stands, and the ways out of it. */
export function SideColumn({ view, requestId }: SideColumnProps) {
  const { appointment } = view;
  return (
    <aside className="tv-panels tv-side">
      <Counterpart appointment={appointment} />
      <BookingAndPayment appointment={appointment} />
      <AllowedActions appointment={appointment} />
      {isRefundShown(appointment) && (
        <SideCard title="退款与账务进度" text="查看支付渠道、到账确认和平台账务核对结果。退款完成前页面不会提前宣告到账。">
          <Link to={refundPath(appointment)} data-track={`${track}.Link.3`}>
            查看退款进度
          </Link>
        </SideCard>
      )}
      <DisputeCard appointment={appointment} />
      <EndingCards view={view} />
      {requestId && (
        <section className="tv-panel">
          <h3>最近请求键</h3>
          <code>{requestId}</code>
        </section>
      )}
    </aside>
  );
}

interface SideCardProps {
  readonly title: string;
  readonly text: string;
  readonly children: ReactNode;
}

const SideCard = ({ title, text, children }: SideCardProps) => (
  <section className="tv-panel">
    <h3>{title}</h3>
    <p className="tv-hint">{text}</p>
    {children}
  </section>
);

interface AppointmentProps {
  readonly appointment: Appointment;
}

function Counterpart({ appointment }: AppointmentProps) {
  const name = counterpartName(appointment);
  return (
    <section className="tv-panel">
      <div className="tv-person">
        <span className="tv-avatar is-large" aria-hidden>
          {firstCharacter(name)}
        </span>
        <span>
          <small className="tv-muted">{appointment.viewerRole === 'provider' ? '本次需求方' : '本次服务者'}</small>
          <br />
          <strong>{name}</strong>
        </span>
      </div>
      <p className="tv-hint">{`当前页面只开放服务端为“${viewerRoleLabel(appointment.viewerRole)}”返回的操作，不根据前端身份自行推断权限。`}</p>
    </section>
  );
}

function BookingAndPayment({ appointment }: AppointmentProps) {
  const { id, paymentOrderId, paymentStatus, settlementStatus, settlement, createTime, updateTime } = appointment;
  const refund = refundStatusText(appointmentRefundWord(appointment));
  return (
    <section className="tv-panel">
      <h3>预约与支付</h3>
      <Facts
        look="is-rows"
        items={[
          { label: '预约单', value: `AP-${id}` },
          { label: '支付单', value: paymentOrderId ? `PAY-${paymentOrderId}` : '待生成' },
          { label: '支付状态', value: appointmentPaymentStatusLabel(paymentStatus) },
          ...(isRefundShown(appointment) ? [{ label: '退款状态', value: refund }] : []),
          { label: '结算状态', value: appointmentSettlementStatusLabel(settlementStatus || (settlement?.status ?? '')) },
          { label: '创建时间', value: createTime || '待回读' },
          { label: '更新时间', value: updateTime || '待回读' },
        ]}
      />
    </section>
  );
}

const AllowedActions = ({ appointment: { allowed } }: AppointmentProps) => (
  <section className="tv-panel">
    <h3>服务端授权动作</h3>
    {allowed.size === 0 && <p className="tv-hint">当前没有可执行动作，请等待下一责任方处理或刷新服务端状态。</p>}
    <ul className="tv-ticks">
      {[...allowed].map((action) => (
        <li key={action}>
          <Check className="tv-icon is-small" aria-hidden />
          {appointmentActionLabel(action)}
        </li>
      ))}
    </ul>
  </section>
);

function DisputeCard({ appointment }: AppointmentProps) {
  const { allowed, state } = appointment;
  const isDisputed = disputeStandingOf(appointment) !== undefined;
  if (!isDisputed && !allowed.has('open_dispute')) return null;
  const question = state === 'confirmed' ? '协商退款没谈拢？' : '对交付结果有争议？';
  return (
    <SideCard title={isDisputed ? '争议证据与裁决' : question} text="预约争议复用任务争议的不可变证据、独立仲裁和财务分权执行规则。">
      <Link to={disputePath(appointment)} data-track={`${track}.Link.4`}>
        {isDisputed ? '查看争议' : '发起争议'}
      </Link>
    </SideCard>
  );
}

/** The three ways to end the appointment before it is done. */
function EndingCards({ view }: WorkbenchPieceProps) {
  const { appointment } = view;
  const { amount, deadline, isPaid } = appointment;
  const paid = moneyText(amount);
  const cards: readonly (Omit<SideCardProps, 'children'> & { readonly action: WorkbenchAction; readonly button: string })[] = [
    {
      action: 'overdue_cancel',
      title: `服务者已超过${deadline?.limit ?? '当前时限'}`,
      text: `${deadline ? `截止 ${deadline.at}，` : ''}服务者仍未交付。你可以单方取消本次预约，已付的 ${paid} 全额原路退回。`,
      button: '超期取消并退款',
    },
    {
      action: 'terminate',
      title: '无法继续履约？',
      text: `接单后主动终止会把已付的 ${paid} 全额退还需求方，并计入服务者信誉， 请先在预约群内与需求方沟通。`,
      button: '终止并退款',
    },
    isPaid
      ? {
          action: 'cancel',
          title: '申请取消并进入退款处理',
          text: '提交后由服务端执行退款并等待支付渠道与平台账务核对，处理完成前资金状态不会被提前标记为完成。',
          button: '查看规则并申请取消',
        }
      : { action: 'cancel', title: '取消未支付预约', text: '取消后预约流程终止，付款单不会继续开放。', button: '填写原因并取消' },
  ];
  return cards
    .filter(({ action }) => isOffered(appointment, action))
    .map(({ action, button, ...card }) => (
      <SideCard key={action} {...card}>
        <ActionButton view={view} action={action} look="is-danger">
          {button}
        </ActionButton>
      </SideCard>
    ));
}
