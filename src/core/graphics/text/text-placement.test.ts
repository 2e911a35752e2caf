/*
 * Pins where a text's picture lands on one fixed canvas and that its glyphs keep their size there.
 * Computed placements are fed back through the visual scale, so the checks compare canvas pixels
 * per picture pixel rather than stored scales. The expected positions follow from the canvas size
 * and change with it.
 */
import { expect, it } from 'vitest';
import type { Layer } from '../../records/project.ts';
import { normalizeText } from './text.ts';
import {
  matchPlacementScale,
  placementForText,
  resizeTextBox,
  textPlacement,
  visualScale,
} from './text-placement.ts';

const canvas = { width: 1280, height: 720 };

it('stands subtitles above the bottom, and never above the top', () => {
  const subtitle = textPlacement({ width: 600, height: 200 }, canvas, { subtitle: true });
  expect(subtitle).toMatchObject({ x: 0, y: 224 });
  expect(visualScale({ placement: subtitle, dimensions: { width: 600, height: 200 } }, canvas)).toBeCloseTo(
    1,
  );
  // Here 0.45 * 720 - 1400 / 2 is -376, so the bound of half the canvas height, -360, wins.
  expect(textPlacement({ width: 600, height: 1400 }, canvas, { subtitle: true }).y).toBe(-360);
});

it('keeps the size of the glyphs when the picture changes, and matches them between clips', () => {
  const layer = {
    placement: { x: 5, y: 6, scale: 2, rotation: 10 },
    dimensions: { width: 300, height: 100 },
  };
  const wide = { width: 900, height: 100 };
  const kept = placementForText(wide, canvas, { position: 'keep', layer });
  expect(kept).toMatchObject({ x: 5, y: 6, rotation: 10 });
  expect(visualScale({ placement: kept, dimensions: wide }, canvas)).toBeCloseTo(visualScale(layer, canvas));
  const other = { placement: { x: 1, y: 2, scale: 1, flipX: true } };
  // Only x and y survive from the target: its flipX is dropped because the source has none.
  const matched = matchPlacementScale(layer, other, wide, canvas);
  expect(matched).toEqual({ x: 1, y: 2, scale: kept.scale, rotation: 10 });
});

it('keeps the size of pictures that are too small for the smallest scale, also on their way back', () => {
  let layer = { placement: { x: 0, y: 0, scale: 1 / 1.44 }, dimensions: { width: 400, height: 400 } };
  for (const side of [40, 10, 400]) {
    const dimensions = { width: side, height: side };
    // Each round starts from the placement of the last one, so an error made at 40 or 10 pixels
    // would show on the way back to 400.
    layer = { placement: placementForText(dimensions, canvas, { position: 'keep', layer }), dimensions };
    expect(visualScale(layer, canvas)).toBeCloseTo(1);
  }
});

it.each([
  ['e', {}, 100, 0, { width: 300, x: 50 }],
  ['e', { flipX: true }, 100, 0, { width: 100, x: 50 }],
  ['w', {}, -1000, 0, { width: 1200, x: -500 }],
  ['n', { rotation: 90 }, 50, 0, { height: 250, x: 25 }],
  ['s', {}, 0, -500, { height: 64, y: -68 }],
] as const)('drags the edge %s of a text box with %j', (edge, turned, dx, dy, expected) => {
  const dimensions = { width: 200, height: 200 };
  // One box pixel covers one canvas pixel at this scale, so drags read directly as box sizes: "e"
  // by 100 gives a width of 300, and the middle moves by half of that growth, 50.
  const scale = 200 / (0.8 * 720);
  const layer = {
    text: normalizeText({ content: 'a', box: { ...dimensions, padding: 40 } }),
    dimensions,
    placement: { x: 0, y: 0, scale, ...turned },
  } satisfies Partial<Layer>;
  const resized = resizeTextBox(layer, edge, dx, dy, canvas);
  const { width, height, padding } = resized.text.box!;
  const { x, y } = resized.placement;
  for (const [key, value] of Object.entries(expected)) {
    expect({ width, height, x, y }[key]).toBeCloseTo(value);
  }
  // The padding must leave room inside the box: a height of 64 allows floor(63 / 2) = 31, not 40.
  expect(padding).toBe(Math.min(40, Math.floor((Math.min(width, height) - 1) / 2)));
  expect(Math.abs(visualScale(resized, canvas))).toBeCloseTo(1);
  expect(normalizeText(resized.text)).toEqual(resized.text);
});
