/*
 * Draws texts into real canvases and judges the result by its pixels: where the ink lies, how much
 * of it has a certain colour, or whether two pictures are the same throughout. `draw` lays the
 * settings of a test over `plain` and hands back the canvas, which `inkBox`, `count` and `pixelAt`
 * then read. The limits leave room for soft edges and for the shapes of fonts, so many checks
 * compare two drawings instead of naming fixed positions. The raster cache at the end is tried
 * with a mocked renderer and draws nothing.
 */
import { describe, expect, it, vi } from 'vitest';
import { setLocale } from '#core/language/i18n.ts';
import { blankCanvas, contextOf } from './canvas.ts';
import { prepareCanvasImages, releaseCanvasImage } from './canvas-images.ts';
import { inkBox, inkDifference, painted, pixelAt } from './testing/pixels.ts';
import { type DrawTextOptions, drawTextCanvas, layoutText } from './text-canvas.ts';
import { createTextRasterCache } from './text-raster-cache.ts';

// The cache test expects its error message in Korean, so the language has to be set before the
// tests run.
setLocale('ko');

const plain = { content: '가나다', fontSize: 60, outlineWidth: 0, color: '#ff0000' };

/**
 * Checks on every call that the returned size is the one the canvas was given, so the tests
 * needn't do it themselves.
 */
function draw(value: object, options?: DrawTextOptions) {
  const canvas = blankCanvas();
  const size = drawTextCanvas(canvas, { ...plain, ...value }, 1280, options);
  expect(size).toMatchObject({ width: canvas.width, height: canvas.height });
  return canvas;
}

/** How many pixels have about this colour. */
function count(canvas: HTMLCanvasElement, color: readonly number[]): number {
  const { data } = contextOf(canvas).getImageData(0, 0, canvas.width, canvas.height);
  let found = 0;
  for (let at = 0; at < data.length; at += 4) {
    // Soft edges drop out by their alpha. Each channel may be off by less than 12: for 255, a
    // value of 244 counts and 243 doesn't.
    if (data[at + 3]! > 200 && color.every((value, channel) => Math.abs(data[at + channel]! - value) < 12))
      found += 1;
  }
  return found;
}

