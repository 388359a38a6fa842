import { Link } from 'react-router';
import { billingLabel } from '#web/features/billing/billingLabels.ts';
import { type BillingViewProps, code, mayBuy } from '#web/features/billing/billingParts.tsx';
import { purchaseOf } from '#web/features/billing/billingPreview.ts';
import type { BillingPlan, BillingRateCard } from '#web/features/billing/billingRecords.ts';
import { moneyText, pointsText } from '#web/shared/format/text.ts';
import { useOpenerState } from '#web/shared/navigation/returnPoint.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { DataTable } from '#web/shared/ui/DataTable.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';

export function PlansView(props: BillingViewProps) {
  const { home, catalog } = props.data;
  return (
    <>
      <section className="tv-stack" aria-labelledby="billing-plans">
        <header className="tv-panel-head">
          <h2 id="billing-plans">30天套餐</h2>
          <p>团队档全部权益共享；套餐不包含无限人工，FDE服务另行确认报价。</p>
        </header>
        <div className="tv-grid">
          {catalog.plans.map((plan) => (
            <PlanCard key={plan.code} plan={plan} {...props} />
          ))}
        </div>
        {catalog.plans.length === 0 && <p className="tv-hint">没有读取到可售套餐，请刷新核对。</p>}
        {!home.canManage && <p className="tv-hint">当前为团队成员，套餐和资金购买由团队管理员确认。</p>}
      </section>
      <div className="tv-panels">
        <Recharges {...props} />
        <Panel title="AI扣点标准">
          <DataTable
            label="AI扣点标准"
            columns={rateColumns}
            rows={catalog.rateCards}
            keyOf={({ tier }) => tier}
            empty="没有读取到扣点标准，请刷新核对。"
          />
          <p className="tv-hint">同一作业按可核对的加权用量合计后取整。开始前确认最高预算，不能把全部网页任务都说成一个固定价格。</p>
        </Panel>
      </div>
    </>
  );
}

function PlanCard({ plan, ...props }: BillingViewProps & { readonly plan: BillingPlan }) {
  const { subscription, selectedAccount } = props.data.home;
  const isCurrent = subscription?.planCode === plan.code;
  const [isForTeams, isTeam] = [plan.code === 'team', selectedAccount.type === 'team'];
  return (
    <article className="tv-card tv-stack" aria-current={isCurrent}>
      <header className="tv-panel-head">
        <h3>{plan.name}</h3>
        {isCurrent && <span className="tv-tag is-success">当前套餐</span>}
      </header>
      <p>
        <span className="tv-money is-large">{moneyText(plan.priceYuan, '—')}</span> <small className="tv-muted">／30天</small>
      </p>
      <Facts
        look="is-rows"
        items={[
          { label: '当期套餐点', value: pointsText(plan.points) },
          { label: '每5小时', value: pointsText(plan.fiveHourLimit) },
          { label: '每7天', value: pointsText(plan.sevenDayLimit) },
          { label: '并发', value: `${pointsText(plan.concurrency)}个` },
          { label: '席位', value: `${pointsText(plan.seats)}${(plan.seats ?? 0) > 1 ? '人共享' : '人'}` },
          { label: '赠送卡', value: `${pointsText(plan.giftCards)}张／期` },
        ]}
      />
      <CommandButton
        look="is-primary is-block"
        text={subscription ? '购买下期套餐' : '购买套餐'}
        subject={`${plan.name}套餐 ${moneyText(plan.priceYuan, '')}`}
        disabled={!mayBuy(props) || isForTeams !== isTeam}
        track={`${code}.purchase`}
        onPress={() => props.controller.preview(purchaseOf('plan', plan.code, `${plan.name}套餐`))}
      />
      {isForTeams && !isTeam && (
        <CommandButton look="is-block" text="创建团队后选购" track={`${code}.changeView.3`} onPress={() => props.showView('team')} />
      )}
    </article>
  );
}

function Recharges(props: BillingViewProps) {
  const opener = useOpenerState();
  const { home, catalog } = props.data;
  return (
    <Panel
      title="购买积分充值"
      text={`1元对应100购买积分，充值不赠额，不设置有效期。当前可用 ${pointsText(home.purchasedBalance)} 点。`}
      aside={
        <Link className="tv-button is-link is-small" to="/profile/wallet" state={opener} data-track={`${code}.Link.2`}>
          查看现金钱包
        </Link>
      }
    >
      <div className="tv-buttons">
        {catalog.recharges.map(({ sku, priceYuan, points }) => (
          <CommandButton
            key={sku}
            text={`${moneyText(priceYuan, '—')} · ${pointsText(points)}点`}
            disabled={!mayBuy(props)}
            track={`${code}.purchase.2`}
            onPress={() => props.controller.preview(purchaseOf('recharge', sku, `充值${moneyText(priceYuan, '—')}`))}
          />
        ))}
      </div>
    </Panel>
  );
}

const rateColumns = [
  {
    name: '档位与模型',
    cell: ({ tier, model, isClosed }: BillingRateCard) => (
      <>
        {billingLabel(tier)}
        <br />
        <small className="tv-muted">
          {model || '模型尚未配置'}
          {isClosed && ' · 不可选'}
        </small>
      </>
    ),
  },
  { name: '每千非缓存输入', isNumber: true, cell: ({ inputPer1000 }: BillingRateCard) => `${pointsText(inputPer1000)}点` },
  { name: '每千缓存输入', isNumber: true, cell: ({ cachedPer1000 }: BillingRateCard) => `${pointsText(cachedPer1000)}点` },
  { name: '每千可计费输出', isNumber: true, cell: ({ outputPer1000 }: BillingRateCard) => `${pointsText(outputPer1000)}点` },
];
