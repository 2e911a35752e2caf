/*
 * Checks the marks as plain numbers, without a page: the steps chosen for a view, the cut to a
 * window, and the mapping of a group's clock onto the main ruler.
 */
import { expect, test } from 'vitest';
import { groupTimeTicks, timeTicks } from './time-ruler.ts';

/** The labelled times and the finest step, in frames, of a clock with so many seconds in view. */
function ruler(visible: number, fps: number) {
  const ticks = timeTicks(visible, 1, fps);
  const labels = ticks.filter((tick) => tick.major).map(({ t }) => Math.round(t * fps));
  // The first two marks are one finer step apart. For 20 s the labels stand 2 s apart in four
  // parts, so 0.5 s or 15 frames.
  return { labels: labels.slice(0, 3), finest: Math.round((ticks[1]!.t - ticks[0]!.t) * fps) };
}

test.each([
  { visible: 20, fps: 30, labels: [0, 60, 120], finest: 15 },
  { visible: 4, fps: 30, labels: [0, 15, 30], finest: 1 },
  { visible: 0.5, fps: 30, labels: [0, 2, 4], finest: 1 },
  { visible: 3, fps: 25, labels: [0, 10, 20], finest: 1 },
  { visible: 2, fps: 60, labels: [0, 15, 30], finest: 1 },
  { visible: 140, fps: 30, labels: [0, 450, 900], finest: 150 },
  { visible: 500, fps: 30, labels: [0, 3000, 6000], finest: 600 },
])('$visible s in view at $fps fps', ({ visible, fps, labels, finest }) => {
  // In the last row even 30 s steps would make more than ten labels, so the step is the next power
  // of ten: 100 s or 3000 frames, cut into five.
  expect(ruler(visible, fps)).toEqual({ labels, finest });
  // At most ten steps fit, and the mark at 0 makes eleven.
  expect(timeTicks(visible, 1, fps).filter((tick) => tick.major).length).toBeLessThanOrEqual(11);
});

test('labels count frames only where no round part of a second fits', () => {
  expect(timeTicks(4, 1, 30)[0]!.byFrame).toBe(false);
  expect(timeTicks(0.5, 1, 30)[0]!.byFrame).toBe(true);
  // Five frames of fifty are a tenth of a second.
  expect(timeTicks(1, 1, 50)[0]!.byFrame).toBe(false);
  expect(timeTicks(3, 1, 25)[0]!.byFrame).toBe(true);
});

test('a window costs what is in it, however long the timeline is', () => {
  const ticks = timeTicks(36_000, 36_000 / 4, 30, { from: 20_000, to: 20_004 });
  // Four seconds hold 120 frames, each with a mark; with both ends and one spare on either side
  // that makes 123.
  expect(ticks.length).toBeLessThan(125);
  expect(ticks[0]!.t).toBeCloseTo(20_000 - 1 / 30);
  expect(ticks.at(-1)!.t).toBeCloseTo(20_004 + 1 / 30);
});

test("a group's clock runs at its own speed and stands where the main ruler has that moment", () => {
  const group = { timing: { start: 5, end: 15 }, groupSpeed: 2 };
  const ticks = groupTimeTicks(group, 30, 1, 30);
  const middle = ticks.find((tick) => tick.t === 10)!;
  // Ten seconds at speed 2 are 20 on the group's clock; its 10 is 5 + 10 / 2 on the main one.
  expect(middle).toMatchObject({ position: 0.5, time: 10, major: true });
  expect(ticks.at(-1)).toMatchObject({ t: 20, position: 1, time: 15, end: true });
});

test("a group's end has a mark of its own, labelled where there is room", () => {
  const end = (seconds: number) =>
    groupTimeTicks({ timing: { start: 0, end: 3.01 } }, seconds, 1, 30).filter((tick) => tick.end);
  // The group takes 3.01 / 30, about 0.1 of the view, which is over 0.08; of 60 s it takes 0.05.
  expect(end(30)).toEqual([expect.objectContaining({ t: 3.01, major: true, byFrame: false })]);
  expect(end(60)).toEqual([expect.objectContaining({ major: false })]);
  const away = groupTimeTicks({ timing: { start: 0, end: 3.01 } }, 60, 1, 30, { from: 20, to: 40 });
  expect(away.some((tick) => tick.end)).toBe(false);
  expect(groupTimeTicks({ timing: { start: 2, end: 2 } }, 60)).toEqual([]);
});
