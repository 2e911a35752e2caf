/*
 * Draws small shapes in pure colours and compares single pixels, whole rows or the box of all ink
 * with what the geometry predicts. Most cases lay changes over one blue shape with a red border,
 * draw it at one pixel per layout pixel, and read its middle row as a string of letters. Lines
 * with arrowheads take another way, since they reach out of their box and come with bounds of
 * their own. The columns are chosen a little to either side of an expected edge, so a change of
 * the shared sizes moves what they hit.
 */
import { describe, expect, it } from 'vitest';
import { setLocale } from '#core/language/i18n.ts';
import { contextOf, type RasterCanvas } from './canvas.ts';
import { drawShapeCanvas, rasterArrowShape, rasterShape, shapeRasterSize } from './shape-canvas.ts';
import { inkBox, painted, pixelAt } from './testing/pixels.ts';

// The expected error messages below are the Korean ones.
setLocale('ko');

/** The letters of the colours along the middle row, at the given columns. */
function across(canvas: RasterCanvas, ...columns: number[]): string {
  const names: Record<string, string> = {
    '255,0,0': 'r',
    '0,255,0': 'g',
    '0,0,255': 'b',
    '255,255,255': 'w',
  };
  return columns
    .map((x) => {
      // A pixel without any alpha is a dot; a blend or soft edge matches no pure colour and
      // becomes a question mark.
      const [red, green, blue, alpha] = pixelAt(canvas, x, Math.floor(canvas.height / 2));
      return alpha ? (names[`${red},${green},${blue}`] ?? '?') : '.';
    })
    .join('');
}

const look = { width: 100, height: 60, fill: '#0000ff', stroke: '#ff0000' };
const draw = (value: object, options?: object) => {
  // The white pixel doesn't show through: setting the canvas size clears it.
  const canvas = painted(1, 1, '#ffffff');
  drawShapeCanvas(canvas, { ...look, ...value }, options);
  return canvas;
};

it('sizes rasters in steps, for the screen and within limits', () => {
  // Doubled to 800 by 600, then rounded up to multiples of 64: 13 × 64 = 832 and 10 × 64 = 640.
  expect(shapeRasterSize(400, 300)).toEqual({ width: 832, height: 640 });
  // The steps give 6016 by 4032, over 4 × 1024 × 1024 pixels, so both sides shrink by about 0.416.
  expect(shapeRasterSize(3000, 2000)).toEqual({ width: 2501, height: 1676 });
  // Here the side is the limit: 10048 by 256 shrinks by 8192 / 10048.
  expect(shapeRasterSize(5000, 100)).toEqual({ width: 8192, height: 208 });
  expect(shapeRasterSize(0, 0)).toEqual({ width: 1, height: 1 });
});

