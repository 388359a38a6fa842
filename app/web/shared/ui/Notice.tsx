import { CircleAlert, CircleCheck, Info, type LucideIcon, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { WholeDates } from './WholeDates.tsx';

interface NoticeProps {
  readonly tone: keyof typeof icons;
  readonly title?: string;
  /** Empty for no notice. */
  readonly text: string;
  /** A way out. */
  readonly children?: ReactNode;
}

const icons = { info: Info, success: CircleCheck, warning: TriangleAlert, error: CircleAlert } satisfies Record<string, LucideIcon>;

/** A message that stays in the page, beside what it is about, until the matter is settled. */
export function Notice({ tone, title, text, children }: NoticeProps) {
  if (!text) return null;
  const Icon = icons[tone];
  const sentence = <WholeDates text={text} />;
  return (
    <div className={`tv-notice is-${tone}`} role={tone === 'error' ? 'alert' : 'status'}>
      <Icon className="tv-icon" aria-hidden />
      {title ? (
        <div>
          <strong>{title}</strong>
          <p>{sentence}</p>
        </div>
      ) : (
        <p>{sentence}</p>
      )}
      {children}
    </div>
  );
}
