import { appointmentSettlementStatusLabel } from '#web/features/capability-appointment/appointmentLabels.ts';
import type { AppointmentSettlement } from '#web/features/capability-appointment/appointmentRecords.ts';
import { isDecided } from '#web/features/capability-appointment/appointmentSteps.ts';
import { ActionButton, type DetailPartProps, Figures } from '#web/features/capability-appointment/detail/detailParts.tsx';
import {
  commissionRateText,
  isNegotiatedSettlement,
  settlementTypeLabel,
  settlementTypeNote,
} from '#web/features/capability-appointment/detail/detailTexts.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { PanelHead } from '#web/shared/ui/PanelHead.tsx';

/** What the provider was paid, and what it is made of. */
export function SettlementPanel({ view }: DetailPartProps) {
  const { settlement, allowed, amount, disputeState } = view.appointment;
  if (!settlement && !allowed.has('view_settlement')) return null;
  return (
    <section className="tv-panel" aria-label="结算凭证">
      <PanelHead eyebrow="资金闭环" title="结算凭证" />
      {settlement ? (
        <Settlement settlement={settlement} amount={amount} isDecided={isDecided(disputeState)} />
      ) : (
        <>
          <p>预约已进入可查看结算阶段，点击下方按钮读取最新凭证。</p>
          <ActionButton view={view} action="view_settlement">
            刷新结算凭证
          </ActionButton>
        </>
      )}
    </section>
  );
}

interface SettlementProps {
  readonly settlement: AppointmentSettlement;
  readonly amount: string;
  readonly isDecided: boolean;
}

function Settlement({ settlement, amount, isDecided: isByPlatform }: SettlementProps) {
  const { originalAmount, providerAmount, commissionAmount, refundAmount, status, commissionRate } = settlement;
  const type = isByPlatform ? 'decided' : settlement.type;
  const isNegotiated = isNegotiatedSettlement(settlement);
  return (
    <>
      <Figures
        items={[
          [isNegotiated ? '结算基数' : '预约原金额', moneyText(originalAmount || amount)],
          ['服务者到账', moneyText(providerAmount)],
          ['平台佣金', moneyText(commissionAmount)],
        ]}
      />
      {isNegotiated && (
        <p className="tv-hint">
          {`本单按${isByPlatform ? '平台裁决' : '协商退款'}结算：实付 ${moneyText(amount)}，退还需求方 ${moneyText(refundAmount)}， 剩余 ${moneyText(originalAmount)} 作为结算基数，扣平台佣金后向服务者放款。`}
        </p>
      )}
      <Facts
        items={[
          { label: '结算状态', value: appointmentSettlementStatusLabel(status) },
          { label: '结算方式', value: settlementTypeLabel(type) },
          ...(isNegotiated ? [{ label: isByPlatform ? '裁决退款' : '协商退款', value: moneyText(refundAmount) }] : []),
          { label: '佣金比例', value: commissionRateText(commissionRate) },
          { label: '结算时间', value: settlement.settledTime || '待回读' },
        ]}
      />
      <p className="tv-hint">{settlementTypeNote(type)}</p>
    </>
  );
}
