import { CircleAlert, CircleCheck } from 'lucide-react';
import { useEffect, useRef } from 'react';
import type { ToldOutcome } from '#web/shared/commands/recordDesk.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { focusWhenIdle } from './focusWhenIdle.ts';
import './ButtonOutcome.css';

interface ButtonOutcomeProps {
  readonly outcome: ToldOutcome | undefined;
  /** The commands of the buttons beside it, where the page has others. */
  readonly of?: readonly string[];
}

/**
 * What became of a command, beside the button that was pressed: there the eye is. Where the button is locked afterwards, as one that saves,
 * the focus comes here.
 */
export function ButtonOutcome({ outcome: last, of }: ButtonOutcomeProps) {
  const translate = useTranslate();
  const outcome = last && (!of || of.includes(last.of)) ? last : undefined;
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
