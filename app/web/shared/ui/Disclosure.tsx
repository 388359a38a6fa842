import { ChevronDown } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { WholeDates } from './WholeDates.tsx';

interface DisclosureProps {
  readonly title: string;
  /** What is in it, in the words of the screen. */
  readonly note?: string;
  /** Called when the user opens it, for content that is only read then. */
  readonly onOpen?: () => void;
  readonly children: ReactNode;
}

/** Folds away what the user rarely needs. */
export function Disclosure({ title, note, onOpen, children }: DisclosureProps) {
  const translate = useTranslate();
  return (
    <details className="tv-more" onToggle={({ currentTarget }) => currentTarget.open && onOpen?.()}>
      <summary>
        <strong>{translate(title)}</strong>
        {note && (
          <small>
            <WholeDates text={note} />
          </small>
        )}
        <ChevronDown className="tv-icon is-small" aria-hidden />
      </summary>
      {children}
    </details>
  );
}
