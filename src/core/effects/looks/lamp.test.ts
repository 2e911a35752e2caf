/*
 * Checks lamps from their settings to their pixels. Presets and faulty values go through the
 * normalizer, the style is looked at for its turn and rings, and brightness is sampled at single
 * points and in the finished picture.
 */
import { expect, test } from 'vitest';
import {
  DEFAULT_LAMP,
  LAMP_PRESETS,
  LAMP_SIZE,
  lampPixels,
  lampStyle,
  lampValue,
  normalizeLamp,
} from './lamp.ts';

test('ready-made lamps are completed and stay as they are afterwards', () => {
  for (const { lamp } of Object.values(LAMP_PRESETS)) {
    const clean = normalizeLamp({ ...lamp, other: 1 });
    expect(clean).toEqual({ ...DEFAULT_LAMP, ...lamp });
    // Comparing the JSON text also pins the order of the fields, which `toEqual` ignores.
    expect(JSON.stringify(normalizeLamp(clean))).toBe(JSON.stringify(clean));
  }
});

test.each([
  [],
  { rays: 2.5 },
  { rays: 33 },
  { spin: 721 },
  { kind: 'star' },
  { ghosts: null },
  { color: 'red' },
])('refuses the lamp %j', (value) => {
  expect(() => normalizeLamp(value)).toThrow('광원 설정 오류');
});

test('beams turn with the time into the clip, and only a flare has rings', () => {
  expect(lampStyle({ clockwise: false, spin: 90 }, 1)).toMatchObject({
    rotation: -Math.PI / 2,
    ghosts: false,
  });
  // `toBe` tells -0 from 0, so this also holds the style to a plain 0 when an anticlockwise lamp
  // has not turned yet.
  expect(lampStyle({ clockwise: false, spin: 90 })?.rotation).toBe(0);
  expect(lampStyle({ kind: 'flare' })?.ghosts).toBe(true);
});

test('beams turn clockwise on the screen, whose y runs down, or the other way', () => {
  const sparkle = { kind: 'rays', rays: 4, rayWidth: 0, spin: 30 };
  // After one second the beams have turned by 30 degrees. With four beams the mirrored point is 60
  // degrees off a beam, where the sharp beams of width 0 have all but vanished.
  const angle = Math.PI / 6;
  const brightness = (clockwise: boolean, y: number) =>
    lampValue(lampStyle({ ...sparkle, clockwise }, 1)!, Math.cos(angle) / 2, y / 2);
  const [below, above] = [Math.sin(angle), -Math.sin(angle)];
  expect(brightness(true, below)).toBeGreaterThan(2 * brightness(true, above));
  expect(brightness(false, above)).toBeGreaterThan(2 * brightness(false, below));
});

// In the middle the core and the halo add up to 1.2 + 0.7 = 1.9. At 1 the halo has ended and the
// core is practically 0.
test.each([
  ['glow', 0, 1.9],
  ['glow', 0.5, 0.124],
  ['rays', 0.5, 0.37],
  ['flare', 0.5, 0.521],
  ['glow', 1, 0],
])('a lamp of the kind %s is at %f as bright as %f', (kind, x, expected) => {
  expect(lampValue(lampStyle({ kind })!, x, 0)).toBeCloseTo(expected, 3);
});

test('the still picture is opaque in its middle and clear at its corners', () => {
  const pixels = lampPixels(DEFAULT_LAMP);
  // The byte index of row 256, column 256, with four bytes to a pixel.
  const middle = ((LAMP_SIZE / 2) * LAMP_SIZE + LAMP_SIZE / 2) * 4;
  expect([...pixels.subarray(middle, middle + 4)]).toEqual([255, 255, 255, 255]);
  expect([...pixels.subarray(0, 4)]).toEqual([0, 0, 0, 0]);
});
