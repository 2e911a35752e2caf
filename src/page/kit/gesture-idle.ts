/** Tells when no pointer is pressed in any window of the editor: what comes in from outside waits for that. */

import { listen } from './elements.ts';
import { nextTask } from './next-frame.ts';

/** The pointers that are down, each with the window in which it was pressed. */
const pressed = new Map<number, Window | null>();
/** Drags that outlast what is known of their pointer. */
const held = new Set<object>();
let waiting: (() => void)[] = [];
/** Of the pointer and of keys. */
let presses = 0;

/** Another number than before: the person has turned to something since. */
export const pressCount = () => presses;

/** Resolves when the gesture that runs now has ended. */
export function gestureIdle(): Promise<void> {
  return gestureRuns() ? new Promise((resolve) => waiting.push(resolve)) : Promise.resolve();
}

/** Resolves when no gesture runs, and the last one is an undo step. */
export async function gesturesEnded(): Promise<void> {
  while (gestureRuns()) {
    await gestureIdle();
    // The release has yet to reach whoever makes an undo step of it.
    await nextTask();
  }
}

export function gestureRuns(): boolean {
  return pressed.size + held.size > 0;
}

/** A gesture runs until the returned function is called. */
export function holdGesture(): () => void {
  const gesture = {};
  held.add(gesture);
  return () => {
    held.delete(gesture);
    settle();
  };
}

export function installGestureGate(): void {
  listen(
    document,
    'pointerdown',
    ({ pointerId, currentTarget }) => {
      pressed.set(pointerId, (currentTarget as Document).defaultView);
      presses++;
    },
    true,
  );
  const isModifier = (key: string) => /^(?:Shift|Control|Alt|Meta)$/.test(key);
  listen(
    document,
    'keydown',
    ({ key, repeat }) => {
      if (!repeat && !isModifier(key)) presses++;
    },
    true,
  );
  listen(document, 'pointerup', released, true);
  listen(document, 'pointercancel', released, true);
  // A native list or menu keeps the release to itself.
  listen(
    document,
    'pointermove',
    (event) => {
      if (pressed.size && !event.buttons) released(event);
    },
    true,
  );
  // Nor is one seen that happens outside, or once the window is closed.
  listen(window, 'blur', ({ currentTarget }) => {
    for (const [pointerId, win] of pressed) if (win === currentTarget) pressed.delete(pointerId);
    settle();
  });
}

function released({ pointerId }: PointerEvent): void {
  pressed.delete(pointerId);
  settle();
}

function settle(): void {
  if (gestureRuns()) return;
  const resolved = waiting;
  waiting = [];
  for (const resolve of resolved) resolve();
}
