import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { OutdatedDraft } from '#web/shared/ui/commandNotices.tsx';
import { DeskText } from '#web/shared/ui/DeskText.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { DeliveryFilesEditor } from './DeliveryFilesEditor.tsx';
import type { DeliveredNode } from './deliveredNode.ts';
import type { DeliveryFiles } from './deliveryFiles.ts';
import { EvidenceEditor } from './EvidenceEditor.tsx';
import type { NodeDeliveryController } from './nodeDelivery.ts';
import { longest, type NodeDeliveryDraft } from './nodeDeliveryDraft.ts';

interface NodeDeliveryFormProps {
  readonly desk: NodeDeliveryController;
  readonly files: DeliveryFiles;
  readonly data: DeliveredNode;
  readonly draft: NodeDeliveryDraft;
}

const track = 'features/task-lifecycle/TaskNodeDelivery';

/** Where the owner of a node writes its next version. Only the button sends it: no key in a field does. */
export function NodeDeliveryForm({ desk, files, data, draft }: NodeDeliveryFormProps) {
  const translate = useTranslate();
  const { busy, held, error } = useController(desk);
  const { busy: isCollecting } = useController(files);
  const { version } = data.node.delivery;
  const isOutdated = draft.expectedVersion !== version;
  const isLocked = busy || held !== undefined;
  const missing = desk.missing();
  return (
    <div className="tv-panels">
      <section className="tv-panel" aria-label={translate('填写正式交付')}>
        <header className="tv-panel-head">
          <small>{translate('负责人执行工作台')}</small>
          <h2>{translate('填写正式交付')}</h2>
          {version > 0 && <span>{`${translate('基于')} V${draft.expectedVersion}`}</span>}
        </header>
        {isOutdated && (
          <OutdatedDraft
            text="版本已变化，草稿保留。"
            action={{ label: '采用最新版本继续编辑', track: `${track}.edit.4`, disabled: isLocked, act: desk.adoptLatest }}
          />
        )}
        <DeskText
          label="交付说明"
          rows={8}
          required
          longest={longest.output}
          disabled={isLocked}
          hint="内容在本机按账号、任务和节点分别保存。"
          value={draft.output}
          track={`${track}.textarea`}
          onChange={(output) => desk.edit({ output })}
        />
        <label className="tv-field">
          <span className="tv-label">{translate('版本说明（可选）')}</span>
          <input
            className="tv-input"
            maxLength={longest.note}
            disabled={isLocked}
            value={draft.note}
            data-track={`${track}.input`}
            onChange={({ target }) => desk.edit({ note: target.value })}
          />
        </label>
        <label className="tv-field">
          <span className="tv-label">{translate('交付核验说明（可选）')}</span>
          <textarea
            className="tv-input"
            rows={2}
            maxLength={longest.evidence}
            disabled={isLocked}
            value={draft.evidence}
            data-track={`${track}.textarea.2`}
            onChange={({ target }) => desk.edit({ evidence: target.value })}
          />
        </label>
      </section>
      <EvidenceEditor
        items={draft.evidenceItems}
        hasCheckNote={draft.evidence.trim() !== ''}
        locked={isLocked}
        onChange={(evidenceItems) => desk.edit({ evidenceItems })}
      />
      <DeliveryFilesEditor files={files} chosen={draft.files} locked={isLocked || isCollecting} />
      <div className="tv-panel">
        {!held && <Notice tone="error" text={translate(error)} />}
        <div className="tv-formfoot">
          <p className="tv-hint">{missing ? translate(missing) : translate('提交后等待发布方验收；待验收的版本不能覆盖。')}</p>
          <button
            className="tv-button is-primary"
            type="button"
            disabled={isLocked || isCollecting || missing !== ''}
            aria-busy={busy}
            data-track={`${track}.button.2`}
            onClick={desk.submit}
          >
            {busy && <span className="tv-spinner" />}
            {translate(busy ? '提交并核对中…' : '提交正式交付')}
          </button>
        </div>
      </div>
    </div>
  );
}
