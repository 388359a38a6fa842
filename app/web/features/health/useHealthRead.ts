import { useEffect, useState } from 'react';
import { useOnceOnline } from '#web/shared/async/useOnceOnline.ts';
import { createRecordReader, type SeenRecord } from '#web/shared/commands/recordReader.ts';
import { type HealthSupportSlot, onHealthWriteEnd, useHealthOwner } from './healthSupport.ts';

export interface HealthRead<Data> {
  /** Undefined until a reading succeeds: only then may a page say that there is nothing. */
  readonly data: Data | undefined;
  /** When that was read, in milliseconds. */
  readonly readAt: number | undefined;
  /** A write has ended since then, and nobody knows yet what it has changed. */
  readonly isOutdated: boolean;
  readonly isReading: boolean;
  /** Why the last reading failed. What was read before stays. */
  readonly error: string;
  /** Reads again and gives whether that succeeded, for whoever has to wait for it. */
  readonly refresh: () => Promise<boolean>;
  /** The same for whoever decides by what there is now. Fails when it cannot be read. */
  readonly readAgain: () => Promise<Data>;
  /** Shows what a write has answered, until the next reading. */
  readonly show: (data: Data) => void;
}

interface Seen<Data> extends SeenRecord<Data> {
  readonly readAt?: number;
  readonly isOutdated?: boolean;
}

/**
 * What a health page shows, read when it opens, and again whenever one of the writes that `changedBy` names has ended. The function of the
 * first drawing is the one that reads.
 */
export function useHealthRead<Data>(read: () => Promise<Data>, fallback: string, changedBy?: HealthSupportSlot): HealthRead<Data> {
  const [seen, setSeen] = useState<Seen<Data>>({ isReading: true, readError: '' });
  const { current } = useHealthOwner((readError) => setSeen({ isReading: false, readError }));
  const [{ show, readAgain, refresh }] = useState(() => {
    const show = (part: Partial<SeenRecord<Data>>) =>
      setSeen((known) => ({ ...known, ...part, ...('data' in part && { readAt: Date.now(), isOutdated: false }) }));
    const readAgain = createRecordReader({ read, fallback, isCurrent: current, show });
    const refresh = () =>
      readAgain().then(
        () => true,
        () => false,
      );
    return { show, readAgain, refresh };
  });
  useEffect(() => void refresh(), [refresh]);
  useEffect(
    () =>
      changedBy &&
      onHealthWriteEnd(changedBy, () => {
        setSeen((known) => ({ ...known, isOutdated: true }));
        void refresh();
      }),
    [changedBy, refresh],
  );
  useOnceOnline(seen.readError !== '', refresh);
  const { data, readAt, isOutdated = false, isReading, readError: error } = seen;
  return { data, readAt, isOutdated, isReading, error, refresh, readAgain, show: (answer) => show({ data: answer }) };
}
