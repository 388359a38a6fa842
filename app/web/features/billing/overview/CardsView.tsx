import { billingLabel } from '#web/features/billing/billingLabels.ts';
import { type BillingViewProps, code, mayBuy, StatusTag } from '#web/features/billing/billingParts.tsx';
import { purchaseOf } from '#web/features/billing/billingPreview.ts';
import type { BillingHome } from '#web/features/billing/billingRecords.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { moneyText, pointsText } from '#web/shared/format/text.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { DataTable } from '#web/shared/ui/DataTable.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';

type Card = BillingHome['cards']['list'][number];

export function CardsView(props: BillingViewProps) {
  const { controller, data } = props;
  const { cards, subscription, quota5h, quota7d, canManage } = data.home;
  return (
    <div className="tv-panels">
      <Panel title="5小时重置卡">
        <div className="tv-pair">
          <div className="tv-field">
            <h3>可用卡</h3>
            <p>
              <b className="tv-money is-large">{pointsText(cards.giftAvailable)} 张赠送卡 ·</b>{' '}
              <b className="tv-money is-large">{pointsText(cards.paidAvailable)} 张购买卡</b>
            </p>
            <div className="tv-buttons">
              <CommandButton
                look="is-primary"
                text="预览并使用重置卡"
                disabled={!mayBuy(props)}
                track={`${code}.cardPreview`}
                onPress={() => controller.preview({ kind: 'card', title: '使用5小时重置卡' })}
              />
              <CommandButton
                text={`购买重置卡 · ${moneyText(data.catalog.cardPriceYuan, '—')}`}
                disabled={!mayBuy(props) || !subscription}
                track={`${code}.purchase.3`}
                onPress={() => controller.preview(purchaseOf('card', 'reset', '购买5小时重置卡'))}
              />
            </div>
          </div>
          <div className="tv-field">
            <h3>本窗与周额度</h3>
            {!subscription && <p className="tv-hint">当前无有效套餐，下列历史时间不代表可使用重置卡；购买卡需先有有效订阅。</p>}
            <Facts
              look="is-rows"
              items={[
                { label: '5小时恢复', value: timeText(quota5h.resetsAt) },
                { label: '7天恢复', value: timeText(quota7d.resetsAt) },
              ]}
            />
            <p className="tv-hint">使用卡只增加当前窗一档容量，仍消耗月套餐点，不能补周/月余额，也不能解开上游限流。</p>
          </div>
        </div>
        <div className="tv-prose">
          <ul>
            <li>连续24小时最多生效1张，每5小时窗口最多1张，每期额外购买最多2张。</li>
            <li>剩余窗口至少1小时，已有实际消耗且达到短窗上限，月周余额均足够一整档时才能使用。</li>
            <li>赠卡当期有效；购买卡不设有效期但需要有效订阅使用。生效失败不扣卡，任务随后失败按任务规则退点。</li>
          </ul>
        </div>
        {!canManage && <p className="tv-hint">团队成员无权购买或使用共享卡，请联系管理员。</p>}
      </Panel>
      <Panel title="卡券记录">
        <DataTable label="卡券记录" columns={cardColumns} rows={cards.list} keyOf={({ id }) => id} empty="暂无卡券记录。" />
        <ProofDetails items={cards.list.map((card) => ({ label: `#${card.id}`, value: sourceOf(card) }))} track={`${code}.proof`} />
      </Panel>
    </div>
  );
}

const cardSources: Readonly<Record<string, string>> = { paid: '购买卡', gift: '赠送卡' };
const sourceOf = ({ kind, source }: Card) => cardSources[kind] ?? billingLabel(source);

const cardColumns = [
  { name: '卡', cell: () => '5小时重置卡' },
  { name: '来源', cell: sourceOf },
  { name: '状态', cell: ({ status }: Card) => <StatusTag status={status} /> },
  { name: '有效期', isUnbroken: true, cell: ({ expiresAt }: Card) => (expiresAt ? timeText(expiresAt) : '购买卡不设有效期') },
  { name: '使用时间', isUnbroken: true, cell: ({ usedAt }: Card) => timeText(usedAt) },
];
