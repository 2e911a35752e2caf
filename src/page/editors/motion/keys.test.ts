/*
 * Checks how keys are added, moved onto frames, rescaled and turned back into simple settings.
 * Most tests open a small project through `edit`, add keys through the same panel entry that other
 * editors use, and then read the selected segment again. Others call startKeys and simplifyKeys
 * directly on a keyed range, with no step in the history. The session is shared by all tests, so
 * each one opens its own project and the playhead is reset before it. With 10 frames per second, a
 * moment of 0.1 s is one frame.
 */
import { beforeEach, expect, test } from 'vitest';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { rotationStateAt } from '#core/effects/motion/motion.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import type { Effect, EffectSegment, Keyframe, PresetId } from '#core/records/effects.ts';
import { setZoomSize } from '../../inspector/effect/zoom-effect.ts';
import { commit } from '../../session/history/history.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { panels } from '../../session/panels.ts';
import { pickEffect } from '../../session/selection.ts';
import { findSegment, keyOfSegment } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { clip, openProject } from '../../session/testing.ts';
import { channelsOf } from './channels.ts';
import { editedRange, playheadIn } from './edited-range.ts';
import { provideKeys } from './install.ts';
import { setMode } from './key-panel.ts';
import { keyedRange } from './keyed-range.ts';
import { simplifyKeys, startKeys } from './keys.ts';

/** A clip with one selected effect of 41 frames from the tenth frame on: its keys lie up to 4 s apart. */
function edit(preset: PresetId, fields: Partial<Effect> = {}, more: object = {}, frames = 41): EffectSegment {
  // The given fields win over those of the preset. With 41 frames the range ends at 5.1 s, and its
  // last frame lies (41 - 1) / 10 = 4 s after its first.
  const effect = { ...presetEffect(preset), ...fields };
  const range = { id: 'range', clipId: 'a', start: 1, end: 1 + frames / 10, enabled: true, effect };
  openProject([clip('a', 0, 8, more)], {
    fps: 10,
    durationInFrames: 80,
    tracks: [{ id: 'a', name: 'a', effectTracks: [{ id: 'lane', name: 'lane', effects: [range] }] }],
  });
  // Sets panels.motionEditor, which `add` needs, so `edit` has to run before it.
  provideKeys();
  pickEffect('range');
  return selectedSegment()!;
}

const dimensions = { width: 100, height: 100 };
const shape = normalizeShape({ type: 'rectangle', ...dimensions, fill: '#ff0000' });
/**
 * Leaves out the curves, so that a test compares only times and values.
 */
const pairs = (keys: readonly Keyframe[] | undefined) => keys?.map(({ time, value }) => [time, value]);
/**
 * Looks the entry up with each call, because it doesn't exist yet when the module loads.
 */
const add = (...args: Parameters<NonNullable<typeof panels.motionEditor>['addKeyAt']>) =>
  panels.motionEditor!.addKeyAt(...args);

beforeEach(() => {
  // One test moves the playhead to frame 20, which must not carry over to the next.
  session.frame = 0;
});

test('the first key starts its channel at both ends; one on the same frame is changed', () => {
  const range = edit('zoom', { zoomFrom: 1, zoomTo: 3, curve: 'linear' });
  // No value is given, so the key takes what the effect shows: 1 + (3 - 1) × 1 / 4 = 1.5.
  add(range, 1);
  // At 10 frames per second, 2.04 s belongs to the frame at 2 s.
  add(range, 2.04, 5);
  expect(pairs(selectedSegment()!.effect.animation!.zoom)).toEqual([
    [0, 1],
    [1, 1.5],
    [2, 5],
    [4, 3],
  ]);
  // 1.96 s falls on that same frame, so the 5 becomes a 4 and no fifth key appears.
  add(selectedSegment()!, 1.96, 4);
  expect(pairs(selectedSegment()!.effect.animation!.zoom)![2]).toEqual([2, 4]);
  // Each was a step of its own, after that of the new project.
  expect(session.history).toHaveLength(4);
});

test('keys lie on the scale of a range that was resized since', () => {
  const keys: Keyframe<number>[] = [
    { time: 0, value: 0, curve: 'linear' },
    // It lies between two frames now, and is changed where it shows.
    { time: 2.1, value: 45, curve: 'linear' },
  ];
  // A duration of 8 over a span of 4 s makes each second count double. The key stored at 2.1
  // therefore shows at 1.05 s.
  const range = edit('rotate', { animation: { rotation: keys }, animationDuration: 8 });
  // The moment 1 s is stored as 2, and the neighbour at 2.1 is replaced instead of getting a
  // second key beside it.
  add(range, 1, 90);
  expect(pairs(selectedSegment()!.effect.animation!.rotation)).toEqual([
    [0, 0],
    [2, 90],
  ]);
});

