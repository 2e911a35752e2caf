/** Time that goes on only while something can get done in it. */

// Milliseconds.
const TICK = 500;
/** A look at a stopwatch finds no more than that since the last one. */
const LONGEST_LOOK = 250;

/** Ticks are counted, since the clock runs on in a machine that sleeps. Returns how to call it off. */
function afterTicks(milliseconds: number, act: () => void, counts: () => boolean): () => void {
  const tick = Math.min(TICK, milliseconds);
  let left = Math.ceil(milliseconds / tick);
  const timer = setInterval(() => {
    if (!counts() || --left > 0) return;
    clearInterval(timer);
    act();
  }, tick);
  return () => clearInterval(timer);
}

/** Calls back after so many milliseconds in which the machine was awake. In a page that isn't seen it may take longer. */
export const afterAwakeTime = (milliseconds: number, act: () => void) =>
  afterTicks(milliseconds, act, () => true);

/** The same, and nothing counts while nobody sees the page: the browser may put off there what is waited for. */
export const afterSeenTime = (milliseconds: number, act: () => void) =>
  afterTicks(milliseconds, act, () => !document.hidden);

/** Tells at each look how many milliseconds have passed, without those that the machine slept. */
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

/** Resolves when the page is seen, at once where it is. */
export function whenSeen(): Promise<void> {
  return new Promise((resolve) => {
    if (document.hidden) document.addEventListener('visibilitychange', () => resolve(), { once: true });
    else resolve();
  });
}
