/**
 * Follows one pointer from a press to its end: at most one move for each displayed frame, in whichever window the pressed
 * element is. Everything that is dragged in the editor runs through here, so that undo and saving can wait for it.
 */
import type { Point } from '#core/records/effects.ts';
import { listen, windowOf } from './elements.ts';
import { createFrameBatch } from './frame-batch.ts';
import { holdGesture } from './gesture-idle.ts';

/** What an interruption does to a drag: it ends where it was, or gives its changes up. */
export type Ending = 'keep' | 'restore';

/** Whatever may hide the release ends the drag: saves, imports and agents wait for it. */
export interface DragEndings {
  /** The browser takes the pointer away. */
  cancel: Ending;
  /** An ignored Escape reaches the page: it closes a dialog or ends a mode. */
  escape: Ending | 'ignore';
  /** The window loses the focus or is hidden, and with that maybe loses the release. */
  blur: Ending;
  /** A move comes with no button held. */
  missedRelease: Ending;
}

const ENDINGS: Readonly<Omit<DragEndings, 'escape'>> = {
  cancel: 'keep',
  blur: 'keep',
  missedRelease: 'keep',
};

export interface DragOptions {
  /** Takes the pointer, and with it the say over the cursor. By default what has the press's listener. */
  holder?: HTMLElement;
  /** False leaves the pointer to the browser, which may begin a drag of its own from the same press. */
  capture?: boolean;
  /** In screen pixels. A press that travels less makes no move. */
  threshold?: number;
  endings?: Partial<DragEndings>;
  /** What is dragged is no edit: keys keep their meaning meanwhile. */
  passesKeys?: boolean;
  move(event: PointerEvent): void;
  /** Hears of every event, of which a move tells only the last of each frame. */
  follow?(event: PointerEvent): void;
  /** Forgets what the drag showed, however it ends. Runs first. */
  clear?(): void;
  /** The drag ends where the pointer was last. */
  end?(end: DragEnd): void;
  /** Puts everything back as it was at the press. Without it a drag can't be given up: it ends. */
  restore?(): void;
}

export interface DragEnd {
  /** Whether there was a move. Otherwise the press was a click. */
  readonly moved: boolean;
  /** The release; null when an interruption ended the drag. */
  readonly release: PointerEvent | null;
}

export interface Drag {
  readonly moved: boolean;
  /** Asks for another move in the next frame, since what lies under the pointer has moved. */
  repeat(event: PointerEvent): void;
  /** Ends the drag where the pointer was last, or gives it up. One that has ended stays as it is. */
  end(): void;
  cancel(): void;
}

const running = new Set<{ readonly key: (event: KeyboardEvent) => void }>();

/** Whether something is being dragged. */
export function isDragging(): boolean {
  return running.size > 0;
}

/** The page's entry calls it once. Keys are heard in every window, since the focus may be in another one. */
export function installDragKeys(): void {
  listen(
    document,
    'keydown',
    (event) => {
      for (const { key } of [...running]) key(event);
    },
    true,
  );
}

export function startDrag(press: PointerEvent, options: DragOptions): Drag {
  const { pointerId, clientX, clientY } = press;
  const { holder = press.currentTarget as HTMLElement, capture = true, threshold = 0 } = options;
  // Escape means something to a drag that can be given up.
  const onEscape = options.restore ? 'restore' : 'ignore';
  const endings: DragEndings = { ...ENDINGS, escape: onEscape, ...options.endings };
  const origin: Point = { x: clientX, y: clientY };
  const win = windowOf(holder);
  const listening = new AbortController();
  const releaseGesture = holdGesture();
  let moved = false;

  const moves = createFrameBatch<PointerEvent>(
    (event) => {
      moved ||= Math.hypot(event.clientX - origin.x, event.clientY - origin.y) >= threshold;
      if (moved) options.move(event);
    },
    {
      requestFrame: (run) => win.requestAnimationFrame(run),
      cancelFrame: (id) => win.cancelAnimationFrame(id),
      shouldReplace: (pending, next) => next.timeStamp >= pending.timeStamp,
    },
  );

  function finish(ending: Ending, release: PointerEvent | null = null): void {
    if (listening.signal.aborted) return;
    const restores = ending === 'restore' && options.restore !== undefined;
    if (restores) moves.cancel();
    else moves.flush();
    // The last move may have ended the drag itself.
    if (listening.signal.aborted) return;
    listening.abort();
    running.delete(drag);
    if (holder.hasPointerCapture(pointerId)) holder.releasePointerCapture(pointerId);
    try {
      options.clear?.();
      if (restores) options.restore?.();
      else options.end?.({ moved, release });
    } finally {
      releaseGesture();
    }
  }

  const drag = {
    get moved() {
      return moved;
    },
    repeat: moves.push,
    end: () => finish('keep'),
    cancel: () => finish('restore'),
    key(event: KeyboardEvent) {
      const ending = event.key === 'Escape' ? endings.escape : null;
      if (ending === 'ignore' || (!ending && (!moved || options.passesKeys))) return;
      // No other key means anything while something is on its way, nor to the browser, which would paste or press a button.
      event.stopPropagation();
      event.preventDefault();
      if (ending) finish(ending);
    },
  };

  function on(type: 'pointermove' | 'pointerup' | 'pointercancel', react: (event: PointerEvent) => void) {
    const own = (event: PointerEvent) => {
      if (event.pointerId === pointerId) react(event);
    };
    win.addEventListener(type, own, { capture: true, signal: listening.signal });
  }
  on('pointermove', (event) => {
    if (!event.buttons) finish(endings.missedRelease);
    if (listening.signal.aborted) return;
    event.preventDefault();
    options.follow?.(event);
    moves.push(event);
  });
  on('pointerup', (event) => {
    options.follow?.(event);
    finish('keep', event);
  });
  on('pointercancel', () => finish(endings.cancel));
  const { signal } = listening;
  // Two fingers pinch or scroll, and a menu takes its press over, as a long one does: neither was meant as a drag.
  const onSecondFinger = (event: PointerEvent) => {
    if (event.pointerId === pointerId || event.pointerType !== 'touch') return;
    event.stopPropagation();
    finish('restore');
  };
  win.addEventListener('pointerdown', onSecondFinger, { capture: true, signal });
  win.addEventListener('contextmenu', () => finish('restore'), { capture: true, signal });
  win.addEventListener('blur', ({ target }) => target === win && finish(endings.blur), { signal });
  const page = holder.ownerDocument;
  page.addEventListener('visibilitychange', () => page.hidden && finish(endings.blur), { signal });
  // A closed window tells nothing more of the pointer.
  win.addEventListener('pagehide', () => finish('keep'), { signal });
  // What is dragged may be drawn anew: its element goes, the drag stays.
  holder.addEventListener('lostpointercapture', () => holder.isConnected && finish(endings.cancel), {
    signal,
  });

  running.add(drag);
  if (capture) {
    try {
      holder.setPointerCapture(pointerId);
    } catch {
      // The pointer is gone already: the next event ends the drag.
    }
  }
  return drag;
}
