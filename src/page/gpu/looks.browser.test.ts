/*
 * Draws small scenes through one shared compositor and checks single pixels of blurs, shadows,
 * lamps, lights and outlines. Expected values come from the geometry of the scene, from softEdge
 * for anything blurred, or from the processor's lampValue. Some tests compare two drawings
 * instead, where a change of zoom, position or strength must not show. Others watch the texture
 * sizes that the compositor asks for, to prove that clips and edges far larger than the output
 * take no memory for what isn't seen.
 */
import { describe, expect, test, vi } from 'vitest';
import { type Matrix, translate } from '#core/base/matrix.ts';
import { DEFAULT_LAMP, lampStyle, lampValue } from '#core/effects/looks/lamp.ts';
import { DEFAULT_LIGHT, lightStyle } from '#core/effects/looks/light.ts';
import type { SceneLayer } from '#core/frame/types.ts';
import type { Rgb } from '#core/records/effects.ts';
import { type Color, clip, frameTester, picture, solid } from './test-frames.ts';

const SIZE = { width: 64, height: 64 };
const SMALL = { width: 16, height: 16 };
const tester = frameTester(SIZE, { antialias: false });
const WHITE: Color = [1, 1, 1, 1];
/**
 * Placed by dot, this covers the pixels 24 to 39 both ways, and its centre is at 32. The positions
 * read below follow from that.
 */
const white = solid(SMALL, WHITE);
/** A small white clip in the middle. */
const dot = (looks: Partial<SceneLayer>) => clip('white', SMALL, { matrix: translate(24, 24), ...looks });

/** The coverage of an edge at `distance` pixels, blurred with a standard deviation of `sigma`. */
function softEdge(distance: number, sigma: number): number {
  // The blur is summed over whole pixels as the shader would see them: a pixel `distance` outside
  // the edge takes in the taps from `distance` on. With a sigma of 2, a distance of 1 gives about
  // 0.4, and negative distances lie inside the clip.
  const taps = Array.from({ length: 81 }, (_, index) => index - 40);
  const weights = taps.map((tap) => Math.exp((-tap * tap) / (2 * sigma * sigma)));
  const covered = weights.filter((_, index) => taps[index]! >= distance);
  return covered.reduce((sum, weight) => sum + weight, 0) / weights.reduce((sum, weight) => sum + weight, 0);
}

