import { useEffect, useState } from 'react';
import { useOnceOnline } from '#web/shared/async/useOnceOnline.ts';
import { createRecordReader, type SeenRecord } from '#web/shared/commands/recordReader.ts';
import { useHealthOwner } from './healthSupport.ts';

export interface HealthRead<Data> {
  /** Undefined until a reading succeeds: only then may a page say that there is nothing. */
  readonly data: Data | undefined;
  readonly loading: boolean;
  /** Why the last reading failed. What was read before stays. */
  readonly error: string;
  /** Reads again and gives whether that succeeded, for whoever has to wait for it. */
  readonly reload: () => Promise<boolean>;
  /** The same for whoever decides by what there is now. Fails when it cannot be read. */
  readonly readAgain: () => Promise<Data>;
  /** Shows what a write has answered, until the next reading. */
  readonly show: (data: Data) => void;
}

/** What a health page shows, read when it opens. The function of the first drawing is the one that reads. */
export function useHealthRead<Data>(read: () => Promise<Data>, unread: string): HealthRead<Data> {
  const [seen, setSeen] = useState<SeenRecord<Data>>({ isReading: true, readError: '' });
  const { current } = useHealthOwner((readError) => setSeen({ isReading: false, readError }));
  const [{ readAgain, reload }] = useState(() => {
    const show = (part: Partial<SeenRecord<Data>>) => setSeen((known) => ({ ...known, ...part }));
    const readAgain = createRecordReader({ read, unread, isCurrent: current, show });
    const reload = () =>
      readAgain().then(
        () => true,
        () => false,
      );
    return { readAgain, reload };
  });
  useEffect(() => void reload(), [reload]);
  useOnceOnline(seen.readError !== '', reload);
  const show = (data: Data) => setSeen((known) => ({ ...known, data }));
  return { data: seen.data, loading: seen.isReading, error: seen.readError, reload, readAgain, show };
}
