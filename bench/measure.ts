/** Times a piece of work and prints what it took. */

export interface Measurement {
  /** The median of all runs, in milliseconds. */
  median: number;
}

/** Runs `work` for about `duration` ms after a warm-up, at least five times. */
export function measure(name: string, work: () => unknown, duration = 600): Measurement {
  for (const until = performance.now() + duration / 3; performance.now() < until; ) work();
  const times: number[] = [];
  for (const until = performance.now() + duration; times.length < 5 || performance.now() < until; ) {
    const start = performance.now();
    work();
    times.push(performance.now() - start);
  }
  return printMedian(name, times);
}

/** The same for work that waits, such as for a disk. It runs `times` times, after one run that doesn't count. */
export async function measureAsync(
  name: string,
  work: () => Promise<unknown>,
  { times = 5, warmUp = true }: { times?: number; warmUp?: boolean } = {},
): Promise<Measurement> {
  if (warmUp) await work();
  const taken: number[] = [];
  while (taken.length < times) {
    const start = performance.now();
    await work();
    taken.push(performance.now() - start);
  }
  return printMedian(name, taken);
}

/**
 * Several works that are compared with each other, each `times` times and by turns: whatever else the machine does meanwhile
 * slows all of them. The first round doesn't count.
 */
export async function measureByTurns<Name extends string>(
  works: Readonly<Record<Name, () => Promise<unknown>>>,
  times = 5,
): Promise<Record<Name, Measurement>> {
  const names = Object.keys(works) as Name[];
  const taken = Object.fromEntries(names.map((name) => [name, [] as number[]])) as Record<Name, number[]>;
  for (let round = 0; round <= times; round++) {
    for (const name of names) {
      const start = performance.now();
      await works[name]();
      if (round) taken[name].push(performance.now() - start);
    }
  }
  const measured = names.map((name) => [name, printMedian(name, taken[name])]);
  return Object.fromEntries(measured) as Record<Name, Measurement>;
}

/** For milliseconds that were taken elsewhere, such as in a page. */
export function printMedian(name: string, times: readonly number[]): Measurement {
  const median = times.toSorted((a, b) => a - b)[times.length >> 1]!;
  console.log(`  ${name.padEnd(48)} ${median.toFixed(3).padStart(9)} ms`);
  return { median };
}

/** Prints how many times longer one work took than another, which holds on any machine. */
export function ratio(name: string, long: Measurement, short: Measurement): void {
  console.log(`  ${name.padEnd(48)} ${(long.median / short.median).toFixed(2).padStart(9)} times`);
}
