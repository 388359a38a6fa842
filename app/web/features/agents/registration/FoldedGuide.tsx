import { ChevronDown } from 'lucide-react';
import { type ReactNode, useSyncExternalStore } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

const narrowWindow = '(max-width: 1100px)';

const isNarrow = () => window.matchMedia(narrowWindow).matches;
function onWidthChange(listener: () => void): () => void {
  const media = window.matchMedia(narrowWindow);
  media.addEventListener('change', listener);
  return () => media.removeEventListener('change', listener);
}

/** In a narrow window a guide would stand far below what it is about: there it is folded, and comes when it is asked for. */
export function FoldedGuide({ children }: { readonly children: ReactNode }) {
  const translate = useTranslate();
  if (!useSyncExternalStore(onWidthChange, isNarrow)) return children;
  return (
    <details className="tv-more">
      <summary>
        <strong>{translate('操作指引')}</strong>
        <ChevronDown className="tv-icon is-small" aria-hidden />
      </summary>
      {children}
    </details>
  );
}
