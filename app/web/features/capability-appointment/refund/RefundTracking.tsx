/*
 * Shows how far the refund of an appointment has come. `RefundTracking` takes the records and the
 * reading state from `useRefund`, and first deals with the cases that have no refund to show. It
 * then works out the progress once and hands it, together with the refund, to the texts and the
 * timeline, so that all parts of the page judge the refund alike.
 */
import { CircleAlert, CircleCheck, Clock, Dot } from 'lucide-react';
import { useParams } from 'react-router';
import { appointmentPath } from '#web/features/capability-appointment/appointmentLinks.ts';
import type { AppointmentRefund } from '#web/features/capability-appointment/refundRecord.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { NotThere } from '#web/shared/ui/NotThere.tsx';
import { PageBack } from '#web/shared/ui/PageBack.tsx';
import { PageMessage } from '#web/shared/ui/PageMessage.tsx';
import { PanelHead } from '#web/shared/ui/PanelHead.tsx';
import { RecordPage, RecordRefresh } from '#web/shared/ui/RecordPage.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import {
  type RefundProgress,
  refundChannelStatusText,
  refundNextResponsibility,
  refundProgressState,
  refundReconciliationText,
  refundTimeline,
} from './refundProgress.ts';
import { useRefund } from './useRefund.ts';
import './RefundTracking.css';

/**
 * Start of the tracking names on this page. The retry button ends in `.load` and the refresh
 * button in `.load.2`, which keeps the two apart.
 */
const track = 'pages/CapabilityAppointmentRefundPage';

/**
 * Takes the id from the route and leaves the rest to `RefundTracking`, which can so be rendered
 * without a matching route. A missing parameter becomes an empty string to keep the id a string.
 */
export default function RefundTrackingPage() {
  const { appointmentId = '' } = useParams();
  return <RefundTracking appointmentId={appointmentId} />;
}

/** Follows the money of an appointment on its way back: to the channel, through it, and in the platform's own accounts. */
export function RefundTracking({ appointmentId }: { readonly appointmentId: string }) {
  // The appointment can be missing while the refund is there, so whatever is read from it below
  // needs a fallback.
  const { appointment, refund, isReading, error, refresh } = useRefund(appointmentId);
  // Made before the early returns because two of the three outcomes show it. An empty id in the
  // record also falls back to the one that was passed in.
  const back = <PageBack to={appointmentPath(appointment?.id || appointmentId)} label="返回预约详情" track={`${track}.Link`} />;

  // The loading page is only for a reading with nothing to show yet. During a later reading the
  // known refund stays, and after a failure the retry button stays in place as long as the error
  // does.
  if (!refund && !error && isReading) {
    return <PageMessage loading title="正在读取退款进度" detail="页面同时核对预约、支付渠道和平台内部账务状态。" />;
  }
  // Reached by a failed reading as well as by one that brought no refund; only the first has an
  // error to tell. Below this return `refund` is known to exist, which `refundProgressState`
  // relies on.
  if (!refund) {
    return (
      <>
        {back}
        <NotThere
          title="退款记录暂不可用"
          detail={error || '服务端尚未返回退款记录，请稍后刷新预约状态。'}
          list="/appointments"
          label="查看我的预约"
          track={`${track}.Link`}
        >
          <RefreshButton label="重新读取" look="" isReading={isReading} track={`${track}.load`} onPress={refresh} />
        </NotThere>
      </>
    );
  }
  const progress = refundProgressState(refund);
  // The two flags exclude each other. A final refund has no next step, while a stuck one has a
  // step marked as late and the notice as well.
  const { label, description, isFinal, isStuck } = progress;
  // What was paid comes before what the appointment costs. If the appointment could not be read,
  // the paid amount in the refund is used.
  const paid = moneyText(appointment?.paidAmount || refund.paidAmount || appointment?.amount);
  // Gaps in the records do not hide the page: an empty request time reads 待回读, a stuck refund
  // without a failure text gets a general one, and the row for the reason is left out when there
  // is none.
  return (
    <div className="tv-stack">
      {back}
      <RecordRefresh label="刷新退款进度" isReading={isReading} track={`${track}.load.2`} onPress={refresh} />
      <RecordPage
        eyebrow="退款跟踪"
        title={label}
        text={description}
        figures={[
          { label: '退款金额', value: moneyText(refund.amount) },
          { label: '原支付金额', value: paid },
        ]}
        next={isFinal ? undefined : { title: `等待${refundNextResponsibility(refund, progress)}`, isLate: isStuck }}
        proof={[
          { label: '预约单', value: `AP-${appointment?.id || appointmentId}` },
          { label: '原支付单', value: refund.paymentOrderId || appointment?.paymentOrderId || '' },
          { label: '平台退款单', value: refund.refundNo },
          { label: '渠道退款单', value: refund.channelRefundNo },
          { label: '原始请求键', value: refund.requestKey },
        ]}
        track={track}
      >
        {isStuck && (
          <Notice
            tone="error"
            title="退款需要人工核对"
            text={refund.failure || '支付渠道或平台账务状态不一致，已保留原退款请求等待后台处理。'}
          />
        )}
        <div className="tv-columns">
          <div className="tv-panels">
            <Timeline refund={refund} progress={progress} />
          </div>
          <aside className="tv-panels tv-side">
            <section className="tv-panel">
              <h3>资金核对</h3>
              <Facts
                look="is-rows"
                items={[
                  { label: '规则费用', value: moneyText(refund.feeAmount) },
                  { label: '渠道状态', value: refundChannelStatusText(refund, progress) },
                  { label: '账务状态', value: refundReconciliationText(refund, progress) },
                  { label: '申请时间', value: timeText(refund.requestTime, '待回读') },
                  ...(refund.reason ? [{ label: '申请原因', value: refund.reason, isWide: true }] : []),
                ]}
              />
            </section>
          </aside>
        </div>
      </RecordPage>
    </div>
  );
}

/**
 * The keys have to cover the tones of `RefundTimelineStep`. `ToneMark` takes its type from here,
 * so a new tone without a mark fails the type check in `Timeline`.
 */
const marks = {
  done: { Mark: CircleCheck, look: 'is-success' },
  error: { Mark: CircleAlert, look: 'is-error' },
  current: { Mark: Clock, look: 'is-info' },
  pending: { Mark: Dot, look: '' },
};

function ToneMark({ tone }: { readonly tone: keyof typeof marks }) {
  // The capital in `Mark` matters: JSX would take a lower-case name for an HTML element.
  const { Mark, look } = marks[tone];
  return <Mark className={`tv-icon refund-mark ${look}`} aria-hidden />;
}

/**
 * At most one step is current, because a step becomes current only once those before it are done,
 * so `aria-current` is not given twice. With a stuck refund no step has it, as the open ones show
 * an error or wait.
 */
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
