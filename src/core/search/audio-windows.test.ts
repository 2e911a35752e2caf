/*
 * Follows sound from the timeline to its source and back. Each project holds one sound clip, from
 * which `audioTimelineRegions` makes the regions that the window and occurrence functions then
 * take as input.
 */
import { expect, test } from 'vitest';
import { MP4, testClip, testProject, WAV } from '../document/testing.ts';
import type { Layer, VideoSettings } from '../records/project.ts';
import { audioOccurrences, audioSampleWindows, audioTimelineRegions } from './audio-windows.ts';

const sound = (video: Partial<VideoSettings>, fields: Partial<Layer> = {}) =>
  testClip('s', {
    ...{ src: WAV, timing: { start: 0, end: 60 }, ...fields },
    video: { duration: 40, loop: false, muted: false, ...video },
  } as never);
const long = { durationInFrames: 1800 };

test('windows lie on a grid of the source, cut by what the clip plays', () => {
  const regions = audioTimelineRegions(testProject([sound({ start: 3, end: 27, oneShot: true })], long));
  expect(regions).toMatchObject([{ start: 0, end: 24, from: 3, to: 27 }]);
  // Windows start at multiples of 5, not at the clip's own 3: the one from 0 to 10 is cut to 3–10,
  // and the last two end at 27.
  expect(audioSampleWindows(regions[0]!).map(({ from, to }) => [from, to])).toEqual([
    [3, 10],
    [5, 15],
    [10, 20],
    [15, 25],
    [20, 27],
    [25, 27],
  ]);
});

test('a group lets through the passes of a loop that it shows', () => {
  const within = (loop: boolean) =>
    testProject(
      [
        testClip('g', { group: true, groupOrigin: 5, timing: { start: 5, end: 9 } }),
        sound(
          { duration: 4, loop, speed: 1 },
          { groupId: 'g', timing: { start: 0, end: 12, preRoll: true } },
        ),
      ],
      long,
    );
  // Passes begin at 0, 4 and 8. The group shows 5 to 9, so the first is skipped, the second enters
  // at source second 1 and the third stops after one second.
  const regions = audioTimelineRegions(within(true));
  expect(regions.map(({ start, end, from, to }) => [start, end, from, to])).toEqual([
    [5, 8, 1, 4],
    [8, 9, 0, 1],
  ]);
  expect(audioOccurrences(regions, 's', { from: 0, to: 2 })).toMatchObject([
    { start: 5, end: 6, from: 1, to: 2 },
    { start: 8, end: 9, from: 0, to: 1 },
  ]);
  // Without the loop only the pass from 0 to 4 exists, and it is over before the group begins at
  // 5.
  expect(audioTimelineRegions(within(false))).toEqual([]);
});

test.each<Partial<VideoSettings>>([{ muted: true }, { reverse: true }, { freeze: 1 }, { volume: 0 }])(
  'nothing is heard with %o',
  (video) => expect(audioTimelineRegions(testProject([sound(video, { src: MP4 })], long))).toEqual([]),
);

test('a loop without measure is refused', () => {
  const project = testProject([sound({ duration: 0.03, loop: true }, { timing: { start: 0, end: 9000 } })], {
    durationInFrames: 270_000,
  });
  // 9000 s of a 0.03 s source make about 300,000 passes, above `MAX_PASSES`; the error comes
  // before a region is built.
  expect(() => audioTimelineRegions(project)).toThrow('Too many repeated audio intervals');
});
