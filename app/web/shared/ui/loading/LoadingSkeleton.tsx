import type { ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { haveDetailsRoom } from '#web/shared/ui/useDetailsOpen.ts';

interface LoadingSkeletonProps {
  /** What comes: `rows` of people or records, `cards` to pick from, the `detail` of one record, or the panes of the messages. */
  readonly variant?: keyof typeof shapes | 'workbench';
  /** How many rows, cards or sections. */
  readonly count?: number;
  /** What is being read, where the place does not say it. */
  readonly text?: string;
  /** More to read meanwhile. */
  readonly children?: ReactNode;
  /** Screen readers skip it, because something else on the page tells of the loading. */
  readonly silent?: boolean;
}

const shapes = {
  rows: { look: 'is-rows', count: 5 },
  cards: { look: 'is-list', count: 6 },
  detail: { look: 'is-detail', count: 4 },
} as const;

/** Has the shape of what is being read, so that nothing moves when it arrives. */
export function LoadingSkeleton({ variant = 'cards', count, text, silent = false, children }: LoadingSkeletonProps) {
  const translate = useTranslate();
  if (variant === 'workbench') return <Workbench />;
  const shape = shapes[variant];
  return (
    <div className={`tv-skeleton ${shape.look}`} role="status" aria-busy="true" aria-hidden={silent}>
      {text ? <p>{translate(text)}</p> : <span className="tv-hidden-text">{translate('正在加载页面')}</span>}
      {children}
      {Array.from({ length: count ?? shape.count }, (_, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are all the same
        <i key={place} />
      ))}
    </div>
  );
}

function Workbench() {
  const translate = useTranslate();
  return (
    <div
      className={`message-workspace ${haveDetailsRoom() ? 'is-context-docked' : ''}`}
      role="status"
      aria-busy="true"
      aria-label={translate('正在加载工作台')}
    >
      <section className="tv-conversations">
        <LoadingSkeleton variant="rows" silent />
      </section>
      <section className="tv-chat" />
    </div>
  );
}
