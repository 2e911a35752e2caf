/*
 * Pins down how zooms, turns, moves, frame zooms and motion blur behave at single frames. Each
 * test builds effect ranges with `ranges`, asks a state function for one frame, and in places
 * passes the state on to a function that writes a CSS transform. At 10 frames a second a range
 * from second 1 to 2 covers frames 10 to 19, so its motion is complete at 19, and 20 is already
 * behind it.
 */
import { expect, it } from 'vitest';
import type { BlurPass, Effect, EffectSegment, PresetId } from '../../records/effects.ts';
import type { Placement } from '../../records/project.ts';
import { normalizeEffect } from '../effects.ts';
import { viewStateAt, viewWindow } from './frame-zoom.ts';
import {
  moveStateAt,
  moveTransform,
  orientTransform,
  pivotInImage,
  rotationStateAt,
  rotationTransform,
  zoomStateAt,
  zoomTransform,
} from './motion.ts';
import { movementBlurPass, movementVelocity } from './motion-blur.ts';

/** Ranges of whole seconds at 10 frames a second. */
const ranges = (preset: PresetId, ...list: [start: number, end: number, fields: Partial<Effect>][]) =>
  list.map(
    ([start, end, fields], i): EffectSegment => ({
      id: `r${i}`,
      start,
      end,
      effect: normalizeEffect({ preset, ...fields }),
      enabled: true,
    }),
  );
const zoomAt = (frame: number, ...list: Parameters<typeof ranges>[1][]) =>
  zoomStateAt(ranges('zoom', ...list), frame, 100, 10);

it('lets each zoom start from what the earlier ones hold', () => {
  const second: [number, number, Partial<Effect>] = [2, 3, { zoomTo: 2 }];
  // Frame 20 is the second zoom's first, with progress 0, so it shows the bare starting scale: 1.5
  // if the first zoom holds, 1 if not.
  expect(zoomAt(20, [0, 1, { zoomTo: 1.5 }], second).scale).toBe(1.5);
  expect(zoomAt(20, [0, 1, { zoomTo: 1.5, zoomHold: false }], second).scale).toBe(1);
  expect(zoomAt(29, [0, 1, { zoomTo: 1.5 }], second).scale).toBe(2);
  // Of two that run together the earlier start decides.
  expect(zoomAt(15, [0, 2, { zoomTo: 1 }], [1, 3, { zoomTo: 9 }]).scale).toBe(1);
  // The older form snaps back to the clip's size.
  expect([zoomAt(9, [0, 1, {}]).scale, zoomAt(10, [0, 1, {}]).scale]).toEqual([1.12, 1]);
  // Growing to 2 about the centre pushes each edge out by half a box, so a shift of 0.5 both ways
  // keeps the top left corner in place.
  expect(zoomAt(50, [0, 1, { zoomTo: 2, zoomAnchor: 'top-left' }])).toEqual({ scale: 2, x: 0.5, y: 0.5 });
  expect(zoomAt(50, [0, 1, { zoomTo: 2, repeat: { mode: 'pingpong', count: 1 } }]).scale).toBe(1);

  const list = ranges('zoom', [0, 1, { zoomTo: 1.5 }], [1, 2, { zoomTo: 3 }]);
  // `until` leaves out the given range: the second zoom is halfway at frame 15, yet only the 1.5
  // held before it counts.
  expect(zoomStateAt(list, 15, 100, 10, { until: list[1]! }).scale).toBe(1.5);
  expect(zoomTransform({ scale: 2, x: 0.5, y: 0 })).toBe(' translate(50%, 0%) scale(2)');
  expect(zoomTransform({ scale: 1, x: 0, y: 0 })).toBe('');
});

it('turns about each range’s own pivot', () => {
  const list = ranges(
    'rotate',
    [0, 1, { rotateTo: 90, rotatePivotX: 0.5 }],
    [1, 2, { rotateHold: false }],
    [3, 4, { rotateOriginX: 0.5 }],
  );
  // The second turn names no target and adds a full 360 to the 90 held. By frame 25 it is gone, as
  // it doesn't hold.
  expect(rotationStateAt(list, 19, 100, 10).angle).toBe(450);
  expect(rotationStateAt(list, 25, 100, 10)).toEqual({
    angle: 90,
    turns: [{ pivot: { image: [0.5, 0] }, angle: 90 }],
  });
  // An origin of 0.5 comes to 100 pixels here, half of the longer side, which is 100% of the width
  // of 100.
  expect(rotationTransform(rotationStateAt(list, 39, 100, 10), { width: 100, height: 200 })).toBe(
    ' translate(50%, 0%) rotate(90deg) translate(-50%, 0%) translate(100%, 0%) rotate(360deg) translate(-100%, 0%)',
  );
  expect(pivotInImage(normalizeEffect({ rotateOriginY: 0.5 }), { width: 200, height: 100 })).toEqual([0, 1]);
});

