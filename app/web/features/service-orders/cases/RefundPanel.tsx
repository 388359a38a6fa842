import { PanelOutcome } from '#web/features/service-orders/OrderPanel.tsx';
import { serviceOrderPhaseLabel } from '#web/features/service-orders/orderStates.ts';
import { epochSecondsText, serviceRefundKindLabel } from '#web/features/service-orders/serviceOrderLabels.ts';
import type { ServiceOrderRefund } from '#web/features/service-orders/serviceOrderSideRecords.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { keptText } from '#web/shared/commands/useKeptText.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { NextAction } from '#web/shared/ui/RecordPage.tsx';
import type { OrderRefundController, SeenRefund } from './orderRefundController.ts';

const track = 'features/catalog/ServiceOrderRefundPanel';

/** Money on its way back, and the two ways to send it there at once. Without either there is nothing to show. */
export function ServiceOrderRefundPanel({ controller }: { readonly controller: OrderRefundController }) {
  const state = useController(controller);
  const { data, error, readError } = state;
  const deadline = data ? deadlineTextOf(data) : '';
  const { refund, canOverdueRefund, canSellerUnable } = data?.refund ?? {};
  const isShown = refund || deadline || canSellerUnable || error || readError;
  return (
    <>
      {/* It stands in the head of the page, with all there is to say of it. */}
      {canOverdueRefund && <RefundExit controller={controller} name="overdue" onPress={() => controller.perform('overdue')} />}
      {isShown && (
        <section className="tv-panel" aria-label="退款">
          {refund && data ? (
            <Refund refund={refund} standing={serviceOrderPhaseLabel(data.order)} />
          ) : (
            <header className="tv-panel-head">
              <h2>退款</h2>
            </header>
          )}
          <Notice tone="error" text={readError} />
          {deadline && <p className="tv-hint">{deadline}</p>}
          {canSellerUnable && <RefundExit controller={controller} name="unable" onPress={() => declareUnable(controller)} />}
          <PanelOutcome state={state} />
        </section>
      )}
    </>
  );
}

async function declareUnable(controller: OrderRefundController) {
  const keptAs = `order-unable:${controller.getState().data?.order.id}`;
  const reason = await businessDialog.prompt('请写明无法履约的原因（4–500 字，买家可见）', keptAs);
  if (reason === null) return;
  // It is about the order as it stands now.
  controller.adopt();
  controller.edit({ reason });
  if (await controller.perform('unable')) keptText(keptAs).remove();
}

const exitTexts = {
  overdue: {
    text: '卖家已超过交付截止仍未交付。申请后款项原路全额退回，订单结束，卖家计一次逾期。',
    button: '逾期未交付，申请全额退款',
  },
  unable: {
    text: '确实做不了这张单，可以申报无法履约：款项原路全额退回买家，本单计一次主动终止，会影响你的服务信誉。',
    button: '无法履约，全额退款给买家',
  },
};

interface RefundExitProps {
  readonly controller: OrderRefundController;
  readonly name: keyof typeof exitTexts;
  readonly onPress: () => unknown;
}

function RefundExit({ controller, name, onPress }: RefundExitProps) {
  const { busy, moved } = useController(controller);
  const isNext = name === 'overdue';
  const { text, button } = exitTexts[name];
  const action = (
    <CommandButton
      look={isNext ? 'is-primary' : ''}
      text={button}
      isBusy={busy === name}
      disabled={busy !== undefined || moved === 'unread'}
      track={`${track}.${name}`}
      onPress={onPress}
    />
  );
  if (isNext) return <NextAction hint={text}>{action}</NextAction>;
  return (
    <div className="tv-formfoot">
      <p className="tv-hint">{text}</p>
      {action}
    </div>
  );
}

interface RefundProps {
  readonly refund: NonNullable<ServiceOrderRefund['refund']>;
  /** Where the order stands with it. */
  readonly standing: string;
}

function Refund({ refund, standing }: RefundProps) {
  const { kind, amount, isPartial, isRefunded, message, isSimulated } = refund;
  return (
    <>
      <header className="tv-panel-head">
        <h2>{`${serviceRefundKindLabel(kind)} · ${moneyText(amount, '—')}${isPartial ? '（部分）' : ''}`}</h2>
        <span className={`tv-tag ${isRefunded ? 'is-success' : 'is-warning'}`}>{standing}</span>
      </header>
      {message && <p>{message}</p>}
      {isSimulated && <p className="tv-hint">本地模拟支付的订单，退款同样只做模拟，不产生真实资金往来。</p>}
    </>
  );
}

/** What a buyer who still waits can count on. */
function deadlineTextOf({ isBuyer, refund }: SeenRefund): string {
  const deadline = epochSecondsText(refund.deliveryDeadlineAt);
  if (!isBuyer || refund.refund || refund.isDelivered || refund.canOverdueRefund || !deadline) return '';
  const graceHours = refund.graceHours ?? 0;
  const wait = graceHours > 0 ? `截止后再过 ${graceHours} 小时仍未交付，` : '截止后仍未交付，';
  return `卖家承诺在 ${deadline} 前交付；${wait}你可以一键申请原路全额退款。`;
}
