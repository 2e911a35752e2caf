/*
 * Draws small pictures with known edges and reads single pixels back, to check masks, brush
 * strokes, drop shadows, inner shadows and encoding on real canvases. Samples lie a few pixels to
 * either side of where an edge should fall, so a shifted or wrongly sized shape changes the
 * result. Where blending rounds, a small tolerance is allowed.
 */
import { describe, expect, it } from 'vitest';
import { drawCanvasBrushMask } from './brush-mask.ts';
import { blankCanvas, canvasBlob, contextOf } from './canvas.ts';
import { drawCanvasMask, drawInnerShadows, drawShadows } from './canvas-appearance.ts';
import { painted, pixelAt } from './testing/pixels.ts';

const alphas = (canvas: HTMLCanvasElement, ...xs: number[]) => xs.map((x) => pixelAt(canvas, x, 20)[3]);

describe('masks', () => {
  it('keep or take away a surface by their alpha', () => {
    const surface = painted(4, 4, '#ff0000');
    // Hex 80 is an alpha of 128. The black of this mask must not show, since only its alpha
    // counts.
    const half = painted(4, 4, '#00000080');
    const target = blankCanvas(4, 4);
    drawCanvasMask(contextOf(target), surface, half);
    expect(pixelAt(target, 1, 1)).toEqual([255, 0, 0, 128]);
    const erased = blankCanvas(4, 4);
    drawCanvasMask(contextOf(erased), surface, painted(4, 4, '#ffffff'), { erase: true });
    expect(pixelAt(erased, 1, 1)[3]).toBe(0);
  });

  it('are painted by strokes that reveal and erase', () => {
    // The canvas starts out filled, so the clear pixels below also prove that the old content is
    // removed.
    const canvas = painted(80, 40, '#123456');
    // The diameter is half the shorter side, 20 pixels, so the dot around x = 20 reaches from 10
    // to 30.
    const dot = { mode: 'paint' as const, size: 0.5, points: [[0.25, 0.5]] as [number, number][] };
    drawCanvasBrushMask(canvas, { base: 'empty', strokes: [dot] });
    expect(alphas(canvas, 8, 12, 20, 27, 31)).toEqual([0, 255, 255, 255, 0]);
    // Crossing itself erases no more than once.
    const cross: [number, number][] = [
      [0, 0.5],
      [1, 0.5],
      [0, 0.5],
    ];
    drawCanvasBrushMask(canvas, {
      base: 'full',
      strokes: [{ mode: 'erase', size: 0.5, opacity: 0.5, points: cross }],
    });
    // Erasing once at half opacity leaves 127, whereas erasing for each pass would leave 64 or
    // less.
    expect(pixelAt(canvas, 40, 20)).toEqual([255, 255, 255, expect.closeTo(127, -0.5)]);
    expect(pixelAt(canvas, 40, 2)[3]).toBe(255);
  });
});

describe('shadows', () => {
  const box = painted(100, 40, (context) => context.fillRect(20, 10, 20, 20));

  it('are drawn without what casts them, in their own opacity', () => {
    const alone = blankCanvas(100, 40);
    // The box from 20 to 40 casts its shadow at 50 to 70, and its own place stays empty.
    drawShadows(contextOf(alone), box, [{ x: 30, y: 0, blur: 0, color: '#ff000080' }]);
    expect(alphas(alone, 30, 45, 60, 75)).toEqual([0, 0, 128, 0]);
    expect(pixelAt(alone, 60, 20).slice(0, 3)).toEqual([255, 0, 0]);
  });

  it('are as soft as their blur', () => {
    const soft = blankCanvas(100, 40);
    drawShadows(contextOf(soft), box, [{ x: 0, y: 0, blur: 10, color: '#000000' }]);
    const [outside, edge, inside] = alphas(soft, 16, 20, 24);
    expect(edge).toBeGreaterThan(90);
    expect(edge).toBeLessThan(165);
    expect(outside! + inside!).toBeGreaterThan(200);
    expect(outside).toBeLessThan(edge!);
  });

  it('darken the inner edges opposite their offset, and leave the alpha as it was', () => {
    // No blur takes the short way of drawing the shape itself, and a tiny one goes through a real
    // shadow. Both must give the same picture.
    for (const blur of [0, 0.01]) {
      const surface = painted(100, 40, '#ffffff80');
      drawInnerShadows(contextOf(surface), [{ x: 10, y: 0, blur, color: '#000000ff' }], 0.5);
      expect([4, 50, 96].map((x) => pixelAt(surface, x, 20))).toEqual([
        [0, 0, 0, 128],
        [255, 255, 255, 128],
        [255, 255, 255, 128],
      ]);
    }
  });

  // Grown by 10, the shadow covers 10 pixels along each edge. Shrunk by 10 and moved by 15, it
  // keeps only the first 5 on the left.
  it.each([
    ['grown', 10, 0, [0, 0, 255, 0]],
    ['shrunk', -10, 15, [0, 255, 255, 255]],
  ] as const)('inside can be %s', (_, spread, x, expected) => {
    const surface = painted(100, 40, '#ffffff');
    drawInnerShadows(contextOf(surface), [{ x, y: 0, blur: 0, color: '#000000ff', spread }]);
    expect([2, 8, 50, 96].map((at) => pixelAt(surface, at, 20)[0])).toEqual(expected);
  });

  it('inside can blend with the surface', () => {
    // An offset wider than the surface shades all of it. Multiplied by 128 / 255, the colours 255
    // and 128 become 128 and 64, also under half opacity.
    const shadows = [{ x: 100, y: 0, blur: 0, color: '#808080ff', blendMode: 'multiply' }];
    for (const [color, opacity] of [
      ['#ff8000', 1],
      ['#ff800080', 0.5],
    ] as const) {
      const surface = painted(10, 10, color);
      drawInnerShadows(contextOf(surface), shadows, opacity);
      const alpha = Math.round(opacity * 255);
      expect(pixelAt(surface, 5, 5)).toEqual([expect.closeTo(128, -0.7), expect.closeTo(64, -0.7), 0, alpha]);
    }
  });
});

it('encodes a canvas, in PNG where the type is unknown', async () => {
  const canvas = painted(8, 4, '#00ff00');
  const blob = canvasBlob(canvas, 'image/tiff');
  expect(blob!.type).toBe('image/png');
  const bitmap = await createImageBitmap(blob!);
  expect([bitmap.width, bitmap.height]).toEqual([8, 4]);
  // A canvas without any area has nothing to encode.
  expect(canvasBlob(blankCanvas(0, 4))).toBeNull();
});
