/*
 * Checks how clips are placed, copied and retimed, and which frames an export takes, on small
 * hand-made layers. Most cases build clips with `testClip`, run one function and compare start and
 * end in seconds. The range cases pass bare timings instead, because fitting reads nothing else of
 * a clip. Copies and retimed rows also go through `savable` as a whole project, so a result has to
 * fit its document and not just show the right times.
 */
import { describe, expect, it } from 'vitest';
import { MAX_SECONDS } from '../base/limits.ts';
import { savable, testClip, testProject, WAV } from '../document/testing.ts';
import type { Layer, Project } from '../records/project.ts';
import {
  clipEnd,
  duplicateVideoClip,
  fitClipRange,
  moveVideoClip,
  pictureFor,
  retimeVideoClip,
  trackKind,
} from './clips.ts';
import { exportedFrames } from './time-span.ts';

const at = (start: number, end: number | null) => ({ timing: { start, end } });
const once = { loop: false };

it('gives a track without a kind that of its clips', () => {
  const layers = [
    testClip('a', { src: WAV, trackId: 't' }),
    testClip('b', { src: WAV, trackId: 'u' }),
    testClip('c', { trackId: 'u' }),
  ];
  // Track `u` mixes sound and picture, so it counts as media. `none` has no clips: `every` is true
  // for an empty list, and only the length check before it keeps such a track from becoming audio.
  expect(['t', 'u', 'none'].map((id) => trackKind({ id }, layers))).toEqual(['audio', 'media', 'media']);
  expect(trackKind({ id: 'none', kind: 'audio' })).toBe('audio');
});

describe('a typed range', () => {
  // The clip at 3 to 4 lies in the gap from 2 to 8. At 10 frames a second that is frames 20 to 80,
  // so an open clip can start at frame 79 at the latest, which is 7.9.
  const others = [at(0, 2), at(8, 9)];
  it.each([
    ['keeps its length', at(3, 4), { start: 5, end: 7 }, 'move', [5, 7]],
    ['stays inside its gap', at(3, 4), { start: 0, end: 3 }, 'move', [2, 5]],
    ['shrinks to its gap', at(3, 4), { start: 0, end: 20 }, 'move', [2, 8]],
    ['stays open before the next clip', at(3, 4), { start: 20, end: null }, 'move', [7.9, null]],
    ['moves its end only', at(3, 4), { start: 0, end: 20 }, 'end', [3, 8]],
    ['keeps one frame', at(3, 4), { start: 0, end: 1 }, 'end', [3, 3.1]],
    ['may start before zero in a group', at(-2, 4), { start: 0, end: 3 }, 'end', [-2, 3]],
  ] as const)('%s', (_, clip, next, mode, [start, end]) => {
    const range = fitClipRange(next, clip, others, 10, 10, mode);
    expect([range.start, range.end, range.preRoll]).toEqual([start, end, start < 0 ? true : undefined]);
  });
});

it('leaves a clip as it is between neighbours that end and begin between two frames', () => {
  const clip = at(0.64, 3.28);
  const neighbours = [at(0, 0.64), at(3.28, 5)];
  const typed = (next: { start: number; end: number }, mode: 'move' | 'end') =>
    fitClipRange(next, clip, neighbours, 10, 10, mode);
  const same = { start: 0.64, end: expect.closeTo(3.28, 9) };
  expect(typed({ start: 0, end: 2.64 }, 'move')).toEqual(same);
  expect(typed({ start: 0.64, end: 9 }, 'end')).toEqual(same);
  // With its own length it would end in the middle of the last frame before the next one.
  const [start, end] = [1.4, 59 / 30];
  // At 24 frames the wanted start 1.36 rounds to frame 33, or 1.375 seconds. The old length then
  // ends at about frame 46.6, which rounds to the neighbour's frame 47, so the clip takes the
  // neighbour's exact start as its end.
  const moved = fitClipRange({ start: 1.36, end: 1.36 + end - start }, at(start, end), [at(end, 3)], 10, 24);
  expect(moved).toMatchObject({ start: 33 / 24, end });
});

// All four times round to frame 20, which leaves no frame between the neighbours. The clip's own
// unrounded timing comes back in both modes.
it.each(['move', 'end'] as const)('leaves a clip alone that has less than a frame to %s in', (mode) => {
  const clip = at(2.01, 2.03);
  const neighbours = [at(0, 2.01), at(2.03, 9)];
  expect(fitClipRange({ start: 5, end: 6 }, clip, neighbours, 10, 10, mode)).toEqual(clip.timing);
});