describe('blurs', () => {
  test('are gaussians measured in stage pixels', () => {
    const blurred = tester.draw([dot({ blurs: [{ amount: 2 }] })], { white });
    for (const away of [-3, -1, 1, 3, 5]) {
      const alpha = blurred.at(24 - away, 32)[3]!;
      expect(Math.abs(alpha - softEdge(away, 2) * 255), `${away} px outside`).toBeLessThanOrEqual(2);
    }
    // The view puts stage x at 2x - 32, so the clip's edge at 24 shows at 16. Pixel 10 is the left
    // half of stage pixel 21, three outside the edge, and being only half of it explains the wider
    // tolerance.
    const zoomed = tester.draw(
      [dot({ blurs: [{ amount: 2 }] })],
      { white },
      { view: { scale: 2, x: -32, y: -32 } },
    );
    expect(Math.abs(zoomed.at(10, 32)[3]! - softEdge(3, 2) * 255)).toBeLessThanOrEqual(12);
  });

  test('of an enlarged clip take in what shows, and what its shadow brings', () => {
    const blurs = [{ amount: 1.5 }, { amount: 1 }];
    const shadow = { rgb: [1, 0, 0] as Rgb, opacity: 1, blur: 0, x: -200, y: 0, size: 1 };
    // The spy only records: the real calls still go through. The fourth argument is the width of
    // the texture.
    const allocate = vi.spyOn(tester.compositor.gl, 'texImage2D');
    // Its left edge is in the middle of the picture, its right one far away.
    const enlarged = { matrix: [100, 0, 0, 100, 32, -800] as Matrix, blurs };
    // The clip is 1600 pixels wide here, from 32 to 1632, yet no texture may reach 128.
    const alone = tester.draw([clip('white', SMALL, enlarged)], { white });
    const widths = allocate.mock.calls.map(([, , , width]) => Number(width));
    allocate.mockRestore();
    expect(Math.max(...widths)).toBeLessThan(2 * SIZE.width);
    for (const away of [-3, -1, 1, 3]) {
      const alpha = alone.at(32 - away, 32)[3]!;
      // Gaussians after one another add their variances, so 1.5 and 1 act like a single sigma of
      // about 1.8.
      expect(Math.abs(alpha - softEdge(away, Math.hypot(1.5, 1)) * 255), `${away} px`).toBeLessThanOrEqual(3);
    }
    // The shadow reaches from -168 to 1432. What it shows at pixel 8 is a part of the clip from
    // around 208, outside the output, so cutting the clip to the visible box would lose it.
    const shaded = tester.draw([clip('white', SMALL, { ...enlarged, shadow })], { white });
    expect([shaded.at(8, 32), shaded.at(56, 32)]).toEqual([
      [255, 0, 0, 255],
      [255, 255, 255, 255],
    ]);
  });

  test('leave the sharp edge of an enlarged clip in its place while it moves', () => {
    const blurs = [{ amount: 20, mode: 'directional', angle: 0 } as const];
    const edge = (down: number) => {
      // The bottom edge lies at `down`, and the twelve rows read go from 6 above it to 5 below.
      // The blur runs sideways and must leave this edge sharp.
      const matrix: Matrix = [100, 0, 0, 100, -800, down - 1600];
      const drawn = tester.draw([clip('white', SMALL, { matrix, blurs })], { white });
      return Array.from({ length: 12 }, (_, row) => drawn.at(32, down - 6 + row)[3]);
    };
    const still = edge(30);
    expect([still[0], still.at(-1)]).toEqual([255, 0]);
    // Moving by single pixels would show a reduced or snapped box that lets the edge jump against
    // its place.
    expect([edge(31), edge(32)]).toEqual([still, still]);
  });

  test('leave what stays sharp where it is while they grow', () => {
    const stripes = picture(SIZE, (x) => (x % 4 < 2 ? WHITE : [0, 0, 0, 1]));
    // A scale and offset that fall between pixels make any additional resampling visible in the
    // stripes.
    const matrix: Matrix = [0.71, 0, 0, 0.71, 4.3, 5.1];
    const focused = (amount: number) => {
      // The corners are only about 45 pixels from the middle, so a radius of 200 keeps the whole
      // picture sharp whatever the amount.
      const blurs = [{ mode: 'focus', amount, x: 32, y: 32, radius: 200 } as const];
      return tester.draw([clip('stripes', SIZE, { matrix, blurs })], { stripes });
    };
    expect(focused(5).difference(focused(1))).toBeLessThanOrEqual(2);

    const layers = [clip('stripes', SIZE)];
    const blurs = [{ mode: 'focus', amount: 5, x: 32, y: 32, radius: 200 } as const];
    // The same stripes as children of an adjustment clip whose blur touches nothing: they must
    // look like the stripes drawn directly, also at a zoom that isn't whole.
    const focusClip = clip('focus', SIZE, { adjustment: true, children: { ...SIZE, layers }, blurs });
    const shown = (nodes: SceneLayer[]) =>
      tester.draw(nodes, { stripes }, { view: { scale: 0.73, x: 0, y: 0 } });
    expect(shown([focusClip]).difference(shown(layers))).toBeLessThanOrEqual(2);
  });

  test('run along their angle, one after the other, and around a sharp circle', () => {
    const upright = tester.draw([dot({ blurs: [{ amount: 4, mode: 'directional', angle: 90 }] })], { white });
    expect(upright.at(32, 20)[3]).toBeGreaterThan(20);
    expect(upright.at(20, 32)[3]).toBe(0);
    // The blur of 0 between the others must not break the chain. Only the last one spreads
    // sideways, so the alpha at 22, two pixels left of the clip, comes from it.
    const both = tester.draw(
      [dot({ blurs: [{ amount: 4, mode: 'directional', angle: 90 }, { amount: 0 }, { amount: 2 }] })],
      { white },
    );
    expect(both.at(22, 32)[3]).toBeGreaterThan(10);

    const stripes = picture(SIZE, (x) => (x % 4 < 2 ? WHITE : [0, 0, 0, 1]));
    const focus = { mode: 'focus', amount: 6, x: 16, y: 32, radius: 12, feather: 8 } as const;
    const focused = tester.draw([clip('stripes', SIZE, { blurs: [focus] })], { stripes });
    // The stripes repeat every 4 pixels, so pixels two apart are opposites: 255 where sharp, near
    // 0 where blurred. Pixel 48 is 32 from the circle's centre, well past radius and feather,
    // which end at 20.
    const contrast = (x: number) => Math.abs(focused.at(x, 32)[0]! - focused.at(x + 2, 32)[0]!);
    expect(contrast(16)).toBe(255);
    expect(contrast(48)).toBeLessThan(10);
  });
});

