/** Projects for tests: clips of every kind with every effect and look, thrown together, and pictures for them. */

import { rememberContour } from '#core/clips/alpha-geometry.ts';
import { normalizeProject } from '#core/document/project.ts';
import { MP4, type RandomSource as Random } from '#core/document/testing.ts';
import { isAudioPreset, presets } from '#core/effects/effects.ts';
import { BLEND_MODES } from '#core/graphics/blend-mode.ts';
import type { Project, Size } from '#core/records/project.ts';
import type { FrameSource, PlanarFrame } from './frame-source.ts';
import { picture } from './test-frames.ts';

/**
 * Also the size of a group clip, which so covers the whole stage.
 */
const STAGE = { width: 320, height: 180 };
/**
 * Both sides must be even, since `decoded` takes a byte and a half for each pixel. The corners in
 * `outline` repeat this size.
 */
const PICTURE = { width: 64, height: 48 };
/**
 * Clips without a `src` of their own share this one, and the contour remembered below is filed
 * under it.
 */
const SRC = 'data:image/png;base64,AAAA';
export const FPS = 10;
/**
 * Must stay even: `picturesOf` makes half as many film pictures, one for two frames.
 */
export const FRAMES = 24;

/**
 * The bytes 0 to 23: 2 × 2 × 2 entries of three channels. `btoa` accepts them as none is above
 * 255.
 */
const LUT = { id: 'lut-test', name: 'test', size: 2, data: btoa(String.fromCharCode(...Array(24).keys())) };
const VISUAL_EFFECTS = Object.keys(presets).filter((id) => !isAudioPreset(id) && id !== 'none');
const COLORS = ['#ff2200', '#00cc66', '#2244ff', '#ffee88'];

/** Each look of a clip that isn't an effect. */
const LOOKS: ((random: Random) => object)[] = [
  (random) => ({ shadow: { blur: random.integer(20), distance: random.integer(12), size: 1.1 } }),
  (random) => ({ light: { rim: 1, relief: random.integer(2), angle: random.integer(360) } }),
  (random) => ({ blend: random.pick(BLEND_MODES) }),
  () => ({ mask: { shape: 'ellipse', x: 0.1, y: 0.1, width: 0.8, height: 0.7, feather: 0.1 } }),
  () => ({ mask: { shape: 'polygon', points: [[0, 0], [1, 0.2], [0.4, 1]] } }), // biome-ignore format: one line
  () => ({ brushMask: { base: 'full', strokes: [{ mode: 'erase', size: 0.4, points: [[0.3, 0.3], [0.6, 0.5]] }] } }), // biome-ignore format: one line
  () => ({ corners: { tl: [0.1, 0], tr: [0, 0.1], br: [-0.1, 0], bl: [0, 0] } }),
];

/** Each kind of clip. */
const KINDS: ((random: Random) => object)[] = [
  () => ({}),
  () => ({ src: MP4, video: { duration: 10, fps: 5, muted: true } }),
  (random) => ({ text: { content: random.pick(['Hello', 'two\nlines']), fontFamily: 'sans-serif' } }),
  (random) => ({
    shape: { ...PICTURE, type: random.pick(['rectangle', 'ellipse', 'star']), fill: random.pick(COLORS) },
  }),
  () => ({ shape: { ...PICTURE, type: 'path', closed: false, endArrow: 'arrow', paths: [[[5, 5], [60, 40]]] } }), // biome-ignore format: one line
  (random) => ({ lamp: { kind: random.pick(['glow', 'rays', 'flare']), beams: random.integer(2), spin: 0 } }),
  () => ({ focus: { preset: 'blur', blurMode: 'focus', blurFrom: 4, blurTo: 4 } }),
  () => ({ group: true, dimensions: STAGE }),
  // Follows the first clip, which may be a video.
  (random) => ({
    shape: {
      ...{ ...PICTURE, type: 'path', fill: random.pick(COLORS), strokeEnabled: true, strokeWidth: 3 },
      paths: [outline],
      paint: { colorTo: random.chance(0.5) ? '#113355' : undefined },
    },
    followContour: { sourceId: 'clip-0', threshold: 8, tolerance: 0 },
  }),
];

/**
 * Only a plain picture keeps `pin`; other kinds get `float` in its place.
 */
function effectOf(random: Random, index: number, isPicture: boolean) {
  const chosen = random.pick(VISUAL_EFFECTS);
  const preset = chosen === 'pin' && !isPicture ? 'float' : chosen;
  // Starts lie on whole frames: a draw of 7 gives 0.7 s, frame 7, and the effect ends at 1.3 s,
  // frame 13.
  const start = random.integer(15) / FPS;
  const pins = [
    { id: 'a', u: 0.3, v: 0.5 },
    { id: 'b', u: 0.7, v: 0.5, dx: 0.2, dy: 0.1 },
  ];
  // A preset that isn't listed gives undefined, which spreads to nothing, so the effect carries
  // its preset alone.
  const values = {
    blur: { blurFrom: random.integer(6), blurTo: 3 },
    color: { hue: 30, contrast: 0.2, lut: LUT.id },
    key: { keyColor: '#ff2200' },
    move: { moveAngle: random.integer(360), moveDistance: 60 },
    pin: { pins },
  }[preset];
  // Short ranges, so that much of the film stands still.
  return { id: `effect-${index}`, start, end: start + 0.6, effect: { preset, ...values } };
}

