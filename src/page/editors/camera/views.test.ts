/*
 * Checks how camera ranges read, write and snap their views, against a small project with two
 * ranges on one clip. The helper open builds that project, puts the playhead on the first frame of
 * the second range and returns its camera. Tests then move session.frame by hand, because keys are
 * written at the playhead. At 30 frames per second the tested range covers frames 30 to 59, so a
 * key's t counts in steps of 1/29.
 */
import { expect, test } from 'vitest';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import type { Effect, FrameZoomView } from '#core/records/effects.ts';
import { session } from '../../session/session.ts';
import { clip, openProject, track } from '../../session/testing.ts';
import {
  alignedView,
  animate,
  type CameraRange,
  cameraRange,
  enterKeys,
  resetKey,
  snapPan,
  snapZoom,
  viewAt,
  viewsOf,
  writeView,
} from './views.ts';

/** A camera range from 1 s to 2 s, behind one that leaves the picture at 300 %. */
function open(effect: Partial<Effect>): CameraRange {
  const range = (id: string, start: number, more: Partial<Effect>) => ({
    ...{ id, clipId: 'a', start, end: start + 1, enabled: true },
    effect: { ...presetEffect('frameZoom'), ...more },
  });
  // The first range holds its zoom of 3 after it ends, which is what the second inherits as long
  // as it has no start of its own.
  const effects = [range('before', 0, { viewToZoom: 3, viewHold: true }), range('view', 1, effect)];
  openProject([clip('a', 0, 4)], {
    tracks: [{ id: 'a', name: 'a', effectTracks: [{ id: 'lane', name: 'lane', effects }] }],
  });
  session.frame = 30;
  return cameraRange(track('a').effectTracks![0]!.effects[1]!)!;
}

const view = (zoom: number, x = 0.5, y = 0.5): FrameZoomView => ({ zoom, x, y });

test('a range starts from the view that the ranges before it leave, until it has a start of its own', () => {
  const camera = open({ viewInstant: false });
  expect(viewsOf(camera)).toEqual({ from: view(3), to: view(1.5) });
  animate(camera, true);
  expect(viewsOf(camera).from).toEqual(view(1));
  // Values are clamped and rounded on the way in: 0.01 rises to 0.1, 9 falls to 2 and a third
  // keeps four decimals.
  writeView(camera, 'from', view(0.01, 9, 1 / 3));
  expect(viewsOf(camera).from).toEqual(view(0.1, 2, 0.3333));
});

test('keys take over what the simple views showed, and are written at the playhead', () => {
  const camera = open({ viewInstant: false, viewFromZoom: 1, viewToZoom: 2 });
  enterKeys(camera.range);
  expect([30, 59].map((frame) => viewAt(camera, frame).zoom)).toEqual([1, 2]);
  session.frame = 45;
  writeView(camera, 'key', view(4));
  session.frame = 59;
  resetKey(camera);
  // Frame 45 is step 15 of 29 and gets a new key. Frame 59 already has the key at t 1, so the
  // reset replaces it and adds no fourth.
  expect(camera.range.effect.viewKeys).toEqual([
    { t: 0, ...view(1) },
    { t: 15 / 29, ...view(4) },
    { t: 1, ...view(1) },
  ]);
});

test('keys of a single frame take over its end', () => {
  const { range } = open({ viewInstant: false, viewFromZoom: 1, viewToZoom: 2 });
  range.end = range.start + 1 / 30;
  // The camera is made anew at each call, since its start and end are worked out once, when it is
  // created.
  const shown = () => viewAt(cameraRange(range)!, 30);
  expect(shown().zoom).toBe(2);
  enterKeys(range);
  expect(shown().zoom).toBe(2);
});

test('a key between two frames, as in a range that was resized, is changed where it shows', () => {
  const camera = open({ viewKeys: [{ t: 0.5, ...view(2) }] });
  session.frame = 45;
  writeView(camera, 'key', view(4));
  // The old key lies at step 14.5, and the playhead at step 15. The key is moved onto that frame
  // instead of gaining a neighbour.
  expect(camera.range.effect.viewKeys).toEqual([{ t: 15 / 29, ...view(4) }]);
});

test('a range that is full of keys changes those that it has, and takes no more', () => {
  // The last key is at t 0.63, far from frame 59 at t 1, so writing there would need a 65th key.
  // Frame 30 falls on the key at t 0.
  const viewKeys = Array.from({ length: 64 }, (_, index) => ({ t: index / 100, ...view(2) }));
  const camera = open({ viewControl: 'keys', viewKeys });
  session.frame = 59;
  writeView(camera, 'key', view(5));
  expect(camera.range.effect.viewKeys).toEqual(viewKeys);
  session.frame = 30;
  writeView(camera, 'key', view(5));
  expect(camera.range.effect.viewKeys!.map(({ zoom }) => zoom)).toEqual([5, ...Array(63).fill(2)]);
});

test('the picture clicks onto the middle and the edges of its frame, within ten screen pixels', () => {
  const frame = { width: 1000, height: 500 };
  const snapped = (from: FrameZoomView) => snapPan(from, frame).view;
  // Ten pixels are 0.01 of the width but 0.02 of the height: x is off by 0.009 and snaps, y by
  // 0.021 and doesn't.
  expect(snapped(view(1, 0.509, 0.521))).toEqual(view(1, 0.5, 0.521));
  // A window half as large as the picture, and one twice as large.
  expect(snapped(view(2, 0.254, 0.741))).toEqual(view(2, 0.25, 0.75));
  // At half size the lines lie at 0, 0.5 and 1, and the reach doubles to 0.02 and 0.04.
  expect(snapped(view(0.5, 0.99, 0.03))).toEqual(view(0.5, 1, 0));
  expect([0.971, 1.02, 1.04].map(snapZoom)).toEqual([1, 1, 1.04]);
  expect(alignedView(view(2), 'right')).toEqual(view(2, 0.75));
  expect(alignedView(view(4, 0, 0), 'top')).toEqual(view(4, 0, 0.125));
});
