import { Link } from 'react-router';
import { TaskDetailState } from '#web/features/task-lifecycle/closureWidgets.tsx';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { type CancelReceipt, cancelledText } from './publisherSpecs.ts';

/** Takes the place of a task that was just cancelled. */
export function TaskCancelledView({ receipt }: { readonly receipt: CancelReceipt }) {
  const { refunded, voidedPaymentOrderIds } = receipt;
  const translate = useTranslate();
  const money = refunded
    ? '已托管的报酬正按原支付渠道原路退回你的付款账户，到账时间以微信退款为准。'
    : '这条任务没有已托管的报酬，本次不产生退款。';
  return (
    <TaskDetailState
      title={cancelledText(receipt)}
      copy={translate(money) + (voidedPaymentOrderIds.length > 0 ? translate('还没付款的托管单已一并作废。') : '')}
      action={
        <Link className="tv-button is-primary" to="/tasks" data-track="pages/TaskDetailPage.Link.3">
          {translate('回到任务列表')}
        </Link>
      }
    />
  );
}
