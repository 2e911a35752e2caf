/*
 * Checks how effect lanes are read, bound to clips and kept free of overlaps, and how ranges find
 * their place on a lane. Small helpers build lanes, clips and a track that share the track id `t`;
 * the binding and the separation then change those lanes in place, so the tests look at the same
 * objects afterwards. Most expectations compare ids and times in seconds. One test feeds random
 * lanes through the test project instead, and the last turns a clip's own entry and exit settings
 * into ranges.
 */
import { expect, it } from 'vitest';
import { randomSource, testClip, testProject } from '../document/testing.ts';
import type { EffectSegment, EffectTrack, PresetId, TimeRange } from '../records/effects.ts';
import type { Layer, Track } from '../records/project.ts';
import { normalizeEffectSegments } from './effect-segments.ts';
import {
  bindEffectTracks,
  legacyTransitionSegments,
  normalizeEffectTracks,
  separateOverlappingEffects,
} from './effect-tracks.ts';
import { normalizeEffect } from './effects.ts';
import { constrainLaneRange, createLaneRange, laneDropRange, nextLaneRange } from './lane-room.ts';

/**
 * A null end leaves the range open, so that it runs to the end of its clip once bound.
 */
type Place = [start: number, end: number | null, clipId?: string, preset?: PresetId];

/** A lane whose ranges are called a, b, c and so on. */
function lane(id: string, ...places: Place[]): EffectTrack {
  // The letters start again at `a` in every lane, so ranges of different lanes share ids. That
  // matters for the separation, which refuses to put one id on a lane twice.
  const ranges = places.map(([start, end, clipId, preset = 'float'], i) => ({
    id: String.fromCharCode(97 + i),
    ...(clipId && { clipId }),
    start,
    end,
    effect: preset,
  }));
  // Passing the ranges through the normaliser fills in what the binding reads, such as `enabled`
  // and the full effect behind a preset name.
  return { id, name: id, effects: normalizeEffectSegments(ranges) };
}

const clip = (id: string, start: number, end: number | null): Layer =>
  testProject([testClip(id, { trackId: 't', timing: { start, end } })]).layers[0]!;
const track = (...effectTracks: EffectTrack[]): Track => ({ id: 't', name: 't', effectTracks });
const times = (ranges: readonly EffectSegment[]) => ranges.map(({ id, start, end }) => [id, start, end]);

// A null `visible` is refused although a missing one is fine, since only undefined counts as not
// given.
it.each<[unknown, string]>([
  [{}, '최대 16개입니다.'],
  [Array.from({ length: 17 }, (_, i) => ({ id: `l${i}` })), '최대 16개입니다.'],
  [[{ id: 'a' }, { id: 'a' }], '효과 트랙 ID 오류'],
  [[{ id: 'a', visible: null }], '효과 트랙 표시 설정 오류'],
])('refuses the lanes %j', (value, message) => {
  expect(() => normalizeEffectTracks(value)).toThrow(message);
});

it('names lanes by their position', () => {
  expect(
    normalizeEffectTracks([
      { id: 'a', name: 'Mine' },
      { id: 'b', visible: false },
    ]),
  ).toMatchObject([
    { id: 'a', name: 'Mine', effects: [] },
    { id: 'b', visible: false, autoName: { key: 'effects', args: [2] }, effects: [] },
  ]);
});

it('binds ranges to the clips of their track', () => {
  const tracks = [
    track(lane('l', [1, 4], [5, 7, 'b'], [0, null, 'gone'], [8, 9]), lane('m', [0, null, 'b'])),
  ];
  const clips = [clip('a', 0, 3), clip('b', 3, 8)];
  // The range from 1 to 4 covers 2 s of clip a and 1 s of b, so it goes to a and is cut at 3. The
  // one from 8 to 9 covers no clip and is dropped, as is the one whose clip doesn't exist.
  bindEffectTracks(tracks, clips, 10, 30);
  const [first, second] = tracks[0]!.effectTracks!;
  expect(first!.effects.map(({ clipId }) => clipId)).toEqual(['a', 'b']);
  expect(times(first!.effects)).toEqual([
    ['a', 1, 3],
    ['b', 5, 7],
  ]);
  expect(times(second!.effects)).toEqual([['a', 3, 8]]);

  // The clips have moved since the last binding: b by 2 s, and a range without its clip's old place stays.
  const moved = [clip('a', 0, 3), clip('b', 5, 10)];
  // Clip b started at 3 and now starts at 5, so its range moves by 2 s, from 5–7 to 7–9. Clip a is
  // missing from the map and counts as unmoved.
  bindEffectTracks(tracks, moved, 10, 30, new Map([['b', { start: 3 }]]));
  expect(times(first!.effects)).toEqual([
    ['a', 1, 3],
    ['b', 7, 9],
  ]);
});

