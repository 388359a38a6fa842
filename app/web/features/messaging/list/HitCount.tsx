import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface HitCountProps {
  readonly search: string;
  readonly count: number;
}

/** Says how much a search has left of a list, which those who see it notice. */
export function HitCount({ search, count }: HitCountProps) {
  const translate = useTranslate();
  return (
    <p className="tv-hidden-text" role="status">
      {search.trim() && `${translate('搜索结果 ·')} ${count} ${translate('条')}`}
    </p>
  );
}
