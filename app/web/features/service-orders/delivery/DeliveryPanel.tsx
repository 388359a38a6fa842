import { MovedNotice, OrderPanel, PanelOutcome } from '#web/features/service-orders/OrderPanel.tsx';
import { isUntouched } from '#web/features/service-orders/serviceOrderRules.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { Disclosure } from '#web/shared/ui/Disclosure.tsx';
import { DeliveryForm } from './DeliveryForm.tsx';
import { DeliveryVersion, EarlierVersion } from './DeliveryVersion.tsx';
import type { DeliveredOrder, OrderDeliveryController } from './orderDeliveryController.ts';

const track = 'features/catalog/ServiceOrderDeliveryPanel';

/** Where the seller delivers, version by version, and the buyer accepts the latest. */
export const ServiceOrderDeliveryPanel = ({ controller }: { readonly controller: OrderDeliveryController }) => (
  <OrderPanel
    name="正式交付与验收"
    note="请核对交付版本和文件，结算状态以结算记录为准。"
    controller={controller}
    readingText="正在读取交付记录…"
  >
    {(data) => <Deliveries controller={controller} data={data} />}
  </OrderPanel>
);

const movedTexts = {
  unread: '版本冲突，请先刷新订单状态，再核对最新版本。',
  unseen: '订单或交付版本已变化，请核对最新记录后继续编辑。',
  adopt: '已核对最新版本，重新选择产物',
};

function Deliveries({ controller, data }: { readonly controller: OrderDeliveryController; readonly data: DeliveredOrder }) {
  const state = useController(controller);
  const { latest, deliveries, isSeller } = data;
  const closedText = closedTextOf(data);
  const earlier = deliveries.list.filter((delivery) => delivery !== latest);
  if (closedText && !latest) return <p className="tv-hint">{closedText}</p>;
  return (
    <>
      {closedText && <p className="tv-hint">{closedText}</p>}
      {latest && <DeliveryVersion key={latest.id} controller={controller} data={data} delivery={latest} />}
      <PanelOutcome state={state} />
      <MovedNotice state={state} texts={movedTexts} track={track} onAdopt={() => controller.adopt({ artifactIds: [] })} />
      {!closedText && isSeller && <NextVersion controller={controller} data={data} />}
      {!latest && !isSeller && <p className="tv-hint">由卖家提交正式交付，你可以查看文件并核对验收要求。</p>}
      {earlier.map((delivery) => (
        <EarlierVersion key={delivery.id} orderId={data.order.id} delivery={delivery} />
      ))}
    </>
  );
}

/** What the seller has to deliver now. While the buyer looks at a version, another one is the exception. */
function NextVersion({ controller, data }: { readonly controller: OrderDeliveryController; readonly data: DeliveredOrder }) {
  const { order, run, latest, isRevising, may } = data;
  if (!isUntouched(order)) return null;
  if (!run || !may.submit) return <p className="tv-hint">等待商业执行完成后，选择本次执行的产物进行正式交付。</p>;
  const form = <DeliveryForm controller={controller} data={data} run={run} />;
  if (!latest || isRevising) return form;
  return <Disclosure title="提交新版本">{form}</Disclosure>;
}

function closedTextOf({ deliveries, order }: DeliveredOrder): string {
  if (!deliveries.isAvailable) return '正式交付暂未开放。';
  return order.isPaid ? '' : '尚无已验证付款，不能提交交付或验收。';
}