/**
 * Every choice made here comes from `random`, so adding or reordering a draw changes the project
 * that a given sequence yields.
 */
export function randomProject(random: Random): Project {
  // The first clip is a picture or a video, because the last kind follows the contour of `clip-0`.
  const kinds = Array.from({ length: 7 }, (_, index) =>
    random.pick(index ? KINDS : KINDS.slice(0, 2))(random),
  );
  // The order of the spreads matters: a video's `src` and a group's `dimensions` replace the
  // defaults above them. Three effect numbers are set aside for each clip, so clip 2 begins at
  // `effect-6` and no ids collide.
  const clips = kinds.map((kind, index) => ({
    id: `clip-${index}`,
    src: SRC,
    dimensions: PICTURE,
    placement: {
      x: random.integer(200) - 100,
      y: random.integer(100) - 50,
      scale: 0.3 + random.integer(5) / 10,
      rotation: random.integer(4) * 30,
    },
    ...kind,
    ...random.pick(LOOKS)(random),
    effects: Array.from({ length: random.integer(3) }, (_, each) =>
      effectOf(random, index * 3 + each, !Object.keys(kind).length),
    ),
  }));
  // The first group takes the two clips just before it: a group at 4 holds 2 and 3, one at 1 holds
  // only 0. Without a group the index is -1, and no clip matches.
  const group = clips.findIndex((clip) => 'group' in clip);
  const layers = clips.map((clip, index) =>
    index === group - 1 || index === group - 2 ? { ...clip, groupId: clips[group]!.id } : clip,
  );
  return normalizeProject({ ...STAGE, fps: FPS, durationInFrames: FRAMES, layers, luts: [LUT] } as never);
}

/** A picture with a hole, in a colour of its own. */
function striped(size: Size, hue: number) {
  // The hole has a radius of 8 pixels, and green switches every 8 columns. A hue of 1/7 gives a
  // red of 37/7 modulo 1, about 0.29.
  return picture(size, (x, y) => {
    const isHole = Math.hypot(x - size.width / 2, y - size.height / 2) < 8;
    return isHole ? [0, 0, 0, 0] : [(hue * 37) % 1, ((x >> 3) % 2) * 0.8, y / size.height, 1];
  });
}

/** A decoder's frame with edges in its brightness. */
export function decoded(size: Size, step: number): PlanarFrame {
  const { width, height } = size;
  // Brightness takes the first width × height bytes; the remaining half as many hold the colour,
  // where 128 is neutral.
  const planes = new Uint8Array((width * height * 3) / 2).fill(128);
  // Each row is a ramp from 40 to 229 that moves 8 pixels a step. At step 1 and width 64, column
  // 55 has 229 and column 56 falls back to 40: that is the edge.
  for (let at = 0; at < width * height; at++) planes[at] = 40 + ((at + step * 8) % width) * 3;
  return { ...size, planes, colorSpace: { matrix: 'bt709', fullRange: false }, close() {} };
}

/**
 * `KINDS` reads this only when a clip is made, so it may stand below. The 8 and 0 in the next call
 * match the `threshold` and `tolerance` there.
 */
const outline = [[0, 0], [64, 0], [64, 48], [0, 48]]; // biome-ignore format: one line
rememberContour(SRC, 8, 0, { ...PICTURE, paths: [outline] } as never);

/** What the clips of a project show at a frame. Videos show each of their frames twice. */
export function picturesOf({ layers }: Project): (frame: number) => Map<string, FrameSource> {
  // Made once for all frames, so a clip hands over the same element each time and its texture
  // needn't be uploaded again.
  const stills = layers.map((_, index) => striped(PICTURE, index / 7));
  const films = Array.from({ length: FRAMES / 2 }, (_, index) => ({
    pixels: striped(PICTURE, index / 5),
    planes: decoded(PICTURE, index),
  }));
  // Frames 6 and 7 both show film 3; a frame from `FRAMES` on has no film and would throw for a
  // video. Videos at even places in the layers come as planes, those at odd places as pixels, so
  // both upload paths are used.
  return (frame) =>
    new Map(
      layers.map(({ id, video }, index) => [
        id,
        video
          ? { element: films[frame >> 1]![index % 2 ? 'pixels' : 'planes'], video: true }
          : { element: stills[index]! },
      ]),
    );
}
