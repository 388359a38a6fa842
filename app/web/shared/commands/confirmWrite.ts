export interface ConfirmedWrite<T> {
  readonly send: () => Promise<unknown>;
  readonly readBack: () => Promise<T>;
  readonly confirms: (seen: T) => boolean;
  readonly mismatchText: string;
  /** Which failures of `send` leave the outcome open, so that reading may still show success. None by default. */
  readonly isOpen?: (failure: unknown) => boolean;
}

/** A write that counts only when an independent read shows it. Gives what was read. */
export async function confirmWrite<T>({ send, readBack, confirms, mismatchText, isOpen }: ConfirmedWrite<T>): Promise<T> {
  let failure: unknown;
  try {
    await send();
  } catch (error) {
    if (!isOpen?.(error)) throw error;
    failure = error;
  }
  const seen = await readBack().catch((error: unknown) => {
    throw failure ?? error;
  });
  if (!confirms(seen)) throw failure ?? new Error(mismatchText);
  return seen;
}
