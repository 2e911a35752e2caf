/*
 * Moves a fake clock to compare two waits: one counts while the machine is awake, the other only
 * while the page is seen too.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { afterAwakeTime, awakeStopwatch } from '#core/base/awake-time.ts';
import { afterSeenTime } from './seen-time.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a wait counts neither a sleep nor, where it should not, the time in which nobody sees the page', () => {
  vi.useFakeTimers();
  // A plain object will do: afterSeenTime reads document.hidden anew at each check.
  const page = { hidden: true };
  vi.stubGlobal('document', page);
  const [seen, awake] = [vi.fn(), vi.fn()];
  afterSeenTime(30_000, seen);
  afterAwakeTime(20_000, awake);
  const passed = awakeStopwatch();
  // Each timer that came due in a sleep rings once afterwards.
  vi.setSystemTime(Date.now() + 3_600_000);
  vi.advanceTimersByTime(19_000);
  expect(awake).not.toHaveBeenCalled();
  expect(passed()).toBeLessThan(1000);
  vi.advanceTimersByTime(60_000);
  expect([seen, awake].map((mock) => mock.mock.calls.length)).toEqual([0, 1]);
  page.hidden = false;
  // The 79 seconds spent hidden count for nothing: 29 and 1 make up the whole 30.
  vi.advanceTimersByTime(29_000);
  expect(seen).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  expect(seen).toHaveBeenCalledOnce();
});
