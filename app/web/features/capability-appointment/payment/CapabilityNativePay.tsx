import { CircleAlert, FlaskConical, RefreshCw } from 'lucide-react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { PayCode } from '#web/shared/payment/PayCode.tsx';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import type { CapabilityNativePayState } from './useCapabilityNativePay.ts';

interface PanelProps {
  readonly payment: CapabilityNativePayState;
  /** What is to be paid, in words. */
  readonly price: string;
  /** What else can be done when there is no code. */
  readonly fallbackHint?: string;
}

/** The code to pay an appointment with. It goes once the appointment is paid or closed. */
export function CapabilityNativePayPanel({ payment, price, fallbackHint = '' }: PanelProps) {
  if (payment.paid || payment.closedState) return null;
  return (
    <div className="tv-stack">
      <CodeArea payment={payment} price={price} fallbackHint={fallbackHint} />
      {payment.readiness?.mockPaidEnabled && <TestPayment payment={payment} />}
    </div>
  );
}

function CodeArea({ payment, price, fallbackHint }: Required<PanelProps>) {
  const translate = useTranslate();
  const { payLoading, payCodeUrl, payError, missingConfigHint, requestPayCode } = payment;
  if (payLoading) {
    return (
      <PayCode code="">
        <span role="status">{translate('正在向微信换取扫码串…')}</span>
      </PayCode>
    );
  }
  if (payCodeUrl) {
    return (
      <PayCode code={payCodeUrl}>
        <span className="tv-money is-large">{price}</span>
        <h3>{translate('微信扫一扫付款')}</h3>
        <small className="tv-muted">{translate('付款成功后本页自动刷新，无需手动操作。二维码有效期内可重复扫描。')}</small>
        <button
          className="tv-button is-small"
          type="button"
          data-track="features/capability-appointment/CapabilityNativePay.requestPayCode"
          onClick={requestPayCode}
        >
          <RefreshCw className="tv-icon is-small" aria-hidden />
          {translate('二维码失效了？重新生成')}
        </button>
      </PayCode>
    );
  }
  return (
    <div className="tv-notice is-error" role="alert">
      <CircleAlert className="tv-icon" aria-hidden />
      <div>
        <strong>{translate('暂时拉不起扫码支付')}</strong>
        <p>{translate(payError || '未能取得微信扫码串。')}</p>
        {missingConfigHint && (
          <p>
            {translate('缺少的商户配置：')}
            {missingConfigHint}
          </p>
        )}
        {fallbackHint && <p>{translate(fallbackHint)}</p>}
      </div>
      <CommandButton
        look="is-small"
        text="重试"
        track="features/capability-appointment/CapabilityNativePay.requestPayCode.2"
        onPress={requestPayCode}
      />
    </div>
  );
}

function TestPayment({ payment: { mockBusy, mockError, runMockPaid } }: Pick<PanelProps, 'payment'>) {
  const translate = useTranslate();
  return (
    <section className="tv-notice">
      <FlaskConical className="tv-icon" aria-hidden />
      <div>
        <strong>{translate('测试支付（仅本地）')}</strong>
        <p>
          {translate(
            '跳过微信，直接触发与支付回调同一条入账逻辑：预约转「待服务者确认」、支付单转已付。 仅在本地开发环境显示，线上不会出现。',
          )}
        </p>
        {mockError && (
          <p className="tv-error" role="alert">
            {translate(mockError)}
          </p>
        )}
      </div>
      <CommandButton
        look="is-small"
        text="模拟支付成功"
        busyText="正在模拟到账…"
        isBusy={mockBusy}
        track="features/capability-appointment/CapabilityNativePay.runMockPaid"
        onPress={runMockPaid}
      />
    </section>
  );
}