it('moves a clip with its own effect ranges', () => {
  const range = (id: string, start: number, end: number | null) => ({
    id,
    start,
    end,
    effect: { preset: 'float' },
    enabled: true,
  });
  const { layers } = testProject([
    testClip('a', {
      ...at(4, 8),
      effects: [range('x', 4, 5), range('y', 6, null), range('z', 0, 1)] as never,
    }),
  ]);
  const moved = moveVideoClip(layers[0]!, 2);
  expect(moved.timing).toEqual({ start: 2, end: 6 });
  // Everything shifts by -2. `z` would run from -2 to -1, wholly before the timeline, and is
  // dropped; the open end of `y` stays open.
  expect(moved.effects!.map(({ id, start, end }) => [id, start, end])).toEqual([
    ['x', 2, 3],
    ['y', 4, null],
  ]);
  expect(clipEnd(moveVideoClip(testClip('open'), 5))).toBe(MAX_SECONDS);
});

it('copies a clip that then plays once', () => {
  const project = testProject([testClip('a', { ...at(0, 4), video: {} })]);
  const copy = duplicateVideoClip(project.layers[0]!, 5.01, 30, 'b');
  expect(copy).toMatchObject({
    id: 'b',
    name: '이미지 1 복사',
    timing: { start: 5, end: 9 },
    video: { loop: false, oneShot: true },
  });
  // The copy must own its nested records, or editing one clip would change the other.
  expect(copy.placement).not.toBe(project.layers[0]!.placement);
  savable({ ...project, layers: [...project.layers, copy] });
  expect(() => duplicateVideoClip(copy, MAX_SECONDS, 30, 'c')).toThrow('시간 범위를 초과');
});

describe('retiming', () => {
  const retime = (project: Project, id: string, speed: number): Layer[] =>
    savable({ ...project, layers: retimeVideoClip(project.layers, id, { duration: 60, end: 4, speed }, 30) })
      .layers;
  const times = (layers: Layer[]) => layers.map(({ timing }) => [timing?.start, timing?.end]);

  it('keeps the distance of the later clips of the track', () => {
    const track = { trackId: 't' };
    const project = testProject([
      testClip('a', { ...track, ...at(1, 5), video: once }),
      testClip('b', { ...track, ...at(6, 8) }),
      testClip('c', at(6, 8)),
    ]);
    // Four seconds of source at double speed last two, so `a` ends at 3 instead of 5. `b` moves by
    // the same -2 and keeps its gap of one second; `c` lies on a track of its own and stays.
    expect(times(retime(project, 'a', 2))).toEqual([
      [1, 3],
      [4, 6],
      [6, 8],
    ]);
  });

  it('minds only the clips that it changes', () => {
    const early = { groupId: 'g', timing: { start: -1, end: 2, preRoll: true } } as const;
    const project = testProject([
      testClip('g', { group: true, ...at(0, 2) }),
      testClip('m', early),
      testClip('a', { ...at(0, 4), video: once }),
    ]);
    expect(times(retime(project, 'a', 1)).at(-1)).toEqual([0, 4]);
  });

  it('refuses to push a clip out of the supported time', () => {
    const track = { trackId: 't' };
    const { layers } = testProject([
      testClip('a', { ...track, ...at(0, 2), video: once }),
      testClip('b', { ...track, ...at(3, MAX_SECONDS) }),
    ]);
    // Without a speed the clip lasts 4 seconds instead of 2, which would push the end of `b` two
    // seconds past the limit.
    expect(() => retimeVideoClip(layers, 'a', { duration: 60, end: 4 }, 30)).toThrow('배속·자르기를');
  });
});

// 5/24 of a second is frame 12.5 at 60 a second, taken as 13, and 60 - 13 leaves 47. A range
// shorter than a frame still exports one.
it.each([
  // At 24 frames a second a clip began there: its first frame is the nearest.
  [{ start: 5 / 24, end: 1 }, 13, 47],
  [{ start: 1, end: 1.001 }, 60, 1],
  [undefined, 0, 600],
])('an export of %o begins on frame %i and has %i', (output, first, count) => {
  const project = { fps: 60, durationInFrames: 600, ...(output && { output }) };
  expect(exportedFrames(project)).toEqual({ first, count });
});

it('finds the pictures that a sound belongs to', () => {
  const video = { start: 1, end: 4 };
  const { layers } = testProject([
    testClip('sound', { ...at(2, 5), video, src: WAV }),
    testClip('picture', { ...at(2, 5), video }),
    testClip('later', { ...at(2.1, 5.1), video }),
    testClip('faster', { ...at(2, 5), video: { ...video, speed: 2 } }),
  ]);
  // `later` is off by 0.1 seconds, far more than the tolerated thousandth, and `faster` differs in
  // speed alone. The callback decides about the files, so refusing them leaves nothing even where
  // all times agree.
  expect(pictureFor(layers, layers[0]!, () => true).map((clip) => clip.id)).toEqual(['picture']);
  expect(pictureFor(layers, layers[0]!, () => false)).toEqual([]);
});
