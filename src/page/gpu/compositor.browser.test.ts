/*
 * Draws scenes of 16 × 16 pixels and judges the compositor by the pixels read back. Each test
 * makes its own compositor with `frameTester`, so no kept picture passes from one test to the
 * next. `draw` takes the clips and their pictures by clip id; its result gives single pixels with
 * `at` and compares whole frames with `difference`. Where a test draws several times with one
 * compositor, the order of the draws is part of what it checks.
 */
import { describe, expect, test, vi } from 'vitest';
import type { SceneLayer } from '#core/frame/types.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import '../draw/fonts.css';
import { loadTextFonts } from '../draw/fonts.ts';
import type { ClipError } from './clip-error.ts';
import { type Color, clip, frameTester, picture, readFrame, solid } from './test-frames.ts';

const LINE: [number, number][] = [
  [0, 0],
  [100, 100],
];
const SIZE = { width: 16, height: 16 };
/**
 * Colours as pictures are made from them, with shares from 0 to 1; the lower-case ones are the
 * same colours as bytes read back.
 */
const RED: Color = [1, 0, 0, 1];
const GREEN: Color = [0, 1, 0, 1];
const red = [255, 0, 0, 255];
const green = [0, 255, 0, 255];

/**
 * New objects on each call, so frames that come out equal can't owe it to a shared scene object.
 */
function busyScene(): SceneLayer[] {
  return [
    clip('red', SIZE, { blurs: [{ amount: 2 }], grade: { hue: 40 } }),
    clip('group', SIZE, {
      children: { ...SIZE, layers: [clip('green', SIZE, { opacity: 0.5, blend: 'screen' })] },
      mask: { shape: 'ellipse', x: 0.1, y: 0.1, width: 0.8, height: 0.8 },
      shadow: { rgb: [0, 0, 1], opacity: 0.7, blur: 3, x: 2, y: 2, size: 1 },
    }),
  ];
}
/**
 * The green one rises from 0 at the left to 1 at x = 15, so a shifted or mirrored picture would
 * show up in a comparison.
 */
const pictures = { red: solid(SIZE, RED), green: picture(SIZE, (x) => [0, x / 15, 0, 1]) };

test('one clip that cannot be drawn never blanks the others; its error names it', () => {
  const { compositor, draw } = frameTester(SIZE);
  const arrow = normalizeShape({ type: 'path', closed: false, endArrow: 'arrow', paths: [LINE] });
  // No clip of the editor has both an arrow and pins.
  const mesh = {} as SceneLayer['mesh'];
  // The failing clip lies between the two others: red has to survive it from below, and green has
  // to be drawn after it. The matrix moves green 8 pixels to the right, which leaves red visible
  // at x = 2 and green at x = 12.
  const layers = [
    clip('red', SIZE),
    clip('arrow', SIZE, { shape: arrow, shapeSize: SIZE, mesh }),
    clip('green', SIZE, { matrix: [1, 0, 0, 1, 8, 0] }),
  ];
  const solids = { red: solid(SIZE, RED), green: solid(SIZE, GREEN) };
  const failure = (pictures: typeof solids) => {
    try {
      draw(layers, pictures);
    } catch (error) {
      return (error as ClipError).clipId;
    }
    return 'none';
  };
  expect(failure(solids)).toBe('arrow');
  // `render` throws only after the frame is painted, so the canvas can still be read here.
  const frame = readFrame(compositor.gl, 16, 16);
  expect([frame.at(2, 8), frame.at(12, 8)]).toEqual([red, green]);
});

test('a text shows its saved picture until its fonts are there', async () => {
  const { draw } = frameTester(SIZE);
  // Background and letters have the same green, so the middle pixel is green whether or not a
  // stroke of the letter crosses it.
  const ground = { background: '#00ff00', backgroundOpacity: 1 };
  const text = normalizeText({
    content: '가',
    fontFamily: 'jua',
    color: '#00ff00',
    outlineWidth: 0,
    ...ground,
  });
  const show = () => draw([clip('red', SIZE, { text, textWords: 1 })], pictures).at(8, 8);
  expect(show()).toEqual(red);
  await loadTextFonts(text);
  expect(show()).toEqual(green);
});

test('a frame is the same whatever was drawn before it', () => {
  const alone = frameTester(SIZE).draw(busyScene(), pictures);
  const { compositor, draw } = frameTester(SIZE);
  draw([clip('green', SIZE, { blurs: [{ amount: 5 }, { amount: 1 }] })], pictures);
  draw([...busyScene(), clip('red', SIZE, { blend: 'difference' })], pictures);
  // Frees what is kept for 'red' and 'group' but not for 'green', so the last frame starts from a
  // partly emptied store.
  compositor.forget(new Set(['green']));
  expect(draw(busyScene(), pictures).difference(alone)).toBe(0);
});

test('a frame that comes in steps ends as the whole one', () => {
  // Each picture has a red column of its own, at x = 0 to 4. With 'screen' no clip hides another,
  // so a single missing one makes the frame differ.
  const many = Array.from({ length: 5 }, (_, index) => clip(`${index}`, SIZE, { blend: 'screen' }));
  const sources = Object.fromEntries(
    many.map(({ id }, index) => [id, picture(SIZE, (x, y) => [x === index ? 1 : 0, y / 40, 0, 1])]),
  );
  const whole = frameTester(SIZE).draw(many, sources);
  const { draw } = frameTester(SIZE);
  const onMore = vi.fn();
  // Each look at the clock finds that a frame has taken too long.
  let now = 0;
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => {
    now += 1000;
    return now;
  });
  const steps = many.map(() => draw(many, sources, { onMore }).difference(whole));
  // Back to the real clock before the checks, so a failed one doesn't leave the false clock to
  // later tests.
  clock.mockRestore();
  // One new picture comes with each step: four frames ask for more, the fifth is whole.
  expect(onMore).toHaveBeenCalledTimes(4);
  expect(steps.map((difference) => difference > 0)).toEqual([true, true, true, true, false]);
});