describe('shadows', () => {
  const shadow = {
    rgb: [1, 0, 0] as [number, number, number],
    opacity: 0.5,
    blur: 0,
    x: 10,
    y: -10,
    size: 1,
  };

  test('lie under the clip, enlarged about its centre and moved', () => {
    // Moved by (10, -10), the shadow covers 34 to 49 across and 14 to 29 down. Red at half opacity
    // reads as 128 because the colour is multiplied by alpha.
    const hard = tester.draw([dot({ shadow })], { white });
    expect([hard.at(32, 32), hard.at(46, 18), hard.at(51, 18), hard.at(20, 32)]).toEqual([
      [255, 255, 255, 255],
      [128, 0, 0, 128],
      [0, 0, 0, 0],
      [0, 0, 0, 0],
    ]);
    // Enlarged to 24 pixels about the clip's centre and then moved, it covers 30 to 53 across and
    // 10 to 33 down.
    const large = tester.draw([dot({ shadow: { ...shadow, size: 1.5 } })], { white });
    expect(large.at(52, 12)).toEqual([128, 0, 0, 128]);
    expect(large.at(55, 12)[3]).toBe(0);
  });

  test('are as sharp as the clip without a blur', () => {
    // Stripes one pixel wide would turn into an even half tone if the shadow were resampled
    // between pixels.
    const stripes = picture(SMALL, (x) => (x % 2 ? WHITE : [0, 0, 0, 0]));
    const hard = { ...shadow, opacity: 1, x: 0, y: 20 };
    const frame = tester.draw([dot({ shadow: hard })], { white: stripes });
    expect(Array.from({ length: 6 }, (_, x) => frame.at(28 + x, 52)[3])).toEqual([0, 255, 0, 255, 0, 255]);
  });

  test('are as soft as their blur says, and fall into the picture from outside', () => {
    // The shadow ends at pixel 59, so 62 is three outside. A blur of 6 matches a sigma of 3.
    const soft = tester.draw([dot({ shadow: { ...shadow, opacity: 1, blur: 6, x: 20, y: 0 } })], { white });
    expect(Math.abs(soft.at(62, 32)[3]! - softEdge(3, 3) * 255)).toBeLessThanOrEqual(2);
    // The clip ends left of the output, at -5, while its shadow covers 10 to 25.
    const outside = dot({ matrix: translate(-20, 24), shadow: { ...shadow, opacity: 1, x: 30, y: 0 } });
    expect(tester.draw([outside], { white }).at(18, 32)).toEqual([255, 0, 0, 255]);
  });

  test('take no more pixels than they show when they are far smaller than their clip', () => {
    const allocate = vi.spyOn(tester.compositor.gl, 'texImage2D');
    // The clip is 640 pixels wide and starts at 64, just right of the output. A fifth of that, 128
    // pixels about x = 32, covers the whole output in red.
    const small = { ...shadow, opacity: 1, x: -352, y: 0, size: 0.2 };
    const beside = clip('white', SMALL, { matrix: [40, 0, 0, 40, 64, -288], shadow: small });
    expect(tester.draw([beside], { white }).at(32, 32)).toEqual([255, 0, 0, 255]);
    const widths = allocate.mock.calls.map(([, , , width]) => Number(width));
    allocate.mockRestore();
    expect(Math.max(...widths)).toBeLessThan(2 * SIZE.width);
  });
});

