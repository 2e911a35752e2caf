/*
 * Checks arrowheads as numbers and path strings, without drawing anything. Most cases vary one
 * horizontal line and look at its bounds, its cut-back path or its heads. The expected values
 * follow from the stroke width of 4, since heads are measured in stroke widths. The last case goes
 * through vectorArrowShape, which takes a whole shape and refuses some.
 */
import { expect, it } from 'vitest';
import type { PathPoint } from '../../records/graphics.ts';
import { ARROW_STYLES } from './arrow-styles.ts';
import { canvasArrowBounds, canvasArrowVector, type OpenLines } from './arrows.ts';
import { vectorArrowShape } from './shape-stroke.ts';

const line: OpenLines = {
  paths: [
    [
      [0, 0],
      [100, 0],
    ],
  ],
  strokeWidth: 4,
};

it('measures a line with its stroke, and with its heads', () => {
  const bounds = (options: Partial<OpenLines>) =>
    canvasArrowBounds({ ...line, ...options, width: 100, height: 0 });
  // The padding is one stroke width plus 2, so 6 on each side.
  expect(bounds({})).toEqual({ x: -6, y: -6, width: 112, height: 12 });
  // A miter may reach 10 / 2 = 5 widths: 5 × 4 + 2 = 22.
  expect(bounds({ strokeJoin: 'miter', miterLimit: 10 })).toEqual({ x: -22, y: -22, width: 144, height: 44 });
  const { x, width } = bounds({ endArrow: { type: 'circle', scale: 3 } });
  // The circle's radius is 2 widths × scale 3 × 4 pixels, followed by the padding of 6.
  expect(x + width).toBe(100 + 3 * 2 * 4 + 6);
  expect(() => bounds({ endArrow: { type: 'circle', scale: 0 } })).toThrow('도형 설정 오류');
});

it.each(ARROW_STYLES)('writes the head %s in moves, lines and arcs', (style) => {
  const { path, start, end } = canvasArrowVector({ ...line, startArrow: style, endArrow: style });
  // A style of `none` gives null, and the bare `M` lets it pass the pattern.
  for (const part of [path, start?.path ?? 'M', end?.path ?? 'M']) expect(part).toMatch(/^M[MLA\d .-]*$/);
  expect(end === null).toBe(style === 'none');
  expect(end?.fill ?? false).toBe(
    ['arrow', 'triangle', 'triangle-flip', 'circle', 'square', 'diamond'].includes(style),
  );
});

it('cuts the line back to where its head begins, along a bend too', () => {
  const outlined = canvasArrowVector({ ...line, endArrow: 'circle-line' });
  // The open circle has a radius of 2 × 4 = 8, so the line stops at 92.
  expect(outlined.path).toBe('M0 0 L92 0');
  const paths: PathPoint[][] = [
    [
      [0, 50],
      [100, 50],
      [100, 45],
    ],
  ];
  const bent = canvasArrowVector({ ...line, paths, endArrow: 'circle-line' }).path;
  const [x, y] = bent.split('L').at(-1)!.split(' ').map(Number);
  // The last piece is only 5 long, so the cut falls on the one before it, 8 from the end as the
  // crow flies.
  expect(y).toBe(50);
  expect(Math.hypot(x! - 100, y! - 45)).toBeCloseTo(8, 4);
  // A line of 3 lies wholly within those 8 and disappears.
  expect(
    canvasArrowVector({
      ...line,
      paths: [
        [
          [0, 0],
          [3, 0],
        ],
      ],
      endArrow: 'circle-line',
    }).path,
  ).toBe('');
});

it('turns a head with its line and by its own rotation', () => {
  const paths: PathPoint[][] = [
    [
      [0, 0],
      [0, 100],
    ],
  ];
  const down = canvasArrowVector({ ...line, paths, endArrow: 'mark' }).end!.path;
  // The mark reaches 2.5 × 4 = 10 to each side, across a line that runs down.
  expect(down).toBe('M10 100 L-10 100');
  const turned = canvasArrowVector({ ...line, paths, endArrow: { type: 'mark', rotation: 90 } }).end!.path;
  expect(turned).toBe('M0 110 L0 90');
});

it('gives vectors only of lines that a plain stroke can draw', () => {
  const shape = { type: 'path', closed: false, width: 100, height: 10, paths: line.paths, endArrow: 'arrow' };
  expect(vectorArrowShape(shape).end!.fill).toBe(true);
  for (const fault of [
    { strokeOpacity: 0 },
    { surface: { bevelSize: 1 } },
    { closed: true, endArrow: undefined },
  ]) {
    expect(() => vectorArrowShape({ ...shape, ...fault })).toThrow('도형 설정 오류');
  }
});
