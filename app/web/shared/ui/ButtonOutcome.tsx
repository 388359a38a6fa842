import { CircleAlert, CircleCheck } from 'lucide-react';
import { useEffect, useRef } from 'react';
import type { ToldOutcome } from '#web/shared/commands/recordController.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { focusWhenIdle } from './focusWhenIdle.ts';
import './ButtonOutcome.css';

interface ButtonOutcomeProps {
  readonly outcome: ToldOutcome | undefined;
  /** Shows only the outcomes of these commands, where the page has others with a place of their own. */
  readonly of?: readonly string[];
}

/**
 * The outcome of a command, beside the button that was pressed, where the user looks. If that button is disabled afterwards, such as one
 * that saves, the focus moves here.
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
