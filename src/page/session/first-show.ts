/** Work that the first picture of a project doesn't need waits here until the project is on screen. */

let holds = 0;
const waiting: (() => void)[] = [];

export const isAwaitingShow = () => holds > 0;

/** Resolves when the project being opened is on screen; at once when none is being opened. */
export function whenShown(): Promise<void> {
  return holds ? new Promise((resolve) => waiting.push(resolve)) : Promise.resolve();
}

/** Holds that work back until the returned function is called; of several holds, until the last one ends. */
export function holdUntilShown(): () => void {
  let held = true;
  holds++;
  return () => {
    if (!held) return;
    held = false;
    holds--;
    if (holds) return;
    for (const resolve of waiting.splice(0)) resolve();
  };
}
