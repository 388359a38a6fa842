import { Paperclip, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { attachmentSizeLabel } from '#web/shared/files/attachments.ts';
import { ImageAttachmentPreview } from '#web/shared/files/ImageAttachmentPreview.tsx';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import type { Composer, ComposerState } from './composer.ts';
import './ComposerBars.css';

interface ComposerBarsProps {
  readonly composer: Composer;
  readonly state: ComposerState;
}

interface RemovableBarProps extends ComposerBarsProps {
  /** The bar takes the focus with it. */
  readonly onRemoved: () => void;
}

/** The message that is answered. */
export function ReplyBar({ composer, state, onRemoved }: RemovableBarProps) {
  const translate = useTranslate();
  const { replyTo } = state.draft;
  if (!replyTo) return null;
  return (
    <div className="messages-bar">
      <p className="tv-quote">
        <b>
          {translate('回复')} {replyTo.senderName}
        </b>
        <span className="tv-clamp">{replyTo.content}</span>
      </p>
      <RemoveButton
        label="取消回复"
        track="pages/MessagesPage.setReplyTarget"
        onClick={() => {
          composer.edit({ replyTo: undefined });
          onRemoved();
        }}
      />
    </div>
  );
}

/** The file that is on its way to the service. */
export function UploadBar({ composer, state }: ComposerBarsProps) {
  const translate = useTranslate();
  if (!state.upload) return null;
  const { name, percent } = state.upload;
  return (
    <div className="messages-bar">
      <span className="tv-spinner" aria-hidden="true" />
      <span className="tv-cut">
        {translate('正在上传')} {name}
      </span>
      <progress aria-label={translate('正在上传')} max={100} value={percent} />
      <span className="tv-number">{percent}%</span>
      <button
        className="tv-button is-quiet is-small"
        type="button"
        data-track="pages/MessagesPage.button.3"
        onClick={() => composer.cancelUpload()}
      >
        {translate('取消')}
      </button>
    </div>
  );
}

/** The file that goes with the next message. */
export function AttachmentBar({ composer, state, onRemoved }: RemovableBarProps) {
  const translate = useTranslate();
  const { attachment } = state.draft;
  if (!attachment) return null;
  const { attachmentId, originalFilename, mimeType, byteSize, scanStatus } = attachment;
  return (
    <div className="messages-bar">
      {mimeType.toLowerCase().startsWith('image/') ? (
        <ImageAttachmentPreview attachmentId={attachmentId} localFile={state.localFile} />
      ) : (
        <Paperclip className="tv-icon" aria-hidden />
      )}
      <span className="messages-bar-main">
        <strong className="tv-cut">{originalFilename}</strong>
        <small>
          {[
            mimeType || translate('类型待确认'),
            attachmentSizeLabel(byteSize),
            translate(scanStatus === 'clean' ? '安全扫描通过' : '扫描中'),
          ].join(' · ')}
        </small>
      </span>
      <RemoveButton
        label="移除附件"
        track="pages/MessagesPage.setDraftAttachment"
        onClick={() => {
          composer.edit({ attachment: undefined });
          onRemoved();
        }}
      />
    </div>
  );
}

interface RemoveButtonProps {
  readonly label: string;
  readonly track: string;
  readonly disabled?: boolean;
  readonly onClick: () => void;
}

export function RemoveButton({ label, track, disabled, onClick }: RemoveButtonProps): ReactNode {
  const translate = useTranslate();
  return (
    <button
      className="tv-button is-quiet is-icon is-small"
      type="button"
      aria-label={translate(label)}
      title={translate(label)}
      disabled={disabled}
      data-track={track}
      onClick={onClick}
    >
      <X className="tv-icon is-small" aria-hidden />
    </button>
  );
}
