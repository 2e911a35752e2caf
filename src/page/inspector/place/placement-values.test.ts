/*
 * Checks the states that `placementStates` works out for a clip, without a page: plain objects go
 * in and the returned values, limits and flags are compared. `statesOf` passes the stored
 * placement as the shown one too, so stored and shown differ only where a test calls
 * `placementStates` itself.
 */
import { expect, test } from 'vitest';
import { PNG, testClip } from '#core/document/testing.ts';
import type { Layer } from '#core/records/project.ts';
import { placementStates } from './placement-values.ts';

const canvas = { width: 1280, height: 720 };

/**
 * `fields` is spread last, so a `placement` given here replaces the default whole and must repeat
 * x, y and scale.
 */
function picture(fields: Partial<Layer> = {}): Layer {
  const placement = { x: 0, y: 0, scale: 1 };
  return testClip('clip', { src: PNG, dimensions: { width: 400, height: 200 }, placement, ...fields });
}

function statesOf(fields: Partial<Layer>) {
  const clip = picture(fields);
  return placementStates(clip, clip.placement, canvas);
}

test('sizes are those on the canvas, and each field knows how far it goes', () => {
  const states = statesOf({ placement: { x: 3000, y: 0, scale: 1, scaleX: 0.5, flipX: true } });
  // The picture is 1024 × 512 at scale 1, so `scaleX` 0.5 gives 512 while the height keeps its
  // 512.
  expect(states.mediaWidth!.value).toBe(512);
  expect(states.mediaHeight!.value).toBe(512);
  // The limits start from the 1024 before `scaleX`, so squeezing a clip does not narrow what may
  // be typed.
  expect(states.mediaWidth).toMatchObject({ min: 1024 * 0.05, max: 10240 });
  // The field reaches 21 half canvases; the slider stays at hand, but holds the value.
  expect(states.x).toMatchObject({ min: -13440, max: 13440 });
  // The slider takes the larger of 1.5 × 1280 = 1920 and 1.2 × 3000 = 3600; y is 0, so it gets 1.5
  // × 720 = 1080.
  expect(states.xRange).toMatchObject({ max: 3600, value: 3000 });
  expect(states.yRange).toMatchObject({ min: -1080, max: 1080 });
  expect([states.flipX!.pressed, states.flipY!.pressed]).toEqual([true, false]);
});

test('fields show where effects have carried the clip, sizes what is stored', () => {
  const states = placementStates(picture(), { x: 12.3456, y: 0, scale: 1.5 }, canvas);
  expect(states.x!.value).toBe(12.35);
  expect(states.xRange!.value).toBe(12.3456);
  expect(states.scale!.value).toBe(1.5);
  // From the shown scale of 1.5 this would be 1536; the stored scale of 1 gives 1024.
  expect(states.mediaWidth!.value).toBe(1024);
});

test('a contour that follows another clip has no place of its own; nothing selected has none either', () => {
  const follows = statesOf({ followContour: { sourceId: 'other', threshold: 8, tolerance: 1 } });
  expect([follows.x, follows.mediaWidth, follows.flipX].map((state) => state!.disabled)).toEqual([
    true,
    true,
    true,
  ]);
  // The exact match also proves that no value or limit is given without a clip.
  expect(placementStates(undefined, undefined, canvas).x).toEqual({ disabled: true });
});

test('a group shows its crop in place of the aspect lock', () => {
  const group = statesOf({ group: true, frame: { x: 0, y: 0, width: 100, height: 100 } });
  expect(group.mediaAspectField).toEqual({ hidden: true });
  expect([group.groupFrameHint, group.groupFrameRestore]).toEqual([{ hidden: false }, { hidden: false }]);
});
