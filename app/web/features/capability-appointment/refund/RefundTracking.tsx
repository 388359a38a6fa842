import { CircleAlert, CircleCheck, Clock, Dot, RefreshCw } from 'lucide-react';
import { useParams } from 'react-router';
import { appointmentPath } from '#web/features/capability-appointment/appointmentLinks.ts';
import type { Appointment } from '#web/features/capability-appointment/appointmentRecords.ts';
import { AppointmentResponsibilityStrip } from '#web/features/capability-appointment/CapabilityAppointmentUi.tsx';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageBack } from '#web/shared/ui/PageBack.tsx';
import { PageState } from '#web/shared/ui/PageState.tsx';
import { PanelHead } from '#web/shared/ui/PanelHead.tsx';
import {
  type RefundProgress,
  refundChannelStatusText,
  refundNextResponsibility,
  refundProgressState,
  refundReconciliationText,
  refundTimeline,
} from './refundProgress.ts';
import type { AppointmentRefund } from './refundRecord.ts';
import { useRefund } from './useRefund.ts';
import './RefundTracking.css';

const track = 'pages/CapabilityAppointmentRefundPage';

export default function RefundTrackingPage() {
  const { appointmentId = '' } = useParams();
  return <RefundTracking appointmentId={appointmentId} />;
}

/** Follows the money of an appointment on its way back: to the channel, through it, and in the platform's own accounts. */
export function RefundTracking({ appointmentId }: { readonly appointmentId: string }) {
  const { appointment, refund, isReading, error, reload } = useRefund(appointmentId);
  const back = <PageBack to={appointmentPath(appointment?.id || appointmentId)} label="返回预约详情" track={`${track}.Link`} />;

  if (!refund && !error && isReading) {
    return <PageState loading title="正在读取退款进度" detail="页面同时核对预约、支付渠道和平台内部账务状态。" />;
  }
  if (!refund) {
    return (
      <>
        {back}
        <PageState
          error
          title="退款记录暂不可用"
          detail={error || '服务端尚未返回退款记录，请稍后刷新预约状态。'}
          action={<ReloadButton text="重新读取" isReading={isReading} track={`${track}.load`} onPress={reload} />}
        />
      </>
    );
  }
  const progress = refundProgressState(refund);
  const ids = { appointmentId: appointment?.id || appointmentId, paymentOrderId: refund.paymentOrderId || appointment?.paymentOrderId };
  const paid = moneyText(appointment?.paidAmount || refund.paidAmount || appointment?.amount);
  return (
    <div className="tv-stack">
      {back}
      <Head {...{ refund, progress, paid, isReading }} appointmentId={ids.appointmentId} onRefresh={reload} />
      {progress.isStuck && (
        <Notice
          tone="error"
          title="退款需要人工核对"
          text={refund.failure || '支付渠道或平台账务状态不一致，已保留原退款请求等待后台处理。'}
        />
      )}
      <div className="tv-columns">
        <div className="tv-panels">
          <Timeline refund={refund} progress={progress} />
          <Receipt refund={refund} {...ids} />
        </div>
        <aside className="tv-panels tv-side">
          <section className="tv-panel">
            <h3>资金核对</h3>
            <Facts
              look="is-rows"
              items={[
                { label: '原支付金额', value: paid },
                { label: '申请退款金额', value: moneyText(refund.amount) },
                { label: '规则费用', value: moneyText(refund.feeAmount) },
                { label: '渠道状态', value: refundChannelStatusText(refund, progress) },
                { label: '账务状态', value: refundReconciliationText(refund, progress) },
              ]}
            />
          </section>
          <section className="tv-panel">
            <h3>以跨系统核对结果为准</h3>
            <p className="tv-hint">
              退款申请提交、支付渠道成功和平台内部账务完成是三个不同节点。只有最终核对完成后，本页才显示“退款完成”。
            </p>
            <ReloadButton text="刷新退款进度" busyText="正在核对" isReading={isReading} track={`${track}.load.3`} onPress={reload} />
          </section>
        </aside>
      </div>
    </div>
  );
}

interface ReloadButtonProps {
  readonly text: string;
  readonly busyText?: string;
  readonly isReading: boolean;
  readonly track: string;
  readonly onPress: () => void;
}

const ReloadButton = ({ text, busyText = text, isReading, track, onPress }: ReloadButtonProps) => (
  <button className="tv-button" type="button" aria-busy={isReading} data-track={track} onClick={() => !isReading && onPress()}>
    {isReading && <span className="tv-spinner" aria-hidden />}
    {isReading ? busyText : text}
  </button>
);

