import { RequestError } from '#web/shared/api/requestError.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { createControllerFrame } from './controllerFrame.ts';
import { createRecordReader, type SeenRecord } from './recordReader.ts';

type Show<Data> = (seen: Partial<SeenRecord<Data>>) => void;

export interface RecordPart<Data> {
  /** Calls `show` after every reading. Returns a function that reads again. */
  join(show: Show<Data>): () => Promise<Data>;
}

/**
 * One record on which several controllers of a page stand. When one of them reads it again, all get what was read, so that none shows an
 * older state than its neighbour.
 */
export function createSharedRecord<Data>(parts: { readonly read: (signal: AbortSignal) => Promise<Data>; readonly fallback: string }) {
  const { getState, subscribe, set } = createControllerFrame<SeenRecord<Data>>({
    initial: { isReading: false, readError: '' },
  });
  const joined: Show<Data>[] = [];
  const read = createRecordReader<Data>({
    ...parts,
    show(seen) {
      set(seen);
      for (const show of joined) show(seen);
    },
  });

  return {
    getState,
    subscribe,
    /** Never fails: the state tells why the record could not be read. */
    refresh: () => read().catch(() => undefined),
    /**
     * The part of the record for one controller. Its `readError` is about that part alone: what fails for all is said once, by the record.
     */
    part: <Part>(take: (data: Data) => Part, fallback: string): RecordPart<Part> => ({
      join(show) {
        joined.push(({ data, isReading = false }) => show({ isReading, ...(data !== undefined && partOf(data, take, fallback)) }));
        return () => read().then(take);
      },
    }),
  };
}

function partOf<Data, Part>(data: Data, take: (data: Data) => Part, fallback: string): Partial<SeenRecord<Part>> {
  try {
    return { data: take(data), readError: '' };
  } catch (failure) {
    const readError = failureText(failure, fallback);
    // If a part could not be read, what was seen before stays. If it contradicts itself, that goes.
    return failure instanceof RequestError ? { readError } : { readError, data: undefined };
  }
}
