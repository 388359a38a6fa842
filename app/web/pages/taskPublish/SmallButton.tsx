import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface SmallButtonProps {
  readonly text: string;
  /** The end of its element code. */
  readonly track: string;
  readonly look?: string;
  readonly disabled?: boolean;
  readonly onPress: () => unknown;
}

/** One of the ways on from what the account holds. */
export function SmallButton({ text, track, look = '', disabled = false, onPress }: SmallButtonProps) {
  const translate = useTranslate();
  return (
    <button
      className={`tv-button is-small ${look}`}
      type="button"
      disabled={disabled}
      data-track={`pages/TaskPublishPages.${track}`}
      onClick={() => onPress()}
    >
      {translate(text)}
    </button>
  );
}
