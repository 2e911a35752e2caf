/*
 * Checks the shape geometry and the drawing helpers against numbers that can mostly be worked out
 * by hand. Plain settings go through `normalizeShape` first, then become corners in the shape's
 * own pixels or a geometry at a layout size, which the inset, rounding and tracing functions take
 * further. The drawing cases go the other way, from pointer positions to a path shape or a box.
 * The tests share no state, so their order doesn't matter.
 */
import { describe, expect, it } from 'vitest';
import type { PathPoint } from '../../records/graphics.ts';
import { freehandShape, shapeDragBox } from './shape-drawing.ts';
import {
  insetPolygon,
  parallelogramAngle,
  roundedCorners,
  shapeGeometryBox,
  shapeRenderGeometry,
  shapeVertices,
  skewForAngle,
  traceShape,
} from './shape-geometry.ts';
import { normalizeShape, SHAPE_PRESETS, shapePreset } from './shapes.ts';

/**
 * Clockwise order matters: `insetPolygon` takes the inward side from the direction of each edge,
 * so the reverse order would move the edges outwards and yield an empty result.
 */
const square = (size: number): PathPoint[] => [
  [0, 0],
  [size, 0],
  [size, size],
  [0, size],
];

/** Whether a shape keeps an inner edge below a stroke of this width. */
function hasInnerEdge(value: object, strokeWidth: number): boolean {
  const shape = normalizeShape({ ...value, strokeWidth });
  return insetPolygon(shapeVertices(shape), strokeWidth).length > 0;
}

describe('outlines', () => {
  it('run clockwise inside the shape’s box', () => {
    for (const { id } of SHAPE_PRESETS) {
      const shape = normalizeShape({ ...shapePreset(id), width: 90, height: 40 });
      const points = shapeVertices(shape);
      if (!points.length) continue;
      // Twice the signed area. With y downwards a positive sum means clockwise, and only the sign
      // counts, so it isn't halved.
      const area = points.reduce((sum, [x, y], index) => {
        const [nextX, nextY] = points[(index + 1) % points.length]!;
        return sum + x * nextY - nextX * y;
      }, 0);
      expect(area, id).toBeGreaterThan(0);
      expect(
        points.every(([x, y]) => x >= 0 && x <= 90 && y >= 0 && y <= 40),
        id,
      ).toBe(true);
    }
  });

  it('keep a regular triangle exactly regular', () => {
    // The height limits the box: 346 × 2/√3 is about 399.53, and half of the missing 0.47 pixels
    // goes to each side.
    const box = shapeGeometryBox(
      normalizeShape({ type: 'triangle', width: 400, height: 346, regular: true }),
    );
    expect(box).toEqual({
      width: expect.closeTo(399.53, 2),
      height: expect.closeTo(346, 9),
      x: expect.closeTo(0.236, 2),
      y: expect.closeTo(0, 9),
    });
  });

  it('lose their inner edge as a whole once the stroke is too wide for one part', () => {
    expect(insetPolygon(square(10), 4.9)).toHaveLength(4);
    // At 4.9 a square of 0.2 pixels remains; at 5 all corners meet in one point without area,
    // which counts as nothing.
    expect(insetPolygon(square(10), 5)).toEqual([]);
    expect([30, 33].map((width) => hasInnerEdge({ type: 'rightArrow' }, width))).toEqual([true, false]);
    const star = { type: 'star', width: 400, height: 400 };
    expect([75, 80].map((width) => hasInnerEdge(star, width))).toEqual([true, false]);
  });

  it('shrink all roundings by one factor where an edge is too short', () => {
    const rectangle: PathPoint[] = [
      [0, 0],
      [400, 0],
      [400, 300],
      [0, 300],
    ];
    // At a right angle an arc takes up its radius on both edges. The 300 pixel sides would need
    // 600, so the factor 0.5 applies to the longer sides too.
    expect(roundedCorners(rectangle, 300).map((corner) => Math.round(corner.radius))).toEqual([
      150, 150, 150, 150,
    ]);
    const [first, second] = roundedCorners(rectangle, [30, 0, 0, 0]);
    expect(first).toMatchObject({
      radius: expect.closeTo(30),
      start: [0, expect.closeTo(30)],
      end: [expect.closeTo(30), 0],
    });
    expect(second).toMatchObject({ radius: 0, start: [400, 0], end: [400, 0] });
  });

  it('stay sharp in a shape that is squeezed to a line', () => {
    const star = normalizeShape({
      type: 'star',
      sides: 24,
      width: 4096,
      height: 1,
      regular: true,
      outerRadius: 9,
    });
    const { points, outerRadii } = shapeRenderGeometry(star, 0.5, 2000);
    const corners = roundedCorners(points, outerRadii);
    // A spike without width has an endless reach, and multiplying that by a factor of 0 would give
    // NaN.
    expect(corners.every(({ start, end, radius }) => [...start, ...end, radius].every(Number.isFinite))).toBe(
      true,
    );
  });

  it('stretch with the layout while strokes only scale when told to', () => {
    const shape = normalizeShape({ strokeWidth: 8, outerRadius: 10 });
    expect(shapeRenderGeometry(shape, 800, 300)).toMatchObject({
      points: [
        [0, 0],
        [800, 0],
        [800, 300],
        [0, 300],
      ],
      strokeWidth: 8,
    });
    const scaling = shapeRenderGeometry({ ...shape, scaleStroke: true }, 200, 150);
    // The smaller ratio of layout to shape size, here 0.5, scales the stroke from 8 to 4 and the
    // radii from 10 to 5.
    expect(scaling).toMatchObject({ strokeWidth: 4, outerRadii: [5, 5, 5, 5] });
    expect(() => shapeRenderGeometry(shape, 0, 10)).toThrow('도형 설정 오류');
  });

  it('end where an inset leaves nothing of an ellipse', () => {
    const shape = normalizeShape({ type: 'ellipse' });
    const radii: number[] = [];
    const path = {
      moveTo() {},
      lineTo() {},
      arcTo() {},
      closePath() {},
      ellipse: (_x: number, _y: number, ...size: number[]) => radii.push(...size.slice(0, 2)),
    };
    expect(traceShape(path, shape, shapeRenderGeometry(shape), 150)).toBe(false);
    expect(traceShape(path, shape, shapeRenderGeometry(shape), 149)).toBe(true);
    // Only the second call adds radii, 200 − 149 and 150 − 149, so the refused inset drew no
    // ellipse.
    expect(radii).toEqual([51, 1]);
  });

  it('convert the slant of a parallelogram', () => {
    const shape = normalizeShape({ type: 'parallelogram', skew: 0.75 });
    expect(parallelogramAngle(shape)).toBeCloseTo(45);
    expect(skewForAngle(shape, 45)).toBeCloseTo(0.75);
    // A slant of 60° needs a skew of about 1.3, beyond the limit of 0.9, and is refused rather
    // than clamped.
    expect(() => skewForAngle(shape, 60)).toThrow('기울기를 줄이거나 도형의 너비를 늘려 주세요.');
  });
});

