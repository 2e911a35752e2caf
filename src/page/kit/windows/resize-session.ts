/**
 * Follows a burst of changes (a window resize, a pane drag, a zoom): a cheap update in step with the display while
 * they keep coming, and the costly work once, when they have stopped.
 */

export interface ResizeSession {
  readonly active: boolean;
  notify(): void;
  /** Applies the last change and ends the burst at once. */
  finish(): void;
  dispose(): void;
}

export interface ResizeCallbacks {
  onStart?: () => void;
  onFrame?: () => void;
  onEnd?: () => void;
}

export interface ResizeSessionOptions extends ResizeCallbacks {
  requestFrame: (run: () => void) => number;
  cancelFrame: (id: number) => void;
  setTimer: (run: () => void, milliseconds: number) => number;
  clearTimer: (id: number) => void;
  now?: () => number;
  /** How long after the last change a burst ends, in milliseconds. */
  delay?: number;
}

export function createResizeSession({
  requestFrame,
  cancelFrame,
  setTimer,
  clearTimer,
  now = () => performance.now(),
  onStart = () => {},
  onFrame = () => {},
  onEnd = () => {},
  delay = 120,
}: ResizeSessionOptions): ResizeSession {
  let active = false;
  let disposed = false;
  let dirty = false;
  let frame: number | null = null;
  let timer: number | null = null;
  let last = 0;

  function cancelRequests(): void {
    if (frame !== null) cancelFrame(frame);
    if (timer !== null) clearTimer(timer);
    frame = null;
    timer = null;
  }

  function applyChange(): void {
    if (!dirty) return;
    dirty = false;
    onFrame();
  }

  function paint(): void {
    frame = null;
    if (disposed || !active) return;
    applyChange();
    // A covered window gets no frames, so the timer ends the burst there.
    if (now() - last >= delay) finish();
    else frame ??= requestFrame(paint);
  }

  function finish(): void {
    if (disposed || !active) return;
    cancelRequests();
    applyChange();
    // The last update may itself have notified: that belongs to this burst. It may also have ended it.
    if (!active) return;
    cancelRequests();
    active = false;
    onEnd();
  }

  return {
    get active() {
      return active;
    },
    notify() {
      if (disposed) return;
      last = now();
      dirty = true;
      if (!active) {
        active = true;
        onStart();
      }
      frame ??= requestFrame(paint);
      if (timer !== null) clearTimer(timer);
      timer = setTimer(finish, delay);
    },
    finish,
    dispose() {
      disposed = true;
      active = false;
      dirty = false;
      cancelRequests();
    },
  };
}
