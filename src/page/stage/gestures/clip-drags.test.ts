/*
 * Checks with plain numbers, without a page or a pointer, what drags make of placements, group
 * frames, text boxes, turns and the canvas. `picture` builds a stored clip on a square canvas, and
 * `seen` wraps it as grabbed under a zoom or a shift. The resizing functions take that with a drag
 * in canvas pixels. Where edges matter, `visualBounds` turns the resulting placement back into a
 * box to compare.
 */
import { expect, test } from 'vitest';
import { visualBounds } from '#core/clips/placement.ts';
import { testClip, testProject } from '#core/document/testing.ts';
import type { Layer, Placement } from '#core/records/project.ts';
import {
  createTurn,
  type GrabbedClip,
  lockedAxis,
  resizedCanvas,
  resizedFrame,
  resizedPlacement,
  resizedTextBox,
  snapResize,
  turnedRotation,
} from './clip-drags.ts';

const canvas = { width: 1000, height: 1000 };
const plain = { shiftKey: false, altKey: false };

/** Stands 200 × 100 on the canvas at scale 0.25. */
function picture(placement: Partial<Placement> = {}, more: Partial<Layer> = {}): Layer {
  const clip = testClip('a', { dimensions: { width: 200, height: 100 }, ...more });
  return testProject([{ ...clip, placement: { x: 0, y: 0, scale: 0.25, ...placement } }], canvas).layers[0]!;
}

/** The clip as a zoom and a move at the playhead show it. */
function seen(clip: Layer, zoom = 1, x = 0): GrabbedClip {
  const { placement } = clip;
  return { clip, seen: { ...placement, x: placement.x + x, scale: placement.scale * zoom } };
}

// In the first row 100 pixels widen 200 to 300, so the scale goes from 0.25 to 0.375, and the
// centre moves by 50 to leave the left edge in place. With Alt both sides move, which gives 400,
// and the centre stays.
test.each([
  ['e', [100, 0], {}, plain, { x: 50, y: 0, scale: 0.375 }],
  ['w', [100, 0], {}, plain, { x: 50, y: 0, scale: 0.125 }],
  ['e', [100, 0], {}, { ...plain, altKey: true }, { x: 0, y: 0, scale: 0.5 }],
  ['e', [100, 0], { keepAspect: false }, plain, { x: 50, y: 0, scale: 0.25, scaleX: 1.5 }],
  ['se', [100, 50], { keepAspect: false }, { ...plain, shiftKey: true }, { x: 50, y: 25, scale: 0.375 }],
  // Along its own axis, which points down.
  ['e', [0, 100], { rotation: 90 }, plain, { x: 0, y: 50, scale: 0.375 }],
  // A mirrored clip's handle lies on the left.
  ['e', [-100, 0], { flipX: true }, plain, { x: -50, y: 0, scale: 0.375 }],
] as const)('the handle %s dragged by %j', (handle, [x, y], placement, keys, expected) => {
  const grabbed = seen(picture(placement));
  const resized = resizedPlacement(grabbed, handle, { x, y }, keys, canvas);
  for (const [key, value] of Object.entries(expected)) {
    expect(resized[key as keyof Placement], key).toBeCloseTo(value, 9);
  }
});

test('under a zoom the edge stays at the pointer, and the stored scale meets its limits', () => {
  const grabbed = seen(picture({ scale: 5 }), 3, 70);
  const before = visualBounds(grabbed.clip, grabbed.seen, canvas);
  const resized = resizedPlacement(grabbed, 'e', { x: 60, y: 0 }, plain, canvas);
  const after = visualBounds(grabbed.clip, resized, canvas);
  expect(after.left).toBeCloseTo(before.left, 6);
  expect(after.right).toBeCloseTo(before.right + 60, 6);
  // The stored scale stops at 10, which the zoom of 3 shows as 30.
  const largest = resizedPlacement(grabbed, 'e', { x: 1e6, y: 0 }, plain, canvas);
  expect(largest.scale).toBeCloseTo(30, 9);
});

