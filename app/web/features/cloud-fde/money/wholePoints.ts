/** What is typed as a number of points; undefined unless it is a whole one from 1 to `most`. */
export function wholePoints(typed: string, most: number): number | undefined {
  const points = /^\d+$/.test(typed.trim()) ? Number(typed) : 0;
  return points >= 1 && points <= most ? points : undefined;
}
