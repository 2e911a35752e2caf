/*
 * Draws fills, textures and gradients on small canvases in a real browser and compares the pixels
 * read back with values worked out by hand. Pictures come from a store that the whole module
 * shares, so they are prepared before a drawing test and released after it. The last group tests
 * that store by its version, sizes and addresses.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { normalizeGraphicPaint } from '#core/graphics/graphic-paint.ts';
import { setLocale } from '#core/language/i18n.ts';
import { blankCanvas, contextOf } from './canvas.ts';
import { graphicFill } from './canvas-gradient.ts';
import {
  canvasImageSize,
  canvasImageUrl,
  canvasImageVersion,
  prepareCanvasImages,
  releaseCanvasImage,
} from './canvas-images.ts';
import { drawGraphicFills, drawGraphicTexture } from './canvas-paint.ts';
import { painted, pixelAt } from './testing/pixels.ts';
import { grains } from './texture-tile.ts';

setLocale('ko');

/** 20 by 10: red on the left, blue on the right. */
const flag = painted(20, 10, (context) => {
  context.fillStyle = '#ff0000';
  context.fillRect(0, 0, 10, 10);
  context.fillStyle = '#0000ff';
  context.fillRect(10, 0, 10, 10);
}).toDataURL();
/**
 * A point becomes a dot where its alpha is below 128, r or b where it is nearly pure red or blue,
 * and a dash otherwise. On a green ground a dash means that the picture did not reach the point.
 */
const letters = (canvas: HTMLCanvasElement, points: readonly (readonly [number, number])[]) =>
  points
    .map(([x, y]) => {
      const [red, , blue, alpha] = pixelAt(canvas, x, y);
      if (alpha < 128) return '.';
      return red > 200 && blue < 60 ? 'r' : blue > 200 && red < 60 ? 'b' : '-';
    })
    .join('');

describe('layers of paint', () => {
  const fill = (base: string, fills: object[]) => {
    const canvas = painted(100, 100, base);
    // Only the alpha of this strip counts: it cuts rows 90 to 99 out of the layers before they are
    // laid on the canvas.
    const spared = painted(100, 100, (context) => context.fillRect(0, 90, 100, 10));
    drawGraphicFills(contextOf(canvas), normalizeGraphicPaint({ fills }), { spared });
    return canvas;
  };

  it('lie over each other, spare the border, and never change the alpha', () => {
    const canvas = fill('#ffffff80', [
      { color: '#ff0000' },
      { color: '#0000ff', opacity: 0.5 },
      { color: '#00ff00', visible: false },
    ]);
    // Half of blue over red leaves 127.5 of each, and the precision of -0.5 allows about 1.6
    // either way for rounding. The alpha stays at 128 because the layers are laid on with
    // source-atop.
    expect(pixelAt(canvas, 50, 50)).toEqual([expect.closeTo(127, -0.5), 0, expect.closeTo(128, -0.5), 128]);
    expect(pixelAt(canvas, 50, 95)).toEqual([255, 255, 255, 128]);
    expect(pixelAt(fill('#00000000', [{}]), 50, 50)[3]).toBe(0);
  });

  it('blend with what lies below', () => {
    // Multiplying gives 255 × 128 / 255 = 128 and 128 × 128 / 255 ≈ 64. Adding gives 128 + 128,
    // capped at 255, and 64 + 128 = 192.
    expect(pixelAt(fill('#ff8000', [{ color: '#808080', blendMode: 'multiply' }]), 50, 50)).toEqual([
      128, 64, 0, 255,
    ]);
    expect(pixelAt(fill('#804000', [{ color: '#808080', blendMode: 'add' }]), 50, 50)).toEqual([
      255, 192, 128, 255,
    ]);
  });

  describe('with pictures', () => {
    beforeAll(() => prepareCanvasImages([flag]));
    afterAll(() => releaseCanvasImage(flag));
    const middle = [5, 35, 65, 95].map((x) => [x, 45] as const);

    // To cover 100 by 100 the flag grows to 200 by 100, from -50 to 150, so its colours meet at
    // 50, or at 100 when aligned left. Fitted it is 50 high, and at the bottom it begins below the
    // row read at 45. Clipped with scaleX 4 it is 80 wide from the left edge, which leaves 95
    // green.
    it.each([
      ['cover', {}, 'rrbb'],
      ['cover', { align: 'left' }, 'rrrr'],
      ['fit', {}, 'rrbb'],
      ['fit', { align: 'bottom' }, '----'],
      ['stretch', { offsetX: 50 }, '--rr'],
      ['cover', { angle: 180 }, 'bbrr'],
      ['clip', { scaleX: 5, scaleY: 9 }, 'rrbb'],
      ['clip', { scaleX: 4, scaleY: 9 }, 'rrb-'],
    ])('fits them: %s %j', (mode, options, expected) => {
      expect(letters(fill('#00ff00', [{ type: 'image', src: flag, mode, ...options }]), middle)).toBe(
        expected,
      );
    });

    // Points 10 apart hit each half of the flag in turn. An interlace of 0.5 moves every second
    // row by 10, which swaps the colours. Along y, with a gap of 10, tiles repeat every 20, so the
    // moved column shows in row 15, where the first column has its gap.
    it.each([
      ['side by side', {}, 'rbrb', 'rbrb'],
      ['with gaps', { gapX: 20 }, 'rb--', 'rb--'],
      ['with every second row moved', { interlace: 0.5 }, 'rbrb', 'brbr'],
      ['with every second column moved', { gapY: 10, interlace: 0.5, interlaceAxis: 'y' }, 'rb--', '--rb'],
      ['from an offset on', { offsetX: 10 }, 'brbr', 'brbr'],
    ])('repeats them %s', (_, options, first, second) => {
      const canvas = fill('#00ff00', [{ type: 'image', src: flag, mode: 'repeat', ...options }]);
      const row = (y: number) =>
        letters(
          canvas,
          [5, 15, 25, 35].map((x) => [x, y] as const),
        );
      expect([row(5), row(15)]).toEqual([first, second]);
    });

    it('leaves out what is not loaded', () => {
      const canvas = fill('#00ff00', [
        { type: 'image', src: 'absent.png' },
        { color: '#0000ff', opacity: 0.999 },
      ]);
      expect(letters(canvas, middle)).toBe('bbbb');
    });
  });
});