describe('lamps', () => {
  test.each([
    { kind: 'glow' as const },
    { kind: 'rays' as const, rays: 6, rayLength: 0.8, spin: 30 },
    { kind: 'flare' as const, ghosts: false },
  ])('$kind matches the picture computed on the processor', (fields) => {
    // A low intensity keeps much of the lamp below full brightness, where differences can be seen.
    const lamp = lampStyle({ ...DEFAULT_LAMP, ...fields, color: '#ff8040', intensity: 0.4 }, 1)!;
    const frame = tester.draw([clip('lamp', SIZE, { lamp })], {});
    for (let y = 0; y < 64; y += 3) {
      for (let x = 0; x < 64; x += 3) {
        // lampValue measures from the centre of the box, with -1 and 1 at its edges: pixel 0 lies
        // at 1/64 - 1. Every third pixel is enough to compare.
        const value = lampValue(lamp, ((x + 0.5) / 64) * 2 - 1, ((y + 0.5) / 64) * 2 - 1);
        const expected = lamp.rgb.map((channel) => Math.min(1, channel * value) * 255);
        for (const [channel, level] of expected.entries()) {
          expect(Math.abs(frame.at(x, y)[channel]! - level), `${x}, ${y}`).toBeLessThanOrEqual(2);
        }
      }
    }
  });

  test('cast shafts that clips in front hold back, but not those behind', () => {
    // With the lamp itself hidden, whatever light arrives at pixel 56 is that of its shafts.
    const lamp = lampStyle({ ...DEFAULT_LAMP, show: false, beams: 2, beamLength: 1 })!;
    const source = clip('lamp', SMALL, { lamp, matrix: translate(0, 24) });
    const wall = clip('white', SMALL, { matrix: translate(24, 24) });
    const brightness = (layers: SceneLayer[]) => tester.draw(layers, { white }).at(56, 32)[0]!;
    const free = brightness([source]);
    expect(free).toBeGreaterThan(30);
    // Layers are listed from back to front. A wall behind the lamp changes nothing, while one in
    // front stands between it and the pixel.
    expect(brightness([wall, source])).toBe(free);
    expect(brightness([source, wall])).toBeLessThan(free / 2);
  });

  test('shine alike at every zoom, wherever the stage lies on the canvas', () => {
    const lamp = lampStyle({ ...DEFAULT_LAMP, kind: 'flare', ghosts: true, beams: 1, beamLength: 0.8 })!;
    const layers = [
      clip('lamp', { width: 32, height: 32 }, { lamp, matrix: translate(-8, 16) }),
      clip('white', SMALL, { matrix: translate(28, 40), opacity: 0.2 }),
    ];
    const plain = tester.draw(layers, { white });
    const small = tester.draw(layers, { white }, { view: { scale: 0.5, x: 24, y: 8 } });
    for (const [x, y] of [
      [38, 32],
      [58, 32],
      [56, 20],
      [50, 56],
      [30, 6],
    ] as const) {
      // The view puts a stage point at (24 + x / 2, 8 + y / 2), so (38, 32) is read at (43, 24).
      // Points need even coordinates to land on whole pixels.
      const [shown, expected] = [small.at(24 + x / 2, 8 + y / 2)[2]!, plain.at(x, y)[2]!];
      expect(Math.abs(shown - expected), `${x}, ${y}`).toBeLessThanOrEqual(6);
    }
  });
});

