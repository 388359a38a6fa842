import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

export interface Fact {
  readonly label: string;
  readonly value: string;
  readonly isWide?: boolean;
}

/** Facts about a record. `is-rows` suits side columns, `is-inline` a line of text. */
export function Facts({ items, look = '' }: { readonly items: readonly Fact[]; readonly look?: string }) {
  const translate = useTranslate();
  return (
    <dl className={`tv-facts ${look}`}>
      {items.map(({ label, value, isWide }) => (
        <div key={label} className={isWide ? 'is-wide' : undefined}>
          <dt>{translate(label)}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );
}
