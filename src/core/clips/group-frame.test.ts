/*
 * Checks how a group's crop is fitted, resized and undone on one shared stage of 1280 by 720. Each
 * case wraps a plain rectangle and a placement, passes them to the frame functions and compares
 * both halves of the result. Resizing must move the placement together with the frame, because a
 * changed centre would otherwise shift the members on the canvas.
 */
import { expect, test } from 'vitest';
import type { Placement, Rect } from '../records/project.ts';
import {
  type FramedPlacement,
  frameWindow,
  groupFrame,
  isFullFrame,
  resizeGroupFrame,
  restoreGroupFrame,
  sizeGroupFrame,
  validFrame,
} from './group-frame.ts';

const stage = { width: 1280, height: 720 };
const frame = (x: number, y: number, width: number, height: number): Rect => ({ x, y, width, height });
const start = (rect: Rect | null, placement: Partial<Placement> = {}): FramedPlacement => ({
  placement: { x: 0, y: 0, scale: 1, ...placement },
  frame: rect,
});

test('a stored frame is brought onto the stage', () => {
  // The width of 400 leaves room for x up to 880, and the height of 10 rises to the minimum of 16.
  expect(groupFrame({ frame: frame(1200, 0, 400, 10) }, stage)).toEqual(frame(880, 0, 400, 16));
  expect(groupFrame({}, stage)).toEqual(frame(0, 0, 1280, 720));
});

test.each([
  [frame(0, 0, 16, 16), true],
  [frame(0, 0, 1280 + 1e-7, 720), true],
  [frame(0, 0, 15.9, 16), false],
  [frame(-1, 0, 100, 100), false],
  [frame(1180.001, 0, 100, 100), false],
  [{ ...frame(0, 0, 100, 100), x: '0' }, false],
  [null, false],
])('%j is a frame of the stage: %s', (value, valid) => {
  expect(validFrame(value, stage) !== null).toBe(valid);
});

test('dragging an edge moves it by the pointer and leaves the opposite one', () => {
  // At scale 2, 100 canvas pixels are 50 stage pixels; the centre moves by 25 of those, so the
  // placement moves by 50.
  const wider = resizeGroupFrame(start(frame(100, 0, 600, 720), { scale: 2 }), 'e', 100, 0, stage);
  expect(wider).toEqual(start(frame(100, 0, 650, 720), { scale: 2, x: 50 }));
  // The right edge stays at 700, so x stops at 700 - 16 = 684.
  const least = resizeGroupFrame(start(frame(100, 0, 600, 720)), 'w', 5000, 0, stage);
  expect(least.frame).toEqual(frame(684, 0, 16, 720));
  // Turned by 90 degrees, a downward drag runs along the frame's own width.
  const turned = resizeGroupFrame(start(frame(0, 0, 600, 720), { rotation: 90 }), 'e', 0, 50, stage);
  expect(turned.frame).toEqual(frame(0, 0, 650, 720));
  expect(turned.placement).toMatchObject({ x: expect.closeTo(0), y: expect.closeTo(25) });
});

test('a dragged frame never ends past the stage, however it is rounded', () => {
  // The start and the width of 1179.995 can both round up, to 100.01 and 1180, which add up to
  // 1280.01.
  const { frame: dragged } = resizeGroupFrame(start(frame(100.005, 0, 200, 720)), 'e', 5000, 0, stage);
  expect(validFrame(dragged, stage)).toEqual(dragged);
});

test('a frame that reaches all edges is no frame', () => {
  expect(isFullFrame(frame(0, 0, 1280, 720), stage)).toBe(true);
  expect(resizeGroupFrame(start(frame(0, 0, 1000, 720)), 'e', 5000, 0, stage).frame).toBeNull();
  expect(sizeGroupFrame(start(frame(0, 0, 100, 100)), 5000, 5000, stage).frame).toBeNull();
});

test('restoring a crop brings the members back to where they were', () => {
  const placement = { x: 30, y: -20, scale: 0.5, scaleX: 2, rotation: 33, flipY: true };
  let cropped = start(null, placement);
  cropped = resizeGroupFrame(cropped, 'n', 20, 90, stage);
  cropped = sizeGroupFrame(cropped, 300, 200, stage);
  cropped = resizeGroupFrame(cropped, 'w', -40, 10, stage);
  // Each step shifts the placement by how far the centre moved, so the shifts cancel out once the
  // frame is full again. This holds only while no step reaches the placement's limit.
  const restored = restoreGroupFrame(cropped, stage);
  expect(restored.frame).toBeNull();
  expect(restored.placement).toEqual({ ...placement, x: expect.closeTo(30), y: expect.closeTo(-20) });
});

test('a frame is a window of the stage’s picture, and may hold a further one', () => {
  const half = frame(320, 180, 640, 360);
  expect(frameWindow(half, stage)).toEqual([0.25, 0.25, 0.5, 0.5]);
  // The inner window is scaled by the outer one: 0.25 + 0.5 * 0.5 = 0.5, with sides of 0.5 * 0.5 =
  // 0.25.
  expect(frameWindow(half, stage, [0.5, 0.5, 0.5, 0.5])).toEqual([0.5, 0.5, 0.25, 0.25]);
});
