import type { ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface PageSubjectProps {
  readonly eyebrow?: string;
  /** Where neither the top bar nor a tab says it. */
  readonly title?: string;
  readonly text?: string;
  /** What can be done here, and who sees it. */
  readonly children?: ReactNode;
}

/** What a page is for, above everything else on it. */
export function PageSubject({ eyebrow, title, text, children }: PageSubjectProps) {
  const translate = useTranslate();
  return (
    <header className="tv-subject">
      <div>
        {eyebrow && <small>{translate(eyebrow)}</small>}
        {title && <h2>{translate(title)}</h2>}
        {text && <p className="tv-lines">{translate(text)}</p>}
      </div>
      {children && <span className="tv-buttons">{children}</span>}
    </header>
  );
}
