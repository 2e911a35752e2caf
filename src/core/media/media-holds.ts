/**
 * Work that reads media which no open document names: an export of the project that was open before, or the opening of
 * another. As long as any of it runs, nothing is let go.
 */
let holds = 0;
let waiting: (() => void)[] = [];

/** Keeps all media until the returned function is called. */
export function holdMedia(): () => void {
  let held = true;
  holds++;
  return () => {
    if (!held) return;
    held = false;
    if (--holds) return;
    const due = waiting;
    waiting = [];
    for (const run of due) run();
  };
}

export async function holdingMedia<T>(work: () => Promise<T>): Promise<T> {
  const release = holdMedia();
  try {
    return await work();
  } finally {
    release();
  }
}

/** Runs at once, or when the last hold ends. */
export function whenMediaRest(run: () => void): void {
  if (holds) waiting.push(run);
  else run();
}
