/** Fails with `lateText` at the limit, or as soon as `signal` aborts, even if the operation ignores the signal that it gets. */
export async function withTimeout<T>(
  signal: AbortSignal | undefined,
  limitMs: number,
  lateText: string,
  operation: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  assertNotAborted(signal);
  const clock = new AbortController();
  const timer = setTimeout(() => clock.abort(new Error(lateText)), limitMs);
  const ended = signal ? AbortSignal.any([signal, clock.signal]) : clock.signal;
  const end = new Promise<never>((_, reject) => ended.addEventListener('abort', reject, { once: true }));
  try {
    return await Promise.race([operation(ended), end]);
  } catch (failure) {
    assertNotAborted(ended);
    throw failure;
  } finally {
    clearTimeout(timer);
  }
}

/** Fails with the reason of the abort, if that is an error with a text. */
export function assertNotAborted(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw signal.reason instanceof Error ? signal.reason : new Error('连接已取消');
}
