import { describe, expect, it } from 'vitest';
import { drawCanvasBrushMask } from './brush-mask.ts';
import { blankCanvas, canvasBlob, contextOf } from './canvas.ts';
import { drawCanvasAppearance, drawCanvasMask } from './canvas-appearance.ts';
import { painted, pixelAt } from './testing/pixels.ts';

const alphas = (canvas: HTMLCanvasElement, ...xs: number[]) => xs.map((x) => pixelAt(canvas, x, 20)[3]);

describe('masks', () => {
  it('keep or take away a surface by their alpha', () => {
    const surface = painted(4, 4, '#ff0000');
    const half = painted(4, 4, '#00000080');
    const target = blankCanvas(4, 4);
    drawCanvasMask(contextOf(target), surface, half);
    expect(pixelAt(target, 1, 1)).toEqual([255, 0, 0, 128]);
    const erased = blankCanvas(4, 4);
    drawCanvasMask(contextOf(erased), surface, painted(4, 4, '#ffffff'), { erase: true });
    expect(pixelAt(erased, 1, 1)[3]).toBe(0);
  });

  it('are painted by strokes that reveal and erase', () => {
    const canvas = painted(80, 40, '#123456');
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
    expect(pixelAt(canvas, 40, 20)).toEqual([255, 255, 255, expect.closeTo(127, -0.5)]);
    expect(pixelAt(canvas, 40, 2)[3]).toBe(255);
  });
});

describe('shadows', () => {
  const box = painted(100, 40, (context) => context.fillRect(20, 10, 20, 20));

  it('fall behind their surface, or without it', () => {
    const shadow = [{ x: 30, y: 0, blur: 0, color: '#ff000080' }];
    const both = blankCanvas(100, 40);
    drawCanvasAppearance(contextOf(both), box, { shadow });
    expect(alphas(both, 30, 45, 60, 75)).toEqual([255, 0, 128, 0]);
    const alone = blankCanvas(100, 40);
    drawCanvasAppearance(contextOf(alone), box, { shadow, shadowOnly: true });
    expect(alphas(alone, 30, 60)).toEqual([0, 128]);
    expect(pixelAt(alone, 60, 20).slice(0, 3)).toEqual([255, 0, 0]);
  });

  it('are as soft as their blur', () => {
    const soft = blankCanvas(100, 40);
    drawCanvasAppearance(contextOf(soft), box, {
      shadow: [{ x: 0, y: 0, blur: 10, color: '#000000' }],
      shadowOnly: true,
    });
    const [outside, edge, inside] = alphas(soft, 16, 20, 24);
    expect(edge).toBeGreaterThan(90);
    expect(edge).toBeLessThan(165);
    expect(outside! + inside!).toBeGreaterThan(200);
    expect(outside).toBeLessThan(edge!);
  });

  it('darken the inner edges opposite their offset, and leave the alpha as it was', () => {
    const translucent = painted(100, 40, (context) => {
      context.fillStyle = '#ffffff80';
      context.fillRect(0, 0, 100, 40);
    });
    const shaded = blankCanvas(100, 40);
    drawCanvasAppearance(contextOf(shaded), translucent, {
      innerShadow: [{ x: 10, y: 0, blur: 0, color: '#000000ff' }],
    });
    expect([4, 50, 96].map((x) => pixelAt(shaded, x, 20))).toEqual([
      [0, 0, 0, 128],
      [255, 255, 255, 128],
      [255, 255, 255, 128],
    ]);
  });

  it.each([
    ['grown', 10, 0, [0, 0, 255, 0]],
    ['shrunk', -10, 15, [0, 255, 255, 255]],
  ] as const)('inside can be %s', (_, spread, x, expected) => {
    const shaded = blankCanvas(100, 40);
    const surface = painted(100, 40, '#ffffff');
    drawCanvasAppearance(contextOf(shaded), surface, {
      innerShadow: [{ x, y: 0, blur: 0, color: '#000000ff', spread }],
    });
    expect([2, 8, 50, 96].map((at) => pixelAt(shaded, at, 20)[0])).toEqual(expected);
  });

  it('inside can blend with the surface', () => {
    const innerShadow = [{ x: 100, y: 0, blur: 0, color: '#808080ff', blendMode: 'multiply' }];
    for (const [surface, alpha] of [
      ['#ff8000', 255],
      ['#ff800080', 128],
    ] as const) {
      const shaded = blankCanvas(10, 10);
      drawCanvasAppearance(contextOf(shaded), painted(10, 10, surface), { innerShadow });
      expect(pixelAt(shaded, 5, 5)).toEqual([expect.closeTo(128, -0.7), expect.closeTo(64, -0.7), 0, alpha]);
    }
  });
});

it('encodes a canvas, in PNG where the type is unknown', async () => {
  const canvas = painted(8, 4, '#00ff00');
  const blob = await canvasBlob(canvas, 'image/tiff');
  expect(blob!.type).toBe('image/png');
  const bitmap = await createImageBitmap(blob!);
  expect([bitmap.width, bitmap.height]).toEqual([8, 4]);
  expect(await canvasBlob(blankCanvas(0, 4))).toBeNull();
});
