/*
 * Checks where a move is and which way it heads at a given progress, first on a straight move,
 * then on a Bézier path whose parameter runs unevenly. The last test grows one path to its limit
 * and shrinks it again, changing the same effect in place, so its steps build on each other.
 */
import { expect, it } from 'vitest';
import { normalizeEffect } from '../effects.ts';
import {
  addMoveAnchor,
  bezierPoint,
  moveControls,
  moveEnd,
  moveHeading,
  movePoint,
  removeMoveAnchor,
} from './move-path.ts';

const straight = normalizeEffect({ preset: 'move', moveAngle: 90, moveDistance: 300 });
/** Slow at its start by parameter: both control points lie there. */
const uneven = normalizeEffect({
  preset: 'move',
  moveDistance: 300,
  movePath: {
    type: 'bezier',
    controls: [
      { x: 0, y: 0 },
      { x: 0, y: 0 },
    ],
  },
});

it('travels straight without a path', () => {
  expect(moveEnd(normalizeEffect('move'))).toEqual({ x: 200, y: 0 });
  const half = movePoint(straight, 0.5);
  expect(half.x).toBeCloseTo(0, 9);
  expect(half.y).toBeCloseTo(-150, 9);
  expect(moveHeading(straight, 0)).toBeCloseTo(-90, 6);
});

it('travels along a path at a steady speed', () => {
  // With both controls at the start only the cubic term is left: 0.5³ × 300 = 37.5, while half the
  // distance is 150.
  expect(bezierPoint(uneven, 0.5).x).toBeCloseTo(37.5, 9);
  expect([0, 0.25, 0.5, 1].map((p) => Math.round(movePoint(uneven, p).x * 100) / 100)).toEqual([
    0, 75, 150, 300,
  ]);
  expect(moveHeading(uneven, 0.5)).toBeCloseTo(0, 6);
  // Without travel there is no direction to measure, and the heading falls back to 0.
  expect(moveHeading(normalizeEffect({ preset: 'move', moveDistance: 0 }), 0.5)).toBe(0);
});

it('adds anchors without changing the curve, as many as there may be', () => {
  const effect = normalizeEffect({ preset: 'move', moveDistance: 300 });
  const arc = { ...effect, movePath: { type: 'bezier' as const, controls: moveControls(effect) } };
  expect(addMoveAnchor(effect)).toBe(true);
  expect(effect.movePath!.controls).toHaveLength(5);
  for (const p of [0.1, 0.5, 0.8]) {
    expect(movePoint(effect, p).x).toBeCloseTo(movePoint(arc, p).x, 2);
    expect(movePoint(effect, p).y).toBeCloseTo(movePoint(arc, p).y, 2);
  }
  let pieces = 2;
  while (addMoveAnchor(effect)) pieces++;
  // A path of n pieces has 3n − 1 control points, since its two ends aren't stored: 3 × 32 − 1 =
  // 95.
  expect([pieces, effect.movePath!.controls.length]).toEqual([32, 95]);
  expect(normalizeEffect(effect)).toEqual(effect);
  while (removeMoveAnchor(effect)) pieces--;
  expect([pieces, effect.movePath!.controls.length]).toEqual([1, 2]);
  expect(movePoint(effect, 1)).toEqual(moveEnd(effect));
});
