import type { ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { WholeDates } from './WholeDates.tsx';

interface Figure {
  readonly label: string;
  readonly value: ReactNode;
  /** Small lines below the value. */
  readonly notes?: readonly string[];
}

interface FiguresProps {
  readonly items: readonly Figure[];
  /** `tv-panel` for figures that are a panel of their own. */
  readonly look?: string;
  /** What they are about, where no title says it. */
  readonly label?: string;
  readonly isReading?: boolean;
}

/** A few figures to read at a glance, side by side. */
export function Figures({ items, look = '', label: about, isReading }: FiguresProps) {
  const translate = useTranslate();
  return (
    <dl className={`tv-figures ${look}`} aria-label={about && translate(about)} aria-busy={isReading}>
      {items.map(({ label, value, notes = [] }) => (
        <div key={label}>
          <dt>{translate(label)}</dt>
          <dd>{value}</dd>
          {notes.map((note) => (
            <dd key={note}>
              <WholeDates text={translate(note)} />
            </dd>
          ))}
        </div>
      ))}
    </dl>
  );
}
