/** Holds back values that come faster than the screen shows them, and hands on only the latest, once a frame. */

export interface FrameBatch<T> {
  push(value: T): void;
  /** Hands a held value over at once, as a gesture does when it ends. */
  flush(): void;
  cancel(): void;
}

export interface FrameBatchOptions<T> {
  /** The frame functions of the window that the values come from; by default the main window's. */
  requestFrame?: (run: () => void) => number;
  cancelFrame?: (id: number) => void;
  shouldReplace?: (pending: T, next: T) => boolean;
}

export function createFrameBatch<T>(
  run: (value: T) => void,
  {
    requestFrame = (step) => requestAnimationFrame(step),
    cancelFrame = (id) => cancelAnimationFrame(id),
    shouldReplace = () => true,
  }: FrameBatchOptions<T> = {},
): FrameBatch<T> {
  let pending: { readonly value: T } | null = null;
  let frame: number | null = null;

  function cancelRequest(): void {
    if (frame !== null) cancelFrame(frame);
    frame = null;
  }

  function flush(): void {
    cancelRequest();
    if (!pending) return;
    const { value } = pending;
    pending = null;
    run(value);
  }

  return {
    push(value) {
      if (pending && !shouldReplace(pending.value, value)) return;
      pending = { value };
      frame ??= requestFrame(() => {
        frame = null;
        flush();
      });
    },
    flush,
    cancel() {
      cancelRequest();
      pending = null;
    },
  };
}
