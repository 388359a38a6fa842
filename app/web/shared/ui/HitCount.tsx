import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

/** Tells screen readers how much a search has found. Everybody else sees the list. Without a count, nothing was searched for. */
export function HitCount({ count }: { readonly count: number | undefined }) {
  const translate = useTranslate();
  return (
    <p className="tv-hidden-text" role="status">
      {count !== undefined && `${translate('搜索结果 ·')} ${count} ${translate('条')}`}
    </p>
  );
}
