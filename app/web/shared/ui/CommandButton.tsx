import type { Ref } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { ignoringDoubleClicks } from './ignoringDoubleClicks.ts';

interface CommandButtonProps {
  readonly ref?: Ref<HTMLButtonElement>;
  /** Such as `is-primary` or `is-small`. */
  readonly look?: string;
  readonly text: string;
  readonly busyText?: string;
  /** Names the row, where each row has such a button. Screen readers read it out with the button. */
  readonly subject?: string;
  readonly isBusy?: boolean;
  readonly disabled?: boolean;
  readonly track: string;
  /** Without it the button submits its form. */
  readonly onPress?: () => unknown;
}

/** A button that shows `busyText` while its command runs. */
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
