/** How far the service's clock is ahead of this computer's, by the answer that came last. */
let aheadMs = 0;

/** The time by which the service judges, in milliseconds: a computer's own clock may be hours off. */
export const serviceNow = (): number => Date.now() + aheadMs;

/** A service of another origin may hide its `Date` header from the page. Then this computer's clock has to do. */
export function hearServiceTime({ headers }: Response): void {
  const time = Date.parse(headers.get('Date') ?? '');
  if (!Number.isNaN(time)) aheadMs = time - Date.now();
}