test('a key in a repeating range lands where its moment first plays', () => {
  // Two passes share the 4 s, so 3 s is the middle of the second one. The middle of the motion is
  // stored as 2 on the scale of the keys.
  const range = edit('zoom', { repeat: { mode: 'repeat', count: 2 } });
  add(range, 3, 2);
  expect(pairs(selectedSegment()!.effect.animation!.zoom)).toContainEqual([2, 2]);
});

test('a range of one frame has one key', () => {
  // The span is 0 here, so both ends coincide and the later moment of 3 s lands on the same key at
  // 0. The stored duration is one frame, 0.1 s, rather than 0.
  const range = edit('blur', { blurFrom: 5 }, {}, 1);
  add(range, 0);
  add(selectedSegment()!, 3, 20);
  const { animation, animationDuration } = selectedSegment()!.effect;
  expect([pairs(animation!.blur), animationDuration]).toEqual([[[0, 20]], 0.1]);

  const turn = edit('rotate', { rotateFrom: 0, rotateTo: 90 }, {}, 1);
  startKeys(keyedRange(turn), 'rotation');
  // Frame 10 is the only one of the range. Its single key holds the end value, 90, and not the
  // start value, 0.
  expect(rotationStateAt([turn], 10, 80, 10).angle).toBe(90);
});

test('a full channel takes no further key, but new values', () => {
  const blur = Array.from(
    { length: 256 },
    (_, i): Keyframe<number> => ({ time: i, value: 1, curve: 'linear' }),
  );
  // A duration of 4000 over 4 s puts 1000 units into a second, so all 256 keys lie within the
  // first 0.255 s.
  const range = edit('blur', { animation: { blur }, animationDuration: 4000 });
  add(range, 0.1, 9);
  expect(selectedSegment()!.effect.animation!.blur).toHaveLength(256);
  // The moment 0 already has a key, so its value can change although the channel is full.
  add(selectedSegment()!, 0, 9);
  expect(selectedSegment()!.effect.animation!.blur![0]!.value).toBe(9);
});

test('the keys of a look share their moments, and its other values stay as they are', () => {
  const range = edit('shapeStyle', { shapeFillOpacityFrom: 1, shapeFillOpacityTo: 0 }, { shape, dimensions });
  // Only the stroke opacity is given a value. The other channels must get a key at the same moment
  // with the value they had there.
  add(range, 1, 0.2, false, 'shapeStrokeOpacity');
  const { animation } = selectedSegment()!.effect;
  const at = Object.fromEntries(
    Object.entries(animation!).map(([channel, keys]) => [
      channel,
      keys.find(({ time }) => time === 1)?.value,
    ]),
  );
  // The fill opacity falls from 1 to 0 over 4 s, which leaves 0.75 after 1 s. The colours have no
  // settings of their own and come from the shape.
  expect(at).toEqual({
    shapeFillOpacity: 0.75,
    shapeStrokeOpacity: 0.2,
    shapeFillColor: '#ff0000',
    shapeStrokeColor: shape.stroke,
  });
});

test('a colour whose key lies between two frames stays the same when another value of its look is set', () => {
  const shapeFillColor: Keyframe<string>[] = [
    { time: 0.96, value: '#ff0000', curve: 'linear' },
    { time: 2, value: '#0000ff', curve: 'linear' },
  ];
  // The duration equals the span of 4 s, so stored times are seconds here.
  const more = { animation: { shapeFillColor }, animationDuration: 4 };
  // The nearest frame to 0.96 is the one at 1 s, so the key of the colour moves there. Reading the
  // colour at 1 s instead would mix in about 4 % of blue, as 0.04 / 1.04 of the way has passed.
  add(edit('shapeStyle', more, { shape, dimensions }), 1, 0.2, false, 'shapeStrokeOpacity');
  expect(pairs(selectedSegment()!.effect.animation!.shapeFillColor)).toEqual([
    [1, '#ff0000'],
    [2, '#0000ff'],
  ]);
});

// The last column lists only the fields that matter. An undefined value means that the field must
// not be set once the keys are gone.
test.each<[PresetId, Partial<Effect>, Partial<Effect>]>([
  ['zoom', { zoomFrom: 2, zoomTo: 3 }, { zoomFrom: 2, zoomTo: 3 }],
  ['trail', { trailOpacity: 0.3 }, { trailOpacity: 0.3 }],
  ['move', {}, {}],
  ['shapeStyle', {}, { shapeFillFrom: undefined, shapeStrokeOpacityFrom: 1, shapeStrokeOpacityTo: 1 }],
])('the keys of %s become simple settings again', (preset, fields, expected) => {
  const range = keyedRange(edit(preset, fields, { shape, dimensions }));
  const channels = channelsOf(range.effect, range.clip);
  for (const channel of channels) startKeys(range, channel);
  // Every channel got its keys, so the way back below covers all of them.
  expect(Object.keys(range.effect.animation!)).toHaveLength(channels.length);
  simplifyKeys(range.effect, channels);
  const { animation, animationDuration, ...simple } = range.effect;
  expect([animation, animationDuration]).toEqual([undefined, undefined]);
  // Laying the expected fields over the result changes nothing if they already agree, so other
  // fields of the preset don't have to be listed.
  expect({ ...simple, ...expected }).toEqual(simple);
});

