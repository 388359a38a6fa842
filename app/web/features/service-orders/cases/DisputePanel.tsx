import { PanelOutcome } from '#web/features/service-orders/OrderPanel.tsx';
import { serviceEvidenceTypes } from '#web/features/service-orders/serviceOrderLabels.ts';
import type { ServiceOrderDispute } from '#web/features/service-orders/serviceOrderSideRecords.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { SelectField } from '#web/shared/ui/SelectField.tsx';
import { TextArea } from '#web/shared/ui/TextArea.tsx';
import { TextField } from '#web/shared/ui/TextField.tsx';
import { longestReason } from './orderCasesController.ts';
import { isEvidenceAddress, type OrderDisputeController } from './orderDisputeController.ts';

const track = 'features/catalog/ServiceOrderDisputePanel';

/** How far a dispute is, what both sides have brought, and the way to bring more. */
export function ServiceOrderDisputePanel({ controller }: { readonly controller: OrderDisputeController }) {
  const state = useController(controller);
  const { data, readError } = state;
  if (!data?.exists) return <Notice tone="error" text={readError} />;
  const { decision, refundMessage, reason, isMine, stateText } = data;
  return (
    <Panel title={`争议进度 · ${stateText}`} aria-label="争议进度">
      <Notice tone="error" text={readError} />
      <p className="tv-lines">{`${isMine ? '你' : '对方'}发起了争议：${reason}`}</p>
      {decision && (
        <>
          <h3>平台裁决</h3>
          <p>{decision.summary}</p>
          <p className="tv-lines">{`裁决理由：${decision.reason}`}</p>
        </>
      )}
      {refundMessage && <p>{`退款进度：${refundMessage}`}</p>}
      <h3>双方证据</h3>
      <EvidenceList evidence={data.evidence} />
      {data.canSubmitEvidence && <EvidenceForm controller={controller} />}
      <PanelOutcome state={state} />
      {data.canWithdraw && <p className="tv-hint">证据封存前，你可以在下方「退款与争议申请」里撤回这次争议。</p>}
    </Panel>
  );
}

type Evidence = ServiceOrderDispute['evidence'];

const authorOf = ({ isSystem, side }: Evidence[number]) => {
  if (isSystem) return { name: '系统归档', look: '' };
  return side === 'buyer' ? { name: '买家', look: 'is-info' } : { name: '卖家', look: 'is-warning' };
};

const EvidenceList = ({ evidence }: { readonly evidence: Evidence }) =>
  evidence.length === 0 ? (
    <p className="tv-muted">还没有证据。</p>
  ) : (
    <ol className="tv-rows">
      {evidence.map((item) => (
        <li key={item.id} className="tv-row">
          <span className={`tv-tag ${authorOf(item).look}`}>{authorOf(item).name}</span>
          <div className="tv-row-main">
            <p className="tv-lines">{item.description}</p>
            <small>{timeText(item.createTime, '')}</small>
          </div>
          {isEvidenceAddress(item.fileUrl) && (
            <a className="tv-row-end" href={item.fileUrl} target="_blank" rel="noopener noreferrer" data-track={`${track}.a`}>
              查看附件
            </a>
          )}
        </li>
      ))}
    </ol>
  );

function EvidenceForm({ controller }: { readonly controller: OrderDisputeController }) {
  const { draft, busy } = useController(controller);
  const isBusy = busy !== undefined;
  return (
    <fieldset className="tv-stack" aria-label="补充证据" disabled={isBusy}>
      <h3>补充证据</h3>
      <div className="tv-pair">
        <SelectField
          title="证据类型"
          options={serviceEvidenceTypes}
          value={draft.evidenceType}
          track={`${track}.type`}
          onChange={(evidenceType) => controller.edit({ evidenceType })}
        />
        <TextField
          title="附件地址（选填）"
          type="url"
          aria-label="附件地址"
          placeholder="https://…"
          autoComplete="off"
          value={draft.fileUrl}
          track={`${track}.fileUrl`}
          onChange={(fileUrl) => controller.edit({ fileUrl })}
        />
      </div>
      <TextArea
        label="说明"
        name="证据说明"
        required
        rows={4}
        longest={longestReason}
        placeholder="对照报价里的验收要求，逐条说明哪里符合、哪里不符合"
        value={draft.statement}
        track={`${track}.statement`}
        onChange={(statement) => controller.edit({ statement })}
      />
      <div className="tv-buttons is-end">
        <CommandButton
          text="提交证据"
          isBusy={isBusy}
          look="is-primary"
          track={`${track}.submit`}
          onPress={() => controller.perform('addEvidence')}
        />
      </div>
    </fieldset>
  );
}
