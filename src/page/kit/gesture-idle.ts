/**
 * Tells when no pointer is pressed in any window of the editor, and no menu open: what comes in from outside waits for that. Who
 * only reads the document waits for the pointer alone.
 */

import { listen } from './elements.ts';
import { nextTask } from './next-frame.ts';

/** The pointers that are down, each with the window in which it was pressed. */
const pressed = new Map<number, Window | null>();
/** Drags that outlast what is known of their pointer. */
const held = new Set<object>();
/** Menus, whose entries are about what is there. */
const choices = new Set<object>();
let waiting: { readonly isOver: () => boolean; readonly resolve: () => void }[] = [];
/** Of the pointer and of keys. */
let presses = 0;

/** Another number than before: the person has turned to something since. */
export const pressCount = () => presses;

/** Resolves when the gesture that runs now has ended. */
export const gestureIdle = () => once(() => !gestureRuns());

/** Resolves when no gesture runs, and the last one is an undo step. */
export const gesturesEnded = () => untilStep(() => !gestureRuns());

/** Resolves when the document has nothing half dragged, and what was dragged is an undo step. A menu may be open. */
export const documentLetGo = () => untilStep(() => !isDocumentHeld());

function once(isOver: () => boolean): Promise<void> {
  return isOver() ? Promise.resolve() : new Promise((resolve) => waiting.push({ isOver, resolve }));
}

async function untilStep(isOver: () => boolean): Promise<void> {
  while (!isOver()) {
    await once(isOver);
    // The release has yet to reach whoever makes an undo step of it.
    await nextTask();
  }
}

export const isDocumentHeld = () => pressed.size + held.size > 0;

export const gestureRuns = () => isDocumentHeld() || choices.size > 0;

/** A gesture runs until the returned function is called. */
export const holdGesture = () => hold(held);

/** The same for somebody who chooses from a menu. */
export const holdChoice = () => hold(choices);

function hold(gestures: Set<object>): () => void {
  const gesture = {};
  gestures.add(gesture);
  return () => {
    gestures.delete(gesture);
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
  const over = waiting.filter(({ isOver }) => isOver());
  waiting = waiting.filter((wait) => !over.includes(wait));
  for (const { resolve } of over) resolve();
}