describe('lights', () => {
  const grey = solid(SMALL, [0.4, 0.4, 0.4, 1]);
  // Returns a reader of the red channel. The unlit grey of 0.4 reads as 102.
  const lit = (lights: SceneLayer['lights']) => {
    const frame = tester.draw([clip('grey', SMALL, { matrix: translate(24, 24), lights })], { grey });
    return (x: number, y: number) => frame.at(x, y)[0]!;
  };
  const light = (fields: object) => lightStyle({ ...DEFAULT_LIGHT, shade: 0, color: '#ffffff', ...fields })!;

  test('brighten the side they come from and darken the other', () => {
    const at = lit([light({ angle: 0, intensity: 0.5, shade: 0.5, spread: 1 })]);
    const [left, middle, right] = [at(24, 32), at(32, 32), at(39, 32)];
    expect(left).toBeLessThan(102);
    expect(right).toBeGreaterThan(middle);
    // Screen of 0.4 with a light of 0.5 times a smooth step at 15/16 of the way.
    const step = (15 / 16 + 1) / 2;
    // The last pixel's centre is 7.5 of 8 from the middle. Its step of about 0.97 smooths to
    // 0.997, and the screen then gives about 178.
    const amount = 0.5 * step * step * (3 - 2 * step);
    expect(Math.abs(right - (1 - 0.6 * (1 - amount)) * 255)).toBeLessThanOrEqual(2);
  });

  test('leave a clip between two pixels as sharp as it is', () => {
    const stripes = picture(SMALL, (x) => (x % 2 ? WHITE : [0, 0, 0, 1]));
    // So faint a rim changes no colour noticeably but still sends the clip through the whole light
    // pass. Whatever differs from the unlit clip would come from a second resampling.
    const faint = light({ angle: 0, intensity: 0, rim: 0.001 });
    const [unlit, shaded] = [[], [faint]].map((lights) =>
      tester.draw([clip('stripes', SMALL, { matrix: translate(24.3, 24.3), lights })], { stripes }),
    );
    expect(shaded!.difference(unlit!)).toBeLessThanOrEqual(2);
  });

  test('edge the outline that faces them, and follow one another', () => {
    const above = light({ angle: 90, intensity: 0, rim: 1, rimWidth: 2, rimSoftness: 0, blend: 'add' });
    const at = lit([above]);
    // Only the top edge faces a light at 90 degrees: 0.4 + 1 is cut off at 255, and the middle and
    // bottom keep their 102.
    expect([at(32, 24), at(32, 30), at(32, 39)]).toEqual([255, 102, 102]);
    const right = light({ angle: 0, intensity: 0, rim: 0.5, rimWidth: 2, rimSoftness: 0, blend: 'add' });
    const both = lit([above, right]);
    // The second light adds 0.5 to 0.4 on the right, which is 229.5, hence the tolerance of about
    // 1.6. The first light's edge must survive it.
    expect([both(32, 24), both(39, 32), both(32, 32)]).toEqual([255, expect.closeTo(230, -0.5), 102]);
  });
});

test('a video’s outline takes a colour, an edge and inner bands', () => {
  const looks: Partial<SceneLayer> = {
    fill: { rgb: [0, 0, 1], opacity: 1 },
    stroke: { rgb: [1, 0, 0], opacity: 1, width: 2 },
    contourOutlines: [{ rgb: [0, 1, 0], opacity: 1, near: 3, far: 5 }],
  };
  const frame = tester.draw([dot(looks)], { white: { element: white, video: true } });
  expect(frame.at(32, 32)).toEqual([0, 0, 255, 255]);
  // The edge reaches outside although the silhouette ends with its picture.
  expect([frame.at(23, 32), frame.at(24, 32)]).toEqual([
    [255, 0, 0, 255],
    [255, 0, 0, 255],
  ]);
  // This pixel is about 4.5 inside the edge, between the band's 3 and 5. The edge of width 2 lies
  // half outside and half inside the outline, so pixel 20 stays empty.
  expect(frame.at(28, 32)).toEqual([0, 255, 0, 255]);
  expect(frame.at(20, 32)[3]).toBe(0);
});

test('an edge far wider than the output is drawn only where it shows', () => {
  // Half of the edge's 2000 pixels lie inside, far more than the clip has, so red covers its
  // middle. The band starts deeper than the clip goes and never shows.
  const looks: Partial<SceneLayer> = {
    stroke: { rgb: [1, 0, 0], opacity: 1, width: 2000 },
    contourOutlines: [{ rgb: [0, 1, 0], opacity: 1, near: 2002, far: 2004 }],
  };
  const allocate = vi.spyOn(tester.compositor.gl, 'texImage2D');
  const frame = tester.draw([dot(looks)], { white: { element: white, video: true } });
  const widths = allocate.mock.calls.map(([, , , width]) => Number(width));
  allocate.mockRestore();
  expect(frame.at(32, 32)).toEqual([255, 0, 0, 255]);
  // The widest texture is exactly as wide as the output, although the edge reaches about 1000
  // pixels past it.
  expect(Math.max(...widths)).toBe(SIZE.width);
});
