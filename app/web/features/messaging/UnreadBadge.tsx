import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

/** How many messages wait to be read. Whoever hears the number hears what it counts. */
export function UnreadBadge({ count, isMuted = false }: { readonly count: number; readonly isMuted?: boolean }) {
  const translate = useTranslate();
  if (count <= 0) return null;
  return (
    <b className={`tv-badge${isMuted ? ' is-muted' : ''}`} role="img" aria-label={`${count} ${translate('条未读')}`}>
      {Math.min(count, 99)}
    </b>
  );
}
