import { describe, expect, it } from 'vitest';
import { parseSvgPath } from './svg-path.ts';
import { transformMatrix } from './svg-transform.ts';

const refusal = 'SVG 경로 형식 오류';
const triangle = [
  [0, 0],
  [10, 0],
  [10, 10],
  [0, 0],
];

describe('path data', () => {
  it.each([
    ['M0 0 L10 0 L10 10 Z', [triangle]],
    ['M0 0 10 0 10 10z', [triangle]],
    ['m0,0h10v1e1', [triangle]],
    ['M0 0H10.V10.ZZ', [triangle]],
    ['M.0.0L10 0,10+10', [triangle]],
    ['M5 5 L6 6 M0 0 L10 0 L10 10', [triangle]],
  ])('%s gives closed loops', (data, loops) => {
    expect(parseSvgPath(data)).toEqual(loops);
  });

  it('begins a relative subpath at the start of the one before', () => {
    const loops = parseSvgPath('m10 10 l5 0 l0 5 z m5 5 l5 0 l0 5 z');
    expect(loops[1]![0]).toEqual([15, 15]);
  });

  it('keeps open lines open, and refuses to close them', () => {
    const open = (data: string) => parseSvgPath(data, [2, 0, 0, 2, 1, 0], 1, { closed: false });
    expect(open('M0 0 L5 5 M9 9')).toEqual([
      [
        [1, 0],
        [11, 10],
      ],
    ]);
    expect(() => open('M0 0 L5 5 L9 0 Z')).toThrow(refusal);
  });

  it.each([
    ['nothing', ' '],
    ['a line before any move', 'L0 0 L1 1'],
    ['a line after closing', 'M0 0 L1 1 Z L2 2'],
    ['a number after closing', 'M0 0 Z 5 5'],
    ['no area', 'M0 0 L10 0 L0 0 Z'],
    ['half a point', 'M0 0 L10 0 L5'],
    ['an unknown command', 'M0 0 B1 1 2 2'],
    ['a number beyond all', 'M0 0 L1e999 0 L1 1'],
    ['sums beyond all', 'M1e308 0 l1e308 0 l0 1'],
    ['a flag of 2', 'M0 0 A5 5 0 2 0 10 0'],
    ['a unit', 'M0 0 L10px 0 L5 5'],
  ])('is refused with %s', (_, data) => {
    expect(() => parseSvgPath(data)).toThrow(refusal);
  });

  it('cuts curves as finely as their size on the screen asks for', () => {
    const points = (data: string, resolution?: number) =>
      parseSvgPath(data, undefined, resolution, { closed: false })[0]!.length - 1;
    expect(points('M0 0 C0 4000 4000 4000 4000 0')).toBe(256);
    expect(points('M0 0 C0 1 1 1 1 0')).toBe(3);
    expect(points('M0 0 C0 1 1 1 1 0', 100)).toBe(38);
  });

  it('draws arcs the way round that their flags say', () => {
    const arc = (data: string) => parseSvgPath(data, undefined, 1, { closed: false })[0]!;
    const near = (point: [number, number], x: number, y: number) =>
      expect(Math.hypot(point[0] - x, point[1] - y)).toBeLessThan(1e-9);
    const half = arc('M0 0 A5 5 0 0 1 10 0');
    expect(half).toHaveLength(5);
    near(half[2]!, 5, -5);
    near(arc('M0 0 A5 5 0 0 0 10 0')[2]!, 5, 5);
    // Flags need no space; radii that can't reach are enlarged.
    near(arc('M0 0 a1 1 0 0110 0')[2]!, 5, -5);
    near(arc('M0 0 A100 50 90 1 1 50 50').at(-1)!, 50, 50);
    expect(arc('M0 0 A0 5 0 0 1 10 0')).toHaveLength(2);
    expect(arc('M0 0 A5 5 0 0 1 0 0 L1 1')).toHaveLength(2);
  });

  it('mirrors the control point only of a curve of the same kind', () => {
    const end = (data: string) => parseSvgPath(data, undefined, 1, { closed: false })[0]!;
    expect(end('M0 0 C0 5 5 5 5 0 S10 -5 10 0')).toEqual(end('M0 0 C0 5 5 5 5 0 C5 -5 10 -5 10 0'));
    expect(end('M0 0 Q0 5 5 0 S10 -5 10 0')).toEqual(end('M0 0 Q0 5 5 0 C5 0 10 -5 10 0'));
    expect(end('M0 0 q5 5 10 0 t10 0 t10 0')).toEqual(end('M0 0 Q5 5 10 0 Q15 -5 20 0 Q25 5 30 0'));
  });

  it('is bounded', { timeout: 30_000 }, () => {
    const many = (part: string, count: number) => `M0 0${part.repeat(count)}`;
    expect(parseSvgPath(many('h1', 262_143))[0]).toHaveLength(262_145);
    expect(() => parseSvgPath(many('h1', 262_144))).toThrow(refusal);
    expect(parseSvgPath(many('h1v1h-1zm0 0', 16_384))).toHaveLength(16_384);
    expect(() => parseSvgPath(many('h1v1h-1zm0 0', 16_385))).toThrow(refusal);
    expect(() => parseSvgPath(many(' ', 2_000_000))).toThrow(refusal);
  });
});

describe('a transform list', () => {
  it('applies its last step first', () => {
    expect(transformMatrix('translate(10,20) scale(2)')).toEqual([2, 0, 0, 2, 10, 20]);
    expect(transformMatrix(' ')).toEqual([1, 0, 0, 1, 0, 0]);
    const turned = transformMatrix('rotate(90 50 50)');
    expect(turned.map((value) => Math.round(value) + 0)).toEqual([0, 1, -1, 0, 100, 0]);
    expect(transformMatrix('skewX(45)')[2]).toBeCloseTo(1);
  });

  it.each([
    'translate(10,20), scale(2)',
    'Scale(2)',
    'scale()',
    'matrix(1 0 0 1 0)',
    'scale(2',
    'rotate(1 2)',
    'translate(1px)',
    'translate(1000001)',
    'constructor(1)',
  ])('refuses %s', (text) => {
    expect(() => transformMatrix(text)).toThrow(refusal);
  });
});
