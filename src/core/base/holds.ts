/** Work that waits for as long as anybody holds it back. */
export function createHolds() {
  let count = 0;
  let waiting: (() => void)[] = [];

  return {
    isHeld: () => count > 0,
    /** Holds the work back until the returned function is called; of several holds, until the last one ends. */
    hold(): () => void {
      let holds = true;
      count++;
      return () => {
        if (!holds) return;
        holds = false;
        if (--count) return;
        const due = waiting;
        waiting = [];
        for (const run of due) run();
      };
    },
    /** Runs at once, or when the last hold ends. */
    whenFree(run: () => void): void {
      if (count) waiting.push(run);
      else run();
    },
  };
}
