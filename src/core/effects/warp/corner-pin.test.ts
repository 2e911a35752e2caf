/*
 * These tests check corner pinning on one rectangle whose origin is not zero and whose sides
 * differ, so a mixed-up axis or a forgotten offset shows. A record is normalised once and shared,
 * then run through corner placement, the homography with its inverse, and the checks that decide
 * which quadrilaterals may be drawn.
 */
import { expect, it } from 'vitest';
import {
  cornerHomography,
  cornerPoints,
  isValidQuad,
  moveCorner,
  normalizeCorners,
  project,
} from './corner-pin.ts';

const content = { x: 20, y: 10, width: 200, height: 100 };
const corners = normalizeCorners({ tl: [0.1, 0], br: [-0.2, 0.3] })!;

it('completes a record and drops one that moves nothing', () => {
  expect(corners).toEqual({ tl: [0.1, 0], tr: [0, 0], br: [-0.2, 0.3], bl: [0, 0] });
  expect([normalizeCorners(null), normalizeCorners({ tl: [0, 0] })]).toEqual([undefined, undefined]);
  // The default offset stands in for a missing corner alone, so an explicit null still fails;
  // 1.5001 lies just over the limit of 1.5.
  for (const value of [
    [],
    'x',
    { tl: null },
    { tl: [1.5001, 0] },
    { br: [0, 0, 0] },
    { br: [Number.NaN, 0] },
  ]) {
    expect(() => normalizeCorners(value)).toThrow('변형 설정 오류');
  }
});

it('maps the rectangle onto the moved corners and back', () => {
  const { h, inv } = cornerHomography(content, corners);
  const plain = cornerPoints(content);
  expect(plain).toEqual([
    [20, 10],
    [220, 10],
    [220, 110],
    [20, 110],
  ]);
  cornerPoints(content, corners).forEach(([x, y], i) => {
    const [px, py] = project(h, ...plain[i]!);
    expect([px, py].map((value) => value.toFixed(6))).toEqual([x, y].map((value) => value.toFixed(6)));
    expect(project(inv, x, y)[0]).toBeCloseTo(plain[i]![0], 6);
    expect(h[6] * plain[i]![0] + h[7] * plain[i]![1] + h[8]).toBeGreaterThan(0);
  });
});

it('stays finite for a picture that is folded to a line', () => {
  // Both bottom corners land on the top edge, so the matrix has no inverse. The fallback sends x =
  // 100 to 19, just left of the content at 20.
  const { h, inv } = cornerHomography(content, { bl: [0, -1], br: [0, -1] });
  expect([...h, ...inv].every(Number.isFinite)).toBe(true);
  expect(project(inv, 100, 10)[0]).toBeLessThan(content.x);
});

it('refuses corners that cross, meet or lie too far away', () => {
  expect(isValidQuad(cornerPoints(content, corners))).toBe(true);
  expect(isValidQuad(cornerPoints(content, { tl: [1, 0] }))).toBe(false);
  expect(isValidQuad(cornerPoints(content, { tl: [1.2, 0] }))).toBe(false);
  // The corner lands at (140, 70), past the diagonal between its neighbours, which makes the shape
  // concave.
  expect(isValidQuad(cornerPoints(content, { tl: [0.6, 0.6] }))).toBe(false);
  expect(moveCorner(undefined, content, 'br', 20, -10)!.br).toEqual([0.1, -0.1]);
  // 400 pixels of 200 is an offset of 2, beyond the limit before convexity is even considered.
  expect(moveCorner(corners, content, 'tr', 400, 0)).toBeUndefined();
  expect(moveCorner(corners, content, 'tl', 300, 0)).toBeUndefined();
});