describe('a drawn text', () => {
  it('stands in the middle of its picture, in its colour', () => {
    const canvas = draw({});
    const box = inkBox(canvas);
    // Twice the distance from the middle: ink from 50 to 160 in a width of 200 gives 210 - 200 =
    // 10, so it stands 5 pixels off.
    expect(Math.abs(box.left + box.right - canvas.width)).toBeLessThan(12);
    expect(Math.abs(box.top + box.bottom - canvas.height)).toBeLessThan(16);
    expect(count(canvas, [255, 0, 0])).toBeGreaterThan(500);
  });

  it('does not move while it is revealed', () => {
    const all = inkBox(draw({ reveal: 'chars' }));
    const first = draw({ reveal: 'chars' }, { visibleWords: 1 });
    expect(inkBox(first)).toMatchObject({ left: all.left });
    expect(inkBox(first).right).toBeLessThan((all.left + all.right) / 2);
    // Without ink, `inkBox` keeps its starting values, where `right` is 0.
    expect(inkBox(draw({ reveal: 'chars' }, { visibleWords: 0 })).right).toBe(0);
  });

  it.each(['مرحبا بالعالم', 'שלום עולם 123'])(
    'stays at its right end while it is revealed: %s',
    (content) => {
      // Text from right to left begins at its right end, so that end has to stay put however many
      // units show.
      const ends = [2, 4, 5, 9, 10, 12].map(
        (visibleWords) => inkBox(draw({ content, reveal: 'chars' }, { visibleWords })).right,
      );
      expect(Math.max(...ends) - Math.min(...ends)).toBeLessThan(3);
    },
  );

  it.each(['العربية', 'سلام، لا بأس', 'دُرَر'])('joins Arabic letters on a curve, too: %s', (content) => {
    // A bend of 0 sets the letters one by one on a line that stays straight. Letters that fell
    // apart into their separate forms would change both the width and the amount of ink.
    const [line, curve] = [draw({ content }), draw({ content, warp: 'arc', warpBend: 0 })];
    const [straight, bent] = [inkBox(line), inkBox(curve)];
    expect(Math.abs(bent.right - bent.left - (straight.right - straight.left)), 'width').toBeLessThan(5);
    expect(count(curve, [255, 0, 0]) / count(line, [255, 0, 0])).toBeCloseTo(1, 1);
  });

  it.each<[string, number, number]>([
    ['العربية', 2, 4],
    ['سلام', 2, 3],
    ['سلام، لا بأس', 1, 2],
    ['دُرَر', 0, 2],
  ])('joins Arabic letters of two colours: %s', (content, start, end) => {
    // This red is one step from that of `plain`: enough to make a run of its own, too little to
    // show, so the difference comes from the letter shapes.
    const colored = draw({ content, runs: [{ start, end, color: '#fe0000' }] });
    expect(inkDifference(draw({ content }), colored)).toBeLessThan(0.1);
  });

  it('takes carriage returns of other programs as line breaks', () => {
    // Were "\r\n" taken for two breaks, the first text would have four lines instead of three.
    expect(draw({ content: '가\r\n나\r다' }).height).toBe(draw({ content: '가\n나\n다' }).height);
  });

  it('spaces its letters as it measured them', () => {
    const spaced = inkBox(draw({ letterSpacing: 40 }));
    const tight = inkBox(draw({}));
    // Ink grows by the two gaps between three letters, 2 * 40 = 80. A precision of -0.5 allows
    // about 1.6 pixels.
    expect(spaced.right - spaced.left - (tight.right - tight.left)).toBeCloseTo(80, -0.5);
    // The measured width counts the spacing after the last letter as well: 3 * 40 = 120.
    expect(
      layoutText({ ...plain, letterSpacing: 40 }).lines[0]!.width - layoutText(plain).lines[0]!.width,
    ).toBeCloseTo(120);
    // Both texts have seven characters and end in the same one, so their right ends meet only if
    // the punctuation keeps its full width.
    const brackets = inkBox(draw({ content: '「」「」、。日', align: 'left' }));
    expect(brackets.right).toBe(inkBox(draw({ content: '日日日日日日日', align: 'left' })).right);
  });
});

describe('outlines', () => {
  // The letter is one level bar, so a walk straight up crosses its outlines at a right angle and
  // the rows counted are their widths.
  const wall = { content: 'ㅡ', fontSize: 120, outlineColor: '#00ff00', outlineWidth: 3 };
  /** The colours met going up from the middle of the stroke of "ㅡ", with how far each reaches. */
  const bands = (value: object) => {
    const canvas = draw({ ...wall, ...value });
    const { top, bottom, left, right } = inkBox(canvas);
    const found: Record<string, number> = {};
    for (let y = Math.floor((top + bottom) / 2); y >= top - 1; y -= 1) {
      const [red, green, blue, alpha] = pixelAt(canvas, Math.floor((left + right) / 2), y);
      // Channels round to 0 or 1, which makes green '010', blue '001' and yellow '110'. Gaps and
      // faint edges come under 'none'.
      const name = alpha < 200 ? 'none' : [red, green, blue].map((value) => Math.round(value / 255)).join('');
      found[name] = (found[name] ?? 0) + 1;
    }
    return found;
  };

  it('lie around the glyphs one after the other', () => {
    const stack = { color: '#ffff00', width: 6, gap: 2, opacity: 1 };
    const found = bands({ outerOutlineColor: '#0000ff', outerOutlineWidth: 5, outlines: [stack] });
    expect(found['010']).toBeCloseTo(3, -0.5);
    expect(found['001']).toBeCloseTo(5, -0.5);
    expect(found['110']).toBeCloseTo(6, -0.5);
    // The row above the topmost ink counts here along with the gap.
    expect(found.none).toBeGreaterThanOrEqual(2);
  });

  it('are translucent together, also where those of two letters overlap', () => {
    const near = { content: '|||', letterSpacing: -10, outlineWidth: 16, outerOutlineWidth: 0 };
    const { data } = contextOf(draw({ ...near, fillOpacity: 0, outlineOpacity: 0.5 })).getImageData(
      0,
      0,
      200,
      200,
    );
    // Half of 255 is about 128. Outlines laid over each other one by one would reach three
    // quarters, about 191, where they overlap.
    expect(Math.max(...data.filter((_, index) => index % 4 === 3))).toBeLessThanOrEqual(129);
  });

  it('stay when the fill is gone', () => {
    // The texture sends the fill through a canvas of its own, and with an opacity of 0 nothing of
    // it may reach the picture.
    const hollow = draw({ ...wall, fillOpacity: 0, texture: 'stripes' });
    expect(count(hollow, [255, 0, 0])).toBe(0);
    expect(count(hollow, [0, 255, 0])).toBeGreaterThan(200);
  });
});

