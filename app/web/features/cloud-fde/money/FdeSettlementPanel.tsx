import { useEffect, useEffectEvent } from 'react';
import { billingApi } from '#web/features/billing/billingApi.ts';
import type { FdeCase, FdePoints } from '#web/features/cloud-fde/fdeRecords.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { pointsAsYuan } from '#web/shared/format/money.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { pointsText } from '#web/shared/format/text.ts';
import { DataTable } from '#web/shared/ui/DataTable.tsx';
import { Figures } from '#web/shared/ui/Figures.tsx';
import { FormField } from '#web/shared/ui/FormField.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { type FdeSettlementPreview, type FdeSettlements, fdeMoneyApi } from './fdeMoneyApi.ts';

const track = 'features/billing/FdeSettlementPanel';
const releaseText = (time: string, isHeld: boolean) => timeText(time, isHeld ? '退款审核后计算' : '验收后计算');

/** How the price of a case is split between its provider and the platform, and when the provider gets it. */
export function FdeCaseSettlementPreview({ seen: { id, version, isRefundPending } }: { readonly seen: FdeCase }) {
  const { data, error } = useLatestRead((signal) => fdeMoneyApi.getSettlement(id, signal), [id, version], {
    fallback: '结算预览读取失败',
    keepOld: true,
  });
  return (
    <Panel aria-label="订单分账与释放预览" title="结算与收益释放" heading="h3">
      <Notice tone="error" text={error} />
      {!error &&
        (data ? (
          <Split settlement={data} isHeld={isRefundPending} />
        ) : (
          <LoadingSkeleton variant="rows" count={2} text="正在读取本单真实结算预览…" />
        ))}
    </Panel>
  );
}

interface SplitProps {
  readonly settlement: FdeSettlementPreview;
  readonly isHeld: boolean;
}

function Split({ settlement: { isExpected, split, releaseAt, refundedPoints }, isHeld }: SplitProps) {
  const figureOf = (label: string, points: number | undefined) => ({
    label,
    value: pointsText(points),
    notes: [`积分 · ${pointsAsYuan(points)}`],
  });
  return (
    <>
      {isExpected && <p className="tv-hint">当前方案待客户确认，以下为预计分成，尚未实际扣费。</p>}
      <Figures
        items={[
          figureOf(isExpected ? '待确认服务费' : '服务净扣费', split.charge),
          figureOf('FDE净应得', split.provider),
          figureOf('平台净应得', split.platform),
        ]}
      />
      <p className="tv-hint">{`预计收益释放：${releaseText(releaseAt, isHeld)}`}</p>
      <p className="tv-hint">
        以本单确认的报价与分成快照为准。验收后等待7个自然日，无争议冻结或债务抵扣的部分才可兑换。入钱包与微信零钱到账分别核验。
      </p>
      {refundedPoints > 0 && <p className="tv-hint">{`本单已退 ${pointsText(refundedPoints)} 积分，双方应得按累计净额重算。`}</p>}
    </>
  );
}

interface FdeFundingAccountSelectProps {
  /** Empty for the user's own points. */
  readonly value: string;
  readonly disabled: boolean;
  readonly onChange: (accountId: string) => void;
}

