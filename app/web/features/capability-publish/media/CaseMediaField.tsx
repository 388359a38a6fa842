import { ArrowDown, ArrowUp, FileText, FileVideo, type LucideIcon, X } from 'lucide-react';
import { useRef } from 'react';
import { useObjectUrl } from '#web/shared/files/attachmentFetch.ts';
import { shownFileName } from '#web/shared/files/attachments.ts';
import { FileInput } from '#web/shared/files/FileInput.tsx';
import { mediaAddress } from '#web/shared/files/mediaAddress.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { type CaseMediaItem, caseMediaAccept, fileSizeLabel, maxCaseMedia } from './caseMedia.ts';
import './CaseMediaField.css';

interface CaseMediaFieldProps {
  readonly items: readonly CaseMediaItem[];
  readonly editable: boolean;
  readonly uploading: boolean;
  readonly onAdd: (files: readonly File[]) => void;
  readonly onRemove: (index: number) => void;
  readonly onMove: (index: number, offset: number) => void;
}

const track = 'features/capability-publish/CapabilityPublishWorkspace';

/** What shows earlier work: pictures, films and documents, in the order in which visitors see them. */
export function CaseMediaField({ items, editable, uploading, onAdd, onRemove, onMove }: CaseMediaFieldProps) {
  const translate = useTranslate();
  const fileInput = useRef<HTMLInputElement>(null);
  const waiting = items.filter(({ url }) => url === '').length;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring its own frame.
    <div className="case-media" role="group" aria-label={translate('案例素材')}>
      <span className="tv-label">{translate(`案例素材（图片 / 视频 / 文档，最多 ${maxCaseMedia} 项）`)}</span>
      {items.length > 0 && (
        <ul className="tv-rows">
          {items.map((item, at) => (
            <CaseMediaRow
              key={item.key}
              item={item}
              uploading={uploading}
              actions={
                editable
                  ? [
                      { label: '前移案例素材', icon: ArrowUp, disabled: at === 0, act: () => onMove(at, -1), track: 'moveCaseMedia' },
                      {
                        label: '后移案例素材',
                        icon: ArrowDown,
                        disabled: at === items.length - 1,
                        act: () => onMove(at, 1),
                        track: 'moveCaseMedia.2',
                      },
                      { label: '删除案例素材', icon: X, disabled: false, act: () => onRemove(at), track: 'removeCaseMedia' },
                    ]
                  : []
              }
            />
          ))}
        </ul>
      )}
      <div className="tv-formfoot">
        <p className="tv-hint">
          {waiting > 0
            ? `${waiting}${translate(' 项尚未上传，保存草稿或提交审核时统一上传。')}`
            : translate('选中后先留在本机，保存草稿或提交审核时统一上传；单个不超过 50MB。')}
        </p>
        {editable && items.length < maxCaseMedia && (
          <>
            <FileInput ref={fileInput} accept={caseMediaAccept} label="选择案例素材" track={`${track}.addCaseMedia`} onPick={onAdd} />
            <button className="tv-button is-soft is-small" type="button" onClick={() => fileInput.current?.click()}>
              {translate('上传案例')}
            </button>
          </>
        )}
      </div>
    </div>
  );
}

interface MediaAction {
  readonly label: string;
  readonly icon: LucideIcon;
  readonly disabled: boolean;
  readonly act: () => void;
  readonly track: string;
}

interface CaseMediaRowProps {
  readonly item: CaseMediaItem;
  readonly uploading: boolean;
  readonly actions: readonly MediaAction[];
}

function CaseMediaRow({ item, uploading, actions }: CaseMediaRowProps) {
  const translate = useTranslate();
  const { type, url, file, size } = item;
  const local = useObjectUrl(type === 'image' ? file : undefined);
  const address = mediaAddress(url);
  const name = shownFileName(item.name);
  const title = [name, fileSizeLabel(size)].filter(Boolean).join(' · ');
  const picture = type === 'image' ? local || address : '';
  const Icon = type === 'video' ? FileVideo : FileText;
  return (
    <li className="tv-row" title={title}>
      {picture ? <img src={picture} alt={name} loading="lazy" /> : <Icon className="tv-icon" aria-hidden />}
      <div className="tv-row-main">
        {address && type !== 'image' ? (
          <a
            className="tv-cut"
            href={address}
            target="_blank"
            rel="noreferrer"
            aria-label={`${translate('查看案例素材')} ${name}`}
            data-track={`${track}.openCaseMedia`}
          >
            {name}
          </a>
        ) : (
          <strong className="tv-cut">{name}</strong>
        )}
        <small>
          {fileSizeLabel(size)}
          {!url && <span className="tv-tag">{translate(uploading ? '上传中' : '待上传')}</span>}
        </small>
      </div>
      <div className="tv-row-end">
        {actions.map(({ label, icon: ActionIcon, disabled, act, track: code }) => (
          <button
            key={label}
            className="tv-button is-quiet is-icon is-small"
            type="button"
            aria-label={`${translate(label)} ${name}`}
            title={translate(label)}
            disabled={disabled}
            data-track={`${track}.${code}`}
            onClick={act}
          >
            <ActionIcon className="tv-icon" aria-hidden />
          </button>
        ))}
      </div>
    </li>
  );
}
