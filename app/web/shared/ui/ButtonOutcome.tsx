import { CircleAlert, CircleCheck } from 'lucide-react';
import { useEffect, useRef } from 'react';
import type { CommandOutcome } from '#web/shared/commands/recordDesk.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { focusWhenIdle } from './focusWhenIdle.ts';
import './ButtonOutcome.css';

/**
 * What became of a command, beside the button that was pressed: there the eye is. Where the button is locked afterwards, as one that saves,
 * the focus comes here.
 */
export function ButtonOutcome({ outcome }: { readonly outcome: CommandOutcome | undefined }) {
  const translate = useTranslate();
  const place = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    if (outcome) focusWhenIdle(place.current);
  }, [outcome]);
  const Icon = outcome?.isError ? CircleAlert : CircleCheck;
  return (
    <span
      ref={place}
      className={`button-outcome ${outcome?.isError ? 'is-error' : 'is-success'}`}
      role={outcome?.isError ? 'alert' : 'status'}
      tabIndex={-1}
    >
      {outcome && (
        <>
          <Icon className="tv-icon is-small" aria-hidden />
          {translate(outcome.text)}
        </>
      )}
    </span>
  );
}
