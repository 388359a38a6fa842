import type { ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface DeliveryBarProps {
  /** What is still missing; empty when nothing is. */
  readonly missing: string;
  readonly error: string;
  /** The button that sends the delivery. */
  readonly children: ReactNode;
}

/** Ends the page on which work is delivered, and stays in sight wherever one reads or writes on it. */
export function DeliveryBar({ missing, error, children }: DeliveryBarProps) {
  const translate = useTranslate();
  return (
    <div className="tv-actionbar is-kept">
      <div>
        <p className="tv-hint" role="status">
          {!error && translate(missing || '提交后等待发布方验收；待验收的版本不能覆盖。')}
        </p>
        {error && (
          <p className="tv-error" role="alert">
            {translate(error)}
          </p>
        )}
      </div>
      {children}
    </div>
  );
}
