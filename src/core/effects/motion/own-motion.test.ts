/*
 * Compares a two-second part of a longer motion with the effect that ownEffect makes of it, frame
 * by frame. Each case supplies a preset, some settings and a reader that turns a frame into one
 * number; a shared helper builds both ranges and reads them over the same frames. The last test
 * checks that the outcome doesn't depend on the part being enabled or listed.
 */
import { expect, test } from 'vitest';
import { testClip } from '../../document/testing.ts';
import type { Effect, EffectSegment, LightSample, PinPose, PresetId } from '../../records/effects.ts';
import { defaultEffect, presetEffect } from '../effect-defaults.ts';
import { normalizeEffect } from '../effects.ts';
import { lightsAt, sampleLayer } from '../sampling.ts';
import { pinKeyAt } from '../warp/pin-deform.ts';
import { viewStateAt } from './frame-zoom.ts';
import { momentOf, motionFrames } from './moment.ts';
import { rotationStateAt, zoomScaleAt } from './motion.ts';
import { ownEffect } from './own-motion.ts';

const FPS = 10;
const FRAMES = 90;

type Read = (range: EffectSegment, frame: number) => number;

/** How far the first pin is pulled. */
function pullAt({ effect, ...range }: EffectSegment, frame: number): number {
  // Poses are placed by fraction of the motion, from 0 to 1, so the time is divided by the span.
  const { time, span } = momentOf(effect, motionFrames(range, FRAMES, FPS), frame, FPS);
  return pinKeyAt(effect.pins![0]!.keys!, time / span).dx;
}

/** What the effect makes of the clip on the frames of the part, before and after that gets settings of its own. */
function shown(preset: PresetId, fields: Partial<Effect>, read: Read) {
  const effect = normalizeEffect({ ...presetEffect(preset), ...fields });
  const whole = { id: 'part', clipId: 'a', start: 3, end: 5, enabled: true, effect };
  const part = { ...whole, motion: { before: 2, after: 4 } };
  // Built on the range without a motion field, so the new effect has to fit these two seconds
  // alone.
  const own = { ...whole, effect: normalizeEffect(ownEffect({}, [part], part, FPS)) };
  // Frames 30 to 49 cover the seconds 3 to 5 at ten frames each; frame 50 is already past the end.
  const frames = Array.from({ length: 20 }, (_, index) => 30 + index);
  return [part, own].map((range) => frames.map((frame) => read(range, frame)));
}

const keys = (...pairs: [time: number, value: number][]) =>
  pairs.map(([time, value]) => ({ time, value, curve: 'linear' as const }));
const view = (t: number, zoom: number) => ({ t, zoom, x: 0.5, y: 0.5 });
const pose = (t: number, dx: number) => ({ t, dx, dy: 0 });
const pin = (...poses: PinPose[]) => ({ id: 'p', u: 0, v: 0, dx: 0, dy: 0, locked: false, keys: poses });

const zoomAt: Read = (range, frame) => zoomScaleAt([range], frame, FRAMES, FPS);
const angleAt: Read = (range, frame) => rotationStateAt([range], frame, FRAMES, FPS).angle;
const viewAt: Read = (range, frame) => viewStateAt([range], frame, FRAMES, FPS).zoom;
const blurAt: Read = (range, frame) =>
  sampleLayer(frame, FRAMES, FPS, testClip('a', { effect: defaultEffect(), effects: [range] })).style.blur!;

const lightAt =
  (read: (light: LightSample) => number): Read =>
  (range, frame) =>
    read(lightsAt([range], frame, FRAMES, FPS)[0]!);
/**
 * Green as 0 to 1: one step of 1/255 is about 0.004 and stays within closeTo's default tolerance
 * of 0.005, two steps do not.
 */
const greenOf = ({ color }: LightSample) => Number.parseInt(color.slice(3, 5), 16) / 255;

const keyed = (channel: 'zoom' | 'rotation', ...pairs: [time: number, value: number][]) => ({
  animation: { [channel]: keys(...pairs) },
  // The range was longer when it got its keys.
  animationDuration: 10,
});

// The return case reads frames 50 to 69, after the part: its own effect has a zoomTo and would
// hold the end scale there without the zoomHold of false that ownEffect adds. The blur case has
// keys for the angle only, so its strength still comes from the start and end settings.
test.each<[string, PresetId, Partial<Effect>, Read]>([
  ['settings', 'zoom', { zoomFrom: 1, zoomTo: 2, curve: 'linear' }, zoomAt],
  ['return', 'zoom', { zoomTo: undefined }, (range, frame) => zoomAt(range, frame + 20)],
  ['keys', 'zoom', keyed('zoom', [0, 1], [2, 3], [4, 1], [9, 4]), zoomAt],
  ['keys behind it', 'rotate', keyed('rotation', [7, 10], [9, 90]), angleAt],
  ['settings beside keys', 'blur', { blurTo: 40, animation: { blurAngle: keys([0, 0], [9, 90]) } }, blurAt],
  ['views', 'frameZoom', { viewKeys: [view(0, 1), view(0.1, 2), view(0.9, 2), view(1, 1)] }, viewAt],
  ['poses', 'pin', { pins: [pin(pose(0, 0), pose(0.1, 1), pose(0.9, 1))] }, pullAt],
  ['direction', 'light', { lightAngleMode: 'ramp' }, lightAt(({ angle }) => angle)],
  ['brightness', 'light', { lightLevelMode: 'ramp' }, lightAt(({ intensity, shade }) => intensity + shade)],
  ['colour', 'light', { lightColorMode: 'ramp' }, lightAt(greenOf)],
])('a part of a longer motion looks as before with its own %s', (_, preset, fields, read) => {
  const [before, after] = shown(preset, fields, read);
  expect(after).toEqual(before!.map((value) => expect.closeTo(value)));
});

test('a part keeps its way also while it is switched off, or its lane hidden', () => {
  const effect = normalizeEffect({ ...presetEffect('zoom'), zoomFrom: 1, zoomTo: 2 });
  const part = { ...{ id: 'part', clipId: 'a', start: 3, end: 5 }, effect, motion: { before: 2, after: 4 } };
  const [on, off] = [true, false].map((enabled) => ({ ...part, enabled })) as [EffectSegment, EffectSegment];
  const own = ownEffect({}, [on], on, FPS);
  expect(own.zoomTo).toBeGreaterThan(own.zoomFrom!);
  // chainAt skips disabled ranges, so reading the given lists as they are would find scale 1 at
  // both ends; ownEffect reads what withRange makes of the list and the part.
  expect([ownEffect({}, [off], off, FPS), ownEffect({}, [], on, FPS)]).toEqual([own, own]);
});
