import type { ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface StatusLineProps {
  readonly text: string;
  readonly error?: string;
  /** The ways out of the failure. */
  readonly children?: ReactNode;
}

/** The outcome of the last step, beside the buttons of a form. There the user sees it, and nothing moves when it comes and goes. */
export function StatusLine({ text, error, children }: StatusLineProps) {
  const translate = useTranslate();
  return (
    <div>
      <p className="tv-hint" role="status">
        {translate(text)}
      </p>
      {error && (
        <div className="tv-buttons">
          <p className="tv-error" role="alert">
            {translate(error)}
          </p>
          {children}
        </div>
      )}
    </div>
  );
}
