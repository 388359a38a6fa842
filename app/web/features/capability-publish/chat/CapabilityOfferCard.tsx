import type { ReactNode } from 'react';
import type { CapabilityPublishSnapshot } from '#web/features/capability-publish/capabilityForm.ts';
import { choiceLabel, natureTypes, packageTypes, scopeTypes } from '#web/features/capability-publish/choices.ts';
import { capabilityPriceUnitLabels } from '#web/live/catalog/priceUnits.ts';
import { plainMoneyText } from '#web/shared/format/money.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Disclosure } from '#web/shared/ui/Disclosure.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { Figures } from '#web/shared/ui/Figures.tsx';

interface CapabilityOfferCardProps {
  readonly form: CapabilityPublishSnapshot;
  readonly isAdopted: boolean;
  /** What can be done with it. */
  readonly children: ReactNode;
}

/** A proposal that is complete: what is offered, for how much, and on which terms. */
export function CapabilityOfferCard({ form, isAdopted, children }: CapabilityOfferCardProps) {
  const translate = useTranslate();
  const { capabilityName, tags, servicePackage } = form;
  const { packageName, priceAmount, priceUnit, deliveryDays, revisionCount, deliverables, acceptanceStandards } = servicePackage;
  return (
    <section className="tv-panels" aria-label={translate('服务方案')}>
      <div className="tv-panel">
        <header className="tv-panel-head">
          <h2>{capabilityName}</h2>
          <span className={isAdopted ? 'tv-tag is-info' : 'tv-tag'}>{translate(isAdopted ? '待你确认' : '服务方案')}</span>
        </header>
        <p className="tv-muted">{tags.join(' · ')}</p>
        <strong>{packageName}</strong>
        <Figures
          items={[
            {
              label: '服务包报价',
              value: `${moneyText(plainMoneyText(priceAmount))} / ${translate(capabilityPriceUnitLabels.get(priceUnit) ?? priceUnit)}`,
            },
            { label: '交付时限', value: `${deliveryDays} ${translate('天')}` },
            { label: '包含修改', value: `${revisionCount} ${translate('次')}` },
          ]}
        />
        <Facts
          items={[
            { label: '交付内容', value: deliverables.join('；') },
            { label: '验收方式', value: acceptanceStandards.join('；') },
          ]}
        />
        <Disclosure title="查看全部发布内容">
          <Facts items={furtherFacts(form).filter(({ value }) => value)} />
        </Disclosure>
      </div>
      <div className="tv-panel tv-formfoot">{children}</div>
    </section>
  );
}

const furtherFacts = ({ servicePackage, ...card }: CapabilityPublishSnapshot) => [
  { label: '能力说明', value: card.capabilityDesc },
  { label: '能力参考价', value: `${moneyText(plainMoneyText(card.referencePrice))} / ${card.priceUnit}` },
  { label: '可服务时间', value: card.availableTimeText },
  { label: '服务包说明', value: servicePackage.packageDesc },
  { label: '客户准备', value: servicePackage.requirements.join('；') },
  { label: '服务范围外', value: servicePackage.exclusions.join('；') },
  { label: '发布范围', value: choiceLabel(scopeTypes, card.scopeType) },
  { label: '能力性质', value: choiceLabel(natureTypes, card.natureType) },
  { label: '服务类型', value: choiceLabel(packageTypes, servicePackage.packageType) },
  { label: 'Skill 调用说明', value: card.skillCallInstructions },
  { label: 'MCP 调用说明', value: card.mcpCallInstructions },
  { label: '案例材料', value: card.media.map(({ name }) => name).join('、') },
];