describe('drawing by hand', () => {
  it('makes a path around its own centre', () => {
    const drawn = freehandShape([
      [10, 20],
      [30, 20],
      [30, 40.5],
    ])!;
    // The centre comes from the exact extent, while the height of 20.5 is rounded up to 21 and the
    // points keep their fractions.
    expect(drawn.center).toEqual({ x: 20, y: 30.25 });
    expect(drawn.shape).toMatchObject({
      width: 20,
      height: 21,
      strokeEnabled: false,
      paths: [
        [
          [0, 0],
          [20, 0],
          [20, 20.5],
        ],
      ],
    });
    expect(
      freehandShape(
        [
          [0, 0],
          [0, 9],
        ],
        { closed: false },
      )!.shape,
    ).toMatchObject({ width: 1, height: 9, closed: false });
  });

  it('ignores dots and closed lines', () => {
    expect(
      freehandShape([
        [0, 0],
        [50, 50],
        [100, 100],
      ]),
    ).toBeNull();
    // Not collinear, but only 3 pixels high: a closed stroke needs at least 4 each way.
    expect(
      freehandShape([
        [0, 0],
        [50, 3],
        [100, 0],
      ]),
    ).toBeNull();
    expect(
      freehandShape(
        [
          [0, 0],
          [0.5, 0.5],
        ],
        { closed: false },
      ),
    ).toBeNull();
    // Range is checked before the number of points, so a single point outside throws instead of
    // giving null.
    expect(() => freehandShape([[0, 4096.5]])).toThrow('도형 설정 오류');
  });

  // The drag goes 50 left and 60 down. `square` takes the larger 60 and moves the left edge to 40;
  // `center` doubles both lengths around the start.
  it.each([
    [{}, { x: 50, y: 100, width: 50, height: 60 }],
    [{ square: true }, { x: 40, y: 100, width: 60, height: 60 }],
    [{ center: true }, { x: 50, y: 40, width: 100, height: 120 }],
  ])('spans a box with %j', (options, box) => {
    expect(
      shapeDragBox({ x: 100, y: 100 }, { x: 50, y: 160 }, { width: 1280, height: 720 }, options),
    ).toEqual(box);
  });
});
