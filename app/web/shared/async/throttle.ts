/** Pages read again because of hints at most this often: a lively chat sends dozens of them, which mean nothing to most pages. */
export const hintsEveryMs = 15_000;

/** Runs at once when asked, and then at most once every `everyMs`, however often it is asked meanwhile. */
export function createThrottle(run: () => unknown, everyMs: number) {
  let rest: ReturnType<typeof setTimeout> | undefined;
  let isOwed = false;
  const begin = () => {
    isOwed = false;
    rest = setTimeout(() => {
      rest = undefined;
      if (isOwed) begin();
    }, everyMs);
    run();
  };
  return {
    /** True when it runs now, false when it will run later. */
    ask(): boolean {
      isOwed = rest !== undefined;
      if (!isOwed) begin();
      return !isOwed;
    },
    stop(): void {
      clearTimeout(rest);
      rest = undefined;
    },
  };
}