it('leaves a part of a motion on the last frame when it would begin behind the end', () => {
  const cut = lane('l', [7, null, 'a']);
  cut.effects[0]!.motion = { before: 1, after: 1 };
  // The open end becomes 5, before the start at 7, so the part has no length to keep. It is
  // confined to one frame instead, which lasts 0.1 s at 10 frames per second.
  bindEffectTracks([track(cut)], [clip('a', 0, null)], 5, 10);
  expect(times(cut.effects)).toEqual([['a', 4.9, 5]]);
});

it('ties entries and exits to the ends of their clip', () => {
  const tracks = [
    track(lane('l', [2, 3, 'a', 'enter'], [4, 5, 'a', 'exit']), lane('m', [0, 60, 'a', 'enter'])),
    { ...track(lane('n', [0, 1, 'early', 'enter'])), id: 'u' },
  ];
  const early = {
    ...clip('early', 0, 3),
    trackId: 'u',
    timing: { start: -2, end: 3, preRoll: true as const },
  };
  // An entry keeps its length and moves to the start of its clip, 2–3 to 1–2, and an exit moves to
  // the end. The entry of 60 s fills its clip from 1 to 8. The early clip begins at -2, so its
  // entry does too and has to carry `preRoll`.
  bindEffectTracks(tracks, [clip('a', 1, 8), early], 10, 30);
  expect(tracks.flatMap(({ effectTracks }) => effectTracks!.map(({ effects }) => times(effects)))).toEqual([
    [
      ['a', 1, 2],
      ['b', 7, 8],
    ],
    [['a', 1, 8]],
    [['a', -2, -1]],
  ]);
  expect(tracks[1]!.effectTracks![0]!.effects[0]!.preRoll).toBe(true);
});

it('keeps the length of a fade whose clip was shortened without it', () => {
  const tracks = [track(lane('l', [0, 0.5, 'a', 'enter'], [9.5, 10, 'a', 'exit']))];
  // Both ranges now lie wholly outside the clip, which runs from 2 to 6. They are anchored to its
  // ends before anything confines them, so both stay 0.5 s long.
  bindEffectTracks(tracks, [clip('a', 2, 6)], 10, 30);
  expect(times(tracks[0]!.effectTracks![0]!.effects)).toEqual([
    ['a', 2, 2.5],
    ['b', 5.5, 6],
  ]);
});

it('moves overlapping ranges to other lanes, the later start first to go', () => {
  const tracks = [track(lane('l', [2, 4], [0, 3], [3, 5]), lane('m', [6, 7]))];
  // By start the order is b, a, c. First b is accepted, a overlaps it and has to go, and c may
  // stay because it begins at 3, just where b ends.
  separateOverlappingEffects(tracks, { durationInFrames: 300, fps: 30 });
  const lanes = tracks[0]!.effectTracks!;
  expect(lanes.map(({ id, effects }) => [id, ...times(effects)])).toEqual([
    ['l', ['b', 0, 3], ['c', 3, 5]],
    // The other lane has a range with the same id, which one lane can't hold twice.
    ['m', ['a', 6, 7]],
    ['fx-separated-3', ['a', 2, 4]],
  ]);
  expect(lanes[2]!.autoName).toMatchObject({ key: 'effects', args: [3] });
});

