import { useState } from 'react';
import { OrderPanel, PanelOutcome } from '#web/features/service-orders/OrderPanel.tsx';
import { caseStateLabel } from '#web/features/service-orders/orderStates.ts';
import { serviceCaseKindLabels } from '#web/features/service-orders/serviceOrderLabels.ts';
import type { ServiceCase, ServiceOrderCases } from '#web/features/service-orders/serviceOrderRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { ServiceCaseEvidencePanel } from './CaseEvidence.tsx';
import { CaseForm } from './CaseForm.tsx';
import type { OrderCasesController, SeenCases } from './orderCasesController.ts';

const track = 'features/catalog/ServiceOrderCasesPanel';

interface CasesPanelProps {
  readonly orderId: BusinessId;
  readonly controller: OrderCasesController;
}

/** What one side has asked the platform to decide, with the way to ask and to take it back. */
export const ServiceOrderCasesPanel = ({ orderId, controller }: CasesPanelProps) => (
  <OrderPanel
    name="退款与争议申请"
    note="对交付不满意、修订后仍谈不拢，可以发起争议：双方在举证期内补充证据，平台独立仲裁员裁决（全额退款、支持卖家或部分退款），裁决后自动执行。卖家逾期未交付请用上方的逾期退款。"
    controller={controller}
    readingText="正在读取申请记录…"
  >
    {(data) => <Cases orderId={orderId} controller={controller} data={data} />}
  </OrderPanel>
);

interface CasesProps extends CasesPanelProps {
  readonly data: SeenCases;
}

function Cases({ orderId, controller, data }: CasesProps) {
  const state = useController(controller);
  const [withdrawnId, setWithdrawnId] = useState('');
  const [shownId, setShownId] = useState('');
  const { cases, isBuyer, mayOpen, withdrawable } = data;
  const withdrawn = withdrawable?.id === withdrawnId ? withdrawable : undefined;
  const shown = cases.list.find(({ id }) => id === shownId);
  return (
    <>
      {!cases.isAvailable && <p className="tv-hint">新申请暂未开放，已有申请仍可按权限撤回。</p>}
      {isBuyer && mayOpen && cases.mayDisputeStalled && (
        <p>{`修订已超过约定时限（${cases.stallHours} 小时）仍未重新交付，可以直接发起争议由平台裁决；提交后卖家这轮修订执行会被取消。`}</p>
      )}
      {cases.list.length > 0 && (
        <ol className="tv-rows">
          {cases.list.map((one) => (
            <CaseRow
              key={one.id}
              ofCase={one}
              author={data.nameOf(one.actorUserId)}
              isBusy={state.busy !== undefined}
              onShowEvidence={() => setShownId(one.id)}
              onWithdraw={one === withdrawable && !withdrawn ? () => setWithdrawnId(one.id) : undefined}
            />
          ))}
        </ol>
      )}
      {shown && <ServiceCaseEvidencePanel key={shown.id} orderId={orderId} ofCase={shown} onClose={() => setShownId('')} />}
      <PanelOutcome state={state} />
      {(withdrawn || cases.list.every(({ status }) => status !== 'open')) && (
        <CaseForm controller={controller} withdrawn={withdrawn} mayOpen={mayOpen} onEndWithdrawal={() => setWithdrawnId('')} />
      )}
      <CaseEvents events={cases.events} nameOf={data.nameOf} />
    </>
  );
}

interface CaseRowProps {
  readonly ofCase: ServiceCase;
  /** Which side has opened it. */
  readonly author: string;
  readonly isBusy: boolean;
  readonly onShowEvidence: () => void;
  /** Only for whoever may take it back. */
  readonly onWithdraw: (() => void) | undefined;
}

const CaseRow = ({ ofCase, author, isBusy, onShowEvidence, onWithdraw }: CaseRowProps) => (
  <li className="tv-row is-wrapping">
    <div className="tv-row-main">
      <strong>{`${serviceCaseKindLabels[ofCase.type]} · ${caseStateLabel(ofCase)}`}</strong>
      <small>{`${author}发起 · ${timeText(ofCase.createTime, '时间未返回')}`}</small>
      <p className="tv-lines">{ofCase.reason}</p>
    </div>
    <div className="tv-buttons">
      <CommandButton look="is-small" text="查看冻结证据" track={`${track}.showEvidence`} onPress={onShowEvidence} />
      {onWithdraw && (
        <CommandButton look="is-small" text="填写撤回原因" disabled={isBusy} track={`${track}.withdraw`} onPress={onWithdraw} />
      )}
    </div>
  </li>
);

const eventLabels = new Map([
  ['opened', '登记申请'],
  ['withdrawn', '撤回申请'],
  ['resolved', '平台已处理'],
]);

const CaseEvents = ({ events, nameOf }: Pick<ServiceOrderCases, 'events'> & Pick<SeenCases, 'nameOf'>) =>
  events.length > 0 && (
    <>
      <h3 className="tv-label">申请事件记录</h3>
      <ol className="tv-timeline">
        {events.map(({ caseId, type, actorUserId, createTime, reason }) => (
          <li key={`${caseId}-${type}-${createTime}`}>
            {eventLabels.get(type) ?? '其他事件'}
            <small>{`${nameOf(actorUserId)} · ${timeText(createTime, '时间未返回')}`}</small>
            <small className="tv-lines">{reason}</small>
          </li>
        ))}
      </ol>
    </>
  );
