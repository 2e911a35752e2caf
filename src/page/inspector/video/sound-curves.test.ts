/*
 * Runs the curve edits on one sound clip, 'a', and reads the results back from the project and the
 * undo history. Each test starts from the same three volume points, selects one through curveView
 * and then calls the edit that a key or a control would call. The edits find their target through
 * the active clip, the curve its track shows and that selection, so all three have to be set. The
 * later tests cover what a cut has hidden, selections across an undo, and drags.
 */
import { beforeEach, expect, test } from 'vitest';
import { WAV } from '#core/document/testing.ts';
import type { VideoSettings, VolumeKey } from '#core/records/project.ts';
import { envelopeAt } from '#core/sound/audio-dsp.ts';
import { select } from '../../session/selection.ts';
import { session } from '../../session/session.ts';
import { clip, layer, openProject } from '../../session/testing.ts';
import { curveStates } from './curve-controls.ts';
import {
  clearCurve,
  curveView,
  deleteSelectedPoint,
  nudgeEnvelope,
  selectedPoints,
  setEnvelope,
  setSegmentShape,
  setTrackCurve,
} from './sound-curves.ts';

const sound: VideoSettings = {
  duration: 4,
  fps: 30,
  start: 0,
  end: 4,
  speed: 1,
  loop: false,
  muted: false,
  volume: 1,
  hasAudio: true,
};

/**
 * Read anew on each call, because setEnvelope replaces the clip's video settings and an array kept
 * from before would be out of date.
 */
const points = () => layer('a').video!.volumeKeys ?? [];

function choose(index: number, segment = false): void {
  curveView.selection = { clipId: 'a', index, segment };
}

beforeEach(() => {
  const volumeKeys: VolumeKey[] = [
    { time: 0, volume: 1 },
    { time: 1, volume: 0 },
    { time: 1.015, volume: 1 },
  ];
  openProject([clip('a', 0, 4, { src: WAV, video: { ...sound, volumeKeys } })]);
  select('a');
  // Which curve a track shows outlives a test, and the last one leaves the track on pitch. This
  // call also drops a selection that an earlier test left behind.
  setTrackCurve('a', 'volume');
});

// Silence starts half a decibel below the floor, so one step of 0.5 up lands on the floor, a gain
// of 0.01, and one step down stays silent. From volume 1, which is 0 dB, the big step of 3 dB
// gives 1.41254 after rounding to five decimals.
test.each([
  ['raising silence', 1, 'ArrowUp', false, 0.01],
  ['lowering below the floor', 1, 'ArrowDown', false, 0],
  ['raising beyond the top', 0, 'ArrowUp', true, 1.41254],
])('%s', (_, index, key, big, volume) => {
  choose(index);
  expect(nudgeEnvelope(key, big, false)).toBe(true);
  expect(points()[index]!.volume).toBe(volume);
});

test('points keep their distance and stay inside the clip', () => {
  choose(0);
  nudgeEnvelope('ArrowLeft', false, false);
  expect(points()[0]!.time).toBe(0);
  choose(1);
  nudgeEnvelope('ArrowRight', false, false);
  // A whole frame would pass the next point at 1.015, so the move stops 0.01 before it.
  expect(points()[1]!.time).toBe(1.005);
  choose(2);
  for (let press = 0; press < 12; press++) nudgeEnvelope('ArrowRight', true, false);
  expect(points()[2]!.time).toBe(4);
  // Nobody sees the next one any more.
  layer('a').timing!.end = 3;
  choose(1);
  // The point at 4 lies behind the new end and no longer holds this one back, so it may go right
  // up to 3, without a gap.
  for (let press = 0; press < 8; press++) nudgeEnvelope('ArrowRight', true, false);
  expect(points()[1]!.time).toBe(3);
});

test('points that a trim has hidden are not counted', () => {
  const summary = () => curveStates(layer('a')).envelopeSummary;
  expect(summary()).toMatchObject({ text: '볼륨 곡선 3개 지점' });
  layer('a').timing!.end = 1;
  expect(summary()).toMatchObject({ text: '볼륨 곡선 2개 지점' });
});

