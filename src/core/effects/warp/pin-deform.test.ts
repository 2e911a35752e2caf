/*
 * These tests follow pin deformation from raw settings to the bent picture. Synthetic alpha
 * pictures are turned into contours and meshes, which are pulled directly to check falloff,
 * sharing and gaps. The later tests go through the whole path: a contour is remembered for a
 * layer, effect ranges are evaluated at a frame, and the resulting mesh is measured in box pixels.
 * That path finds no mesh unless the contour has been remembered first.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import type { UvWindow } from '../../base/geometry.ts';
import { alphaGeometry, rememberContour } from '../../clips/alpha-geometry.ts';
import type { EffectSegment, Pin } from '../../records/effects.ts';
import { normalizeEffect } from '../effects.ts';
import {
  contourOutline,
  meshPoint,
  pinAmount,
  pinMeshAt,
  pinPosition,
  withPinPreview,
} from './pin-deform.ts';
import { type Contour, contourMesh, nearestMeshPoint } from './pin-mesh.ts';
import { deformMesh } from './pin-pull.ts';

function contourOf(width: number, height: number, opaque: (x: number, y: number) => boolean): Contour {
  // Pixels are listed row by row, fully opaque or fully clear, so the threshold of 8 leaves no
  // doubt about which ones count.
  const alpha = Uint8Array.from({ length: width * height }, (_, pixel) =>
    opaque(pixel % width, Math.floor(pixel / width)) ? 255 : 0,
  );
  return { ...alphaGeometry(alpha, width, height, 8, 0), width, height };
}
const pin = (id: string, u: number, v: number, more: Partial<Pin> = {}): Pin => ({
  id,
  u,
  v,
  dx: 0.1,
  dy: 0,
  locked: false,
  ...more,
});

describe('pin settings', () => {
  test('are completed and ordered', () => {
    const effect = normalizeEffect({
      preset: 'pin',
      pinReach: 0.4,
      pins: [{ id: 'a', u: 0, v: 1, keys: [] }],
    });
    // Comparing text rather than objects also pins down the key order: mode and density are
    // assigned before the pins, and the reach after them.
    expect(JSON.stringify(effect)).toContain(
      '"pinMode":"elastic","pinDensity":24,"pins":[{"id":"a","u":0,"v":1,"dx":0,"dy":0,"locked":false,"keys":[]}],"pinReach":0.4',
    );
  });

  // The cases sit just past a rule: 33 pins where 32 are allowed, two poses at the same time where
  // times must rise, a pose without its dy. A null mode is refused because defaults replace
  // undefined only.
  test.each([
    [{ preset: 'blur', pins: [] }, 'Invalid deformation pins'],
    [{ pins: Array.from({ length: 33 }, (_, index) => pin(`p${index}`, 0, 0)) }, 'Invalid deformation pins'],
    [{ pins: [pin('a', 0, 0), pin('a', 1, 1)] }, 'Invalid deformation pin'],
    [{ pins: [pin('a', 0, 1.1)] }, 'Invalid deformation pin'],
    [
      {
        pins: [
          {
            ...pin('a', 0, 0),
            keys: [
              { t: 0.5, dx: 0, dy: 0 },
              { t: 0.5, dx: 0, dy: 0 },
            ],
          },
        ],
      },
      'Invalid pin keyframe',
    ],
    [{ pins: [{ ...pin('a', 0, 0), keys: [{ t: 0.5, dx: 0 }] }] }, 'Invalid pin keyframe'],
    [{ pinDensity: 24.5 }, 'Invalid pin setting'],
    [{ pinMode: null }, 'Invalid pin mode'],
    [{ pinHold: 1 }, 'Invalid pin hold'],
  ])('refuse %j', (value, message) => {
    expect(() => normalizeEffect({ preset: 'pin', ...value })).toThrow(message);
  });
});

describe('the mesh', () => {
  // The density counts cells along the longer side and the shorter side follows the proportions:
  // 24 × 720 / 1280 = 13.5 gives 14. A very thin picture still gets one row.
  test.each([
    [200, 100, 24, 24, 12],
    [1280, 720, 24, 24, 14],
    [1000, 10, 8, 8, 1],
  ])('of a %i by %i picture at density %i has %i by %i cells', (width, height, density, nx, ny) => {
    const contour = { bounds: null, paths: [], width, height };
    expect(contourMesh(contour, density)).toMatchObject({ nx, ny, points: [] });
  });

  test('covers the opaque part and a cell on each side of its outline', () => {
    // Columns 40 to 60 of 100 lie on the borders of cells at density 10.
    const mesh = contourMesh(
      contourOf(100, 100, (x) => x >= 40 && x < 60),
      10,
    );
    // The opaque part fills cells 4 and 5; with one more on either side, cells 3 to 6 have their
    // corners on columns 3 to 7. All 11 rows of points are used.
    const columns = new Set(mesh.points.map(([u]) => Math.round(u * 10)));
    expect([...columns].sort()).toEqual([3, 4, 5, 6, 7]);
    expect(mesh.points).toHaveLength(5 * 11);
  });

  test('is filled inside a wide shape and stays open in a wide hole', () => {
    const ring = contourOf(100, 100, (x, y) => Math.max(Math.abs(x - 49.5), Math.abs(y - 49.5)) > 35);
    const mesh = contourMesh(ring, 20);
    // Density 20 makes 21 points a row, so this is the vertex in the middle of the hole; -1 means
    // that it has no mesh point.
    expect(mesh.index[10 * 21 + 10]).toBe(-1);
    expect(mesh.index[0]).toBe(0);
  });
});

describe('pulling', () => {
  const square = contourMesh(
    contourOf(100, 100, () => true),
    10,
  );
  const at = (points: [number, number][], u: number, v: number) => points[nearestMeshPoint(square, u, v)]!;

  test('moves a pin’s own point by its whole pull and fades out up to its reach', () => {
    const moved = deformMesh(square, [pin('a', 0.5, 0.5)], 1, { reach: 0.3 });
    expect(at(moved, 0.5, 0.5)[0]).toBeCloseTo(0.6);
    // The distance 0.2 is two thirds of the reach, and its square is the 4/9 here; about 17% of
    // the pull is left. At 0.8 the distance equals the reach and nothing moves.
    expect(at(moved, 0.7, 0.5)[0] - 0.7).toBeCloseTo(0.1 * (1 - 4 / 9) ** 3);
    expect(at(moved, 0.8, 0.5)).toEqual([0.8, 0.5]);
  });

  test('is shared by pins on one point and stopped by locked ones', () => {
    // On a grid of tenths both pins fall on the same point, which takes the mean of their pulls:
    // 0.1 / 2 sideways and 0.2 / 2 down.
    const twins = deformMesh(square, [pin('a', 0.5, 0.5), pin('b', 0.51, 0.5, { dx: 0, dy: 0.2 })]);
    expect(at(twins, 0.5, 0.5)).toEqual([expect.closeTo(0.55), expect.closeTo(0.6)]);
    const held = deformMesh(square, [pin('a', 0.5, 0.5), pin('b', 0.6, 0.5, { locked: true })]);
    expect(at(held, 0.6, 0.5)).toEqual([0.6, 0.5]);
    const free = deformMesh(square, [pin('a', 0.5, 0.5)]);
    // A locked pin also weakens the pull on points beyond it, not just on its own.
    expect(at(held, 0.7, 0.5)[0]).toBeLessThan(at(free, 0.7, 0.5)[0]);
  });

  test('never jumps across a gap', () => {
    const islands = contourMesh(
      contourOf(100, 100, (x) => x < 30 || x >= 62),
      10,
    );
    // The reach of 1 would easily span the gap in a straight line, so only the missing connection
    // keeps the right part still.
    const moved = deformMesh(islands, [pin('a', 0.25, 0.5)], 1, { reach: 1 });
    const right = islands.points.findIndex(([u]) => u > 0.5);
    expect(moved[right]).toEqual(islands.points[right]);
    expect(moved.filter(([u], id) => u !== islands.points[id]![0]).length).toBeGreaterThan(20);
  });
});

test.each([
  ['elastic', 0, 0],
  ['elastic', 0.2, 0.875],
  ['elastic', 0.4, 1],
  ['elastic', 0.5, -0.419],
  ['elastic', 0.6, 0.149],
  ['elastic', 1, 0],
  ['hold', 0.3, 0.3],
])('an %s pull is at %f of its time %f', (pinMode, time, expected) => {
  expect(pinAmount(normalizeEffect({ preset: 'pin', pinMode }), time, 1)).toBeCloseTo(expected, 3);
});

test('the last shown frame of a range is its end', () => {
  // Ten frames have nine steps, so frame 9 is at 1. A range of one frame has no steps and stays at
  // 0, and later frames are clamped.
  expect([pinPosition(9, 0, 10), pinPosition(0, 0, 1), pinPosition(50, 0, 10)]).toEqual([1, 0, 1]);
});

describe('a pinned clip', () => {
  const layer = { src: 'data:pinned' };
  const content = { x: 10, y: 0, width: 200, height: 100 };
  const contour = contourOf(100, 50, (x) => x < 60);
  // The threshold 8 and the 0 must match what the lookup uses for a layer without its own alpha
  // selection, or no mesh is found.
  beforeAll(() => rememberContour(layer.src, 8, 0, contour));

  const range = (effect: object, more: Partial<EffectSegment> = {}): EffectSegment => ({
    id: 'bend',
    start: 1,
    end: 2,
    effect: normalizeEffect({ preset: 'pin', pins: [pin('a', 0.3, 0.5)], ...effect }),
    enabled: true,
    ...more,
  });
  // The project lasts 90 frames at 30 a second, so a range from 1 to 2 seconds covers frames 30 to
  // 59.
  const meshAt = (ranges: EffectSegment[], frame: number) =>
    pinMeshAt(layer, ranges, frame, 90, 30, { content });
  /** How far the pinned point has moved to the right, in box pixels. */
  const shift = (ranges: EffectSegment[], frame: number): number => {
    const mesh = meshAt(ranges, frame);
    // The point rests at 70, and a full pull of 0.1 across 200 pixels moves it by 20. No mesh
    // counts as no movement.
    return mesh ? meshPoint(mesh, 0.3, 0.5)![0] - (10 + 0.3 * 200) : 0;
  };

  test('bends during its range and, when told, after it', () => {
    const hold = range({ pinMode: 'hold' });
    expect([0, 30, 59, 80].map((frame) => shift([hold], frame))).toEqual([
      0,
      expect.closeTo(0),
      expect.closeTo(20, 0),
      expect.closeTo(20, 0),
    ]);
    expect(meshAt([range({ pinMode: 'hold', pinHold: false })], 80)).toBeNull();
    expect(meshAt([range({})], 80)).toBeNull();
    expect(meshAt([{ ...hold, enabled: false }], 59)).toBeNull();
    expect(pinMeshAt({ src: 'data:unknown' }, [hold], 59, 90, 30, { content })).toBeNull();
  });

  test('adds up its effects and follows poses', () => {
    const hold = range({ pinMode: 'hold' });
    // Each effect is pulled from the mesh at rest and the displacements are summed, so two equal
    // ones give exactly double.
    expect(shift([hold, { ...hold, id: 'more' }], 59)).toBeCloseTo(2 * shift([hold], 59));
    const keys = [
      { t: 0, dx: 0, dy: 0 },
      { t: 1, dx: 0.2, dy: 0 },
    ];
    // Poses replace the pin's own dx, and having them is enough to keep the bend after the range,
    // although the mode is the default elastic.
    const posed = range({ pins: [pin('a', 0.3, 0.5, { keys })] });
    expect(shift([posed], 80)).toBeCloseTo(2 * shift([hold], 80));
  });

  test('can be shown as an editor asks', () => {
    const hold = range({ pinMode: 'hold' });
    expect(withPinPreview('original', () => meshAt([hold], 59))).toBeNull();
    // Naming a range shows its full pull even at frame 0, before the range has begun.
    expect(withPinPreview('bend', () => shift([hold], 0))).toBeCloseTo(shift([hold], 59));
    expect(() =>
      withPinPreview('original', () => {
        throw new Error('stop');
      }),
    ).toThrow('stop');
    // A preview that outlived the thrown error would still be hiding the pins here.
    expect(meshAt([hold], 59)).not.toBeNull();
  });

  test('is drawn whole, its clear part moving with the nearest part of the mesh', () => {
    const { render, topology } = meshAt([range({ pinMode: 'hold', pinReach: 1 })], 59)!;
    expect(render.positions).toHaveLength((topology.nx + 1) * (topology.ny + 1));
    expect(render.triangles).toHaveLength(2 * topology.nx * topology.ny);
    // The last vertex is the bottom right one, in the clear part; at rest it lies at 10 + 200.
    expect(render.positions.at(-1)![0]).toBeGreaterThan(210);
  });

  test('shows its outline at rest and bent', () => {
    const mesh = meshAt([range({ pinMode: 'hold' })], 59)!;
    // The opaque part ends at 60 of 100 columns, which is 10 + 0.6 × 200 in the box.
    expect(contourOutline(mesh, contour, content, false)[0]![1]).toEqual([130, 0]);
    expect(contourOutline(mesh, contour, content, true)[0]![1]![0]).toBeGreaterThan(130);
  });

  test('shows the outline of the cell that a sprite shows, not of those beside it', () => {
    const cell: UvWindow = [1 / 3, 0, 1 / 3, 1];
    const outlineIn = (sheet: Contour) => {
      rememberContour('data:sheet', 8, 0, sheet);
      const shown = { content, uv: cell, cell };
      const mesh = pinMeshAt({ src: 'data:sheet' }, [range({ pinMode: 'hold' })], 59, 90, 30, shown)!;
      return contourOutline(mesh, sheet, content, false).map((loop) =>
        loop
          .map(([x, y]) => {
            // Points are turned back into pixels of the 20 by 10 cell and sorted, so where a loop
            // starts doesn't matter.
            const [column, row] = [(x - content.x) / content.width, (y - content.y) / content.height];
            return `${Math.round(column * 20)} ${Math.round(row * 10)}`;
          })
          .sort(),
      );
    };
    expect(outlineIn(contourOf(60, 10, (x) => x % 20 > 4 && x % 20 < 15))).toEqual([
      ['15 0', '15 10', '5 0', '5 10'],
    ]);
    // The cells of pictures without clear parts hang together, and so do figures that reach the edge.
    expect(outlineIn(contourOf(60, 10, () => true))).toEqual([['0 0', '0 10', '20 0', '20 10']]);
    // The block lies in the third cell and its arm reaches into the middle one, where it is cut
    // off at the cell's right edge, 20.
    const arm = contourOf(60, 10, (x, y) => x >= 45 || (x >= 25 && y > 3 && y < 6));
    expect(outlineIn(arm)).toEqual([['20 4', '20 6', '5 4', '5 6']]);
    // This shape merely touches the cell's border, so no loop is left of it.
    expect(outlineIn(contourOf(60, 10, (x) => x >= 40))).toEqual([]);
  });
});
