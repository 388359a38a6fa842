/*
 * Shows one page of a PDF at a time on a canvas, with a pager once the document is open. One
 * effect opens the file into pages, the other draws the chosen page when pages or page changes,
 * and phase decides whether the status line, the canvas or an alert is visible. An opening that
 * fails leaves pages unset, so no pager appears.
 */
import { useEffect, useRef, useState } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { openPdf, type PdfPages } from './pdfPages.ts';

/** A document page by page. What it takes is large: load it when it is first needed. */
export default function AgentPdfPreview({ file }: { readonly file: Blob }) {
  const translate = useTranslate();
  const [pages, setPages] = useState<PdfPages>();
  const [page, setPage] = useState(1);
  const [phase, setPhase] = useState<'drawing' | 'shown' | 'unreadable' | 'undrawable'>('drawing');
  // The canvas stays mounted and is merely hidden until a page is drawn, so this ref is set before
  // the first draw.
  const canvas = useRef<HTMLCanvasElement>(null);

  useEffect(() => {
    const opening = openPdf(file);
    opening.then(setPages, () => setPhase('unreadable'));
    // Closing waits for the opening, so a document that opens after the unmount is closed too. The
    // catch also covers an opening that failed.
    return () => void opening.then((opened) => opened.close()).catch(() => undefined);
  }, [file]);

  useEffect(() => {
    if (!pages || !canvas.current) return;
    // Turning the page or leaving aborts the draw under way, and its rejection is then not shown
    // as an undrawable page.
    const leaving = new AbortController();
    pages.draw(page, canvas.current, leaving.signal).then(
      () => setPhase('shown'),
      () => leaving.signal.aborted || setPhase('undrawable'),
    );
    return () => leaving.abort();
  }, [pages, page]);

  function turnTo(next: number) {
    setPhase('drawing');
    setPage(next);
  }

  // An undrawable page does not count as busy, so the user can turn past it.
  const isBusy = phase === 'drawing' || !pages;
  return (
    <div className="pdf-preview">
      {phase === 'unreadable' && <p role="alert">{translate('PDF预览失败，请下载原文件')}</p>}
      {phase === 'undrawable' && <p role="alert">{translate('当前页预览失败，请下载原文件')}</p>}
      {phase === 'drawing' && (
        <p role="status">
          <span className="tv-spinner" aria-hidden="true" />
          {translate('正在加载PDF…')}
        </p>
      )}
      <canvas ref={canvas} role="img" aria-label={`PDF第${page}页`} hidden={phase !== 'shown'} />
      {pages && (
        <div className="tv-pager">
          <button
            type="button"
            disabled={isBusy || page === 1}
            data-track="features/messaging/AgentPdfPreview.previous"
            onClick={() => turnTo(page - 1)}
          >
            {translate('上一页')}
          </button>
          <span className="tv-number">
            {page} / {pages.count}
          </span>
          <button
            type="button"
            disabled={isBusy || page === pages.count}
            data-track="features/messaging/AgentPdfPreview.next"
            onClick={() => turnTo(page + 1)}
          >
            {translate('下一页')}
          </button>
        </div>
      )}
    </div>
  );
}
