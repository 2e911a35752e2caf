/*
 * Checks which stretches of a clip count as silence and how the clips cut from it are timed and
 * faded. A built clip and a list of made-up levels go into `keepRanges`, whose ranges are compared
 * as frames or seconds at its default rate of 30 a second. `silenceParts` is given ranges written
 * by hand, so its tests don't depend on how silence is found.
 */
import { expect, test } from 'vitest';
import { testClip, testProject, WAV } from '../document/testing.ts';
import type { Layer, VideoSettings } from '../records/project.ts';
import { clipGain } from '../sound/audio-dsp.ts';
import { keepRanges, silenceParts } from './silence.ts';

/**
 * An `end` of null leaves the clip open, so its length has to come from its source.
 */
const clip = (video: Partial<VideoSettings> = {}, end: number | null = 10): Layer =>
  testProject([
    testClip('speech', {
      src: WAV,
      timing: { start: 0, end },
      video: { duration: 10, loop: false, ...video },
    }),
  ]).layers[0]!;

/** A source of 10 s that is loud outside these times. */
const pauses = (...spans: [number, number][]) => ({
  values: Array.from({ length: 2000 }, (_, bucket) =>
    spans.some(([start, end]) => bucket >= start * 200 && bucket < end * 200) ? 0.001 : 0.5,
  ),
  duration: 10,
});

const frame = (frames: number) => Math.round(frames) / 30;

// With 0.15 s of room, a pause from 4 to 5 s is cut from 4.15 to 4.85 s: frames 124.5 and 145.5,
// rounded to 125 and 146.
test.each([
  ['a pause under half a second stays', [[4, 4.4]], [[0, 300]]],
  [
    'a longer one leaves a little room on each side',
    [[4, 5]],
    [
      [0, 125],
      [146, 300],
    ],
  ],
  [
    'none at the edges of the clip',
    [
      [0, 2],
      [8, 10],
    ],
    [[56, 245]],
  ],
] as [string, [number, number][], [number, number][]][])('%s', (_, spans, kept) => {
  const found = keepRanges(clip(), pauses(...spans));
  expect(found.map(([from, to]) => [Math.round(from * 30), Math.round(to * 30)])).toEqual(kept);
});

test('goes by what is heard', () => {
  const loud = pauses();
  // At volume 0 every level is 0, so no loudest point exists to measure against and nothing is
  // kept.
  expect(keepRanges(clip({ volume: 0 }), loud)).toEqual([]);
  // The clip outlasts its source, maybe by years.
  for (const end of [10, 1e9])
    expect(keepRanges(clip({ end: 6 }, end), loud)).toEqual([[0, frame(6.15 * 30)]]);
  // Here rounding puts a level right before the end of the source.
  expect(keepRanges(clip({ end: 0.21, speed: 3 }), loud)).toEqual([[0, frame(0.22 * 30)]]);
  // The volume is down from about 4 to 6 s while the source stays loud, so the cut in the middle
  // comes from the keys alone.
  const volumeKeys = [0, 4, 4.01, 6, 6.01].map((time) => ({
    time,
    volume: time > 4 && time < 6.005 ? 0 : 1,
  }));
  expect(keepRanges(clip({ volumeKeys }), loud)).toHaveLength(2);
  // 40 dB under the loudest point is quiet, but not 40 dB under full scale.
  const soft = { ...loud, values: loud.values.map((value) => value / 50) };
  // The level 0.5 / 50 = 0.01 lies at -40 dB, still over the floor of -55.
  expect(keepRanges(clip(), soft)).toEqual([[0, 10]]);
});

test('without peaks all stays, a loop is refused, and an open end lasts one pass', () => {
  expect(keepRanges(clip(), null)).toEqual([[0, 10]]);
  expect(() => keepRanges(clip({ loop: true }), pauses())).toThrow('loop');
  // The 8 s of source left after `start` last 4 s at double speed.
  expect(keepRanges(clip({ speed: 2, start: 2 }, null), pauses())).toEqual([[0, 4]]);
});

test('the parts stay at their times or move together', () => {
  const speech = { ...clip({ muted: false, fadeIn: 1, fadeOut: 1 }), timing: { start: 2, end: 12 } };
  const keep: [number, number][] = [
    [1, 3],
    [5, 10],
  ];
  const newId = () => 'new';
  const apart = silenceParts(speech, keep, { newId });
  // Ranges count from the clip's start at 2 s, so 1 to 3 becomes 3 to 5.
  expect(apart.map((part) => [part.clip.id, part.clip.timing])).toEqual([
    ['speech', { start: 3, end: 5 }],
    ['new', { start: 7, end: 12 }],
  ]);
  // New edges fade just long enough not to click.
  expect(apart[0]!.clip.video).toMatchObject({ start: 1, end: 3, fadeIn: 0.01, fadeOut: 0.01 });
  // This part reaches the clip's own end, so the fade of 1 s there survives.
  expect(apart[1]!.clip.video).toMatchObject({ start: 5, end: 10, fadeIn: 0.01, fadeOut: 1 });
  const packed = silenceParts(speech, keep, { newId, pack: true });
  expect(packed.map((part) => part.clip.timing)).toEqual([
    { start: 2, end: 4 },
    { start: 4, end: 9 },
  ]);
});

test('a fade of which a cut takes a part is as loud as before on both sides', () => {
  const [first, last] = silenceParts(clip({ muted: false, fadeOut: 8 }), [
    [0, 4],
    [6, 10],
  ]);
  // The fade runs from 2 to 10 s: at 3 s, 7 of its 8 s remain, and 1 s into the last part, at 7 s,
  // 3 do.
  expect([clipGain(first!.clip.video!, 3, 4), clipGain(last!.clip.video!, 1, 4)]).toEqual([7 / 8, 3 / 8]);
});
