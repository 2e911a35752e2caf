/** For tests: clips of every kind with every kind of effect on them. */
import { rememberContour } from '../clips/alpha-geometry.ts';
import type { CanvasConfig } from '../clips/canvas.ts';
import { MP4, PNG, type RandomSource, savable, testClip, testProject } from '../document/testing.ts';
import { presetEffect } from '../effects/effect-defaults.ts';
import { isAudioPreset, presets } from '../effects/effects.ts';
import { animationChannels, channelForPreset } from '../effects/motion/animation.ts';
import { extraChannels, REPEATING } from '../effects/motion/extended-motion.ts';
import type { AnimationChannel, Effect, PresetId } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';
import { placeEffect } from './effect-placement.ts';

/** How long the clip lasts, and all of the film, in seconds. */
const LENGTH = 3;
/**
 * A clip starts within about the first 0.7 s and lasts 3 s, so it ends by 3.7 s and some film is
 * left after it.
 */
const WHOLE = 4;

/** Every setting of a kind that decides about time: what it starts from, whether it holds, its keys and its repeats. */
export function randomEffect(preset: PresetId, random: RandomSource): Effect {
  // The value is worked out before the toss, so its draws are spent even when it is dropped.
  // Undefined also overrides the preset's default further down, so a dropped setting is missing
  // from the effect and does not fall back to that default.
  const maybe = <Value>(value: Value) => (random.chance(0.5) ? value : undefined);
  const within = (min: number, max: number) => min + random.next() * (max - min);
  const pose = (t: number) => ({ t, zoom: within(0.5, 3), x: within(0, 1), y: within(0, 1) });
  const color = () => random.pick(['#ff0000', '#00ff80', '#3366cc']);
  // The whole table is built on each call, though one entry is used. A draw added for one preset
  // therefore shifts what all the others get from the same random sequence.
  const fields: Partial<{ [Preset in PresetId]: { [Key in keyof Effect]?: Effect[Key] | undefined } }> = {
    enter: { transitionMotion: random.pick(['fade', 'pop', 'slide-left']) },
    exit: { transitionMotion: random.pick(['fade', 'pop', 'slide-top']), transitionFade: maybe(false) },
    zoom: {
      zoomFrom: maybe(within(0.5, 2)),
      zoomTo: random.chance(0.9) ? within(0.5, 2) : undefined,
      zoomAnchor: maybe(random.pick(['top-left', 'right', 'bottom'])),
      zoomHold: maybe(false),
    },
    rotate: {
      rotateFrom: maybe(within(-90, 90)),
      rotateTo: maybe(within(-300, 300)),
      rotatePivotX: maybe(within(-0.5, 0.5)),
      rotatePivotY: maybe(within(-0.5, 0.5)),
      rotateHold: maybe(false),
    },
    move: {
      moveAngle: within(0, 360),
      moveDistance: within(0, 500),
      moveHold: maybe(false),
      moveOrient: maybe(true),
      movePath: maybe({
        type: 'bezier',
        controls: [
          { x: 0, y: 90 },
          { x: within(0, 99), y: 90 },
        ],
      }),
    },
    frameZoom: {
      viewInstant: maybe(true),
      viewHold: maybe(true),
      viewToZoom: within(0.5, 4),
      viewFromZoom: maybe(within(0.5, 4)),
      viewKeys: maybe([pose(0), pose(within(0.2, 0.8)), pose(1)]),
    },
    shapeStyle: { shapeHold: maybe(false), shapeFillOpacityTo: within(0, 1), shapeFillTo: maybe(color()) },
    textStyle: {
      shapeHold: maybe(false),
      shapeFillFrom: maybe(color()),
      shapeFillTo: maybe(color()),
      shapeStrokeTo: maybe(color()),
    },
    blur: {
      blurMode: random.pick(['gaussian', 'directional', 'focus', 'motion']),
      blurTo: maybe(within(0, 40)),
    },
    pin: {
      pinMode: random.pick(['hold', 'elastic']),
      pinHold: maybe(false),
      pins: [
        { id: 'p', u: 0.3, v: 0.5, dx: 0, dy: 0, locked: true },
        {
          ...{ id: 'q', u: 0.7, v: 0.5, dx: within(-0.3, 0.3), dy: 0.1, locked: false },
          ...(random.chance(0.4) && { keys: [0, within(0.2, 0.8), 1].map((t) => ({ t, dx: t / 4, dy: 0 })) }),
        },
      ],
    },
    sprite: {
      spriteAction: maybe('walk'),
      spriteFps: maybe(within(1, 30)),
      spriteMode: random.pick(['loop', 'pingpong', 'once']),
    },
    wobble: { surfaceMode: random.pick(['wave', 'symmetric']), direction: random.pick(['both', 'vertical']) },
    'wobble-v2': { surfaceMode: random.pick(['wave', 'symmetric']), speed: within(0.2, 3) },
    float: { speed: within(0.2, 3), direction: random.pick(['both', 'horizontal']) },
    trail: { trailCount: 1 + random.integer(4), trailGap: within(0.02, 0.3) },
    light: {
      lightAngleMode: random.pick(['fixed', 'ramp', 'spin']),
      lightLevelMode: random.pick(['fixed', 'ramp', 'flicker', 'pulse']),
      lightFade: maybe(within(0, 1)),
    },
  };
  // A preset may have no channel, one or a list, which flat evens out. Colour channels are left
  // out because the keys below draw plain numbers between two limits.
  const channels: AnimationChannel[] = [
    ...[channelForPreset[preset] ?? []].flat(),
    ...(extraChannels[preset] ?? []),
  ].filter((channel) => !channel.endsWith('Color'));
  const key = (channel: AnimationChannel, time: number) => {
    // Limits are narrowed to -200 and 200 to keep values moderate: a channel from 0 to 1000 gets 0
    // to 200, one from -360 to 360 gets -200 to 200.
    const [min, max] = animationChannels[channel];
    const curve = random.pick(['linear', 'smooth', 'easeIn', 'easeOut'] as const);
    return { time, value: within(Math.max(min, -200), Math.min(max, 200)), curve };
  };
  const isKeyed = channels.length > 0 && random.chance(0.3);
  // Drawn even when there are no channels. It is then undefined, which does no harm because
  // isKeyed is false and the animation is left out.
  const channel = random.pick(channels);
  // Later parts win: the preset's defaults come first, then the settings drawn for this kind, then
  // keys and repeats. Keys lie at 0, somewhere from 0.1 to 0.9, and 1, so they are in order of
  // time.
  const effect = {
    ...presetEffect(preset),
    curve: maybe(random.pick(['smooth', 'easeIn', 'easeOut'])),
    random: maybe(true),
    ...fields[preset],
    ...(isKeyed && {
      animation: { [channel]: [key(channel, 0), key(channel, within(0.1, 0.9)), key(channel, 1)] },
      animationDuration: maybe(1.5),
    }),
    ...(REPEATING.has(preset) &&
      random.chance(0.2) && {
        repeat: { mode: random.pick(['repeat', 'pingpong']), count: 1 + random.integer(3) },
      }),
  };
  // Settings that were dropped are taken out entirely, so that the effect has no keys with
  // undefined as their value.
  return Object.fromEntries(Object.entries(effect).filter(([, value]) => value !== undefined)) as never;
}