it('adds moves up and turns the clip into their direction', () => {
  const moves = ranges(
    'move',
    [0, 1, { moveDistance: 200 }],
    [1, 2, { moveAngle: 90, moveDistance: 100, moveOrient: true }],
  );
  // An angle of 90 moves up, which is negative y on the canvas. Rounding hides the tiny remainders
  // of the trigonometry.
  const { x, y, angle } = moveStateAt(moves, 30, 100, 10);
  expect([x, y, angle].map((value) => value!.toFixed(6))).toEqual([
    '200.000000',
    '-100.000000',
    '-90.000000',
  ]);
  expect(moveStateAt(moves, 5, 100, 10)).not.toHaveProperty('angle');

  const placement: Placement = { x: 0, y: 0, scale: 1 };
  // The shift applies inside the clip's own turned, stretched or mirrored axes, so the canvas move
  // is converted back: turned by 90 degrees, (0, -100) lands at (100, 0).
  expect(moveTransform({ x: 100, y: 0 }, { ...placement, rotation: 90 })).toBe('translate(0px, -100px) ');
  expect(moveTransform({ x: 100, y: 50 }, { ...placement, scaleX: 2, flipY: true })).toBe(
    'translate(50px, -50px) ',
  );
  expect(moveTransform({ x: 0, y: 0 }, placement)).toBe('');
  expect(orientTransform({ x: 0, y: 0, angle: -90 }, placement)).toBe(' rotate(-90deg)');
  expect(orientTransform({ x: 0, y: 0, angle: -90 }, { ...placement, flipX: true })).toBe(' rotate(90deg)');
});

it('shows a part of the picture while a frame zoom runs, and after it only when told to', () => {
  const whole = { zoom: 1, x: 0.5, y: 0.5 };
  const close = { zoom: 2, x: 0.5, y: 0.5 };
  const view = (frame: number, fields: Partial<Effect>) =>
    viewStateAt(ranges('frameZoom', [0, 1, { viewToZoom: 2, ...fields }]), frame, 100, 10);
  expect([view(0, {}), view(9, {}), view(10, {})]).toEqual([whole, close, whole]);
  expect([view(0, { viewInstant: true }), view(10, { viewHold: true })]).toEqual([close, close]);

  const viewKeys = [
    { t: 0, zoom: 1, x: 0, y: 0 },
    { t: 0.5, zoom: 3, x: 1, y: 1 },
  ];
  // Frame 9 is position 1, beyond the last key at 0.5, so that key's view stays.
  expect([0, 9].map((frame) => view(frame, { viewKeys }))).toEqual([
    { zoom: 1, x: 0, y: 0 },
    { zoom: 3, x: 1, y: 1 },
  ]);
  expect(view(20, { viewKeys, viewHold: true })).toEqual({ zoom: 3, x: 1, y: 1 });
  expect(view(9, { viewKeys, viewControl: 'simple' })).toEqual(close);
  // Zoom is limited to 0.1 and x to 2, giving a window of size 10 that starts at 2 - 5 = -3 and
  // 0.5 - 5 = -4.5.
  expect(viewWindow({ zoom: 0.05, x: 3, y: 0.5 })).toEqual([-3, -4.5, 10, 10]);
});

it('measures speed within the running move only', () => {
  const moves = (fields: Partial<Effect>) => ranges('move', [1, 2, { moveDistance: 90, ...fields }]);
  const speed = (frame: number, fields: Partial<Effect> = {}) =>
    movementVelocity(moves(fields), frame, 100, 10).x;
  expect([9, 20].map((frame) => speed(frame))).toEqual([0, 0]);
  // 90 pixels over the 9 steps from frame 10 to 19 make 100 a second. At both ends the measured
  // window is cut to one side, which must not change the speed.
  for (const frame of [10, 15, 19]) expect(speed(frame)).toBeCloseTo(100, 6);
  // In the middle the clip jumps back to its start, which is no movement.
  const repeat = { mode: 'repeat', count: 3 } as const;
  // Three runs share the 9 steps, so each takes 3 frames and the speed triples. Around frames 13
  // and 16 only one side of the jump is measured.
  for (const frame of [12, 13, 16]) expect(speed(frame, { repeat })).toBeCloseTo(300, 6);

  const pass: BlurPass = {
    amount: 9,
    mode: 'motion',
    angle: 0,
    strength: 1.2,
    maximum: 40,
    x: 0,
    y: 0,
    radius: 0,
    feather: 0,
  };
  const project = { durationInFrames: 100, fps: 10 };
  const blurred = movementBlurPass(pass, moves({ moveAngle: 90 }), 15, project);
  expect(blurred).toMatchObject({ mode: 'directional', angle: 90 });
  // 100 pixels a second times a strength of 1.2, divided by 120, gives 1; the pass's own amount of
  // 9 is replaced.
  expect(blurred.amount).toBeCloseTo(1, 6);
  expect(movementBlurPass({ ...pass, mode: 'focus' }, moves({}), 15, project)).toMatchObject({
    amount: 9,
  });
});
