import { FileImage, FileSpreadsheet, FileText, type LucideIcon, X } from 'lucide-react';
import type { PublishAttachment } from '#web/features/task-publish/publishRecords.ts';
import { useObjectUrl } from '#web/shared/files/attachmentFetch.ts';
import { shownFileName } from '#web/shared/files/attachments.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import type { MaterialPreview } from './materialPreview.ts';
import { isAttachmentDownloadable } from './materialsController.ts';
import './MaterialRow.css';

interface MaterialRowProps {
  readonly material: PublishAttachment;
  readonly isLocked: boolean;
  /** What stands below the row: its content, or the question whether it goes. */
  readonly opened: MaterialPreview | 'removal' | undefined;
  readonly onOpen: (opened: 'removal' | undefined) => void;
  readonly onView: () => void;
  readonly onSave: () => void;
  readonly onRemove: () => void;
  /** Only for a file that may be the one whose upload had no answer. */
  readonly onAdopt: (() => void) | undefined;
}

const track = 'features/task-publish/TaskMaterials';

const statusLabels = new Map([
  ['ready', '已上传'],
  ['processing', '处理中'],
  ['pending', '待处理'],
  ['failed', '处理失败'],
  ['rejected', '已拒绝'],
]);

const icons: readonly (readonly [ending: RegExp, icon: LucideIcon])[] = [
  [/\.(png|jpe?g)$/i, FileImage],
  [/\.xlsx?$/i, FileSpreadsheet],
];

export function MaterialRow({ material, isLocked, opened, onOpen, onView, onSave, onRemove, onAdopt }: MaterialRowProps) {
  const translate = useTranslate();
  const { size, status } = material;
  const name = shownFileName(material.name) || translate('任务材料');
  const [, Icon] = icons.find(([ending]) => ending.test(name)) ?? [undefined, FileText];
  const isReadable = isAttachmentDownloadable(material);
  const reading = [
    { text: '查看', label: '查看材料', track: 'view', act: onView },
    { text: '下载查看', label: '下载材料', track: 'download', act: onSave },
  ];
  return (
    <li className="tv-row is-wrapping">
      <Icon className="tv-icon" aria-hidden />
      <div className="tv-row-main">
        <strong className="tv-cut">{name}</strong>
        <small>
          {sizeLabel(size)} · {translate(statusLabels.get(status) ?? '状态待确认')}
          {status === 'ready' && !isReadable && ` · ${translate('下载地址待确认')}`}
        </small>
      </div>
      <div className="tv-row-end">
        {reading.map((action) => (
          <button
            key={action.track}
            className="tv-button is-quiet is-small"
            type="button"
            aria-label={`${translate(action.label)} ${name}`}
            disabled={isLocked || !isReadable}
            data-track={`${track}.${action.track}`}
            onClick={action.act}
          >
            {translate(action.text)}
          </button>
        ))}
        <button
          className="tv-button is-quiet is-icon is-small"
          type="button"
          aria-label={`${translate('移除材料')} ${name}`}
          title={translate('移除')}
          disabled={isLocked}
          data-track={`${track}.setRemoving`}
          onClick={() => onOpen('removal')}
        >
          <X className="tv-icon" aria-hidden />
        </button>
      </div>
      {onAdopt && (
        <div className="tv-row-more">
          <div className="tv-buttons">
            <button className="tv-button is-soft is-small" type="button" data-track={`${track}.materialId`} onClick={onAdopt}>
              {translate('采用已核对资源')} {name}
            </button>
          </div>
        </div>
      )}
      {opened === 'removal' && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring its own frame.
        <div className="tv-row-more tv-well" role="group" aria-label={translate('确认移除材料')}>
          <p>移除“{name}”？此操作会从账号材料列表移除文件。</p>
          <div className="tv-buttons">
            <CommandButton
              look="is-small"
              text="取消移除"
              disabled={isLocked}
              track={`${track}.setRemoving.2`}
              onPress={() => onOpen(undefined)}
            />
            <CommandButton
              look="is-small is-danger"
              text="确认移除"
              disabled={isLocked}
              track={`${track}.setRemoving.3`}
              onPress={onRemove}
            />
          </div>
        </div>
      )}
      {opened && opened !== 'removal' && (
        <section className="tv-row-more tv-well task-material-preview" aria-label={translate('材料预览')}>
          {'image' in opened ? <PreviewImage image={opened.image} name={name} /> : <pre>{opened.text}</pre>}
          <div className="tv-buttons">
            <CommandButton look="is-small" text="关闭预览" track={`${track}.closePreview`} onPress={() => onOpen(undefined)} />
          </div>
        </section>
      )}
    </li>
  );
}

function PreviewImage({ image, name }: { readonly image: Blob; readonly name: string }) {
  const translate = useTranslate();
  const url = useObjectUrl(image);
  return url && <img src={url} alt={`${translate('任务材料')} ${name}`} />;
}

const sizeLabel = (bytes: number): string => (bytes < 1024 ? `${bytes} B` : `${(bytes / 1024).toFixed(1)} KiB`);