describe('a border', () => {
  it('lies inside the outline, of shapes and of paths', () => {
    const path = {
      type: 'path',
      paths: [
        [
          [0, 0],
          [100, 0],
          [100, 60],
          [0, 60],
        ],
      ],
    };
    // The first is drawn as a ring between two contours, the path as a clipped stroke. At two
    // pixels per layout pixel the border covers columns 0 to 19 and 180 to 199 in both.
    for (const shape of [{}, path]) {
      const canvas = draw({ ...shape, strokeWidth: 10 }, { pixelWidth: 200, pixelHeight: 120 });
      expect(across(canvas, 0, 18, 21, 178, 181)).toBe('rrbbr');
    }
    expect(across(draw({ strokeWidth: 0 }), 0, 50)).toBe('bb');
    expect(inkBox(draw({ strokeWidth: 0, fillEnabled: false }))).toMatchObject({ right: 0 });
  });

  it('turns a shape solid that it leaves nothing of', () => {
    const arrow = { type: 'rightArrow', width: 400, height: 300, paint: { fills: [{ color: '#00ff00' }] } };
    expect(across(draw({ ...arrow, strokeWidth: 30 }), 5, 200)).toBe('rg');
    // With no inner contour left, the green layer is skipped as well.
    expect(across(draw({ ...arrow, strokeWidth: 33 }), 5, 200)).toBe('rr');
  });

  it('meets a translucent fill without a seam', () => {
    const canvas = draw({
      type: 'diamond',
      strokeWidth: 10,
      fill: '#ffffff',
      stroke: '#ffffff',
      fillOpacity: 0.5,
      strokeOpacity: 0.5,
    });
    const { data } = contextOf(canvas).getImageData(20, 30, 60, 1);
    const alphas = data.filter((_, index) => index % 4 === 3);
    // In a pixel that ring and fill share by halves, 0.25 + 0.25 gives the full 0.5. Laid over
    // each other they would reach only 0.4375, an alpha of about 112.
    expect(Math.min(...alphas)).toBeGreaterThanOrEqual(126);
    expect(Math.max(...alphas)).toBeLessThanOrEqual(130);
  });

  it('has an even tone where its dashes are finer than pixels', () => {
    const strokeDashArray = [0.0001, 0.0001, 0.0001];
    const tone = pixelAt(draw({ strokeWidth: 10, strokeStyle: 'custom', strokeDashArray }), 50, 4);
    // A precision of -0.7 allows a difference of about 2.5 levels from an even mix of red and
    // blue.
    for (const [channel, value] of [128, 0, 128, 255].entries())
      expect(tone[channel]).toBeCloseTo(value, -0.7);
  });

  it('goes around rounded corners, and has sharp ones inside only where it is wide enough', () => {
    const colorAt = (strokeWidth: number, place: number) =>
      pixelAt(draw({ outerRadius: 20, strokeWidth }), place, place).join();
    // Pixel 7 lies about 17.7 from the corner's centre at 20, so within a round border from 16 to
    // 20; a sharp inner corner at 4 would leave it blue. Pixel 11 is blue only because the wide
    // border's inner corner at 10 is sharp.
    expect([colorAt(4, 7), colorAt(10, 11)]).toEqual(['255,0,0,255', '0,0,255,255']);
    // As wide at a corner that points inwards: there, too, it is round on both sides.
    const cross = draw({ type: 'cross', width: 80, height: 80, outerRadius: 20, strokeWidth: 4 });
    expect([pixelAt(cross, 17, 17), pixelAt(cross, 21, 21)].map(String)).toEqual([
      '255,0,0,255',
      '0,0,255,255',
    ]);
  });

  it('can be dashed, and leaves the paint between its dashes', () => {
    const dashed = draw({
      strokeWidth: 10,
      strokeStyle: 'custom',
      strokeDashArray: [20, 20],
      paint: { fills: [{ color: '#00ff00' }] },
    });
    const top = [10, 30, 50, 70].map((x) => pixelAt(dashed, x, 4).slice(0, 3).join());
    // The gaps show the green layer, not the blue fill: only the dashes are spared from the paint.
    expect(top).toEqual(['255,0,0', '0,255,0', '255,0,0', '0,255,0']);
    expect(inkBox(dashed)).toEqual({ left: 0, top: 0, right: 100, bottom: 60 });
  });

  it('is followed inwards by further outlines', () => {
    const outlines = [
      { color: '#00ff00', width: 4, gap: 2, opacity: 1 },
      { color: '#ffffff', width: 6, gap: 0, opacity: 1 },
    ];
    // Red ends at 2, the gap at 4, green at 8 and white at 14, where the fill goes on.
    expect(across(draw({ strokeWidth: 2, outlines }), 1, 2, 4, 7, 8, 13, 14)).toBe('rbggwwb');
  });
});

it('fills loops by their rule, and open lines not at all', () => {
  const paths = [
    [
      [0, 0],
      [100, 0],
      [100, 60],
      [0, 60],
    ],
    [
      [30, 10],
      [70, 10],
      [70, 50],
      [30, 50],
    ],
  ];
  const path = { type: 'path', paths, strokeEnabled: false };
  // Both loops run the same way round, so the inner one is a hole by the even-odd default but
  // filled by the nonzero rule.
  expect(across(draw(path), 10, 50)).toBe('b.');
  expect(across(draw({ ...path, fillRule: 'nonzero' }), 10, 50)).toBe('bb');
  const open = {
    type: 'path',
    closed: false,
    paths: [
      [
        [50, 0],
        [50, 60],
      ],
    ],
    strokeWidth: 8,
  };
  expect(across(draw(open), 40, 47, 52, 60)).toBe('.rr.');
  const line = [
    [0, 30],
    [100, 30],
  ];
  const dots = { ...open, paths: [line], strokeStyle: 'dot' };
  // Dots and gaps fall on the same columns whatever cap the line asks for.
  for (const strokeCap of ['round', 'butt', 'square'])
    expect(across(draw({ ...dots, strokeCap }), 3, 12, 27, 35), strokeCap).toBe('r.r.');
});

