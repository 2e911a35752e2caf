/*
 * Runs the resize session and the frame batch against a hand-driven clock, so that timing is exact
 * and no test waits. Each clock.frame() moves time on by 16 ms, runs the timers that are due and
 * then, unless the window is covered, the frames that were asked for. The session's callbacks
 * write their names into the shared calls list, which is emptied before each test, and the order
 * in that list is what the session tests check. The batch tests collect the values handed on
 * instead.
 */
import { beforeEach, expect, test } from 'vitest';
import { createFrameBatch } from '../frame-batch.ts';
import { createResizeSession } from './resize-session.ts';

/** A window's clock that the test moves on: frames every 16 ms unless it is covered, and timers. */
function createClock({ covered = false } = {}) {
  let time = 0;
  let next = 1;
  const frames = new Map<number, () => void>();
  const timers = new Map<number, { due: number; run: () => void }>();
  return {
    now: () => time,
    requestFrame(run: () => void) {
      frames.set(next, run);
      return next++;
    },
    cancelFrame: (id: number) => void frames.delete(id),
    setTimer(run: () => void, wait: number) {
      timers.set(next, { due: time + wait, run });
      return next++;
    },
    clearTimer: (id: number) => void timers.delete(id),
    frame() {
      time += 16;
      // Loops over a copy, and delete() answers false for a timer that an earlier one has cleared
      // meanwhile, so a cancelled timer doesn't run.
      for (const [id, { due, run }] of [...timers]) if (due <= time && timers.delete(id)) run();
      if (covered) return;
      // A frame asked for during this loop is not in the copy and waits for the next call, as in a
      // browser; without the copy, a paint that asks again would loop forever.
      for (const [id, run] of [...frames]) if (frames.delete(id)) run();
    },
  };
}

let calls: string[];
beforeEach(() => {
  calls = [];
});
const callbacks = {
  onStart: () => calls.push('start'),
  onFrame: () => calls.push('frame'),
  onEnd: () => calls.push('end'),
};

test('a burst starts once, updates once a frame and ends once it has stopped', () => {
  const clock = createClock();
  const session = createResizeSession({ ...clock, ...callbacks });
  for (let step = 0; step < 60; step++) {
    session.notify();
    session.notify();
    clock.frame();
  }
  expect(calls).toEqual(['start', ...Array(60).fill('frame')]);
  // The last notify came at 944 ms, so the timer is due at 1064. Six more frames reach 1056, still
  // inside the burst; the seventh reaches 1072 and ends it.
  for (let step = 0; step < 6; step++) clock.frame();
  expect(session.active).toBe(true);
  clock.frame();
  expect(session.active).toBe(false);
  expect(calls.slice(-2)).toEqual(['frame', 'end']);
});

test('a covered window applies the last change and ends by its timer', () => {
  const clock = createClock({ covered: true });
  const session = createResizeSession({ ...clock, ...callbacks });
  session.notify();
  // No frame runs here: the timer due at 120 fires at 128, and its finish() applies the pending
  // change before it ends the burst.
  for (let step = 0; step < 10; step++) clock.frame();
  expect(calls).toEqual(['start', 'frame', 'end']);
});

test('a session can be ended at once, and is silent when it is disposed', () => {
  const clock = createClock();
  const session = createResizeSession({ ...clock, ...callbacks });
  session.finish();
  session.notify();
  session.finish();
  expect(calls).toEqual(['start', 'frame', 'end']);
  // This burst has started but its change is still pending; dispose() drops it, so neither a frame
  // nor an end follows.
  session.notify();
  session.dispose();
  session.notify();
  for (let step = 0; step < 10; step++) clock.frame();
  expect(calls).toEqual(['start', 'frame', 'end', 'start']);
});

test('an update that ends or disposes its session is followed by no second end', () => {
  const clock = createClock();
  for (const last of ['finish', 'dispose'] as const) {
    // The callback re-enters the session from within finish(). With 'finish' the inner call
    // reports the end and the outer one must stay silent; with 'dispose' there is no end at all.
    const session = createResizeSession({ ...clock, ...callbacks, onFrame: () => session[last]() });
    session.notify();
    session.finish();
  }
  expect(calls).toEqual(['start', 'end', 'start']);
});

test('a frame batch hands on the latest value once a frame, or at once', () => {
  const clock = createClock();
  const seen: (number | undefined)[] = [];
  const batch = createFrameBatch<number | undefined>((value) => seen.push(value), clock);
  for (const value of [1, 2, 3]) batch.push(value);
  clock.frame();
  clock.frame();
  expect(seen).toEqual([3]);
  // Undefined counts as a value here: it has to be handed on once, and the second flush finds
  // nothing pending.
  batch.push(undefined);
  batch.flush();
  batch.flush();
  clock.frame();
  expect(seen).toEqual([3, undefined]);
  batch.push(5);
  batch.cancel();
  clock.frame();
  expect(seen).toHaveLength(2);
});

test('a frame batch keeps a newer value from an older one that comes late', () => {
  const clock = createClock();
  const seen: number[] = [];
  const shouldReplace = (pending: number, next: number) => next >= pending;
  const batch = createFrameBatch((value: number) => seen.push(value), { ...clock, shouldReplace });
  // 4 replaces 1, but 2 is refused because 2 >= 4 is false, so 4 is left for the frame.
  for (const value of [1, 4, 2]) batch.push(value);
  clock.frame();
  expect(seen).toEqual([4]);
});
