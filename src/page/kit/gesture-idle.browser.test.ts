/*
 * Checks when waiting work may go on: `gestureIdle` waits for pointers and for open choices,
 * `documentLetGo` for held gestures only. The gate has to be installed before the first pointer
 * event, since it is what notices them.
 */
import { expect, test } from 'vitest';
import { documentLetGo, gestureIdle, holdChoice, holdGesture, installGestureGate } from './gesture-idle.ts';
import { nextTask } from './next-frame.ts';

const point = (type: string, pointerId: number, buttons = 0) =>
  document.body.dispatchEvent(new PointerEvent(type, { pointerId, buttons, bubbles: true }));

/** Whether a save that waits for the end of the gesture would go on now. */
const isIdle = () => Promise.race([gestureIdle().then(() => true), Promise.resolve().then(() => false)]);

test('a gesture lasts until the last finger is lifted, or was lifted unseen', async () => {
  installGestureGate();
  expect(await isIdle()).toBe(true);
  point('pointerdown', 1, 1);
  point('pointerdown', 2, 1);
  point('pointerup', 1);
  expect(await isIdle()).toBe(false);
  const waiting = gestureIdle();
  point('pointermove', 2, 1);
  expect(await isIdle()).toBe(false);
  // A move with no button pressed shows that finger 2 was lifted without a `pointerup`, which ends
  // the wait.
  point('pointermove', 2);
  await waiting;

  point('pointerdown', 1, 1);
  window.dispatchEvent(new Event('blur'));
  expect(await isIdle()).toBe(true);
});

test('who only reads the document waits for what is dragged, and for no open menu', async () => {
  const ended: string[] = [];
  const note = (what: string) => () => void ended.push(what);
  const letGo = holdGesture();
  const choose = holdChoice();
  const reading = documentLetGo().then(note('reading'));
  const changing = gestureIdle().then(note('changing'));
  // Gives both promises time to settle, so that an empty list means they are really held back.
  await nextTask();
  expect(ended).toEqual([]);
  letGo();
  await reading;
  expect(ended).toEqual(['reading']);
  choose();
  await changing;
});
