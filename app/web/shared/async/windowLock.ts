/**
 * Keeps two windows of a browser from doing the same at once. Never waits: `isFree` tells the work whether it has got the lock. Plain http
 * pages have no locks, so there it is always true.
 */
export const withWindowLock = <Result>(name: string, work: (isFree: boolean) => Promise<Result>): Promise<Result> =>
  navigator.locks ? navigator.locks.request(name, { ifAvailable: true }, (lock) => work(lock !== null)) : work(true);

/** Does the work once all windows of the browser that asked before have ended theirs. */
export const inWindowTurn = <Result>(name: string, work: () => Promise<Result>): Promise<Result> =>
  navigator.locks ? navigator.locks.request(name, work) : work();
