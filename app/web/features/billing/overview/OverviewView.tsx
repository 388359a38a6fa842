import { Link } from 'react-router';
import { type BillingViewProps, code } from '#web/features/billing/billingParts.tsx';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { pointsText } from '#web/shared/format/text.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Figures } from '#web/shared/ui/Figures.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { WholeDates } from '#web/shared/ui/WholeDates.tsx';
import { ConsumptionSettings } from './ConsumptionSettings.tsx';
import { QuotaWindowCard } from './QuotaWindowCard.tsx';

export function OverviewView(props: BillingViewProps) {
  const { home } = props.data;
  return (
    <>
      <div className="tv-panels">
        <Figures
          look="tv-panel"
          items={[
            figureOf('套餐可用', home.packageBalance, `处理中预占 ${pointsText(home.packageReserved)} 点；仅用于AI，不可提现`),
            figureOf('购买积分可用', home.purchasedBalance, `处理中预占 ${pointsText(home.purchasedReserved)} 点；不随套餐到期清零`),
            figureOf('故障补偿AI额度', home.compensationBalance, '补偿权益按原来源记录，有效期见明细，不转成现金收益'),
          ]}
        />
      </div>
      <div className="tv-columns">
        <div className="tv-panels">
          <CurrentPlan {...props} />
          <Panel
            title="套餐使用窗口"
            aside={
              <CommandButton
                look="is-link is-small"
                text="查看重置卡"
                track={`${code}.changeView`}
                onPress={() => props.showView('cards')}
              />
            }
          >
            <div className="tv-pair">
              <QuotaWindowCard title="5小时套餐额度" quota={home.quota5h} />
              <QuotaWindowCard title="7天套餐额度" quota={home.quota7d} />
            </div>
            <p className="tv-hint">窗口恢复不会补回已使用月积分。购买积分续用可越过套餐软限额，但不能越过供给容量、并发及上游限制。</p>
          </Panel>
          <ConsumptionSettings key={home.selectedAccount.id} {...props} />
        </div>
        <aside className="tv-panels tv-side">
          <Supply {...props} />
        </aside>
      </div>
    </>
  );
}

const figureOf = (label: string, points: number | undefined, note: string) => ({
  label,
  value: (
    <>
      {pointsText(points)} <small>积分</small>
    </>
  ),
  notes: [note],
});

function CurrentPlan({ data, showView }: BillingViewProps) {
  const { subscription } = data.home;
  const next = subscription?.next;
  return (
    <Panel
      title="本期套餐"
      aside={
        <CommandButton
          look="is-soft"
          text={subscription ? '续期或变更下期套餐' : '选择套餐'}
          track={`${code}.changeView`}
          onPress={() => showView('plans')}
        />
      }
    >
      {subscription ? (
        <>
          <div>
            <strong>{subscription.planName}</strong>
            <p>
              <WholeDates text={`有效期 ${timeText(subscription.startsAt)} 至 ${timeText(subscription.expiresAt)}`} />
            </p>
          </div>
          <p className="tv-hint">
            30天账期，手动续费；套餐不结转，购买积分保留。
            {next && `下期：${next.planName}，${timeText(next.startsAt)} 生效。`}
          </p>
        </>
      ) : (
        <p className="tv-hint">当前没有生效套餐，可以充值后按量使用，也可以购买月套餐。</p>
      )}
    </Panel>
  );
}

function Supply({ data, showView }: BillingViewProps) {
  const { available, model, hardBudget, reason } = data.home.supply;
  return (
    <Panel title="执行供给与责任边界">
      <div>
        <span className={`tv-tag ${available ? 'is-success' : 'is-warning'}`}>{available ? '执行供给可用' : '执行供给暂不可用'}</span>
      </div>
      <p>
        当前模型：{model || '未配置'} · 预算控制：{hardBudget ? '支持按预算限制' : '尚未就绪'}
      </p>
      <p className="tv-hint">{reason || '供给不可用时不会因为充值或使用卡就宣称能够执行。'}</p>
      <CommandButton look="is-soft is-block" text="发起AI任务" track={`${code}.changeView`} onPress={() => showView('jobs')} />
      <Link className="tv-button is-link" to="/cloud-fde" data-track={`${code}.Link`}>
        需要人工交付保障，选择云FDE
      </Link>
    </Panel>
  );
}
