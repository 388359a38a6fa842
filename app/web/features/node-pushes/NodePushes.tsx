import { Hourglass } from 'lucide-react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

/** Not built yet: task nodes that match the user's capabilities, to accept or to reject. `embedded`: without a head of its own. */
export function NodePushes({ embedded = false }: { readonly embedded?: boolean }) {
  const translate = useTranslate();
  return (
    <div className={`tv-empty${embedded ? ' tv-contact-matches' : ''}`}>
      <Hourglass className="tv-icon" aria-hidden />
      <p>{translate('节点推送还没有开放。')}</p>
    </div>
  );
}
