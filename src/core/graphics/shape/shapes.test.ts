/*
 * Checks that normalizeShape turns partial input into a complete record or throws, and that
 * patchShape keeps a record consistent after an edit. The first group covers defaults, refusals
 * and the preset gallery. The second starts from a normalized record, applies one patch and looks
 * only at the fields that the patch should move. Error messages are matched as Korean source text.
 */
import { describe, expect, it } from 'vitest';
import type { ShapeRecord } from '../../records/graphics.ts';
import { shapeVertices } from './shape-geometry.ts';
import {
  normalizeShape,
  patchShape,
  SHAPE_PRESETS,
  SHAPE_TYPES,
  shapePreset,
  vertexCount,
} from './shapes.ts';

const loops = [
  [
    [0, 0],
    [100, 0],
    [100, 50],
  ],
];
const path = { type: 'path', width: 100, height: 50, paths: loops };

describe('a shape record', () => {
  it('has every parameter whatever its type, and stays as it is when completed again', () => {
    const shape = normalizeShape();
    // 22 is the number of fields that normalizeBase fills in. Optional ones such as paint, corners
    // or paths stay absent until they are given, so a new base field changes this number.
    expect(Object.keys(shape)).toHaveLength(22);
    expect(shape).toMatchObject({ type: 'rectangle', width: 400, height: 300, topWidth: 0.5, skew: 0.25 });
    // Both values come from adjustment: topWidth is 1 - 2 * 0.1 = 0.8, and skew takes 0.1 as it
    // is.
    expect(normalizeShape({ adjustment: 0.1 })).toMatchObject({ topWidth: 0.8, skew: 0.1 });
    // An empty corner list is valid here because vertexCount gives 0 for a path.
    const open = normalizeShape({ ...path, closed: false, endArrow: 'arrow', corners: [], paint: {} });
    // Comparing JSON text also pins the order of the keys, which toMatchObject or toEqual would
    // let pass.
    expect(JSON.stringify(normalizeShape(open))).toBe(JSON.stringify(open));
  });

  it.each([
    ['a list', [], /^도형 설정 오류$/],
    ['a broken width', { width: 400.5 }, /: width$/],
    ['too many sides', { sides: 33 }, /: sides$/],
    ['null for an optional field', { paint: null }, /^채우기 설정 오류$/],
    ['dashes without a pattern', { strokeStyle: 'custom' }, /^도형 설정 오류$/],
    ['dashes of no length', { strokeDashArray: [0, 0] }, /^도형 설정 오류$/],
    ['an arrow on a closed path', { ...path, startArrow: 'none' }, /^도형 설정 오류$/],
    [
      'an arrow of no size',
      { ...path, closed: false, endArrow: { type: 'mark', scale: 0 } },
      /^도형 설정 오류$/,
    ],
    [
      'an arrow with an unknown key',
      { ...path, closed: false, endArrow: { type: 'mark', x: 0 } },
      /^도형 설정 오류$/,
    ],
    ['corners of another type', { type: 'star', corners: Array(5).fill(null) }, /^도형 설정 오류$/],
    ['a regular trapezoid', { type: 'trapezoid', regular: true }, /^도형 설정 오류$/],
    [
      'a closed loop of two points',
      {
        ...path,
        paths: [
          [
            [0, 0],
            [1, 1],
          ],
        ],
      },
      /^도형 설정 오류$/,
    ],
    [
      'a point far away',
      {
        ...path,
        paths: [
          [
            [0, 0],
            [1, 1],
            [32768.5, 0],
          ],
        ],
      },
      /^도형 설정 오류$/,
    ],
  ])('refuses %s', (_, value, message) => {
    // Only the numeric fields listed in RANGES add their name after a colon; the other refusals of
    // a shape carry the bare message, and paint brings its own.
    expect(() => normalizeShape(value)).toThrow(message);
  });

  it('offers presets that are valid, with as many corners as their outline', () => {
    for (const { id } of SHAPE_PRESETS) {
      const shape = normalizeShape(shapePreset(id));
      expect(shapeVertices(shape)).toHaveLength(vertexCount(shape));
    }
    // The presets use 17 distinct types, and path is the one without a preset.
    expect(SHAPE_TYPES).toHaveLength(18);
    // An id that each plain object inherits as a property must not be found either.
    expect(() => shapePreset('constructor')).toThrow('도형 설정 오류');
  });
});

describe('editing a shape', () => {
  const edit = (shape: object, patch: Partial<ShapeRecord>) => patchShape(normalizeShape(shape), patch);

  it('keeps a regular shape regular and within its limits', () => {
    const triangle = { type: 'triangle', regular: true };
    // 400 / (2 / √3) is 346.4, rounded to 346.
    expect(edit(triangle, { width: 400 })).toMatchObject({ width: 400, height: 346 });
    expect(edit(triangle, { height: 300 })).toMatchObject({ width: 346, height: 300 });
    // A width of 5000 would need a height of 4330, so both shrink by 4096 / 5000.
    expect(edit(triangle, { width: 5000 })).toMatchObject({ width: 4096, height: 3547 });
    expect(edit(triangle, { type: 'trapezoid' }).regular).toBe(false);
  });

  it('stretches the points of a path with its size', () => {
    expect(edit(path, { width: 200 }).paths).toEqual([
      [
        [0, 0],
        [200, 0],
        [200, 50],
      ],
    ]);
    expect(edit(path, { type: 'rectangle', width: 200 })).not.toHaveProperty('paths');
  });

  it('forgets the corners of another outline', () => {
    const polygon = { type: 'polygon', corners: [null, null, { outerRadius: 4 }, null, null] };
    expect(edit(polygon, { fill: '#000000' }).corners![2]).toEqual({ enabled: true, outerRadius: 4 });
    // The polygon has 5 sides already: naming the field in the patch is enough to drop the
    // corners.
    expect(edit(polygon, { sides: 5 })).not.toHaveProperty('corners');
  });
});
