import { failureText } from '#web/shared/format/failureText.ts';

/** Something that a page shows beside its main record, and can do without. */
export interface Aside<Data> {
  readonly data?: Data;
  readonly error: string;
  /** What it failed with, for whoever concludes something from what is missing. */
  readonly failure?: unknown;
}

/** Reads something beside the main record: its failure is shown in its place, and the rest works. */
export async function readAside<Data>(signal: AbortSignal, read: () => Promise<Data>): Promise<Aside<Data>> {
  try {
    return { data: await read(), error: '' };
  } catch (failure) {
    if (signal.aborted) throw failure;
    return { error: failureText(failure, '读取失败'), failure };
  }
}
