import { executionTypeLabel } from '#web/features/agents/integrations/integrationLabels.ts';
import type { ServiceOrder } from '#web/features/service-orders/serviceOrderRecords.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Panel } from '#web/shared/ui/Panel.tsx';

/** What the buyer wants, and what an outside platform was told. */
export function OrderRequirement({ order }: { readonly order: ServiceOrder }) {
  const translate = useTranslate();
  const inputs = Object.entries(order.externalInputs);
  return (
    <Panel title="工作需求" aria-label={translate('工作需求')}>
      <div className="tv-prose">
        <p>{order.requirement}</p>
      </div>
      {inputs.length > 0 && (
        <>
          <h3 className="tv-label">{`${translate('第三方输入资料')} · ${translate(executionTypeLabel(order.executionType))}`}</h3>
          <ul>
            {inputs.map(([name, value]) => (
              <li key={name}>{`${name}：${String(value)}`}</li>
            ))}
          </ul>
        </>
      )}
    </Panel>
  );
}
