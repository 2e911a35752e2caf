/*
 * Checks how style ranges recolour shapes and texts, through shapeStyleAt and textStyleAt at 10
 * frames a second. The ranges helper builds normalized ranges, and styled applies them to one
 * shared shape. Many checks compare by identity, because an unchanged style must return the record
 * it was given, not a copy.
 */
import { expect, it } from 'vitest';
import { normalizeText } from '../graphics/text/text.ts';
import type { Effect, EffectSegment } from '../records/effects.ts';
import type { Paint } from '../records/graphics.ts';
import { normalizeEffect } from './effects.ts';
import { shapeStyleAt, textStyleAt } from './style-ranges.ts';

/**
 * The paint's own gradient has no end points and the sky fill lacks its second one, so
 * gradientLine has to supply defaults; a solid fill has no line to move.
 */
const paint = {
  gradientFrom: null,
  gradientTo: null,
  fills: [
    { id: 'plain', type: 'solid' },
    { id: 'sky', type: 'linear', from: { x: 0, y: 0 } },
  ],
} as unknown as Paint;
const shape = { fill: '#000000', stroke: '#112233', fillOpacity: 1, strokeOpacity: 0.5, paint };

/** Ranges of whole seconds at 10 frames a second. */
function ranges(
  preset: 'shapeStyle' | 'textStyle',
  ...list: [number, number, Partial<Effect>][]
): EffectSegment[] {
  return list.map(([start, end, fields], i) => ({
    id: `r${i}`,
    start,
    end,
    effect: normalizeEffect({ preset, ...fields }),
    enabled: true,
  }));
}
const styled = (frame: number, ...list: [number, number, Partial<Effect>][]) =>
  shapeStyleAt(shape, ranges('shapeStyle', ...list), frame, 100, 10);

it('returns the very same record while nothing changes', () => {
  expect(styled(5, [1, 2, { shapeFillTo: '#ffffff' }])).toBe(shape);
  // The range is over by frame 20, and with its hold off it leaves nothing behind.
  expect(styled(25, [1, 2, { shapeFillTo: '#ffffff', shapeHold: false }])).toBe(shape);
  expect(shapeStyleAt(undefined, [], 0, 100, 10)).toBeUndefined();
});

it('blends from what the earlier range left to its own end', () => {
  const white: [number, number, Partial<Effect>] = [0, 1, { shapeFillTo: '#ffffff' }];
  // A range of 1 s has frames 0 to 9, so frame 9 already shows the full end colour.
  expect([0, 9, 50].map((frame) => styled(frame, white).fill)).toEqual(['#000000', '#ffffff', '#ffffff']);
  const half: [number, number, Partial<Effect>] = [1, 2, { shapeFillTo: '#ff0000', shapeDashOffsetTo: 9 }];
  // The second range names no start colour, so at its first frame it begins with the white that
  // the first one left.
  expect(styled(10, white, half)).toMatchObject({ fill: '#ffffff' });
  expect(styled(19, white, half)).toMatchObject({ fill: '#ff0000', strokeDashOffset: 9, stroke: '#112233' });
  // Of two that run together the earlier start decides.
  expect(styled(19, [0, 3, { shapeFillOpacityFrom: 0.5 }], half)).toMatchObject({
    fill: '#000000',
    fillOpacity: 0.5,
  });
});

it('moves the points of the gradient that a range names', () => {
  const animation = { gradientToX: [{ time: 0, value: 3, curve: 'linear' as const }] };
  const own = styled(0, [0, 1, { animation }]);
  // Only one coordinate is animated; the other three come from the default line, from (0, 0.5) to
  // (1, 0.5).
  expect(own.paint).toMatchObject({
    gradientFrom: { x: 0, y: 0.5 },
    gradientTo: { x: 3, y: 0.5 },
    fills: paint.fills,
  });
  const sky = styled(0, [0, 1, { animation, gradientFillId: 'sky' }]);
  expect(sky.paint).toEqual({
    ...paint,
    fills: [paint.fills[0], { ...paint.fills[1], from: { x: 0, y: 0 }, to: { x: 3, y: 0.5 } }],
  });
  // A solid fill gives no line, so nothing moves and the shape itself comes back.
  expect(styled(0, [0, 1, { animation, gradientFillId: 'plain' }])).toBe(shape);
});

it('ends exactly at the limits, beyond which nothing could be drawn', () => {
  // -199.6 + (200 - -199.6) and -1.98 + (3 - -1.98) are a little more than 200 and 3.
  const dashes = styled(9, [0, 1, { shapeDashOffsetFrom: -199.6, shapeDashOffsetTo: 200 }]);
  expect(dashes).toMatchObject({ strokeDashOffset: 200 });
  // The index serves as the time: the keys lie at 0 s and 1 s, and frame 10 falls on the second.
  const keys = [-1.98, 3].map((value, time) => ({ time, value, curve: 'linear' as const }));
  const sky = styled(10, [0, 2, { animation: { gradientToX: keys } }]);
  expect(sky.paint!.gradientTo!.x).toBe(3);
});

it('gives every letter of a text the new colour, and only that: those without their own keep the gradient', () => {
  // The first letter has its own colour, the second has a run without one, and the third has no
  // run.
  const text = normalizeText({
    content: 'abc',
    color: '#ff0000',
    runs: [
      { start: 0, end: 1, color: '#00ff00', bold: false },
      { start: 1, end: 2, bold: false },
    ],
  });
  const at = (fields: Partial<Effect>) => textStyleAt(text, ranges('textStyle', [0, 1, fields]), 9, 100, 10);
  expect(at({})).toBe(text);
  const blue = at({ shapeFillTo: '#0000ff' });
  const coloured = { ...text.runs[0]!, color: '#0000ff' };
  // Only the run with a colour is rewritten; giving the other one a colour would take it out of
  // the text's gradient.
  expect([blue.color, blue.runs]).toEqual(['#0000ff', [coloured, text.runs[1]]]);
  expect(blue.outlineColor).toBe(text.outlineColor);
  expect(at({ shapeFillOpacityTo: 0.5 })).toEqual({ ...text, fillOpacity: 0.5 });
});
