import { HealthErrorLine } from '#web/features/health/HealthUi.tsx';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import type { SummaryPage, useSummaryPages } from './summaryPages.ts';

export interface SummaryListProps {
  readonly first: SummaryPage;
  /** The whole page is being read again. */
  readonly isReading: boolean;
  /** Something was published or taken back since it was read. */
  readonly isOutdated: boolean;
}

interface MoreSummariesProps {
  readonly pages: ReturnType<typeof useSummaryPages>;
  readonly isReading: boolean;
  readonly text: string;
  readonly track: string;
}

/** Whoever has read to the end goes on here, or sees why it does not go on. */
export function MoreSummaries({ pages, isReading, text, track }: MoreSummariesProps) {
  return (
    <>
      <HealthErrorLine message={pages.error} />
      {pages.hasMore && (
        <CommandButton
          text={text}
          busyText={text}
          isBusy={pages.isReading}
          disabled={isReading}
          track={`pages/HealthPlazaPage.${track}`}
          onPress={pages.readMore}
        />
      )}
    </>
  );
}
