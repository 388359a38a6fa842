import { FileText, Upload } from 'lucide-react';
import { useRef } from 'react';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { attachmentSizeLabel } from '#web/shared/files/attachments.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import type { DeliveryFiles } from './deliveryFiles.ts';
import { type DeliveryMaterial, materialKey, mostFiles } from './deliveryMaterials.ts';

interface DeliveryFilesEditorProps {
  readonly files: DeliveryFiles;
  readonly chosen: readonly DeliveryMaterial[];
  readonly locked: boolean;
}

const track = 'features/task-lifecycle/TaskNodeDelivery';

/** The files of a delivery: chosen from what the owner may use already, or uploaded. */
export function DeliveryFilesEditor({ files, chosen, locked }: DeliveryFilesEditorProps) {
  const translate = useTranslate();
  const { busy, error, offered } = useController(files);
  const input = useRef<HTMLInputElement>(null);
  const chosenKeys = new Set(chosen.map(materialKey));
  return (
    <Panel title="正式交付文件" heading="h3" aside={<span>{`${chosen.length}/${mostFiles}`}</span>} aria-label={translate('正式交付文件')}>
      <p className="tv-hint">{translate('选择已有授权素材或上传文件。提交时生成本版本的独立文件快照。')}</p>
      {chosen.length > 0 && (
        <ul className="tv-rows">
          {chosen.map((material) => (
            <li key={materialKey(material)} className="tv-row">
              <FileText className="tv-icon" aria-hidden />
              <div className="tv-row-main">
                <strong>{material.name}</strong>
                {material.byteSize && <small>{attachmentSizeLabel(material.byteSize)}</small>}
              </div>
              <button
                className="tv-button is-quiet is-small"
                type="button"
                aria-label={`${translate('移除文件')} ${material.name}`}
                disabled={locked}
                data-track={`${track}.edit.3`}
                onClick={() => files.toggle(material)}
              >
                {translate('移除')}
              </button>
            </li>
          ))}
        </ul>
      )}
      {offered && (
        <fieldset className="tv-stack" disabled={locked}>
          <legend className="tv-label">{translate('已有授权素材')}</legend>
          {offered.length === 0 && <p className="tv-hint">{translate('暂无已有授权素材，可上传新文件。')}</p>}
          {offered.map((material) => (
            <label key={materialKey(material)} className="tv-check">
              <input
                type="checkbox"
                checked={chosenKeys.has(materialKey(material))}
                disabled={chosen.length >= mostFiles && !chosenKeys.has(materialKey(material))}
                data-track={`${track}.input.5`}
                onChange={() => files.toggle(material)}
              />
              {material.name}
            </label>
          ))}
        </fieldset>
      )}
      {error && <Notice tone="error" text={`${translate(error)}${translate('，已填内容与已选文件保留。')}`} />}
      <div className="tv-buttons">
        <CommandButton text="选择已有素材" disabled={locked} track={`${track}.loadMaterials`} onPress={files.list} />
        <input
          ref={input}
          type="file"
          multiple
          hidden
          aria-label={translate('上传新交付文件')}
          data-track={`${track}.input.4`}
          onChange={({ target }) => {
            const picked = [...(target.files ?? [])];
            target.value = '';
            if (picked.length > 0) void files.upload(picked);
          }}
        />
        <button
          className="tv-button"
          type="button"
          disabled={locked || chosen.length >= mostFiles}
          aria-busy={busy}
          data-track={`${track}.upload`}
          onClick={() => input.current?.click()}
        >
          {busy ? <span className="tv-spinner" /> : <Upload className="tv-icon is-small" aria-hidden />}
          {translate(busy ? '正在上传并扫描…' : '上传新交付文件')}
        </button>
      </div>
    </Panel>
  );
}
