/*
 * Pins down how loosely typed effect ranges become checked ones, how they are placed on frames,
 * matched to clips, confined and dragged. Input errors are expected as Korean messages, since the
 * checks pass their text through t. The clip lookup takes ranges from two sources, a clip's own
 * list and the lanes of its track, and their order matters. The drag cases mostly use 10 s at 10
 * fps, so one frame is 0.1 s and results can be worked out by hand.
 */
import { expect, it } from 'vitest';
import { MAX_SECONDS } from '../base/limits.ts';
import { withProjectIndex } from '../clips/project-index.ts';
import type { EffectSegment } from '../records/effects.ts';
import type { Track } from '../records/project.ts';
import { normalizeEffectSegments } from './effect-segments.ts';
import { normalizeEffect } from './effects.ts';
import {
  constrainEffectRange,
  dragTimeRange,
  effectsForLayer,
  gridDelta,
  normalizeTimeRange,
  rangeFrames,
  snapTimeDelta,
} from './time-range.ts';

it('reads ranges, and a start before zero only where it is allowed', () => {
  expect(normalizeTimeRange()).toEqual({ start: 0, end: null });
  // The end may equal MAX_SECONDS while the start must stay below it, and the unknown key x is
  // dropped.
  expect(normalizeTimeRange({ start: -2, end: MAX_SECONDS, preRoll: true, x: 1 })).toEqual({
    start: -2,
    end: MAX_SECONDS,
    preRoll: true,
  });
  expect(() => normalizeTimeRange(null)).toThrow('적용 구간 형식 오류');
  // A preRoll other than true leaves the lower limit at 0, so 'yes' doesn't excuse -1.
  for (const range of [
    { start: -1, preRoll: 'yes' },
    { start: MAX_SECONDS },
    { start: 1, end: 1 },
    { end: Number.NaN },
  ]) {
    expect(() => normalizeTimeRange(range)).toThrow('적용 구간은 0초 이상');
  }
});

// Missing ids are filled in by position: in the fourth row the second entry becomes effect-2 and
// collides with the given one.
it.each<[unknown, string]>([
  [{}, '최대 16개'],
  [Array.from({ length: 17 }, () => ({})), '최대 16개'],
  [[null], '효과 구간 오류'],
  [[{ id: 'effect-2' }, {}], '효과 구간 ID 오류'],
  [[{ enabled: 1 }], '효과 표시 설정 오류'],
  [[{ clipId: '' }], '효과 클립 ID 오류'],
  [[{ effect: 'unknown' }], '알 수 없는 이미지 효과'],
])('refuses the effect ranges %j', (list, message) => {
  expect(() => normalizeEffectSegments(list)).toThrow(message);
});

it('completes effect ranges', () => {
  // Comparing the JSON text also fixes the key order, and shows that '__proto__' stays a plain
  // string value.
  const [first, second] = normalizeEffectSegments([{ end: 2, clipId: '__proto__' }, { effect: 'float' }]);
  expect(JSON.stringify(first)).toBe(
    '{"id":"effect-1","clipId":"__proto__","start":0,"end":2,"effect":{"preset":"none","strength":1,"speed":1,"fade":0.35},"enabled":true}',
  );
  expect(second).toMatchObject({ id: 'effect-2', end: null, effect: { preset: 'float' } });
});

// At 30 fps, 1/60 s is frame 0.5 and rounds up to 1. A start past the project's end keeps its
// frame, 600, but its duration stops at 0.
it.each([
  [
    { start: 1 / 60, end: 100 },
    { start: 1, end: 300, duration: 299 },
  ],
  [{}, { start: 0, end: 300, duration: 300 }],
  [{ start: 20 }, { start: 600, end: 300, duration: 0 }],
  [
    { start: -1, end: 1, preRoll: true },
    { start: -30, end: 30, duration: 60 },
  ],
])('puts %j on frames of a project of 10 s', (range, frames) => {
  expect(rangeFrames(range, 300, 30)).toEqual(frames);
});

/**
 * Without a clipId the key is left out, and on a lane the range then counts for whichever clip of
 * the track is asked about.
 */
const segment = (id: string, clipId?: string): EffectSegment => ({
  id,
  ...(clipId && { clipId }),
  start: 0,
  end: 1,
  effect: normalizeEffect('float'),
  enabled: true,
});

