import { RefreshCw } from 'lucide-react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface RefreshButtonProps {
  readonly isReading: boolean;
  readonly track: string;
  readonly onPress: () => unknown;
}

/** Reads a panel again, from the end of its head. */
export function RefreshButton({ isReading, track, onPress }: RefreshButtonProps) {
  const translate = useTranslate();
  return (
    <button className="tv-button is-quiet is-small" type="button" disabled={isReading} data-track={track} onClick={onPress}>
      <RefreshCw className="tv-icon is-small" aria-hidden />
      {translate('刷新')}
    </button>
  );
}