it('draws the browser’s own gradients', () => {
  const canvas = blankCanvas(200, 100);
  const context = contextOf(canvas);
  // An angle of 90 points down on a canvas, so the first colour lies just left of the line below
  // the centre and the last just right of it.
  const paint = normalizeGraphicPaint({ colorTo: '#0000ff', gradientType: 'angular', gradientAngle: 90 });
  context.fillStyle = graphicFill(context, paint, '#ff0000', 200, 100);
  context.fillRect(0, 0, 200, 100);
  // From six o'clock on, clockwise.
  expect(
    letters(canvas, [
      [99, 95],
      [101, 95],
    ]),
  ).toBe('rb');
  expect(graphicFill(context, { ...paint, colorTo: null }, '#ff0000', 1, 1)).toBe('#ff0000');
});

describe('textures', () => {
  const texture = (options: object, paint: object = {}) => {
    const canvas = painted(64, 64, '#ffffff80');
    drawGraphicTexture(
      contextOf(canvas),
      normalizeGraphicPaint({ textureOpacity: 1, textureAngle: 0, ...paint }),
      options,
    );
    return canvas;
  };

  it('tint what is painted and grow with their unit', () => {
    // Distances count from the middle at 32. Twice the unit doubles the tiles, so pixel 38, which
    // is 6 away, shows what pixel 35 shows at 96 and is still inside the stripe.
    const stripes = (unit: number) => {
      const canvas = texture({ unit }, { texture: 'stripes' });
      return [32, 34, 38, 47, 49].map((x) => (pixelAt(canvas, x, 10)[0] < 128 ? 1 : 0)).join('');
    };
    // The grid of tiles begins in the middle.
    expect(stripes(96)).toBe('11001');
    expect(stripes(192)).toBe('11100');
    expect(pixelAt(texture({ unit: 96 }, { texture: 'stripes' }), 33, 10)).toEqual([0, 0, 0, 128]);
    expect(pixelAt(texture({ unit: 96, opacity: 0 }, { texture: 'stripes' }), 33, 10)).toEqual([
      255, 255, 255, 128,
    ]);
  });

  it('scatter the same grains every time', () => {
    const points = grains();
    expect(points.slice(0, 3)).toEqual([
      [25, 15],
      [72, 121],
      [43, 17],
    ]);
    // A Set would tell equal arrays apart; as strings, doubles would lower the count.
    expect(new Set(points.map(String)).size).toBe(1725);
  });
});

describe('pictures for drawing', () => {
  it('load once, and count when they come and go', async () => {
    const version = canvasImageVersion();
    // The doubled source is loaded once and raises the version by one; the second release finds no
    // entry and adds nothing.
    await prepareCanvasImages(['a', 'a'], () => flag);
    expect(canvasImageVersion()).toBe(version + 1);
    expect(canvasImageSize('a')).toEqual({ width: 20, height: 10 });
    expect(canvasImageUrl('a')).toBe(flag);
    releaseCanvasImage('a');
    releaseCanvasImage('a');
    expect(canvasImageVersion()).toBe(version + 2);
    expect(canvasImageUrl('a')).toBeNull();
  });

  it('tell what could not be read, and try again when asked again', async () => {
    const source = 'x'.repeat(200);
    // Only the first 120 characters of a source go into the message. The failed entry is dropped,
    // so a later call loads the source afresh.
    const failure = prepareCanvasImages([source], () => 'data:image/png;base64,AAAA');
    await expect(failure).rejects.toThrow(`이미지 채우기를 읽지 못했습니다: ${'x'.repeat(120)}`);
    await prepareCanvasImages([source], () => flag);
    expect(canvasImageUrl(source)).toBe(flag);
    releaseCanvasImage(source);
  });

  it('give up loading when they are released', async () => {
    // A picture that the browser has shown before is there at once.
    const unseen = painted(5, 5, '#00ff00').toDataURL();
    const loading = prepareCanvasImages(['gone'], () => unseen);
    // The entry exists as soon as the call above returns, so the release finds it and rejects the
    // loading.
    releaseCanvasImage('gone');
    await expect(loading).rejects.toMatchObject({ cause: { message: 'Image released' } });
    expect(canvasImageUrl('gone')).toBeNull();
  });
});
