import { RefreshCw } from 'lucide-react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface RefreshButtonProps {
  readonly label?: string;
  readonly look?: string;
  readonly isReading: boolean;
  readonly track: string;
  readonly onPress: () => unknown;
}

/** Reads again what stands below it. Never disabled, because it would lose the focus: of two reads the newer one counts. */
export function RefreshButton({ label = '刷新', look = 'is-quiet is-small', isReading, track, onPress }: RefreshButtonProps) {
  const translate = useTranslate();
  return (
    <button className={`tv-button ${look}`} type="button" aria-busy={isReading} data-track={track} onClick={() => onPress()}>
      {isReading ? <span className="tv-spinner tv-icon is-small" aria-hidden /> : <RefreshCw className="tv-icon is-small" aria-hidden />}
      {translate(label)}
    </button>
  );
}
