/*
 * Checks what `typedChange` returns for each kind of clip: scales for a picture, a new frame for a
 * group, a new box for a text. Sizes are typed in canvas pixels, and the middle of the clip is
 * expected to stay put. `typedChange` only returns the change, so the tests spread it over the
 * clip themselves when they need the result or a second step.
 */
import { expect, test } from 'vitest';
import { selectionBounds, visualBounds } from '#core/clips/placement.ts';
import { testClip, testProject } from '#core/document/testing.ts';
import type { Layer, Placement } from '#core/records/project.ts';
import { typedChange } from './typed-size.ts';

const canvas = { width: 1000, height: 1000 };

/** Stands 200 × 100 on the canvas at scale 0.25. */
function picture(placement: Partial<Placement> = {}, more: Partial<Layer> = {}): Layer {
  const clip = testClip('a', { dimensions: { width: 200, height: 100 }, ...more });
  return testProject([{ ...clip, placement: { x: 0, y: 0, scale: 0.25, ...placement } }], canvas).layers[0]!;
}

// With the aspect kept, the other scale follows in proportion: height 50 of 100 gives `scaleY`
// 0.5, and `scaleX` becomes 3 × 0.5 / 1 = 1.5. Without it only the typed side changes.
test.each([
  ['width', 400, {}, { scaleX: 2, scaleY: 2 }],
  ['height', 50, { scaleX: 3, scaleY: 1 }, { scaleX: 1.5, scaleY: 0.5 }],
  ['width', 400, { keepAspect: false }, { keepAspect: false, scaleX: 2 }],
  ['rotation', -30.5, {}, { rotation: -30.5 }],
] as const)('%s %d', (field, value, placement, expected) => {
  const typed = typedChange(picture(placement), field, value, canvas);
  expect(typed).toEqual({ placement: { x: 0, y: 0, scale: 0.25, ...expected } });
});

test('a value out of range is refused', () => {
  // 2001 / 200 is 10.005, just over the tenfold limit. Callers rely on the throw to tell that a
  // value can't be taken.
  expect(() => typedChange(picture(), 'width', 2001, canvas)).toThrow();
  expect(() => typedChange(picture(), 'rotation', 361, canvas)).toThrow();
});

test('a group shows more or less of its stage while its members stay', () => {
  const group = picture({ scale: 0.5, x: 100 }, { group: true, dimensions: canvas });
  const { frame, placement } = typedChange(group, 'width', 200, canvas);
  // 200 / 0.5 makes the frame 400 wide on a stage of 1000, and centred it starts at (1000 − 400) /
  // 2 = 300.
  expect(frame).toEqual({ x: 300, y: 0, width: 400, height: 1000 });
  expect(placement).toMatchObject({ x: 100, scale: 0.5 });
  const whole = typedChange({ ...group, placement, frame: frame! }, 'width', 500, canvas);
  // 500 / 0.5 is the full 1000 of the stage, so no crop remains, and null tells the caller to
  // remove the frame.
  expect(whole.frame).toBeNull();
});

test('a text box grows along its own axis about its middle', () => {
  const text = { content: 'a', box: { width: 200, height: 100, padding: 0, verticalAlign: 'top' } };
  // The quarter turn sends the growth along the canvas's y axis, and the flip reverses its sign:
  // from a shown width of 200, the delta is 200 − 300 = −100.
  const turned = { rotation: 90, flipX: true, x: 30 };
  const clip = picture(turned, { text: text as Layer['text'] });
  const before = visualBounds(clip, clip.placement, canvas);
  // `frame` may be null in a change but not on a clip, so it is left out before the spread.
  const { frame: _, ...change } = typedChange(clip, 'width', 300, canvas);
  const next = { ...clip, ...change };
  expect(next.text!.box).toMatchObject({ width: 300, height: 100 });
  expect(selectionBounds(next, next.placement, canvas).width).toBeCloseTo(300, 6);
  const after = visualBounds(next, next.placement, canvas);
  // After the quarter turn the box's width is its height on the canvas, hence 300 there.
  expect([after.cx, after.cy, after.height]).toEqual([before.cx, before.cy, expect.closeTo(300, 6)]);
});
