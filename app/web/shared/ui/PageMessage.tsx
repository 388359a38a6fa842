import { CircleAlert, Inbox } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { LoadingSkeleton } from './loading/LoadingSkeleton.tsx';
import './loading/loading.css';

interface PageMessageProps {
  readonly title: string;
  readonly detail: string;
  /** A way out. */
  readonly action?: ReactNode;
  readonly error?: boolean;
  readonly loading?: boolean;
}

/** Takes the place of a whole page: while it is read, when it cannot be, and when there is nothing to show. */
export function PageMessage({ title, detail, action, error = false, loading = false }: PageMessageProps) {
  const translate = useTranslate();
  if (loading) {
    return (
      <LoadingSkeleton variant="detail" text={title}>
        <p>{translate(detail)}</p>
      </LoadingSkeleton>
    );
  }
  const Mark = error ? CircleAlert : Inbox;
  return (
    <section className={`tv-empty${error ? ' is-error' : ''}`}>
      <Mark className="tv-icon" aria-hidden />
      <h2>{translate(title)}</h2>
      <p>{translate(detail)}</p>
      {action}
    </section>
  );
}
