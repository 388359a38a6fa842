/**
 * Runs one read at a time. All who ask while one runs share the next: it begins after they asked, so it shows what was true then. `read`
 * handles its own failures.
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