/** Pictures a second, as cameras record them. */
const FILM_RATES = [30, 24_000 / 1001, 25, 30_000 / 1001, 50, 60_000 / 1001];
/**
 * 30 is listed twice to come up more often than the others.
 */
const FRAME_RATES = [30, 30, 24, 25, 50, 60];
/**
 * The last size is odd in both directions, so halves of it are not whole pixels.
 */
const CANVASES = [
  { width: 1280, height: 720 },
  { width: 1080, height: 1920 },
  { width: 641, height: 479 },
];

/**
 * Shared by the clips' dimensions, the shape and the remembered outline, which have to agree in
 * size.
 */
const PICTURE = { width: 640, height: 360 };
/**
 * The four corners of the full picture. It is remembered for the PNG as soon as the module loads,
 * so the contour is there before the first film is made.
 */
const OUTLINE = [[0, 0], [640, 0], [640, 360], [0, 360]]; // biome-ignore format: one line
rememberContour(PNG, 8, 0, { ...PICTURE, paths: [OUTLINE] } as never);

/**
 * The source range is as long as the clip needs at its speed, so picture lasts for all 3 s: at
 * speed 2 it runs from 5 to 11, at 0.5 from 5 to 6.5. Both stay well inside the 60 s of the
 * source.
 */
function anyFilm(random: RandomSource): Partial<Layer> {
  const speed = random.pick([1, 1, 2, 0.5, 1.37]);
  const video = {
    ...{ duration: 60, fps: random.pick(FILM_RATES), loop: false, speed, start: 5, end: 5 + LENGTH * speed },
    ...(random.chance(0.2) && { reverse: true as const }),
  };
  return { src: MP4, video: video as never };
}

