/*
 * Covers the path of a time through the range fields: from seconds to the shown unit, from a typed
 * number back to seconds, and from there to a range that fits its surroundings. The range
 * functions return a new range and leave the document as it is, so several typed values can be
 * tried on one project.
 */
import { beforeEach, expect, test } from 'vitest';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import type { EffectSegment, PresetId } from '#core/records/effects.ts';
import { session } from '../../session/session.ts';
import { clip, layer, openProject, track } from '../../session/testing.ts';
import { rangeToEnd, typedClipRange, typedEffectRange } from './range-edits.ts';
import { setRangeUnit, shownTime, typedTime } from './range-time.ts';
import { clipTimes, layerEndText, rangeChoices, rangeStates, timingStates } from './range-values.ts';

// The unit outlives a test, and the first one leaves it at frames.
beforeEach(() => setRangeUnit('seconds'));

function effect(id: string, preset: PresetId, start: number, end: number): EffectSegment {
  return { id, clipId: 'a', start, end, enabled: true, effect: presetEffect(preset) };
}

test('times are shown and typed in the chosen unit', () => {
  openProject([clip('a', 1, 3)]);
  expect(timingStates(layer('a'))).toMatchObject({ layerStart: { value: 1 }, layerDuration: { value: 2 } });
  expect(shownTime(1 / 3)).toBe(0.333);
  setRangeUnit('frames');
  expect(timingStates(layer('a'))).toMatchObject({ layerStart: { value: 30 }, layerDuration: { value: 60 } });
  // At 30 frames a second, 45 / 30 = 1.5 seconds.
  expect(typedTime(45)).toBe(1.5);
  expect(layerEndText({ start: 0, end: 1.5 })).toBe(
    '0.00초(0프레임)부터 1.50초(45프레임) 동안 · 1.50초(45프레임)에 끝납니다.',
  );
});

test("a member's times are those of its group's clock", () => {
  openProject([
    clip('group', 10, 20, { group: true, groupSpeed: 2, groupOrigin: 10, trackId: 'group' }),
    clip('a', 12, 13, { groupId: 'group', trackId: 'inner' }),
  ]);
  // The group starts at 10 and runs at double speed: (12 - 10) * 2 = 4 for the start and (13 - 12)
  // * 2 = 2 for the length.
  expect(clipTimes(layer('a'))).toEqual({ start: 4, length: 2 });
});

test('a typed clip range stays in the gap in which it was when the typing began', () => {
  openProject([clip('a', 0, 2), clip('b', 6, 8, { trackId: 'a' })]);
  const [a] = [layer('a')];
  const origin = { start: 0, end: 2 };
  const typed = (field: 'start' | 'length', seconds: number) =>
    typedClipRange(session.state, a, origin, field, seconds);
  expect(typed('start', 3)).toEqual({ start: 3, end: 5 });
  // The clip keeps its length of 2 and is pushed back until it ends where the next one starts, at
  // 6.
  expect(typed('start', 50)).toEqual({ start: 4, end: 6 });
  // The same number gives the same range after the far one, since `origin` is still the range from
  // before the typing.
  expect(typed('start', 3)).toEqual({ start: 3, end: 5 });
  expect(typed('length', 50)).toEqual({ start: 0, end: 6 });
  // A length of 0 becomes one frame.
  expect(typed('length', 0)).toEqual({ start: 0, end: 1 / 30 });
});

test('an effect range stays inside its clip and between its neighbours; an exit at the end', () => {
  openProject([clip('a', 0, 8)], {
    tracks: [
      {
        id: 'a',
        name: 'a',
        effectTracks: [
          {
            id: 'lane',
            name: 'lane',
            effects: [effect('zoom', 'zoom', 1, 2), effect('out', 'exit', 7, 8)],
          },
        ],
      },
    ],
  });
  const lane = track('a').effectTracks![0]!;
  const [zoom, out] = lane.effects as [EffectSegment, EffectSegment];
  const typed = (range: EffectSegment, field: 'start' | 'length', seconds: number) =>
    typedEffectRange(session.state, layer('a'), lane, range, field, seconds);
  expect(typed(zoom, 'start', 4)).toEqual({ start: 4, end: 5 });
  // The exit begins at 7, so a zoom of length 1 can start at 6 at the latest.
  expect(typed(zoom, 'start', 7.5)).toEqual({ start: 6, end: 7 });
  expect(typed(zoom, 'length', 9)).toEqual({ start: 1, end: 7 });
  // The end of an exit stays at 8, so a length of 2 moves its start to 8 - 2 = 6.
  expect(typed(out, 'length', 2)).toEqual({ start: 6, end: 8 });
  expect(typed(out, 'start', 7.5)).toEqual({ start: 7.5, end: 8 });
  // Asked to reach the clip's end at 8, the zoom stops at its neighbour.
  expect(rangeToEnd(session.state, layer('a'), lane, zoom, 8)).toEqual({ start: 1, end: 7 });

  expect(rangeChoices(lane).map(({ text }) => text)).toEqual(['1 · 스케일', '2 · 트랜지션 아웃']);
  // An exit already reaches the clip's end, so the box is ticked and cannot be changed.
  expect(rangeStates(out, layer('a'))).toMatchObject({
    effectStart: { value: 7, min: 0, max: 8, disabled: false },
    effectToEnd: { checked: true, disabled: true },
  });
  expect(rangeStates(null, layer('a')).removeEffect).toEqual({ disabled: true });
});
