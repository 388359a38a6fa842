/** Prints how many times its reference's time something takes, and fails beyond the limit. */
export function report(name: string, ratio: number, limit: number): void {
  console.log(`${name}: ${ratio.toFixed(2)}, limit ${limit}: ${ratio <= limit ? 'ok' : 'too slow'}`);
  if (ratio > limit) process.exitCode = 1;
}