/** Clips of each kind that can have effects of their own. */
const contents: Record<string, (random: RandomSource) => Partial<Layer>> = {
  film: anyFilm,
  // Counting, timed reveal and gradient are tossed for separately, so they also occur together.
  title: (random) => ({
    text: {
      content: 'Sold 1,000 today',
      reveal: random.pick(['all', 'words', 'chars']),
      ...(random.chance(0.5) && { count: { to: 1000, curve: 'easeOut' } }),
      ...(random.chance(0.5) && { revealTiming: 'custom', revealDuration: 1.1 }),
      ...(random.chance(0.5) && { colorTo: '#00ff00', gradientType: 'radial' }),
    } as never,
  }),
  shape: () => ({
    shape: { ...PICTURE, type: 'star', fill: '#ff8800', paint: { colorTo: '#0044ff' } } as never,
  }),
  // The sheet has 16 cells but 15 pictures, so the last cell is not part of it. The action's id
  // must stay the one that randomEffect names in spriteAction.
  sprite: (random) => ({
    sprite: {
      ...{ columns: 4, rows: 4, count: 15, fps: random.pick([8, 12, 7.5]) },
      actions: [{ id: 'walk', name: 'Walk', from: 3, to: 9 }],
    },
  }),
  lamp: (random) => ({ lamp: { kind: random.pick(['rays', 'glow']), spin: 90 } as never }),
  picture: () => ({}),
};

/** Wide, upright or of an odd size, at any of the usual frame rates. */
export const anyCanvas = (random: RandomSource): CanvasConfig => ({
  ...random.pick(CANVASES),
  fps: random.pick(FRAME_RATES),
});

/** What a clip of any kind shows. */
export const anyContent = (random: RandomSource): Partial<Layer> => ({
  dimensions: PICTURE,
  ...random.pick(Object.values(contents))(random),
});

/** A clip of 3 s with some effects, as the editor places them, in a film of 4 s. */
export function randomFilm(
  random: RandomSource,
  kinds: readonly PresetId[],
  content: string = random.pick(['film', 'film', ...Object.keys(contents)]),
): Project {
  const canvas = anyCanvas(random);
  const { fps } = canvas;
  // Drawn in whole frames and then turned into seconds, so the clip starts exactly on a frame: 6
  // frames at 30 a second give 0.2 s.
  const start = random.integer(0.7 * fps) / fps;
  const clip = testClip('a', {
    trackId: 'a',
    timing: { start, end: start + LENGTH },
    dimensions: PICTURE,
    placement: { x: 30, y: -20, scale: 0.5, rotation: random.pick([0, 30]) },
    ...(contents[content]!(random) as object),
  });
  // The film's length is kept in frames, so 4 s at 30 frames a second are 120.
  const more = { ...canvas, durationInFrames: WHOLE * fps };
  const project = testProject([clip], { tracks: [{ id: 'a' }] as never, ...more });
  // Effects go on the record that the project holds, not on the clip passed in, so they do not
  // depend on the two being the same object.
  const layer = project.layers[0]!;
  for (const preset of kinds) {
    // At 30 frames a second the start is drawn from 85 of the clip's 90 frames, which leaves at
    // least five before its end. The span is one frame or more and may reach past the clip, so
    // effects that do not fit are tried as well.
    placeEffect(project, layer, randomEffect(preset, random), {
      at: start + random.integer(LENGTH * fps - 5) / fps,
      span: (1 + random.integer(LENGTH * fps)) / fps,
    });
  }
  return savable(project);
}

/** All that change a picture. */
export const KINDS = (Object.keys(presets) as PresetId[]).filter(
  (preset) => preset !== 'none' && !isAudioPreset(preset),
);