describe('fills', () => {
  it('of warped glyphs are one gradient over the whole picture', () => {
    const text = {
      content: 'ㅡㅡㅡㅡ',
      fontSize: 120,
      color: '#ff0000',
      colorTo: '#0000ff',
      gradientAngle: 0,
    };
    const canvas = draw({ ...text, warp: 'slant', runs: [{ start: 3, end: 4, color: '#00ff00' }] });
    const { top, bottom, left, right } = inkBox(canvas);
    const y = Math.floor((top + bottom) / 2);
    // The shares fall into the first, second and third of four bars, each about 40 percent of the
    // way through its bar. A gradient begun anew in each bar would give three equal blues.
    const blues = [0.1, 0.35, 0.6].map(
      (share) => pixelAt(canvas, Math.floor(left + share * (right - left)), y)[2],
    );
    expect(blues[0]).toBeLessThan(blues[1]!);
    expect(blues[1]).toBeLessThan(blues[2]!);
    expect(pixelAt(canvas, right - 20, y)).toEqual([0, 255, 0, 255]);
  });

  it('leave emoji their colours, also on a curve', () => {
    // Only the end of the gradient differs, so the pictures are equal just when it leaves no trace
    // on the emoji.
    const [red, blue] = ['#ff0000', '#0000ff'].map((colorTo) =>
      draw({ content: '🔥❤️', color: '#00ff00', colorTo, warp: 'arc' }).toDataURL(),
    );
    expect(red).toBe(blue);
  });

  it('leave depth its own colour, also behind emoji', () => {
    const deep = { content: '🔥', extrudeDepth: 40, extrudeAngle: 0, extrudeColor: '#0000ff' };
    const canvas = draw(deep);
    const { top, bottom, right } = inkBox(canvas);
    // With a depth of 40 to the right, a column 15 pixels from the right end meets the depth alone
    // and not the emoji in front.
    const column = Array.from({ length: bottom - top }, (_, y) => pixelAt(canvas, right - 15, top + y));
    const drawn = column.filter(([, , , alpha]) => alpha === 255);
    expect(new Set(drawn.map(String))).toEqual(new Set(['0,0,255,255']));
  });

  it('and shadows come together', () => {
    const fills = [{ color: '#0000ff' }];
    // Without blur the shadow keeps its pure green, and 100 pixels to the side enough of it shows
    // beside the letters to be counted.
    const shadows = [{ color: '#00ff00', blur: 0, offsetX: 100, offsetY: 0, opacity: 1 }];
    const canvas = draw({ fills, shadows });
    expect(count(canvas, [255, 0, 0])).toBe(0);
    expect(count(canvas, [0, 255, 0])).toBeGreaterThan(300);
    expect(count(canvas, [0, 0, 255])).toBeGreaterThan(500);
  });
});

