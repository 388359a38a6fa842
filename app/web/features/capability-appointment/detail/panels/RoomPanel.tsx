import { isTerminalAppointmentState } from '#web/features/capability-appointment/appointmentStates.ts';
import { capabilityAppointmentApi } from '#web/features/capability-appointment/capabilityAppointmentApi.ts';
import { isMockable, isParticipant } from '#web/features/capability-appointment/detail/appointmentController.ts';
import { ActionButton, type DetailPartProps } from '#web/features/capability-appointment/detail/detailParts.tsx';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { PanelHead } from '#web/shared/ui/PanelHead.tsx';
import { type Friend, Invitations } from './Invitations.tsx';

interface RoomPanelProps extends DetailPartProps {
  readonly readFriends: () => Promise<readonly Friend[]>;
}

/** Who takes part in the group chat of an appointment, once there is one. */
export function RoomPanel({ view, readFriends }: RoomPanelProps) {
  const { appointment } = view;
  if (isMockable(appointment)) return <ProviderMock view={view} />;
  if (!isParticipant(appointment) || !appointment.conversationId) return null;
  const isClosed = isTerminalAppointmentState(appointment.state);
  return (
    <section className="tv-panel" aria-label="预约群与成员邀请">
      <PanelHead eyebrow="预约群" title={isClosed ? '预约群已转为只读' : '邀请成员进群'} />
      {isClosed && <p className="tv-hint">预约已结束，群内消息只保留供双方回看，不再开放发言。</p>}
      <Invitations view={view} readFriends={readFriends} />
    </section>
  );
}

/** For local development, where nobody may be there to answer a booking. */
function ProviderMock({ view }: DetailPartProps) {
  const { sent, error } = useController(view.controller);
  const { data: readiness } = useLatestRead((signal) => capabilityAppointmentApi.getPaymentReadiness(signal), [], { fallback: '' });
  if (!readiness?.mockPaidEnabled) return null;
  const mayRefund = readiness.mockRefundEnabled;
  return (
    <section className="tv-panel">
      <div className="tv-notice tv-stack">
        <strong>模拟服务者操作（仅本地）</strong>
        <p>
          {
            '需求方在本页调不动接单与拒单，本地因此走不完「支付 → 接单 → 建群」。 这里由服务端代本单服务者执行，业务校验一条不放宽：接单成功后预约转「履约中」 并创建预约群，拒单会发起全额退款。仅在本地开发环境显示，线上不会出现。'
          }
        </p>
        {!mayRefund && (
          <p>
            模拟拒单需要另一个开关：启动后端时带上 <code>VIZID_PAYMENT_MOCK_REFUND_ENABLED=true</code>，否则拒单会被服务端拒绝。
          </p>
        )}
        {error && sent?.name.startsWith('mock_') && (
          <p className="tv-error" role="alert">
            {error}
          </p>
        )}
        <div className="tv-buttons">
          <ActionButton
            view={view}
            action="mock_provider_reject"
            look="is-danger"
            disabled={!mayRefund}
            title={mayRefund ? undefined : '模拟退款未开启，无法模拟拒单'}
          >
            模拟服务者拒单
          </ActionButton>
          <ActionButton view={view} action="mock_provider_confirm">
            {view.busy === 'mock_provider_confirm' ? '正在模拟接单…' : '模拟服务者接单'}
          </ActionButton>
        </div>
      </div>
    </section>
  );
}
