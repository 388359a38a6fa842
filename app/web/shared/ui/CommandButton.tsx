import type { Ref } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { ignoringDoubleClicks } from './ignoringDoubleClicks.ts';

interface CommandButtonProps {
  readonly ref?: Ref<HTMLButtonElement>;
  /** As `is-primary` or `is-small`. */
  readonly look?: string;
  readonly text: string;
  readonly busyText?: string;
  /** Which of the rows it is for, where each has one: whoever hears the button alone hears that too. */
  readonly subject?: string;
  readonly isBusy?: boolean;
  readonly disabled?: boolean;
  readonly track: string;
  /** Without it the button submits its form. */
  readonly onPress?: () => unknown;
}

/** A button that says what runs once it was pressed. */
export function CommandButton({
  ref,
  look = '',
  text,
  busyText = '正在提交…',
  subject,
  isBusy = false,
  disabled = false,
  track,
  onPress,
}: CommandButtonProps) {
  const translate = useTranslate();
  const shown = translate(isBusy ? busyText : text);
  return (
    <button
      ref={ref}
      className={`tv-button ${look}`}
      type={onPress ? 'button' : 'submit'}
      aria-busy={isBusy}
      aria-label={subject && `${shown}：${subject}`}
      disabled={disabled || isBusy}
      data-track={track}
      onClick={ignoringDoubleClicks(onPress)}
    >
      {isBusy && <span className="tv-spinner" aria-hidden />}
      {shown}
    </button>
  );
}
