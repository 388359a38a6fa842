import type { ReactNode } from 'react';
import { Link } from 'react-router';
import { appointmentPaymentStatusLabel, appointmentSettlementStatusLabel } from '#web/features/capability-appointment/appointmentLabels.ts';
import type { Appointment } from '#web/features/capability-appointment/appointmentRecords.ts';
import { appointmentStateOf } from '#web/features/capability-appointment/appointmentStates.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { conversationPath } from '#web/shared/navigation/conversationPath.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { NextAction } from '#web/shared/ui/RecordPage.tsx';
import { UserAvatar } from '#web/shared/ui/UserAvatar.tsx';
import { type DetailAction, isOffered } from './appointmentController.ts';
import { ActionButton, type DetailPartProps, track } from './detailParts.tsx';
import { appointmentRefundWord, counterpartName, disputePath, isRefundShown, refundPath, refundStatusText } from './detailTexts.ts';

/** Who the other side is, how the booking stands, and the ways out of it. */
export function SideColumn({ view }: DetailPartProps) {
  const { appointment } = view;
  return (
    <aside className="tv-panels tv-side">
      <Counterpart appointment={appointment} />
      <BookingAndPayment appointment={appointment} />
      {isRefundShown(appointment) && <RefundCard appointment={appointment} />}
      <WaysOut view={view} />
      {appointment.allowed.has('open_dispute') && (
        <SideCard
          title={appointment.state === 'confirmed' ? '协商退款没谈拢？' : '对交付结果有争议？'}
          text="可固化当前沟通、交付与支付证据，冻结预约资金，申请平台独立仲裁。"
        >
          <Link to={disputePath(appointment)} data-track={`${track}.Link.4`}>
            发起预约争议
          </Link>
        </SideCard>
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

/** While the refund is under way nothing else is waited for. */
function RefundCard({ appointment }: AppointmentProps) {
  const text = '查看支付渠道、到账确认和平台账务核对结果。退款完成前页面不会提前宣告到账。';
  const isAwaited = appointmentStateOf(appointment.state)?.phase === 'refunding';
  const link = (
    <Link className={isAwaited ? 'tv-button' : ''} to={refundPath(appointment)} data-track={`${track}.Link.3`}>
      查看退款进度
    </Link>
  );
  if (isAwaited) return <NextAction hint={text}>{link}</NextAction>;
  return (
    <SideCard title="退款与账务进度" text={text}>
      {link}
    </SideCard>
  );
}

interface AppointmentProps {
  readonly appointment: Appointment;
}

function Counterpart({ appointment }: AppointmentProps) {
  const { conversationId } = appointment;
  const name = counterpartName(appointment);
  return (
    <section className="tv-panel">
      <div className="tv-person">
        <UserAvatar src="" name={name} className="is-large" />
        <span>
          <small className="tv-muted">{appointment.viewerRole === 'provider' ? '本次需求方' : '本次服务者'}</small>
          <br />
          <strong>{name}</strong>
        </span>
      </div>
      {conversationId && (
        <Link className="tv-button" to={conversationPath(conversationId)} data-track={`${track}.Link.2`}>
          进入预约群
        </Link>
      )}
    </section>
  );
}

function BookingAndPayment({ appointment }: AppointmentProps) {
  const { paymentStatus, settlementStatus, settlement, createTime, updateTime } = appointment;
  const refund = refundStatusText(appointmentRefundWord(appointment));
  return (
    <section className="tv-panel">
      <h3>预约与支付</h3>
      <Facts
        look="is-rows"
        items={[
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

/** To pay back a part, or to end the appointment before it is done. */
function WaysOut({ view }: DetailPartProps) {
  const { appointment } = view;
  const { amount, negotiation, isPaid, allowed, extraDays } = appointment;
  const paid = moneyText(amount);
  const cards: readonly (Omit<SideCardProps, 'children'> & {
    readonly action: DetailAction;
    readonly button: string;
    readonly look?: string;
  })[] = [
    {
      action: 'propose_refund',
      title: '退一部分钱、结一部分钱',
      text: `实付 ${paid}，可提出任意不超过实付金额的退款方案。`,
      button: negotiation ? '提出新的退款方案' : '协商退款',
      look: '',
    },
    {
      // Beside the acceptance there is a button for it already.
      action: 'extend_accept',
      title: '还需要时间验收？',
      text: `验收期可延长一次，最多再加 ${extraDays} 天。`,
      button: '延长验收期',
      look: '',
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
    .filter(({ action }) => isOffered(appointment, action) && !(action === 'extend_accept' && allowed.has('accept')))
    .map(({ action, button, look = 'is-danger', ...card }) => (
      <SideCard key={action} {...card}>
        <ActionButton view={view} action={action} look={look}>
          {button}
        </ActionButton>
      </SideCard>
    ));
}
