import { executionTypeLabel } from '#web/features/agents/integrations/integrationLabels.ts';
import { ToldInputs } from '#web/features/agents/integrations/StructuredInputs.tsx';
import { readServiceListing } from '#web/features/agents/serviceListing.ts';
import type { ServiceOrder } from '#web/features/service-orders/serviceOrderRecords.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Panel } from '#web/shared/ui/Panel.tsx';

/** What the buyer wants, and what an outside platform was told. */
export function OrderRequirement({ order }: { readonly order: ServiceOrder }) {
  const translate = useTranslate();
  return (
    <Panel title="工作需求" aria-label={translate('工作需求')}>
      <div className="tv-prose">
        <p>{order.requirement}</p>
      </div>
      {Object.keys(order.externalInputs).length > 0 && <OutsideInputs order={order} />}
    </Panel>
  );
}

function OutsideInputs({ order: { listingId, executionType, externalInputs } }: { readonly order: ServiceOrder }) {
  const translate = useTranslate();
  const { data, isReading } = useLatestRead((signal) => readServiceListing(listingId, signal), [listingId], { fallback: '' });
  return (
    <>
      <h3 className="tv-label">{`${translate('第三方输入资料')} · ${translate(executionTypeLabel(executionType))}`}</h3>
      {!isReading && <ToldInputs values={externalInputs} fields={data?.inputs ?? []} />}
    </>
  );
}
