import { RefreshCw } from 'lucide-react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface RefreshButtonProps {
  readonly text?: string;
  readonly isReading: boolean;
  readonly track: string;
  readonly onPress: () => unknown;
}

/** Reads a panel again, from the end of its head. */
export function RefreshButton({ text = '刷新', isReading, track, onPress }: RefreshButtonProps) {
  const translate = useTranslate();
  return (
    <button className="tv-button is-quiet is-small" type="button" disabled={isReading} data-track={track} onClick={onPress}>
      <RefreshCw className="tv-icon is-small" aria-hidden />
      {translate(text)}
    </button>
  );
}
