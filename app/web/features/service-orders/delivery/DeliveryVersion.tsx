import { useEffect, useState } from 'react';
import { createFileSaver, FileRow } from '#web/features/service-orders/FileRow.tsx';
import { PanelAction } from '#web/features/service-orders/OrderPanel.tsx';
import { serviceOrderPhaseLabel } from '#web/features/service-orders/orderStates.ts';
import { downloadOrderDeliveryFile } from '#web/features/service-orders/serviceOrderFiles.ts';
import { serviceAiContentLabel, serviceDeliveryStatusLabel } from '#web/features/service-orders/serviceOrderLabels.ts';
import type { ServiceDelivery } from '#web/features/service-orders/serviceOrderRecords.ts';
import { isUntouched } from '#web/features/service-orders/serviceOrderRules.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { Disclosure } from '#web/shared/ui/Disclosure.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { NextAction } from '#web/shared/ui/RecordPage.tsx';
import type { DeliveredOrder, OrderDeliveryController } from './orderDeliveryController.ts';

const track = 'features/catalog/ServiceOrderDeliveryPanel';
const fileTexts = { save: '下载', saving: '下载中…', failed: '文件下载失败' };

interface DeliveryVersionProps {
  readonly controller: OrderDeliveryController;
  readonly data: DeliveredOrder;
  readonly delivery: ServiceDelivery;
}

/** The version that counts, with what the buyer can do about it. */
export function DeliveryVersion({ controller, data, delivery }: DeliveryVersionProps) {
  const { version, acceptanceId, acceptedAt } = delivery;
  const mayAccept = data.may.accept;
  return (
    <article className="tv-stack" aria-label={`第 ${version} 版交付`}>
      <header className="tv-panel-head">
        <h3>{`第 ${version} 版`}</h3>
        <span className={`tv-tag ${acceptanceId ? 'is-success' : 'is-warning'}`}>{statusOf(data, delivery)}</span>
      </header>
      <DeliveredWork orderId={data.order.id} delivery={delivery} />
      {acceptanceId && <p className="tv-hint">{['已验收', timeText(acceptedAt, '')].filter(Boolean).join(' · ')}</p>}
      {mayAccept && (
        <NextAction hint="验收后款项立即结算给卖家，且不能再申请退款或争议。">
          <PanelAction controller={controller} name="accept" text={`确认验收第 ${version} 版`} look="is-primary" track={track} />
        </NextAction>
      )}
    </article>
  );
}

/** A version that a later one has replaced. */
export const EarlierVersion = ({ orderId, delivery }: DeliveredWorkProps) => (
  <Disclosure title={`第 ${delivery.version} 版`} note="已有新版本">
    <DeliveredWork orderId={orderId} delivery={delivery} />
  </Disclosure>
);

interface DeliveredWorkProps {
  readonly orderId: BusinessId;
  readonly delivery: ServiceDelivery;
}

function DeliveredWork({ orderId, delivery }: DeliveredWorkProps) {
  return (
    <>
      <div className="tv-prose">
        <p className="tv-lines">{delivery.summary}</p>
        <p className="tv-muted">{serviceAiContentLabel(delivery.aiContentLabel)}</p>
      </div>
      {delivery.files.length > 0 && (
        <ul className="tv-rows" aria-label={`第 ${delivery.version} 版文件`}>
          {delivery.files.map(({ index, name }) => (
            <DeliveredFile
              key={index}
              name={name || '交付文件'}
              load={(signal) => downloadOrderDeliveryFile(orderId, delivery.version, index, signal)}
            />
          ))}
        </ul>
      )}
    </>
  );
}

/** Several can be on their way at once. */
function DeliveredFile({ name, load }: { readonly name: string; readonly load: (signal: AbortSignal) => Promise<Blob> }) {
  const [saver] = useState(createFileSaver);
  const { error } = useController(saver);
  useEffect(() => saver.stop, [saver]);
  return (
    <>
      <FileRow saver={saver} name={name} texts={fileTexts} track={`${track}.download`} load={load} />
      {error && (
        <li>
          <Notice tone="error" text={error} />
        </li>
      )}
    </>
  );
}

function statusOf({ order, settlement, isRevising }: DeliveredOrder, { status, acceptanceId }: ServiceDelivery): string {
  // In a dispute and after it nobody waits for the buyer, nor while they wait for a better version.
  if (status === 'submitted' && !isUntouched(order)) return serviceOrderPhaseLabel(order);
  if (status === 'submitted' && isRevising) return '修订中';
  if (status !== 'accepted_pending_settlement') return serviceDeliveryStatusLabel(status);
  if (settlement && !settlement.receipt) return '已验收，待结算';
  return settlement?.receipt?.acceptanceId === acceptanceId ? '已验收，已结算至钱包' : '已验收，结算状态待确认';
}
