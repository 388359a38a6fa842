import type { ComponentProps } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface MoneyInputProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  /** As it was typed. `parseMoneyToCents` reads it. */
  readonly value: string;
  /** The accessible name, unless a `label` element stands around the field. */
  readonly label?: string;
  readonly onChange: (typed: string) => void;
}

/** A field for an amount in yuan. */
export function MoneyInput({ label, placeholder = '输入金额', onChange, ...input }: MoneyInputProps) {
  const translate = useTranslate();
  return (
    <span className="tv-affix">
      <span aria-hidden>¥</span>
      <input
        inputMode="decimal"
        autoComplete="off"
        maxLength={40}
        placeholder={translate(placeholder)}
        aria-label={label && translate(label)}
        {...input}
        onChange={(event) => onChange(event.target.value)}
      />
      <span aria-hidden>元</span>
    </span>
  );
}
