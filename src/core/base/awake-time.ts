/**
 * Time in which the machine was awake. On some systems the clock runs on while it sleeps: all waits that end by a time would be
 * over at once when it wakes, before anybody could have answered.
 */

// Milliseconds.
const TICK = 500;
/** A look at a stopwatch finds no more than that since the last one. */
const LONGEST_LOOK = 250;

/**
 * Calls back after so many milliseconds, or later in a page that isn't seen, where timers are slow. Only ticks at which `counts`
 * holds are counted. Returns how to call it off.
 */
export function afterAwakeTime(milliseconds: number, act: () => void, counts = () => true): () => void {
  const tick = Math.min(TICK, milliseconds);
  let left = Math.ceil(milliseconds / tick);
  let timer = setTimeout(count, tick);
  function count(): void {
    if (counts() && --left <= 0) act();
    else timer = setTimeout(count, tick);
  }
  return () => clearTimeout(timer);
}

/** What the work gives, or `late` once so many milliseconds have passed. */
export async function withinAwakeTime<Result, Late>(
  milliseconds: number,
  work: Promise<Result>,
  late: Late,
): Promise<Result | Late> {
  let callOff = () => {};
  const tooLong = new Promise<Late>((resolve) => {
    callOff = afterAwakeTime(milliseconds, () => resolve(late));
  });
  return Promise.race([work, tooLong]).finally(() => callOff());
}

/** Tells at each look how many milliseconds have passed. For who looks several times a second. */
export function awakeStopwatch(): () => number {
  let last = performance.now();
  let sum = 0;
  return () => {
    const now = performance.now();
    sum += Math.min(now - last, LONGEST_LOOK);
    last = now;
    return sum;
  };
}
