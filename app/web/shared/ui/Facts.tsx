import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { WholeDates } from './WholeDates.tsx';
import './facts.css';

export interface Fact {
  readonly label: string;
  readonly value: string;
  readonly isWide?: boolean;
  /** For what the eye should find first. */
  readonly tone?: 'success' | 'warning' | 'danger' | 'primary' | 'blue' | 'plain';
}

/** Facts about a record. `is-rows` suits side columns, `is-inline` a line of text. */
export function Facts({ items, look = '' }: { readonly items: readonly Fact[]; readonly look?: string }) {
  const translate = useTranslate();
  return (
    <dl className={`tv-facts ${look}`}>
      {items.map(({ label, value, isWide, tone }) => (
        <div key={label} className={isWide ? 'is-wide' : undefined}>
          <dt>{translate(label)}</dt>
          <dd className={tone && `is-toned is-${tone}`}>
            <WholeDates text={value} />
          </dd>
        </div>
      ))}
    </dl>
  );
}
