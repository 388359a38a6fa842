import { RequestError } from '#web/shared/api/requestError.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { createControllerFrame } from './controllerFrame.ts';
import { createRecordReader, type SeenRecord } from './recordReader.ts';

type Show<Data> = (seen: Partial<SeenRecord<Data>>) => void;

export interface RecordPart<Data> {
  /** Tells `show` of every reading, and gives what reads again. */
  join(show: Show<Data>): () => Promise<Data>;
}

/**
 * One record on which several controllers of a page stand: whoever reads it again reads it for all of them, so that none shows an older
 * state than its neighbour.
 */
export function createSharedRecord<Data>(parts: { readonly read: (signal: AbortSignal) => Promise<Data>; readonly unread: string }) {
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
    /** A failure stands in the state. */
    refresh: () => read().catch(() => undefined),
    /** What one controller works on. It tells only of what fails in its own part: the rest is said once, by the record. */
    part: <Part>(take: (data: Data) => Part, unread: string): RecordPart<Part> => ({
      join(show) {
        joined.push(({ data, isReading = false }) => show({ isReading, ...(data !== undefined && partOf(data, take, unread)) }));
        return () => read().then(take);
      },
    }),
  };
}

function partOf<Data, Part>(data: Data, take: (data: Data) => Part, unread: string): Partial<SeenRecord<Part>> {
  try {
    return { data: take(data), readError: '' };
  } catch (failure) {
    const readError = failureText(failure, unread);
    // What contradicts itself takes the place of what was seen before; what could not be read does not.
    return failure instanceof RequestError ? { readError } : { readError, data: undefined };
  }
}
