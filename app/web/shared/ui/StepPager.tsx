import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface StepPagerProps {
  /** The element code of the first step. */
  readonly track: string;
  readonly pageNo: number;
  readonly pageCount: number;
  readonly busy: boolean;
  /** What is paged, where a page has several. */
  readonly subject?: string;
  /** The position, where the page has words of its own for it. */
  readonly text?: string;
  readonly onOpen: (pageNo: number) => void;
}

/** Leads to the previous and to the next page of a list. */
export function StepPager({ track, pageNo, pageCount, busy, subject = '', text, onOpen }: StepPagerProps) {
  const translate = useTranslate();
  const nameOf = (step: string) => (subject ? translate(subject) + translate(step) : undefined);
  if (pageCount <= 1) return null;
  return (
    <nav className="tv-pager" aria-label={nameOf('分页') ?? translate('分页')}>
      <span>{text ?? `${subject}第 ${pageNo} / ${pageCount} 页`}</span>
      <button
        className="tv-button is-small"
        type="button"
        aria-label={nameOf('上一页')}
        aria-busy={busy}
        disabled={busy || pageNo <= 1}
        data-track={track}
        onClick={() => onOpen(pageNo - 1)}
      >
        {translate('上一页')}
      </button>
      <button
        className="tv-button is-small"
        type="button"
        aria-label={nameOf('下一页')}
        aria-busy={busy}
        disabled={busy || pageNo >= pageCount}
        data-track={`${track}.2`}
        onClick={() => onOpen(pageNo + 1)}
      >
        {translate('下一页')}
      </button>
    </nav>
  );
}