test('after each loss of the GPU a new canvas shows the right picture', async () => {
  const onRestore = vi.fn();
  const { compositor, draw } = frameTester(SIZE, { onRestore });
  const before = draw(busyScene(), pictures);
  // Twice, because the listener for a loss serves once and `renew` has to add it to each new
  // canvas.
  for (const loss of [1, 2]) {
    compositor.gl.getExtension('WEBGL_lose_context')!.loseContext();
    // Throws at once, even before the event of the loss arrives, since `paint` also asks the
    // context itself.
    expect(() => draw(busyScene(), pictures)).toThrow();
    await compositor.ready();
    // `renew` resolves the waiting promises before it calls `onRestore`, but what awaits them goes
    // on only after `renew` has returned.
    expect(onRestore).toHaveBeenCalledTimes(loss);
    expect(draw(busyScene(), pictures).difference(before)).toBe(0);
  }
});

test('the coverage of a pixel leaves out what surrounds or colours a clip', () => {
  const { compositor } = frameTester(SIZE);
  const half = clip(
    'red',
    { width: 8, height: 16 },
    {
      opacity: 0.2,
      blurs: [{ amount: 4 }],
      shadow: { rgb: [0, 0, 0], opacity: 1, blur: 0, x: 8, y: 0, size: 1 },
    },
  );
  const scene = { ...SIZE, layers: [half] };
  const sources = new Map([['red', { element: solid(SIZE, [1, 0, 0, 0.5]) }]]);
  // 7.9 is rounded down to column 7, the clip's last. Half of 255 gives 128; the clip's opacity of
  // 0.2 would have made it about 26. Column 8 would be covered by the shadow if that counted.
  expect(compositor.alphaAtScene(scene, sources, 7.9, 3)).toBe(128);
  expect(compositor.alphaAtScene(scene, sources, 8, 3)).toBe(0);
});

describe('pictures on the GPU', () => {
  const image = async (color: string) => {
    const element = new Image();
    await load(element, color);
    return element;
  };
  const load = async (element: HTMLImageElement, color: string) => {
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="16" height="16"><rect width="16" height="16" fill="${color}"/></svg>`;
    // Encoded because the # of a colour would otherwise end the data and begin a fragment.
    element.src = `data:image/svg+xml,${encodeURIComponent(svg)}`;
    await element.decode();
  };

  test('an element keeps its old picture until its new address has loaded', async () => {
    const { draw } = frameTester(SIZE);
    const element = await image('#f00');
    const show = () => draw([clip('a', SIZE)], { a: { element } }).at(8, 8);
    expect(show()).toEqual(red);
    // Not awaited yet: `load` has already set the new address when it returns its promise, so the
    // next draw meets an element that is still loading.
    const loaded = load(element, '#0f0');
    expect(element.complete).toBe(false);
    expect(show()).toEqual(red);
    await loaded;
    expect(show()).toEqual(green);
  });

  test('a video keeps its last frame while another element takes over', () => {
    const { draw } = frameTester(SIZE);
    const show = (element: object) =>
      draw([clip('a', SIZE, { grade: { hue: 0 } })], {
        a: { element: element as HTMLVideoElement, video: true },
      }).at(8, 8);
    expect(show(document.createElement('video'))).toEqual([0, 0, 0, 0]);
    expect(show(solid(SIZE, RED))).toEqual(red);
    expect(show(document.createElement('video'))).toEqual(red);
    expect(show(solid(SIZE, GREEN))).toEqual(green);
  });

  test('those decoded ahead wait as idle; the longest idle go first', async () => {
    // Room for one picture of 16 × 16 pixels with its mipmaps.
    const { compositor, draw } = frameTester(SIZE, { retainBytes: 2000 });
    const element = await image('#f00');
    const bitmap = await createImageBitmap(element);
    expect(await compositor.preload('early', element, bitmap)).toBe(true);
    expect(await compositor.preload('early', element, bitmap)).toBe(false);
    // Drawing alone also puts a picture on the GPU, so `preloaded` is true for 'shown' without a
    // preload.
    draw([clip('shown', SIZE)], { shown: { element } });
    compositor.forget(new Set(['shown']));
    expect([compositor.preloaded('early'), compositor.preloaded('shown')]).toEqual([true, true]);
    // At 4 bytes a pixel, a picture with mipmaps takes 1364 bytes. 'early' alone fitted into 2000;
    // now both are idle with 2728, and 'early' has been so for longer.
    compositor.forget(new Set());
    expect([compositor.preloaded('early'), compositor.preloaded('shown')]).toEqual([false, true]);
  });

  test('one that is still on its way shows whole in the frame that needs it', async () => {
    const { compositor, draw } = frameTester(SIZE);
    const element = await image('#f00');
    const arriving = compositor.preload('a', element, await createImageBitmap(element));
    expect(compositor.preloaded('a')).toBe(false);
    const uploaded = vi.spyOn(compositor.gl, 'texImage2D');
    expect(draw([clip('a', SIZE)], { a: { element } }).at(8, 8)).toEqual(red);
    // The source is the last argument of `texImage2D`. The element must not be among them: the
    // frame has to use the bitmap that is on its way, not upload the picture a second time.
    const asElement = uploaded.mock.calls.some((values) => Object.is(values.at(-1), element));
    uploaded.mockRestore();
    expect([await arriving, asElement]).toEqual([true, false]);
  });
});