describe('arrows', () => {
  const arrow = {
    ...look,
    type: 'path',
    closed: false,
    strokeWidth: 4,
    paths: [
      [
        [0, 30],
        [100, 30],
      ],
    ],
    endArrow: 'triangle',
  };

  it('reach out of the shape’s box', () => {
    const { canvas, bounds } = rasterArrowShape(arrow, { pixelRatio: 2 });
    expect(bounds.x + bounds.width).toBeGreaterThan(102);
    expect([canvas.width, canvas.height]).toEqual([2 * bounds.width, 2 * bounds.height]);
    const box = inkBox(canvas);
    // The tip: half a stroke past the end point.
    expect(box.right / 2 + bounds.x).toBeCloseTo(102, 0);
    // The sum is halved for the middle and once more for the pixel ratio of 2.
    expect((box.top + box.bottom) / 4 + bounds.y).toBeCloseTo(30, 0);
  });

  it('are translucent as a whole', () => {
    const { canvas } = rasterArrowShape({ ...arrow, strokeOpacity: 0.5 });
    const { data } = contextOf(canvas).getImageData(0, 0, canvas.width, canvas.height);
    // Drawn translucent one by one, line and head would reach about 191 where they overlap.
    expect(Math.max(...data.filter((_, index) => index % 4 === 3))).toBeLessThanOrEqual(128);
  });

  it('are cut at the shape’s box in its stored picture', async () => {
    const { src, dimensions } = rasterShape(arrow);
    const picture = new Image();
    picture.src = src;
    await picture.decode();
    expect(dimensions).toEqual({ width: 100, height: 60 });
    expect([picture.naturalWidth, picture.naturalHeight]).toEqual([100, 60]);
    const canvas = painted(100, 60, (context) => context.drawImage(picture, 0, 0));
    expect(across(canvas, 5, 98)).toBe('rr');
  });

  it('have a stored picture also where a pointed corner reaches farther than any picture', () => {
    // The two segments meet at about 0.6 degrees, so the miter is some 200 times the stroke width,
    // still under the limit of 1000. The stored picture draws the line at a lower pixel ratio and
    // scales it back up.
    const pointed = { ...arrow, strokeWidth: 200, strokeJoin: 'miter', strokeMiterLimit: 1000 };
    pointed.paths = [[...arrow.paths[0]!, [0, 31]]];
    expect(() => rasterArrowShape(pointed)).toThrow('도형 설정 오류');
    expect(rasterShape(pointed).dimensions).toEqual({ width: 100, height: 60 });
  });

  it('refuse what they cannot draw', () => {
    expect(() => draw(arrow)).toThrow('선 끝 장식은 아직 편집기에서 표시할 수 없습니다.');
    expect(() => rasterArrowShape(arrow, { pixelRatio: 4.5 })).toThrow('도형 설정 오류');
    // Four pixels for each of 4096 exceed the longest side of 8192.
    expect(() => rasterArrowShape({ ...arrow, width: 4096 }, { pixelRatio: 4 })).toThrow('도형 설정 오류');
    expect(() => rasterArrowShape(look)).toThrow('도형 설정 오류');
  });
});

it('keeps the alpha of a shape below its relief', () => {
  const surface = { bevelSize: 4, bevelStrength: 1, bevelAngle: 90 };
  const canvas = draw({ strokeEnabled: false, surface });
  // The light comes from above: white at the top edge, black at the bottom, the fill unchanged
  // between.
  expect([1, 30, 58].map((y) => pixelAt(canvas, 50, y))).toEqual([
    [255, 255, 255, 255],
    [0, 0, 255, 255],
    [0, 0, 0, 255],
  ]);
});
