/*
 * Drives drags with synthetic pointer events on the body, in a real browser, since moves wait for
 * its animation frames. The helper presses at 100, starts a drag from within that press, and hands
 * back the drag with a tally of what its callbacks did. A test must bring its drag to an end,
 * because the set of running drags is shared by the module and the next test would find it still
 * there.
 */
import { beforeAll, expect, test } from 'vitest';
import { type Drag, type DragEndings, installDragKeys, isDragging, startDrag } from './drag.ts';
import { gestureRuns, installGestureGate } from './gesture-idle.ts';

beforeAll(() => {
  installGestureGate();
  installDragKeys();
});

/**
 * A button counts as held unless told otherwise, since a move without one ends the drag.
 */
const pointer = (type: string, clientX: number, buttons = 1) =>
  document.body.dispatchEvent(
    new PointerEvent(type, { pointerId: 7, clientX, buttons, bubbles: true, cancelable: true }),
  );
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

/** A drag of a value, which a restore sets back to 0. */
function drag(endings: Partial<DragEndings> = {}, threshold = 0) {
  const seen = { value: 0, moves: 0, ends: 0, moved: false };
  let started: Drag | undefined;
  const begin = (press: PointerEvent) => {
    started = startDrag(press, {
      endings,
      threshold,
      move({ clientX }) {
        seen.value = clientX;
        seen.moves++;
      },
      end({ moved }) {
        seen.ends++;
        seen.moved = moved;
      },
      restore() {
        seen.value = 0;
      },
    });
  };
  // The drag has to start inside the listener: currentTarget, its default holder, is null once the
  // dispatch is over. Dispatching is synchronous, so the drag exists when the press below returns.
  document.body.addEventListener('pointerdown', begin, { once: true });
  pointer('pointerdown', 100);
  return { seen, drag: started! };
}

test('many moves are one a frame, and the release takes the last of them', async () => {
  const { seen } = drag();
  pointer('pointermove', 110);
  pointer('pointermove', 120);
  expect(seen.moves).toBe(0);
  await nextFrame();
  expect(seen).toMatchObject({ value: 120, moves: 1 });
  // No frame passes before the release, which must deliver this move before it ends the drag.
  pointer('pointermove', 130);
  pointer('pointerup', 130, 0);
  expect(seen).toMatchObject({ value: 130, moves: 2, ends: 1, moved: true });
  expect(isDragging() || gestureRuns()).toBe(false);
});

test('a press that travels less than the threshold is a click', () => {
  const { seen } = drag({}, 4);
  // Three pixels from the press at 100, under the threshold of 4: the end is still told, but no
  // move.
  pointer('pointermove', 103);
  pointer('pointerup', 103, 0);
  expect(seen).toMatchObject({ value: 0, moves: 0, ends: 1, moved: false });
});

const interruptions = {
  cancel: () => pointer('pointercancel', 0, 0),
  escape: () => document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })),
  blur: () => window.dispatchEvent(new Event('blur')),
  missedRelease: () => pointer('pointermove', 150, 0),
} as const;

test.each(Object.keys(interruptions) as (keyof typeof interruptions)[])(
  '%s ends the drag, which keeps or restores as it says',
  (kind) => {
    for (const ending of ['keep', 'restore'] as const) {
      const { seen } = drag({ [kind]: ending });
      pointer('pointermove', 120);
      // The move to 120 still waits for its frame: keep delivers it first, restore throws it away.
      // The missed release comes at 150, a position that is never delivered.
      interruptions[kind]();
      expect([isDragging(), seen.value, seen.ends]).toEqual([
        false,
        ...(ending === 'keep' ? [120, 1] : [0, 0]),
      ]);
      pointer('pointerup', 0, 0);
    }
  },
);

test('an Escape that a drag ignores reaches the page', () => {
  const { drag: running } = drag({ escape: 'ignore' });
  pointer('pointermove', 120);
  interruptions.escape();
  // A save must not come between the moves of a drag that goes on.
  expect([isDragging(), gestureRuns()]).toEqual([true, true]);
  running.end();
  pointer('pointerup', 0, 0);
});

test('while something is on its way, keys mean nothing to the page nor to the browser', async () => {
  const heard: string[] = [];
  const listen = ({ key }: KeyboardEvent) => heard.push(key);
  document.body.addEventListener('keydown', listen);
  const press = (key: string) =>
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  const { drag: running } = drag();
  const passed = [press('a')];
  pointer('pointermove', 120);
  // A drag holds back ordinary keys only once a move was delivered, so the frame must come before
  // the next key.
  await nextFrame();
  passed.push(press('b'));
  running.end();
  passed.push(press('c'));
  document.body.removeEventListener('keydown', listen);
  // A dispatch returns false when its default was prevented: b reached neither the listener nor
  // the browser.
  expect([heard, passed]).toEqual([
    ['a', 'c'],
    [true, false, true],
  ]);
});

test.each([
  ['a second finger', new PointerEvent('pointerdown', { pointerId: 8, pointerType: 'touch', bubbles: true })],
  ['a menu', new MouseEvent('contextmenu', { bubbles: true })],
])('%s gives up what the press has dragged, and drags nothing itself', (_, event) => {
  const { seen } = drag();
  pointer('pointermove', 120);
  const pressed: Event[] = [];
  // Must hear nothing of the second finger, whose press the drag stops at the window, before it
  // gets down to the body.
  document.body.addEventListener('pointerdown', (press) => pressed.push(press), { once: true });
  document.body.dispatchEvent(event);
  pointer('pointermove', 130);
  expect([seen.value, seen.ends, isDragging(), pressed]).toEqual([0, 0, false, []]);
});
