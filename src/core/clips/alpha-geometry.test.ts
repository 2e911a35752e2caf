/*
 * Checks how alpha values become outlines and bounds, and how such analyses are remembered and
 * found again for a clip. The outline tests draw small pictures as text and compare corner points,
 * or fill the paths again and compare pixels. The tests of remembered analyses share the module's
 * own caches, which keep their entries from one test to the next; only the test of a full cache
 * makes one for itself.
 */
import { describe, expect, test } from 'vitest';
import {
  alphaGeometry,
  alphaPivotEffect,
  cachedAlpha,
  cachedContour,
  createAnalysisCache,
  normalizeAlpha,
  paddedAlphaBounds,
  rememberAlpha,
  rememberContour,
} from './alpha-geometry.ts';

/** Rows of a picture: "#" is opaque. */
function trace(rows: string[], tolerance?: number) {
  // One alpha value for each character, row after row. With the threshold of 8 below, 255 is
  // inside and 0 outside.
  const alpha = Uint8Array.from(rows.join(''), (pixel) => (pixel === '#' ? 255 : 0));
  return alphaGeometry(alpha, rows[0]!.length, rows.length, 8, tolerance);
}

describe('outlines', () => {
  // Points are corners of pixels, not their centres: the pixel at (1, 1) reaches from 1 to 2.
  // Outer paths run clockwise on the screen, the hole in the last picture the other way round.
  // Corners on a straight edge are left out, so two pixels side by side still give four points.
  test.each([
    [['..', '..'], []],
    [
      ['...', '.#.'],
      [
        [
          [1, 1],
          [2, 1],
          [2, 2],
          [1, 2],
        ],
      ],
    ],
    [
      ['##'],
      [
        [
          [0, 0],
          [2, 0],
          [2, 1],
          [0, 1],
        ],
      ],
    ],
    // Pixels that touch at a corner alone are two islands.
    [
      ['#.', '.#'],
      [
        [
          [0, 0],
          [1, 0],
          [1, 1],
          [0, 1],
        ],
        [
          [1, 1],
          [2, 1],
          [2, 2],
          [1, 2],
        ],
      ],
    ],
    [
      ['.#', '#.'],
      [
        [
          [1, 0],
          [2, 0],
          [2, 1],
          [1, 1],
        ],
        [
          [1, 1],
          [1, 2],
          [0, 2],
          [0, 1],
        ],
      ],
    ],
    [
      ['###', '#.#', '###'],
      [
        [
          [0, 0],
          [3, 0],
          [3, 3],
          [0, 3],
        ],
        [
          [2, 1],
          [1, 1],
          [1, 2],
          [2, 2],
        ],
      ],
    ],
  ])('of %j', (rows, paths) => {
    expect(trace(rows).paths).toEqual(paths);
  });

  test('keep the first of the points that lie equally far out', () => {
    const { paths } = trace(['..##', '####', '#.#.', '#.#.'], 1);
    // Seven of the twelve corners remain; (3,2), (2,4), (1,2), (1,4) and (2,1) are dropped.
    expect(paths[0]!.join(' ')).toBe('2,0 4,0 4,2 3,4 2,2 0,4 0,1');
  });

  test('are simplified only while four points remain', () => {
    const stairs = ['#..', '##.', '###'];
    expect(trace(stairs).paths[0]).toHaveLength(8);
    const long = Array.from({ length: 20 }, (_, row) => '#'.repeat(row + 1).padEnd(21, '.'));
    // Unsimplified, twenty steps have 2 · 20 + 2 = 42 corners, hence the limit of 40 for a
    // tolerance of 0 below.
    expect(trace([...long, '#'.repeat(21), '#'.repeat(21)]).paths[0]!.length).toBeLessThan(10);
    expect(trace(long, 0).paths[0]!.length).toBeGreaterThan(40);
  });

  test('fill exactly the opaque pixels of any picture', () => {
    // A fixed seed gives the same picture in every run, so a failure can be repeated.
    let seed = 7;
    const random = () => {
      seed = (seed * 16807) % 2147483647;
      return seed / 2147483647;
    };
    const [width, height] = [23, 17];
    const alpha = Uint8Array.from({ length: width * height }, () => (random() < 0.5 ? 255 : 0));
    const { paths } = alphaGeometry(alpha, width, height, 8, 0);
    const filled = alpha.map((_, pixel) => {
      // The middle of a pixel never lies level with a corner, so no crossing is counted twice.
      const [x, y] = [(pixel % width) + 0.5, Math.floor(pixel / width) + 0.5];
      let crossings = 0;
      for (const path of paths) {
        path.forEach(([ax, ay], at) => {
          const [, by] = path[(at + 1) % path.length]!;
          // Counts the edges that a ray towards greater x crosses; an odd count is inside, which
          // also leaves holes empty. With a tolerance of 0 such edges are upright, so the x of one
          // end is enough.
          if (ay > y !== by > y && ax > x) crossings += 1;
        });
      }
      return crossings % 2 ? 255 : 0;
    });
    expect(filled).toEqual(alpha);
  });

  test('that are too many to handle are refused', () => {
    // A chessboard has too many edges, a field of dots too many islands.
    const chess = Uint8Array.from({ length: 1025 * 513 }, (_, pixel) => (pixel % 2 ? 0 : 255));
    expect(() => alphaGeometry(chess, 1025, 513)).toThrow('Contour is too complex');
    // The even width makes `pixel % 2` the column's parity, so 150 · 150 = 22500 single pixels
    // stand apart. The odd width above shifts each row by one instead, which gives the chessboard.
    const dots = Uint8Array.from({ length: 300 * 300 }, (_, pixel) =>
      pixel % 2 || Math.floor(pixel / 300) % 2 ? 0 : 255,
    );
    expect(() => alphaGeometry(dots, 300, 300)).toThrow('Contour is too complex');
  });

  // Each row has one wrong argument: a broken width, a size of two pixels for four values, a
  // threshold of 0, a tolerance of 33.
  test.each([
    [1.5, 2, 8, 1],
    [2, 1, 8, 1],
    [2, 2, 0, 1],
    [2, 2, 8, 33],
  ])('need fitting arguments (%f, %f, %f, %f)', (width, height, threshold, tolerance) => {
    expect(() => alphaGeometry(new Uint8Array(4), width, height, threshold, tolerance)).toThrow(
      'Invalid alpha geometry',
    );
  });
});

