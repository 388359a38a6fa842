import { MovedNotice, OrderPanel, PanelAction, PanelFoot, PanelOutcome } from '#web/features/service-orders/OrderPanel.tsx';
import type { ServiceOrderRevisions } from '#web/features/service-orders/serviceOrderRecords.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { NextAction } from '#web/shared/ui/RecordPage.tsx';
import { TextArea } from '#web/shared/ui/TextArea.tsx';
import { longestInstruction, type OrderRevisionsController } from './orderRevisionsController.ts';

const track = 'features/catalog/ServiceOrderRevisionPanel';

const statuses = {
  requested: { label: '待卖家启动', look: 'is-warning' },
  started: { label: '修订执行中', look: 'is-warning' },
  delivered: { label: '修订已交付', look: 'is-success' },
};

/** The revisions that the price includes. */
export const ServiceOrderRevisionPanel = ({ controller }: { readonly controller: OrderRevisionsController }) => (
  <OrderPanel
    name="约定修订"
    note="按确认报价中包含的次数修订，同一订单不重复收费。"
    controller={controller}
    readingText="正在读取修订记录…"
  >
    {({ revisions, action }) => (
      <>
        <RevisionHistory revisions={revisions} />
        <RevisionAction controller={controller} action={action} />
      </>
    )}
  </OrderPanel>
);

interface RevisionActionProps {
  readonly controller: OrderRevisionsController;
  readonly action: 'request' | 'start' | undefined;
}

function RevisionAction({ controller, action }: RevisionActionProps) {
  const state = useController(controller);
  return (
    <>
      <PanelOutcome state={state} />
      {action && <MovedNotice state={state} track={track} onAdopt={() => controller.adopt()} />}
      {action === 'request' && <RevisionRequest controller={controller} />}
      {action === 'start' && (
        <NextAction>
          <PanelAction controller={controller} name="start" text="启动本轮修订" look="is-primary" track={track} />
        </NextAction>
      )}
      {!action && <p className="tv-hint">当前不能发起新的修订操作，请以最新订单、交付和剩余额度为准。</p>}
    </>
  );
}

function RevisionHistory({ revisions }: { readonly revisions: ServiceOrderRevisions }) {
  const { isAvailable, includedRevisions, usedRevisions, remainingRevisions, list } = revisions;
  const isOpen = list.some(({ status }) => status !== 'delivered');
  return (
    <>
      <p>
        {includedRevisions === undefined
          ? '修订额度尚未确认'
          : `报价包含 ${includedRevisions} 次 · 已使用 ${usedRevisions} 次 · 剩余 ${remainingRevisions} 次`}
      </p>
      {!isAvailable && <p className="tv-hint">约定修订暂未开放。</p>}
      {list.length > 0 && (
        <ol className="tv-timeline">
          {list.map(({ id, round, status, deliveryVersion, instruction }) => (
            <li key={id} className={statuses[status].look}>
              {`第 ${round} 轮 · ${statuses[status].label}`}
              <small>{`针对第 ${deliveryVersion} 版交付`}</small>
              <small className="tv-lines">{instruction}</small>
            </li>
          ))}
        </ol>
      )}
      {isOpen && <p className="tv-hint">本轮修订尚未交付，旧交付暂不可验收。</p>}
    </>
  );
}

function RevisionRequest({ controller }: { readonly controller: OrderRevisionsController }) {
  const { draft, busy } = useController(controller);
  return (
    <>
      <TextArea
        label="修订要求"
        rows={3}
        longest={longestInstruction}
        placeholder="说明需要调整的内容和验收要求"
        disabled={busy !== undefined}
        value={draft.instruction}
        track={`${track}.instruction`}
        onChange={(instruction) => controller.edit({ instruction })}
      />
      <PanelFoot controller={controller} name="request" text="请求本次修订" track={track} />
    </>
  );
}