const marks = {
  success: { Mark: CircleCheck, look: 'is-success' },
  done: { Mark: CircleCheck, look: 'is-success' },
  error: { Mark: CircleAlert, look: 'is-error' },
  processing: { Mark: Clock, look: 'is-info' },
  current: { Mark: Clock, look: 'is-info' },
  pending: { Mark: Dot, look: '' },
};

function ToneMark({ tone }: { readonly tone: keyof typeof marks }) {
  const { Mark, look } = marks[tone];
  return <Mark className={`tv-icon refund-mark ${look}`} aria-hidden />;
}

interface HeadProps {
  readonly appointmentId: string;
  readonly refund: AppointmentRefund;
  readonly progress: RefundProgress;
  readonly paid: string;
  readonly isReading: boolean;
  readonly onRefresh: () => void;
}

function Head({ appointmentId, refund, progress, paid, isReading, onRefresh }: HeadProps) {
  const translate = useTranslate();
  const { label, description, tone, isFinal } = progress;
  const amount = moneyText(refund.amount);
  const refresh = translate('刷新服务端进度');
  return (
    <>
      <header className="tv-subject">
        <div>
          <small>{`退款跟踪 · AP-${appointmentId}`}</small>
          <h2>
            <ToneMark tone={tone} />
            {label}
          </h2>
          <p>{description}</p>
        </div>
        <dl className="tv-figures">
          <div>
            <dt>退款金额</dt>
            <dd>{amount}</dd>
          </div>
          <div>
            <dt>最近更新</dt>
            <dd>{timeText(refund.updateTime, '待回读')}</dd>
          </div>
        </dl>
        <button
          className="tv-button is-quiet"
          type="button"
          aria-label={refresh}
          title={refresh}
          aria-busy={isReading}
          data-track={`${track}.load.2`}
          onClick={onRefresh}
        >
          {isReading ? <span className="tv-spinner" aria-hidden /> : <RefreshCw className="tv-icon" aria-hidden />}
          <span>{refresh}</span>
        </button>
      </header>
      <div className="tv-panels">
        <AppointmentResponsibilityStrip
          items={[
            { label: '当前状态', value: label, tone: isFinal ? 'success' : 'warning' },
            { label: '原支付金额', value: paid },
            { label: '申请退款金额', value: amount, tone: 'blue' },
            { label: '下一责任', value: refundNextResponsibility(refund, progress), tone: 'blue' },
            { label: '退款单号', value: refund.refundNo || '待服务端生成' },
          ]}
        />
      </div>
    </>
  );
}

const Timeline = ({ refund, progress }: { readonly refund: AppointmentRefund; readonly progress: RefundProgress }) => (
  <section className="tv-panel">
    <PanelHead eyebrow="跨系统进度" title="退款与账务核对时间线" />
    <ol className="tv-rows">
      {refundTimeline(refund, progress).map(({ key, title, description, time, tone }) => (
        <li key={key} className="tv-row is-wrapping" aria-current={tone === 'current' ? 'step' : undefined}>
          <ToneMark tone={tone} />
          <div className="tv-row-main">
            <strong>{title}</strong>
            <small>{description}</small>
          </div>
          <span className="tv-row-end">{time}</span>
        </li>
      ))}
    </ol>
  </section>
);

interface ReceiptProps {
  readonly refund: AppointmentRefund;
  readonly appointmentId: string;
  readonly paymentOrderId: Appointment['paymentOrderId'] | undefined;
}

const Receipt = ({ refund, appointmentId, paymentOrderId }: ReceiptProps) => (
  <section className="tv-panel refund-receipt">
    <PanelHead eyebrow="服务端回读" title="退款操作凭证" />
    <Facts
      items={[
        { label: '预约单', value: `AP-${appointmentId}` },
        { label: '原支付单', value: paymentOrderId || '待回读' },
        { label: '平台退款单', value: refund.refundNo || '待生成' },
        { label: '渠道退款单', value: refund.channelRefundNo || '渠道尚未返回' },
        { label: '申请原因', value: refund.reason || '退款原因待回读' },
        { label: '申请时间', value: timeText(refund.requestTime, '待回读') },
        { label: '原始请求键', value: refund.requestKey || '服务端未返回请求键', isWide: true },
      ]}
    />
  </section>
);
