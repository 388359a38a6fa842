import { ChevronLeft, ChevronRight } from 'lucide-react';
import { Fragment } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface CatalogPaginationProps {
  readonly page: number;
  readonly totalPages: number;
  readonly total: number;
  readonly onChange: (page: number) => void;
}

export function CatalogPagination({ page, totalPages, total, onChange }: CatalogPaginationProps) {
  const translate = useTranslate();
  if (totalPages <= 1) return <p className="tv-pager">{`共 ${total} 项`}</p>;

  const shown = shownPages(page, totalPages);
  return (
    <nav className="tv-pager" aria-label={translate('分页')}>
      <span>{`共 ${total} 项 · 第 ${page}/${totalPages} 页`}</span>
      <button
        type="button"
        aria-label={translate('上一页')}
        disabled={page <= 1}
        data-track="features/catalog/controls.onChange.2"
        onClick={() => onChange(page - 1)}
      >
        <ChevronLeft className="tv-icon is-small" aria-hidden />
      </button>
      {shown.map((number, position) => (
        <Fragment key={number}>
          {number - (shown[position - 1] ?? 0) > 1 && <span>…</span>}
          <button
            type="button"
            aria-current={number === page ? 'page' : undefined}
            data-track="features/catalog/controls.onChange.3"
            onClick={() => onChange(number)}
          >
            {number}
          </button>
        </Fragment>
      ))}
      <button
        type="button"
        aria-label={translate('下一页')}
        disabled={page >= totalPages}
        data-track="features/catalog/controls.onChange.4"
        onClick={() => onChange(page + 1)}
      >
        <ChevronRight className="tv-icon is-small" aria-hidden />
      </button>
    </nav>
  );
}

/** The first page, the last one and those around the current one: as many on each page, so that the buttons beside them stay in place. */
function shownPages(page: number, totalPages: number): readonly number[] {
  const middle = Math.max(4, Math.min(page, totalPages - 3));
  const isShown = (number: number) => {
    const away = Math.abs(number - middle);
    const isAtEnd = number === 1 || number === totalPages;
    // A gap that hides a single page is as wide as its number.
    const isLoneGap = away === 2 && (number === 2 || number === totalPages - 1);
    return isAtEnd || away <= 1 || isLoneGap;
  };
  return Array.from({ length: totalPages }, (_, at) => at + 1).filter(isShown);
}
