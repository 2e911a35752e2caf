import { expect, test } from 'vitest';
import { awakeStopwatch, withinAwakeTime } from './awake-time.ts';

/** As in a machine that sleeps: nothing runs, and then all timers are due at once. */
const sleep = (milliseconds: number) =>
  void Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, milliseconds);

test('who is asked just before the machine sleeps can answer after it wakes', async () => {
  const answer = new Promise((resolve) => setTimeout(() => setTimeout(resolve, 50, 'answer'), 50));
  const waited = awakeStopwatch();
  const found = withinAwakeTime(1000, answer, 'late');
  sleep(1500);
  expect(await found).toBe('answer');
  expect(waited()).toBeLessThan(1000);
  expect(await withinAwakeTime(100, new Promise(() => {}), 'late')).toBe('late');
});