it('finds the ranges of a clip on its own list and on the shown lanes of its track', () => {
  const lane = (visible: boolean, ...effects: EffectSegment[]) => ({
    id: 'lane',
    name: '',
    visible,
    effects,
  });
  const tracks: Track[] = [
    { id: 't', name: '', effectTracks: [lane(true, segment('a', 'a'), segment('b', 'b'), segment('all'))] },
    { id: 'hidden', name: '', effectTracks: [lane(false, segment('h', 'c'))] },
    { id: 'bare', name: '', effectTracks: [] },
  ];
  const ids = (clip: Parameters<typeof effectsForLayer>[0]) =>
    effectsForLayer(clip, tracks)?.map(({ id }) => id);
  // Own ranges come before those of the lanes; 'b' drops out because it names another clip.
  expect(ids({ id: 'a', trackId: 't', effects: [segment('own')] })).toEqual(['own', 'a', 'all']);
  // A clip without a trackId is looked up under its own id, so this one finds the hidden lane and
  // gets an empty list, not undefined.
  expect(ids({ id: 'hidden' })).toEqual([]);
  expect(ids({ id: 'bare' })).toBeUndefined();
  expect(ids({ id: 'bare', effects: [] })).toEqual([]);

  const clip = { id: 'a', trackId: 't' };
  // The lookup is keyed by the clip object, so both calls need the same one. Outside a pass each
  // call would build a new array here.
  withProjectIndex(() => expect(effectsForLayer(clip, tracks)).toBe(effectsForLayer(clip, tracks)));
});

it('confines a range to its clip', () => {
  const clip = { timing: { start: 2, end: 5 } };
  const confine = (start: number, end: number | null, edge?: 'move') => {
    const range = constrainEffectRange({ start, end }, clip, 10, 10, edge);
    return range && [range.start, range.end];
  };
  expect(confine(0, null)).toEqual([2, 5]);
  expect(confine(4, 7)).toEqual([4, 5]);
  // The length of 2 s is kept, so the start goes back to 5 - 2 = 3.
  expect(confine(4, 6, 'move')).toEqual([3, 5]);
  // The start is held one frame before the clip's end, at 4.9.
  expect(confine(9, 10)).toEqual([4.9, 5]);
  expect(constrainEffectRange({ start: 0, end: 1 }, { timing: { start: 2, end: 2.05 } }, 10, 10)).toBeNull();
  const early = { timing: { start: -2, end: 5, preRoll: true as const } };
  expect(constrainEffectRange({ start: -9, end: 1 }, early, 10, 10)).toEqual({
    start: -2,
    end: 1,
    preRoll: true,
  });
});

it('drags by whole frames, onto targets and onto a grid', () => {
  const range = { start: 1, end: 2 };
  // Frame 10 would go to 60, but stops at 19, one before the end at 20.
  expect(dragTimeRange(range, 'start', 5, 10, 10)).toEqual({ start: 1.9, end: 2 });
  expect(dragTimeRange({ start: 1, end: null }, 'start', 1, 10, 10)).toEqual({ start: 2, end: null });
  expect(dragTimeRange(range, 'end', 50, 10, 10)).toEqual({ start: 1, end: 10 });
  expect(dragTimeRange(range, 'move', 50, 10, 10)).toEqual({ start: 9, end: 10 });
  const early = { start: -1, end: 2, preRoll: true };
  expect(dragTimeRange(early, 'move', 0.5, 10, 10)).toEqual({ start: -0.5, end: 2.5, preRoll: true });
  expect(dragTimeRange(early, 'end', -5, 10, 10)).toEqual({ start: -1, end: -0.9, preRoll: true });

  // Both edges come equally near: the start and the first target win.
  expect(snapTimeDelta(range, 'move', 0, [1.25, 0.75, 2.25], 0.5, 10).target).toBe(1.25);
  expect(snapTimeDelta(range, 'start', 0, [2], 0.2, 10)).toEqual({ delta: 0, target: null });
  // An open end counts as 10 s: the drag brings it to 9.75, and the target lies another 0.25 back.
  expect(snapTimeDelta({ start: 1, end: null }, 'end', -0.25, [9.5], 0.5, 10)).toEqual({
    delta: -0.5,
    target: 9.5,
  });

  // 1.25 s is 2.5 steps, which rounds to 3: the start lands on 1.5, a drag of 1.25.
  expect(gridDelta({ start: 0.25, end: 2 }, 'move', 1, 0.5, 10)).toBe(1.25);
  expect(gridDelta({ start: 0, end: null }, 'end', -0.7, 1, 10)).toBe(-1);
  expect(gridDelta(range, 'move', 0.3, 0, 10)).toBe(0.3);
});