it('keeps the effects of clips that only meet on one lane, as they do after a change of the frame rate', () => {
  // Clip a ends 0.4 of a frame after clip b begins. Such a sliver must not count as an overlap, or
  // the binding would add a second lane.
  const end = 42.4 / 24;
  const clips = [clip('a', 0, end), clip('b', 42 / 24, 4)];
  const tracks = [track(lane('l', [0, end, 'a'], [42 / 24, 4, 'b']))];
  bindEffectTracks(tracks, clips, 10, 24);
  expect(tracks[0]!.effectTracks).toHaveLength(1);
  // The new entry begins with clip b itself, not at the slightly later end of the range before it.
  const entry = createLaneRange(lane('l', [0, end, 'a']), clips[1]!, 10, 24, 'enter');
  expect(entry).toMatchObject({ start: 42 / 24 });
});

it('neither shows a hidden range nor hides another one where it moves them', () => {
  const hidden = { ...lane('h', [0, 3], [1, 4]), visible: false };
  const tracks = [track(hidden, lane('l', [0, 3], [1, 4]), lane('m'))];
  // The hidden lane has no other hidden one to give its range to, so a fourth lane is added,
  // hidden as well. The visible lane finds room on the empty `m`.
  separateOverlappingEffects(tracks, { durationInFrames: 300, fps: 30 });
  expect(tracks[0]!.effectTracks).toMatchObject([
    { id: 'h', effects: [{ id: 'a' }] },
    { id: 'l', effects: [{ id: 'a' }] },
    { id: 'm', effects: [{ id: 'b' }] },
    { id: 'fx-separated-4', visible: false, effects: [{ id: 'b' }] },
  ]);
});

it('changes nothing when there is no lane left', () => {
  // Every lane holds both ids, so a range that has to leave finds no lane to take it, and 16 lanes
  // is the limit for adding one.
  const tracks = [track(...Array.from({ length: 16 }, (_, i) => lane(`l${i}`, [0, 2], [1, 3])))];
  // The lanes are changed in place, so only a deep copy can show that the failed calls wrote
  // nothing.
  const before = structuredClone(tracks);
  expect(() => separateOverlappingEffects(tracks, { durationInFrames: 300, fps: 30 })).toThrow(
    '공간이 부족합니다.',
  );
  // Binding cuts the second range to 1–2.5, which still overlaps the first. The plan fails before
  // it is written, so neither the cut nor the clip ids reach the lanes.
  expect(() => bindEffectTracks(tracks, [clip('a', 0, 2.5)], 10, 30)).toThrow('공간이 부족합니다.');
  expect(tracks).toEqual(before);
});

it('binds random lanes so that reading them again changes nothing', () => {
  const random = randomSource(7);
  for (let round = 0; round < 60; round++) {
    const fps = random.pick([24, 25, 30, 60]);
    // Clip edges between frames are the hard case: entries and exits end up beside them.
    const time = () => Math.round(random.next() * 40) / 8;
    const range = (id: string) => {
      const start = time();
      const preset = random.pick(['enter', 'exit', 'float', 'blur']);
      // The extra 0.1 s keeps a range from being empty when the random length is 0.
      return { id, start, end: start + 0.1 + time(), effect: preset };
    };
    const lanes = Array.from({ length: 4 }, (_, i) => ({ id: `l${i}`, effects: ['a', 'b', 'c'].map(range) }));
    // The clips meet at 2.3125 s, which falls between two frames at all four rates, for example at
    // frame 55.5 with 24 per second.
    const clips = [
      testClip('x', { trackId: 't', timing: { start: 0.125, end: 2.3125 } }),
      testClip('y', { trackId: 't', timing: { start: 2.3125, end: 2.4375 + time() } }),
    ];
    // There is no expectation in the loop: a round fails when reading the project throws.
    testProject(clips, { fps, tracks: [{ id: 't', name: 't', effectTracks: lanes }] as unknown as Track[] });
  }
});

