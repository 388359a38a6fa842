import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { isSellable } from './billingController.ts';
import { type BillingViewProps, code, isLocked } from './billingParts.tsx';
import { type BillingPreview, confirmTexts, mayConfirm } from './billingPreview.ts';
import type { BillingOffer } from './billingRecords.ts';
import { JobConfirmation } from './jobs/JobConfirmation.tsx';
import { RefundConfirmation } from './orders/RefundConfirmation.tsx';
import { CardConfirmation, PurchaseConfirmation } from './overview/PurchaseConfirmation.tsx';

type ConfirmationProps = Omit<BillingViewProps, 'showView' | 'showAccount'>;

/** Shows what a wish costs or returns. Only its solid button carries the wish out. */
export function BillingConfirmation({ controller, state, data }: ConfirmationProps) {
  const { preview, busy, isPreviewing, error } = state;
  if (!preview) return null;
  const { wish, offer } = preview;
  return (
    <ModalDialog open label={wish.title} describedBy="billing-offer" busy={busy} onCancel={controller.closePreview}>
      <DialogHead
        title={wish.title}
        closeLabel="关闭计费确认"
        track={`${code}.setPreview`}
        disabled={busy}
        onClose={controller.closePreview}
      />
      <div id="billing-offer" className="tv-dialog-body">
        <Content controller={controller} state={state} data={data} preview={preview} />
        {offer && <Notice tone={offer.isRefused ? 'error' : 'info'} text={offer.reason} />}
        <Notice tone="error" text={error}>
          {!offer && (
            <CommandButton
              look="is-small"
              text="重新预览"
              disabled={isPreviewing}
              track={`${code}.getPreview.3`}
              onPress={() => controller.preview(wish)}
            />
          )}
        </Notice>
      </div>
      <footer className="tv-dialog-foot">
        <CommandButton text="暂不处理" disabled={busy || isPreviewing} track={`${code}.setPreview.2`} onPress={controller.closePreview} />
        <CommandButton
          look="is-primary"
          text={confirmTexts[wish.kind]}
          isBusy={busy}
          disabled={isPreviewing || !mayConfirm(preview, isSellable(data))}
          track={`${code}.confirmPreview`}
          onPress={controller.confirm}
        />
      </footer>
    </ModalDialog>
  );
}

function Content({ controller, state, data, preview }: ConfirmationProps & { readonly preview: BillingPreview }) {
  const { wish, offer = nothingKnown } = preview;
  switch (wish.kind) {
    case 'purchase':
      return (
        <PurchaseConfirmation wish={wish} offer={offer} isLocked={isLocked(state) || state.isPreviewing} onChange={controller.preview} />
      );
    case 'card':
      return <CardConfirmation offer={offer} />;
    case 'job':
      return <JobConfirmation wish={wish} offer={offer} />;
    case 'refund':
      return <RefundConfirmation order={data.home.orders.find(({ id }) => id === wish.orderId)} offer={offer} />;
  }
}

const nothingKnown: Partial<BillingOffer> = {};
