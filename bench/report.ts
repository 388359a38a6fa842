/** Prints a result, which without a unit is a multiple of its reference, and fails beyond the limit. */
export function report(name: string, result: number, limit: number, unit = 'times'): void {
  const holds = result <= limit;
  console.log(`${name}: ${result.toFixed(2)} ${unit}, limit ${limit}: ${holds ? 'ok' : 'too much'}`);
  if (!holds) process.exitCode = 1;
}