test('the first keys of a second look start from what the one before it leaves', () => {
  // With 11 frames this range ends at 2.1 s, well before the second one starts at 3 s.
  const first = edit(
    'shapeStyle',
    { shapeFillFrom: '#00ff00', shapeFillTo: '#0000ff' },
    { shape, dimensions },
    11,
  );
  const lane = session.state.tracks![0]!.effectTracks![0]!;
  const second = { id: 'second', start: 3, end: 4, enabled: true, effect: presetEffect('shapeStyle') };
  lane.effects.push({ ...second, clipId: 'a' });
  const startOf = (hold?: false) => {
    first.effect.shapeHold = hold;
    // The clone keeps the second effect free of keys, so that the next call starts from its simple
    // settings again.
    const range = keyedRange(structuredClone(lane.effects[1]!));
    for (const channel of ['shapeFillColor', 'shapeFillOpacity'] as const) startKeys(range, channel);
    return Object.values(range.effect.animation!).map((keys) => keys[0]!.value);
  };
  // Without a setting the look holds its last colour, blue. With false the clip is back to the red
  // of its shape, and the second look starts from that.
  expect(startOf()).toEqual(['#0000ff', 1]);
  expect(startOf(false)).toEqual(['#ff0000', 1]);
});

test.each([
  ['zoom', 'zoom', { zoomFrom: 1, zoomTo: 2 }, { zoomTo: 3 }, 2],
  ['rotate', 'rotation', { rotateFrom: 0, rotateTo: 90 }, { rotateTo: 180 }, 90],
] as const)(
  'the first keys of a %s start from what the one before it leaves, which still runs when it begins',
  (preset, channel, first, second, start) => {
    // The edited range starts at 1 s, halfway through the earlier one from 0 to 2 s. The expected
    // start is still the final value of the earlier one, 2 or 90, and not the value halfway.
    const range = edit(preset, second);
    const earlier = {
      ...range,
      id: 'earlier',
      start: 0,
      end: 2,
      effect: { ...presetEffect(preset), ...first },
    };
    session.state.tracks![0]!.effectTracks!.push({ id: 'other', name: 'other', effects: [earlier] });
    const lane = session.state.tracks![0]!.effectTracks![0]!;
    // Hiding the lane of the edited range itself must make no difference to where its keys start.
    for (const visible of [true, false]) {
      lane.visible = visible;
      const keyed = keyedRange(structuredClone(range));
      startKeys(keyed, channel);
      expect(keyed.effect.animation![channel]![0]!.value).toBe(start);
    }
  },
);

test('a size that is given to a zoom with keys is one at the playhead', () => {
  const range = edit('zoom');
  add(range, 0);
  // Frame 20 is 2 s into the timeline and the range begins at 1 s, hence the key at 1.
  session.frame = 20;
  expect(setZoomSize({ zoomTo: 2 })).toBe(true);
  expect(pairs(selectedSegment()!.effect.animation!.zoom)).toContainEqual([1, 2]);

  // Nobody would see one in the time that was cut off.
  Object.assign(selectedSegment()!, { end: 2, motion: { before: 0, after: 3.1 } });
  expect(setZoomSize({ zoomTo: 3 })).toBe(false);
  // The range now shows frames 10 to 19, and frame 20 lies just behind them. The time stays at
  // that of the last shown frame, 0.9 s.
  expect(playheadIn(keyedRange(selectedSegment()!))).toEqual({ time: 0.9, isInside: false });
});

test('all picked effects switch to keys and back, each with its own start and end', () => {
  edit('zoom', { zoomFrom: 1, zoomTo: 3 });
  const other = { ...selectedSegment()!, id: 'other', start: 6, end: 7 };
  other.effect = { ...other.effect, zoomFrom: 2, zoomTo: 5 };
  session.state.tracks![0]!.effectTracks![0]!.effects.push(other);
  commit();
  // Looks the segments up with each call, so the checks read what the project holds after the
  // latest commit.
  const ranges = () => ['range', 'other'].map((id) => findSegment(id)!.seg);
  session.multiEffects = new Set(['range', 'other'].map((id) => keyOfSegment(findSegment(id)!)));
  const switchTo = (mode: string) => {
    // Has to be set for each switch, since setMode resets it to null.
    session.bulkEdit = 'effect';
    setMode(editedRange.record()!, mode);
    commit();
  };
  switchTo('keys');
  // Each effect keeps its own pair of values, although the channel is taken from the edited one
  // alone.
  const values = ranges().map(({ effect }) => effect.animation!.zoom!.map(({ value }) => value));
  expect(values).toEqual([
    [1, 3],
    [2, 5],
  ]);
  switchTo('simple');
  expect(ranges().map(({ effect }) => [effect.animation, effect.zoomFrom, effect.zoomTo])).toEqual([
    [undefined, 1, 3],
    [undefined, 2, 5],
  ]);
});
