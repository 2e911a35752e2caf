/** A window that nobody sees is given no animation frames. */
const LONGEST_FRAME_MS = 250;

export function nextFrame(): Promise<void> {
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
  await new Promise((resolve) => setTimeout(resolve));
}