test('an edge that a resize moves lands on the nearest line, one that stays never does', () => {
  const grabbed = seen(picture());
  const boundsAt = (drag: { x: number; y: number }) =>
    visualBounds(grabbed.clip, resizedPlacement(grabbed, 'e', drag, plain, canvas), canvas);
  // The left edge stands on 400, the right one comes to 650.
  const snap = snapResize({ x: 50, y: 0 }, boundsAt, { x: [400, 656], y: [500] }, 8);
  // The right edge is 6 away from 656, within the reach of 8, so the drag grows from 50 to 56.
  expect(snap).toMatchObject({ axis: 'x', hit: { at: 656 } });
  expect(boundsAt(snap!.drag).right).toBeCloseTo(656, 6);
  // Now the line is 10 away. The left edge lies exactly on 400, but it does not move, so it gives
  // no hit.
  expect(snapResize({ x: 50, y: 0 }, boundsAt, { x: [400, 660], y: [500] }, 8)).toBeNull();
});

test('the edge of a group shows less of it; under a zoom its opposite edge stays too', () => {
  const group = picture({ scale: 0.5 }, { group: true, dimensions: canvas });
  const grabbed = seen(group, 2);
  // The zoom halves the drag to 125 of a stored width of 500. That is a quarter, so the frame
  // loses 250 of its 1000.
  const { placement, frame } = resizedFrame(grabbed, 'e', { x: -250, y: 0 }, canvas);
  expect(frame).toEqual({ x: 0, y: 0, width: 750, height: 1000 });
  const bounds = visualBounds({ ...group, frame: frame! }, placement, canvas);
  expect([bounds.left, bounds.right]).toEqual([0, 750]);
});

test.each([
  ['a text box grows by the pointer’s way, whatever the zoom', plain, 240, 40],
  ['with Alt it grows on both sides', { ...plain, altKey: true }, 280, 0],
])('%s', (_, keys, width, x) => {
  const text = { content: 'a', box: { width: 200, height: 100, padding: 0, verticalAlign: 'top' } };
  const clip = picture({}, { text: text as Layer['text'] });
  // The zoom turns 80 into 40 of the text's pixels, and the centre moves by half the seen way,
  // also 40. Alt doubles the growth to 80 and puts the centre back.
  const resized = resizedTextBox(seen(clip, 2), 'e', { x: 80, y: 0 }, keys, canvas);
  // Two canvas pixels for each of the text's.
  expect(resized.text!.box).toMatchObject({ width, height: 100 });
  expect(resized.dimensions).toEqual({ width, height: 100 });
  expect(resized.placement.x).toBeCloseTo(x, 9);
});

test('a turn follows the pointer round and round, up to a whole one', () => {
  const turn = createTurn(170);
  // One function is called five times in order and adds up the short ways: 20, 110, 120, 110 and
  // 20.
  expect([-170, -60, 60, 170, -170].map(turn)).toEqual([20, 130, 250, 360, 380]);
  expect(turnedRotation(380, plain)).toBe(360);
  // The earlier turn is first brought within half a circle: 360 counts as 0, 350 as -10 and -270
  // as 90. Then 30 is added.
  expect([360, 350, -270].map((before) => createTurn(10, before)(40))).toEqual([30, 20, 120]);
  expect(turnedRotation(-22.34, plain)).toBe(-22);
  expect(turnedRotation(-22.34, { ...plain, altKey: true })).toBe(-22.3);
  expect(turnedRotation(-22.6, { ...plain, shiftKey: true })).toBe(-30);
});

test('with Shift a move keeps to the axis that the pointer went further along', () => {
  const keys = { shiftKey: true };
  // The result names the axis held still, not the one that moves.
  expect([lockedAxis({ x: -9, y: 4 }, keys), lockedAxis({ x: 0, y: 4 }, keys)]).toEqual(['y', 'x']);
  expect(lockedAxis({ x: 5, y: 5 }, keys)).toBe('y');
  expect(lockedAxis({ x: 5, y: 4 }, { shiftKey: false })).toBeUndefined();
});

// With the ratio kept, the limits bound one common factor: 4096 / 1280 = 3.2 makes 720 into 2304,
// and 64 / 720 makes 1280 into 114. Without it, each side is rounded and limited alone.
test.each([
  ['e', 640, 0, true, 1920, 1080],
  ['s', 0, 1e5, true, 4096, 2304],
  ['e', -1e5, 0, true, 114, 64],
  ['se', 100, -1e5, false, 1380, 64],
  ['s', 500, 30.4, false, 1280, 750],
] as const)('the canvas edge %s dragged by %d, %d', (edge, x, y, keepRatio, width, height) => {
  const size = resizedCanvas({ width: 1280, height: 720 }, edge, { x, y }, keepRatio);
  expect(size).toEqual({ width, height });
});