/** Who pays for a case: the user, or a team whose money the user manages. */
export function FdeFundingAccountSelect({ value, disabled, onChange }: FdeFundingAccountSelectProps) {
  const { data, isReading, error } = useLatestRead((signal) => billingApi.home(undefined, signal), [], {
    fallback: '团队资金账户暂未读取；可继续使用本人已购积分，或稍后刷新核对。',
  });
  const teams = data?.accounts.filter(({ type, canManage }) => type === 'team' && canManage) ?? [];
  // A team that can't be seen here must not pay behind the name of another payer.
  const isUnseen = value !== '' && !isReading && !teams.some(({ id }) => id === value);
  const payAlone = useEffectEvent(() => onChange(''));
  useEffect(() => {
    if (isUnseen) payAlone();
  }, [isUnseen]);
  return (
    <FormField
      title="本单预算付款主体"
      hint="团队资金须由管理员确认，套餐AI积分不能支付FDE人工订单；本单确认后不能悄悄更换付款主体。"
      error={error && '团队资金账户暂未读取；可继续使用本人已购积分，或稍后刷新核对。'}
    >
      <select
        className="tv-select tv-input"
        value={value}
        disabled={disabled}
        data-track={`${track}.select`}
        onChange={({ target }) => onChange(target.value)}
      >
        <option value="">本人购买积分</option>
        {isReading && value && <option value={value}>正在读取团队账户…</option>}
        {teams.map(({ id, name }) => (
          <option key={id} value={id}>
            {`${name} · 团队购买积分`}
          </option>
        ))}
      </select>
    </FormField>
  );
}

/** What a provider has earned with each case, and what of it can be redeemed. It is read again whenever the points have changed. */
export function FdeEarningsPanel({ points: { earned, pendingRelease, refundHold, refundDebt } }: { readonly points: FdePoints }) {
  const { data, isReading, error, refresh } = useLatestRead(fdeMoneyApi.getSettlements, [earned, pendingRelease, refundHold, refundDebt], {
    fallback: '收益记录读取失败',
    keepOld: true,
  });
  return (
    <Panel
      aria-label="FDE订单收益与退款冻结"
      title="订单收益与售后冻结"
      aside={<RefreshButton label="刷新收益明细" isReading={isReading} track={`${track}.button`} onPress={refresh} />}
    >
      <Notice tone="error" text={error} />
      {!error &&
        (data ? <Earnings settlements={data} /> : <LoadingSkeleton variant="rows" count={2} text="正在读取订单级收益与冻结记录…" />)}
    </Panel>
  );
}

function Earnings({ settlements }: { readonly settlements: FdeSettlements }) {
  const { pendingRelease, available, held, refundDebt, walletHeld, walletUncovered, rows } = settlements;
  const figures = [
    { label: '待7天释放', value: pointsText(pendingRelease) },
    { label: '已释放可兑换', value: pointsText(available) },
    { label: '退款冻结', value: pointsText(held) },
    { label: '待追回', value: pointsText(refundDebt) },
  ];
  return (
    <>
      <Figures items={figures} />
      <p className="tv-hint">
        人工订单按已确认的分成结算；套餐7天用量窗口不影响这笔收益的售后等待期。提现受理不等于渠道到账。
        {walletHeld > 0 && `现金钱包对应冻结：${walletHeld}积分。`}
        {walletUncovered > 0 && `仍需核对的退款风险款：${walletUncovered}积分。`}
      </p>
      <DataTable label="订单收益" columns={caseColumns} rows={rows} keyOf={({ caseId }) => caseId} empty="暂无已结算服务收益。" />
      <ProofDetails items={rows.map(({ title, caseId }) => ({ label: `#${caseId}`, value: title }))} track={`${track}.proof`} />
    </>
  );
}

type SettledCase = FdeSettlements['rows'][number];

const caseColumns = [
  { name: '服务项目', cell: ({ title }: SettledCase) => title },
  { name: 'FDE净应得', isNumber: true, cell: ({ providerNet }: SettledCase) => pointsText(providerNet) },
  { name: '待释放', isNumber: true, cell: ({ providerPending }: SettledCase) => pointsText(providerPending) },
  { name: '可用', isNumber: true, cell: ({ providerAvailable }: SettledCase) => pointsText(providerAvailable) },
  { name: '平台净额', isNumber: true, cell: ({ platformNet }: SettledCase) => pointsText(platformNet) },
  { name: '释放时间', isUnbroken: true, cell: ({ releaseAt, isHeld }: SettledCase) => releaseText(releaseAt, isHeld) },
];
