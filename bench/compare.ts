interface Comparison {
  /** How many times the reference's time the measured work may take. */
  readonly limit: number;
  readonly measured: () => unknown;
  readonly reference: () => unknown;
}

const rounds = 150;

/** Times both in turns, so that a busy machine slows them alike, and prints how they compare. */
export async function compare(name: string, { limit, measured, reference }: Comparison): Promise<void> {
  let [shortest, shortestReference] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (let round = 0; round < rounds; round += 1) {
    shortestReference = Math.min(shortestReference, await timeOf(reference));
    shortest = Math.min(shortest, await timeOf(measured));
  }
  report(name, shortest / shortestReference, limit);
}

export function report(name: string, ratio: number, limit: number): void {
  console.log(`${name}: ${ratio.toFixed(2)}, limit ${limit}: ${ratio <= limit ? 'ok' : 'too slow'}`);
  if (ratio > limit) process.exitCode = 1;
}

async function timeOf(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}
