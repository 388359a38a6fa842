import { useRef } from 'react';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { PayCode } from '#web/shared/payment/PayCode.tsx';
import { type PaymentReadiness, paymentReadinessText } from '#web/shared/payment/paymentReadiness.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import type { EscrowController } from './escrowController.ts';
import { usePayDialogCycle } from './usePayDialogCycle.ts';

interface NativePayDialogProps {
  readonly escrow: EscrowController;
  readonly onClose: () => void;
}

const title = '微信扫码托管付款';

/** Lets the user pay an escrow order by scanning its code. */
export function NativePayDialog({ escrow, onClose }: NativePayDialogProps) {
  const translate = useTranslate();
  const closeButton = useRef<HTMLButtonElement>(null);
  const { phase, busy, order, readiness, qr, payAmount, payUntil, error, notice } = useController(escrow);
  const seconds = usePayDialogCycle({ controller: escrow.payment, isSettled: phase === 'complete', expiresAt: payUntil });
  const isShown = qr !== '' && seconds > 0;
  const unready = readiness && !readiness.nativeReady ? paymentReadinessText(readiness) : '';

  return (
    <ModalDialog open label={translate(title)} initialFocus={closeButton} onCancel={onClose}>
      <header className="tv-dialog-head">
        <h2>{translate(title)}</h2>
        <p>
          {translate('托管金额')} {moneyText(order?.orderAmount, translate('待确认'))}
        </p>
      </header>
      <div className="tv-dialog-body">
        {isShown ? (
          <PayCode code={qr}>
            <span className="tv-money is-large">
              {translate('本次扫码扣款：')}
              {moneyText(payAmount)}
            </span>
            <span className="tv-muted">
              {translate('二维码可用剩余')}{' '}
              {seconds > 90 ? `${Math.round(seconds / 60)} ${translate('分钟')}` : `${seconds} ${translate('秒')}`}
              {translate('，付款结果以订单回读为准。')}
            </span>
          </PayCode>
        ) : (
          <p>{translate('当前没有可用的付款二维码。读取失败或到期均不代表已付款。')}</p>
        )}
        {unready && <Notice tone="warning" text={translate(unready) + translate('订单仍未付款。')} />}
        {error !== unready && <Notice tone="error" text={translate(error)} />}
        <Notice tone="info" text={translate(notice)} />
        <p className="tv-hint">
          {translate('支付通道：')}
          {translate(channelText(readiness))}
          <br />
          {translate('关闭窗口会停止本页轮询，订单仍保留；稍后可重新打开核对。请在微信中确认收款方和实际扣款金额。')}
        </p>
        {/* Comes and goes with each reading: its line is always there, so that nothing jumps. */}
        <p className="tv-hint">{busy ? translate('正在核对订单或读取支付参数…') : '\u00A0'}</p>
      </div>
      <footer className="tv-dialog-foot">
        <button ref={closeButton} className="tv-button" type="button" data-track="shared/payment/NativePayDialog.onClose" onClick={onClose}>
          {translate('关闭')}
        </button>
        <CommandButton text="刷新订单与任务" disabled={busy} track="shared/payment/NativePayDialog.onRefresh" onPress={escrow.refresh} />
        <CommandButton
          look={isShown ? '' : 'is-primary'}
          text={isShown ? '重新获取二维码' : '获取扫码二维码'}
          disabled={busy || !['pending', 'error'].includes(phase)}
          track="shared/payment/NativePayDialog.onQr"
          onPress={escrow.payment.requestQr}
        />
      </footer>
    </ModalDialog>
  );
}

function channelText(readiness: PaymentReadiness | undefined): string {
  if (!readiness) return '尚未确认';
  return readiness.liveMode ? '微信实际付款' : '本地或测试通道';
}