test('a segment bends by keys and takes a shape', () => {
  choose(0, true);
  nudgeEnvelope('ArrowUp', true, false);
  expect(points()[0]!.bend).toBe(0.25);
  nudgeEnvelope('ArrowDown', true, false);
  // A bend that returns to zero is removed, not stored as 0.
  expect('bend' in points()[0]!).toBe(false);
  setSegmentShape('bend');
  expect(points()[0]!.bend).toBe(0.5);
  setSegmentShape('smooth');
  expect(points()[0]).toEqual({ time: 0, volume: 1, curve: 'smooth' });
  // The last point starts no segment.
  choose(2, true);
  expect(nudgeEnvelope('ArrowUp', false, false)).toBe(false);
});

test('deleting takes the point, clearing all of them, each as one step', () => {
  const steps = session.history.length;
  choose(1);
  expect(deleteSelectedPoint()).toBe(true);
  expect(points()).toHaveLength(2);
  // The first deletion cleared the selection, so this one finds nothing and adds no undo step.
  expect(deleteSelectedPoint()).toBe(false);
  clearCurve();
  expect('volumeKeys' in layer('a').video!).toBe(false);
  expect(session.history).toHaveLength(steps + 2);
});

test('a segment that a cut went through keeps its shape until one of its ends moves', () => {
  const since: VolumeKey = { time: -2, volume: 1, bend: 0.8 };
  const next: VolumeKey = { time: 2, volume: 0.05 };
  const cut: VolumeKey = { time: 0, volume: envelopeAt([since, next], 0, 'volume'), bend: 0.8, since };
  layer('a').video!.volumeKeys = [cut, next, { time: 3, volume: 0.05 }];
  // Point 2 is no end of the segment from 0 to 2, so the bend still leads through the cut and
  // `since` stays.
  choose(2);
  nudgeEnvelope('ArrowUp', false, false);
  expect(points()[0]).toEqual(cut);
  // Raising point 1 by 3 dB moves the end of that segment. The old bend then misses the cut's
  // point, which loses its `since`.
  choose(1);
  nudgeEnvelope('ArrowUp', true, false);
  expect('since' in points()[0]!).toBe(false);
});

test('what a cut has hidden of a curve stays when its first point goes, or another one comes before it', () => {
  const since: VolumeKey = { time: -1, volume: 0.2, bend: 0.5 };
  const earlier: VolumeKey[] = [{ time: -3, volume: 1 }];
  layer('a').video!.volumeKeys = [{ time: 0, volume: 0.4, earlier, since }, ...points().slice(1)];
  choose(0);
  // None of the remaining points knows of the hidden part, so it is taken from the deleted one:
  // `earlier` followed by `since`, handed to the new first point.
  deleteSelectedPoint();
  const hidden = [...earlier, since];
  expect(points().map((point) => point.earlier)).toEqual([hidden, undefined]);
  setEnvelope('a', [{ time: 0.5, volume: 1 }, ...points()]);
  expect(points().map((point) => point.earlier)).toEqual([hidden, undefined, undefined]);
});

test('a selected point stays that one when an undo brings others or takes some, and goes with it', () => {
  const [first, second, third] = points();
  choose(2);
  // This call also stores the list of points in the selection. The next one compares with it to
  // find the third point again, now at index 1.
  expect(selectedPoints()?.selection.index).toBe(2);
  layer('a').video!.volumeKeys = [first!, third!];
  expect(selectedPoints()?.selection.index).toBe(1);
  layer('a').video!.volumeKeys = [first!, second!, { time: 3.5, volume: 1 }];
  expect(selectedPoints()).toBeNull();
});

test('a drag is one undo step at its end; another curve drops the selection', () => {
  const steps = session.history.length;
  choose(0);
  // With `final` false the points change but nothing is recorded; the call after it ends the drag
  // and adds the single step.
  setEnvelope('a', [{ time: 0, volume: 0.5 }], false);
  expect([session.history.length, curveView.dragging]).toEqual([steps, true]);
  setEnvelope('a', [{ time: 0, volume: 0.4 }]);
  expect([session.history.length, curveView.dragging]).toEqual([steps + 1, false]);
  setTrackCurve('a', 'pitch');
  expect(curveView.selection).toBeNull();
  expect(session.history).toHaveLength(steps + 1);
});
