/*
 * Feeds the three meters hand-made times instead of a real clock, so that the expected figures can
 * be worked out exactly. Operations and playback take times as arguments, while the drag meter
 * gets a fake clock and a frame callback that the test runs itself.
 */
import { expect, test } from 'vitest';
import {
  createDragPerformance,
  createOperationPerformance,
  createPreviewPerformance,
} from './preview-performance.ts';

test('operations keep their last times and count them all', () => {
  const operations = createOperationPerformance();
  for (let time = 1; time <= 130; time++) operations.record('draw', time);
  for (const time of [-1, NaN, Infinity]) operations.record('draw', time);
  // The times 11 to 130 remain: their mean is 70.5, and index floor(0.95 × 120) = 114 of the
  // sorted list holds 125.
  expect(operations.report()).toEqual({
    draw: { calls: 130, samples: 120, averageMs: 70.5, p95Ms: 125, maxMs: 130 },
  });
});

test('playback is measured over its last seconds, each picture once', () => {
  const counter = createPreviewPerformance();
  counter.ui(0, 50, false);
  // Five seconds at 50 steps a second, with a picture on every second one.
  for (let step = 0; step <= 250; step++) {
    counter.ui(step * 20, 2, true);
    counter.render(step * 20, step >> 1, true);
  }
  // From 2000 to 5000 ms lie 151 steps and 76 pictures: 150 and 75 intervals in 3 seconds, thus 50
  // and 25 a second.
  const summary = {
    windowMs: 3000,
    uiFps: 50,
    previewRenderFps: 25,
    p95UiFrameMs: 20,
    averageDrawMs: 2,
    renderedFrames: 76,
  };
  expect(counter.report(5000)).toEqual({ playing: true, current: summary, lastPlayback: null });
  counter.ui(5000, 0, false);
  expect(counter.report(9000)).toEqual({ playing: false, lastPlayback: summary });
});

test('a drag records the intervals between its frames and its length', () => {
  let time = 0;
  let frame: (() => void) | null = null;
  const recorded: [name: string, milliseconds: number][] = [];
  const drag = createDragPerformance({
    record: (...entry) => recorded.push(entry),
    requestFrame(run) {
      frame = run;
      return 1;
    },
    cancelFrame() {
      frame = null;
    },
    now: () => time,
  });
  drag.start();
  // The first frame only sets a starting point, so four frames give three intervals. The loop
  // leaves the time at 80, the session's length.
  for (time = 16; time <= 64; time += 16) frame!();
  drag.stop();
  drag.stop();
  expect(frame).toBeNull();
  expect(recorded).toEqual([...Array(3).fill(['dragFrameInterval', 16]), ['dragSession', 80]]);
});
