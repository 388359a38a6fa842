/*
 * Shows one file with its download and, depending on its type, a way to look at it. Images are
 * previewed inside the card, PDFs in a dialog from the downloaded bytes, and other types in the
 * same dialog as text that the service extracts. Saving and previewing both go through `run`,
 * which ties them to one busy flag and one error text. They also share the fetched file, so a PDF
 * that was previewed is not fetched again to be saved.
 */
import { Download, Eye, FileText, ImageIcon } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { runOperation } from '#web/shared/commands/runOperation.ts';
import { fetchAttachmentBlob } from '#web/shared/files/attachmentFetch.ts';
import { attachmentDownloadPath, attachmentSizeLabel, safeDownloadName, shownFileName } from '#web/shared/files/attachments.ts';
import { ImageAttachmentPreview } from '#web/shared/files/ImageAttachmentPreview.tsx';
import { saveBytes } from '#web/shared/files/saveBytes.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { privateRunApi } from './privateRunApi.ts';
import type { RunArtifact } from './privateRuns.ts';

interface AgentArtifactCardProps {
  readonly runId: string;
  readonly artifact: RunArtifact;
}

/** A file that an agent made, for the user alone. */
export function AgentArtifactCard({ runId, artifact }: AgentArtifactCardProps) {
  const translate = useTranslate();
  const { attachmentId, mimeType, byteSize } = artifact;
  const name = shownFileName(artifact.name);
  // The dialog is open exactly while this is set, so closing it drops the content and the next
  // preview builds it again.
  const [preview, setPreview] = useState<{ readonly content: ReactNode; readonly truncated?: boolean }>();
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState('');
  // A ref, since nothing on screen depends on whether the bytes are already here.
  const file = useRef<Blob>(undefined);

  async function fetchFile(): Promise<Blob> {
    // Assigned only once the fetch succeeds, so a failed attempt leaves the ref empty and the next
    // click tries again. Two calls at the same time would both fetch; the buttons are disabled
    // while isBusy is set.
    file.current ??= await fetchAttachmentBlob(attachmentDownloadPath(attachmentId));
    return file.current;
  }

  const run = (operation: () => Promise<void>) => runOperation(operation, { setRunning: setBusy, setError, fallback: '文件读取失败' });
  const save = async () => saveBytes(await fetchFile(), safeDownloadName(name));

  async function show() {
    if (mimeType === 'application/pdf') {
      // The bytes and the viewer are loaded side by side, and the dialog opens only when both are
      // there. The component's variable needs its capital letter, or JSX would take it for an HTML
      // element.
      const [bytes, AgentPdfPreview] = await Promise.all([fetchFile(), loadPdfPreview()]);
      return setPreview({ content: <AgentPdfPreview file={bytes} /> });
    }
    // This text does not come from the file and leaves the ref empty, so a later download still
    // has to fetch. If the service cut the text short, `truncated` adds a note to the dialog's
    // title.
    const { text, truncated } = await privateRunApi.previewArtifact(runId, attachmentId);
    setPreview({ truncated, content: <pre>{text || translate('文档无可提取的文字，请下载查看完整内容。')}</pre> });
  }

  // Images get no preview button, so `show` handles only PDFs and files to be read as text.
  const isImage = mimeType.startsWith('image/');
  const Icon = isImage ? ImageIcon : FileText;
  return (
    <div className="tv-file private-run-file">
      <Icon className="tv-icon" aria-hidden />
      <strong className="tv-cut">{name}</strong>
      <small>
        {attachmentSizeLabel(byteSize)} · {translate('仅自己可见')}
      </small>
      <span>
        {!isImage && (
          <button
            className="tv-button is-quiet is-icon"
            type="button"
            aria-label={`${translate('预览')} ${name}`}
            title={translate('预览')}
            disabled={isBusy}
            data-track="features/messaging/AgentArtifactCard.show"
            onClick={() => run(show)}
          >
            <Eye className="tv-icon" aria-hidden />
          </button>
        )}
        <button
          className="tv-button is-quiet is-icon"
          type="button"
          aria-label={`${translate('下载')} ${name}`}
          title={translate('下载')}
          disabled={isBusy}
          data-track="features/messaging/AgentArtifactCard.save"
          onClick={() => run(save)}
        >
          <Download className="tv-icon" aria-hidden />
        </button>
      </span>
      {isImage && <ImageAttachmentPreview attachmentId={attachmentId} />}
      {error && (
        <p className="tv-error" role="alert">
          {error}
        </p>
      )}
      <ModalDialog open={preview !== undefined} label={translate('内容预览')} className="is-wide" onCancel={() => setPreview(undefined)}>
        <DialogHead
          title={translate('内容预览') + (preview?.truncated ? translate('（部分内容，完整内容请下载）') : '')}
          closeLabel={translate('关闭文档预览')}
          track="features/messaging/AgentArtifactCard.setPreview"
          onClose={() => setPreview(undefined)}
        >
          {name}
        </DialogHead>
        <div className="tv-dialog-body private-run-preview">{preview?.content}</div>
      </ModalDialog>
    </div>
  );
}

/**
 * Imported on demand, so the viewer's code is not loaded until a PDF is first previewed. The
 * second argument of `then` replaces the import's own failure with a message that points to the
 * download.
 */
const loadPdfPreview = () =>
  import('./AgentPdfPreview.tsx').then(
    (module) => module.default,
    () => Promise.reject(new Error('PDF预览失败，请下载原文件')),
  );