it('finds room for new and dropped ranges', () => {
  const own = clip('a', 0, 5);
  const busy = lane('l', [0, 1], [2, 2.5], [3, 4]);
  const place = (range: TimeRange | null) => range && [range.start, range.end];
  // The lane is free from 1 to 2, from 2.5 to 3 and from 4 to 5, and the places found below lie in
  // these gaps.
  expect(place(nextLaneRange(busy, own, 10, 10))).toEqual([1, 2]);
  expect(place(nextLaneRange(busy, own, 10, 10, 1, 2.2))).toEqual([2.5, 3]);
  expect(place(nextLaneRange(busy, own, 10, 10, 3, 9))).toEqual([1, 2]);
  expect(nextLaneRange(lane('l', [0, 5]), own, 10, 10)).toBeNull();

  const dropped = (start: number, length: number, preset: PresetId = 'float') =>
    place(laneDropRange(busy, own, { id: 'new', start, end: start + length, effect: { preset } }, 10, 10));
  // A range of 1 s dropped on the busy 2–3 moves to the gap before it. One of 1.5 s is longer than
  // the widest gap and gets null, and one dropped behind the clip ends up in the last gap.
  expect([dropped(2, 1), dropped(2.6, 0.5), dropped(3.2, 1.5), dropped(9, 1)]).toEqual([
    [1, 2],
    [2.5, 3],
    null,
    [4, 5],
  ]);
  // An entry has to begin with the clip, where 0–1 is taken, so there is no place for it. An exit
  // goes to the free last second wherever it was dropped.
  expect([dropped(2, 1, 'enter'), dropped(0, 1, 'exit')]).toEqual([null, [4, 5]]);
  expect(place(createLaneRange(busy, own, 10, 10, 'exit'))).toEqual([4, 5]);
});

it('keeps a dragged range between its neighbours', () => {
  const busy = lane('l', [0, 1], [2, 3], [4, 5]);
  const own = clip('a', 0, 6);
  const [entry, middle, exit] = busy.effects as [EffectSegment, EffectSegment, EffectSegment];
  const drag = (start: number, end: number, edge?: 'start' | 'end', range = middle) => {
    const place = constrainLaneRange({ start, end }, own, busy, range, 10, 10, edge);
    return place && [place.start, place.end];
  };
  // The middle range can move between 1 and 4, where its neighbours end and begin. Moved as a
  // whole it keeps its length of 1 s; dragging its end to before its start leaves one frame, 0.1
  // s.
  expect([drag(0, 1), drag(9, 10), drag(0, 3, 'start'), drag(2, 1, 'end')]).toEqual([
    [1, 2],
    [3, 4],
    [1, 3],
    [2, 2.1],
  ]);
  // These are the very objects the lane holds, so the lane sees the new presets too.
  entry.effect.preset = 'enter';
  exit.effect.preset = 'exit';
  // The start of an entry stays at 0 whatever is asked for. Its end stops at 2, where the middle
  // range begins.
  expect([drag(1, 9, 'end', entry), drag(1, 2, undefined, entry)]).toEqual([
    [0, 2],
    [0, 1],
  ]);
  // An exit mirrors this: its end is held at the clip's end, 6, and its start stops at 3.
  expect([drag(0, 5, 'start', exit), drag(4, 9, 'end', exit)]).toEqual([
    [3, 6],
    [4, 6],
  ]);
});

it('turns the entry and exit settings of older clips into ranges', () => {
  const own = {
    timing: { start: 1, end: 1.5 },
    effect: normalizeEffect({
      startAnimation: 'slide',
      endAnimation: 'fade',
      endCurve: 'smooth',
      strength: 2,
    }),
  };
  // The clip lasts 15 frames, of which one is kept back. The two sides want equally much and
  // together more than the 14 left, so each gets 7.
  const [entry, exit, ...rest] = legacyTransitionSegments(own, 30);
  expect(rest).toEqual([]);
  expect(entry!.end).toBeCloseTo(1 + 7 / 30, 9);
  expect(exit!.start).toBeCloseTo(1.5 - 7 / 30, 9);
  expect([entry!.effect, exit!.effect]).toEqual([
    { preset: 'enter', strength: 2, transitionMotion: 'slide', transitionFade: true, curve: 'linear' },
    { preset: 'exit', strength: 2, transitionMotion: 'fade', transitionFade: true, curve: 'smooth' },
  ]);
  // A clip of one frame leaves no room, both lengths shrink to 0, and ranges without a length are
  // left out.
  expect(legacyTransitionSegments({ ...own, timing: { start: 0, end: 1 / 30 } }, 30)).toEqual([]);
});
