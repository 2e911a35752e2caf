/** For tests: films and titles with every kind of effect on them. */
import { type RandomSource, savable, testClip, testProject } from '../document/testing.ts';
import { presetEffect } from '../effects/effect-defaults.ts';
import { presets } from '../effects/effects.ts';
import { animationChannels, channelForPreset } from '../effects/motion/animation.ts';
import { extraChannels, REPEATING } from '../effects/motion/extended-motion.ts';
import type { AnimationChannel, Effect, PresetId } from '../records/effects.ts';
import type { Project } from '../records/project.ts';
import { placeEffect } from './effect-placement.ts';

/** How long the clip lasts, and all of the film. */
export const FRAMES = 90;
export const ALL_FRAMES = 120;

/** Every setting of a kind that decides about time: what it starts from, whether it holds, its keys and its repeats. */
export function randomEffect(preset: PresetId, random: RandomSource): Effect {
  const maybe = <Value>(value: Value) => (random.chance(0.5) ? value : undefined);
  const within = (min: number, max: number) => min + random.next() * (max - min);
  const pose = (t: number) => ({ t, zoom: within(0.5, 3), x: within(0, 1), y: within(0, 1) });
  const color = () => random.pick(['#ff0000', '#00ff80', '#3366cc']);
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
    light: {
      lightAngleMode: random.pick(['fixed', 'ramp', 'spin']),
      lightLevelMode: random.pick(['fixed', 'ramp', 'flicker', 'pulse']),
      lightFade: maybe(within(0, 1)),
    },
  };
  const channels: AnimationChannel[] = [
    ...[channelForPreset[preset] ?? []].flat(),
    ...(extraChannels[preset] ?? []),
  ].filter((channel) => !channel.endsWith('Color'));
  const key = (channel: AnimationChannel, time: number) => {
    const [min, max] = animationChannels[channel];
    const curve = random.pick(['linear', 'smooth', 'easeIn', 'easeOut'] as const);
    return { time, value: within(Math.max(min, -200), Math.min(max, 200)), curve };
  };
  const isKeyed = channels.length > 0 && random.chance(0.3);
  const channel = random.pick(channels);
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
  return Object.fromEntries(Object.entries(effect).filter(([, value]) => value !== undefined)) as never;
}

/** A film or a title of 3 s with some effects, as the editor places them. */
export function randomFilm(
  random: RandomSource,
  kinds: readonly PresetId[],
  isFilm: boolean = random.chance(0.5),
): Project {
  const video = {
    loop: false,
    speed: random.pick([1, 1, 2]),
    ...(random.chance(0.2) && { reverse: true as const }),
  };
  const start = random.integer(20) / 30;
  const clip = testClip('a', {
    trackId: 'a',
    timing: { start, end: start + FRAMES / 30 },
    dimensions: { width: 640, height: 360 },
    placement: { x: 30, y: -20, scale: 0.5, rotation: random.pick([0, 30]) },
    ...(isFilm
      ? { video: { ...video, start: 5, end: 5 + (FRAMES / 30) * video.speed } }
      : { text: { content: 'Title' } as never }),
  });
  const project = testProject([clip], { tracks: [{ id: 'a' }] as never, durationInFrames: ALL_FRAMES });
  const layer = project.layers[0]!;
  for (const preset of kinds) {
    placeEffect(project, layer, randomEffect(preset, random), {
      at: start + random.integer(FRAMES - 5) / 30,
      span: (1 + random.integer(FRAMES)) / 30,
    });
  }
  return savable(project);
}

/** All that change the picture of a film or a title. */
export const KINDS = Object.keys(presets).filter(
  (preset) => !['none', 'duck', 'gate', 'eq', 'compressor', 'reverb', 'pin', 'sprite'].includes(preset),
) as PresetId[];
