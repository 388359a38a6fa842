/**
 * One reading at a time. Whoever asks while one runs waits for the next, which all of them share:
 * it begins after they asked, so it shows what was true then. The reading handles its own failures.
 */
export function createSharedRead(read: () => Promise<void>): () => Promise<void> {
  let last = Promise.resolve();
  let next: Promise<void> | undefined;
  return () => {
    next ??= last = last.then(() => {
      next = undefined;
      return read();
    });
    return next;
  };
}