describe('a counting number', () => {
  const counter = { content: '10', align: 'left', count: { to: 100000, curve: 'linear' } };

  it('keeps the frame of the saved text and shrinks into it', () => {
    const saved = draw(counter);
    const longer = draw(counter, { count: 100000 });
    expect([longer.width, longer.height]).toEqual([saved.width, saved.height]);
    const [before, after] = [inkBox(saved), inkBox(longer)];
    // The number has grown from two digits to six, which fit into the old width only when drawn
    // smaller.
    expect(after.bottom - after.top).toBeLessThan((before.bottom - before.top) * 0.7);
    expect(after.right).toBeLessThanOrEqual(saved.width);
    const shorter = inkBox(draw(counter, { count: 1 }));
    // One digit leaves room but isn't enlarged: its height stays within about 2.5 pixels of the
    // saved one.
    expect(shorter.bottom - shorter.top).toBeCloseTo(before.bottom - before.top, -0.7);
    expect(shorter.right).toBeLessThan(before.right);
  });

  it('draws as ever at the saved value', () => {
    const data = (canvas: HTMLCanvasElement) => canvas.toDataURL();
    expect(data(draw(counter, { count: 10 }))).toBe(data(draw(counter)));
  });

  it('is whole once a reveal has shown all of the saved text, however long it is by then', () => {
    // Two units are all of "10", so the six digits counted by then have to show completely.
    const revealed = draw({ ...counter, reveal: 'chars' }, { count: 100000, visibleWords: 2 });
    expect(revealed.toDataURL()).toBe(draw(counter, { count: 100000 }).toDataURL());
  });
});

it('shows a name tag with its rounded ground and its picture', async () => {
  const icon = painted(20, 10, '#0000ff').toDataURL();
  // Drawing doesn't wait for pictures, so the icon has to be loaded beforehand.
  await prepareCanvasImages([icon]);
  const canvas = draw({
    background: '#00ff00',
    backgroundOpacity: 1,
    label: { icon, iconSize: 40, radius: 20 },
  });
  releaseCanvasImage(icon);
  // The corner pixel lies outside the rounding of 20, while the next one, 30 pixels along the top
  // edge, is past it.
  expect(pixelAt(canvas, 1, 1)[3]).toBe(0);
  expect(pixelAt(canvas, 30, 2)).toEqual([0, 255, 0, 255]);
  // The icon of 20 by 10 doubles to fit a box of 40, which makes 800 blue pixels, give or take 50.
  expect(count(canvas, [0, 0, 255])).toBeCloseTo(40 * 20, -2);
});

describe('the raster cache', () => {
  it('shares one rendering between equal texts, and forgets a failed one', async () => {
    const render = vi.fn(async ({ text }: { text: { content: string } }) => text.content);
    render.mockRejectedValueOnce(new Error('no'));
    const cache = createTextRasterCache(render as never);
    const layer = (text: object) => ({ text }) as never;
    await expect(cache.get(layer({ content: 'a' }), 100, [])).rejects.toThrow('no');
    const first = cache.get(layer({ content: 'a' }), 100, []);
    // The one call so far is the failed one: `get` hands out its promise before the renderer is
    // called again.
    expect(render).toHaveBeenCalledTimes(1);
    // A setting that texts don't know makes no new entry, and the very same promise comes back.
    expect(cache.get(layer({ content: 'a', unknown: 1 }), 100, [])).toBe(first);
    expect(await first).toBe('a');
    expect(render).toHaveBeenCalledTimes(2);
    // The width belongs to the key, so one pixel more asks for another rendering.
    expect(cache.get(layer({ content: 'a' }), 101, [])).not.toBe(first);
    // A text without content throws at once instead of giving a promise that rejects.
    expect(() => cache.get(layer({}), 100, [])).toThrow('텍스트 내용·설정을 확인하세요.');
  });
});