test('the threshold itself is opaque', () => {
  const alpha = [7, 8, 9, 0];
  expect(alphaGeometry(alpha, 4, 1, 8).bounds).toEqual({ x: 1, y: 0, width: 2, height: 1 });
  expect(alphaGeometry(alpha, 4, 1, 255).bounds).toBeNull();
});

test('an alpha selection stores its defaults', () => {
  expect(normalizeAlpha({ mode: 'image' })).toEqual({ mode: 'image', threshold: 8, padding: 0 });
  expect(normalizeAlpha({ mode: 'frame', padding: 2.5, other: 1 })).toEqual({
    mode: 'frame',
    threshold: 8,
    padding: 2.5,
  });
  // A threshold must be whole, though a padding need not be, and null doesn't count as left out.
  for (const value of [
    null,
    [],
    { mode: 'box' },
    { mode: 'image', threshold: 8.5 },
    { mode: 'image', padding: null },
  ]) {
    expect(() => normalizeAlpha(value)).toThrow('Invalid alpha selection');
  }
});

describe('remembered analyses', () => {
  const analysis = { bounds: { x: 10, y: 10, width: 20, height: 20 }, paths: [], width: 100, height: 50 };

  test('leave a full cache in the order they came', () => {
    const cache = createAnalysisCache(2);
    const copy = { ...analysis };
    cache.set('a', [1], analysis);
    cache.set('a', [2], analysis);
    cache.set('a', [2], copy);
    // Setting a key again replaces its whole entry, so nothing is left for 1. With room for two
    // keys, "c" then pushes out "a".
    expect([cache.get('a', 1), cache.get('a', 2)]).toEqual([undefined, copy]);
    cache.set('b', [1], analysis);
    cache.set('c', [1], analysis);
    expect([cache.get('a', 2), cache.get('b', 1), cache.get('c', 1)]).toEqual([
      undefined,
      analysis,
      analysis,
    ]);
  });

  test('frame a clip only in the mode that asks for it', () => {
    const dimensions = { width: 100, height: 50 };
    const clip = {
      src: 'data:pin',
      dimensions,
      alphaSelection: { mode: 'image', threshold: 8, padding: 10 },
    } as const;
    rememberAlpha('data:pin', 8, analysis);
    expect(cachedAlpha(clip)).toBe(analysis);
    const framed = { ...clip, alphaSelection: { ...clip.alphaSelection, mode: 'frame' } } as const;
    expect(cachedAlpha(framed)).toBeNull();

    const effect = { preset: 'rotate', strength: 1, speed: 1, fade: 0 } as const;
    // The pivot is the middle of the opaque part, measured from the picture's centre in fractions
    // of its size: 20 / 100 - 0.5 = -0.3 and 20 / 50 - 0.5 = -0.1.
    expect(alphaPivotEffect(effect, clip)).toEqual({
      ...effect,
      rotatePivotX: -0.3,
      rotatePivotY: expect.closeTo(-0.1),
    });
    expect(alphaPivotEffect(effect, framed)).toBe(effect);
    // An origin of 0 counts as set, and the effect comes back as the same object.
    const turned = { ...effect, rotateOriginX: 0 };
    expect(alphaPivotEffect(turned, clip)).toBe(turned);
  });

  test('are in the pixels of the record where the file has become larger', () => {
    const bounds = { x: 40, y: 20, width: 80, height: 60 };
    const paths: [number, number][][] = [
      [
        [40, 20],
        [120, 20],
        [120, 80],
      ],
    ];
    // The file has 200 by 200 pixels and the record 100 by 50, so x is halved and y quartered:
    // (120, 80) becomes (60, 20).
    rememberAlpha('data:larger', 8, { width: 200, height: 200, bounds, paths });
    const alphaSelection = { mode: 'image', threshold: 8, padding: 0 } as const;
    const dimensions = { width: 100, height: 50 };
    expect(cachedAlpha({ src: 'data:larger', alphaSelection, dimensions })).toEqual({
      ...dimensions,
      bounds: { x: 20, y: 5, width: 40, height: 15 },
      paths: [
        [
          [20, 5],
          [60, 5],
          [60, 20],
        ],
      ],
    });
  });

  test('keep each tolerance apart', () => {
    rememberContour('data:pin', 8, 0, analysis);
    // The first look uses the default tolerance and finds nothing, though an alpha analysis of the
    // same source was remembered earlier: contours are kept apart from those, too.
    expect([cachedContour('data:pin'), cachedContour('data:pin', 8, 0)]).toEqual([undefined, analysis]);
  });
});

test('a margin around the opaque part ends at the picture', () => {
  const bounds = { x: 2, y: 20, width: 10, height: 10 };
  // The left edge would be 2 - 5 = -3 and stops at 0, the lower one 35 and stops at 32. Without an
  // opaque part the whole picture counts.
  expect(paddedAlphaBounds(bounds, 100, 32, 5)).toEqual({ x: 0, y: 15, width: 17, height: 17 });
  expect(paddedAlphaBounds(null, 100, 32, 5)).toEqual({ x: 0, y: 0, width: 100, height: 32 });
});
