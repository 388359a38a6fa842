import { MessagesSquare } from 'lucide-react';
import { Link } from 'react-router';
import { capabilityAppointmentApi } from '#web/features/capability-appointment/capabilityAppointmentApi.ts';
import { isMockable, isOffered, isParticipant } from '#web/features/capability-appointment/workbench/appointmentWorkbench.ts';
import { ActionButton, track, type WorkbenchPieceProps } from '#web/features/capability-appointment/workbench/workbenchParts.tsx';
import { roomStateDetail, roomStateTitle } from '#web/features/capability-appointment/workbench/workbenchTexts.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { conversationPath } from '#web/shared/navigation/conversationPath.ts';
import { PanelHead } from '#web/shared/ui/PanelHead.tsx';
import { type Friend, Invitations } from './Invitations.tsx';

interface RoomPanelProps extends WorkbenchPieceProps {
  readonly readFriends: () => Promise<readonly Friend[]>;
}

/** The group chat of an appointment: the way there, and who else is asked to join. */
export function RoomPanel({ view, readFriends }: RoomPanelProps) {
  const { appointment } = view;
  const { conversationId } = appointment;
  if (!isParticipant(appointment)) return null;
  return (
    <section className="tv-panel" aria-label="预约群与成员邀请">
      <PanelHead eyebrow="预约协作" title="预约群与成员邀请" aside={conversationId ? `会话 #${conversationId}` : '服务者接单后建群'} />
      <div className={`tv-notice ${conversationId ? 'is-info' : ''}`}>
        <MessagesSquare className="tv-icon" aria-hidden />
        <div>
          <strong>{roomStateTitle(appointment)}</strong>
          <p>{roomStateDetail(appointment)}</p>
        </div>
        {conversationId && (
          <Link className="tv-button" to={conversationPath(conversationId)} data-track={`${track}.Link.2`}>
            进入预约群
          </Link>
        )}
      </div>
      {isMockable(appointment) && <ProviderMock view={view} />}
      {!isOffered(appointment, 'invite_members') && (
        <p className="tv-hint">
          当前状态不开放成员邀请。服务者确认接单后到验收完成前（含改期协商、待验收、待补充交付）才能邀请第三方进群。
        </p>
      )}
      <Invitations view={view} readFriends={readFriends} />
    </section>
  );
}

/** For local development, where nobody may be there to answer a booking. */
function ProviderMock({ view }: WorkbenchPieceProps) {
  const { sent, error } = useController(view.bench);
  const { data: readiness } = useLatestRead((signal) => capabilityAppointmentApi.getPaymentReadiness(signal), [], { fallback: '' });
  if (!readiness?.mockPaidEnabled) return null;
  const mayRefund = readiness.mockRefundEnabled;
  return (
    <div className="tv-notice">
      <div className="tv-stack">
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
    </div>
  );
}
