/**
 * Breaks in which the page answers. One that nobody sees is given no animation frames, and its timers once a second, later once
 * a minute: there all of these pass at once.
 */

/** Another window may hide the page behind itself without the browser saying so. */
const LONGEST_FRAME_MS = 250;

/** Lets the page do what waits, such as answering the person. */
export function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}

/** Milliseconds that a long loop may keep the page: an animation frame has 16. */
const TURN = 10;

/** For long loops. The returned function gives the page a break when the work since the last one has taken long enough. */
export function createBreaks(): () => Promise<void> {
  let turnEnd = performance.now() + TURN;
  return async () => {
    if (performance.now() < turnEnd) return;
    await nextTask();
    turnEnd = performance.now() + TURN;
  };
}

/** For looking again whether something has happened of which nobody tells. */
export async function pause(milliseconds: number): Promise<void> {
  if (!document.hidden) return new Promise((resolve) => setTimeout(resolve, milliseconds));
  const end = performance.now() + milliseconds;
  while (performance.now() < end) await nextTask();
}

export function nextFrame(): Promise<void> {
  if (document.hidden) return nextTask();
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, LONGEST_FRAME_MS);
    requestAnimationFrame(() => {
      clearTimeout(timer);
      resolve();
    });
  });
}

/** Resolves when the page shows what was changed until now: an animation frame is painted after its callbacks. */
export async function framePainted(): Promise<void> {
  await nextFrame();
  await nextTask();
}
