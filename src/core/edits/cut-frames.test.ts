import { expect, test } from 'vitest';
import { clipEnd, clipStart } from '../clips/clips.ts';
import { projectSeconds } from '../clips/time-span.ts';
import { type RandomSource, randomSource, savable, testClip, testProject } from '../document/testing.ts';
import { presetEffect } from '../effects/effect-defaults.ts';
import { bindEffectTracks } from '../effects/effect-tracks.ts';
import { presets } from '../effects/effects.ts';
import { animationChannels, channelForPreset } from '../effects/motion/animation.ts';
import { extraChannels, REPEATING } from '../effects/motion/extended-motion.ts';
import { sceneFrame } from '../frame/scene.ts';
import type { SceneLayer } from '../frame/types.ts';
import type { AnimationChannel, Effect, PresetId } from '../records/effects.ts';
import type { Project } from '../records/project.ts';
import { splitVideoClip } from './clip-cuts.ts';
import { dealEffects, partsInPlace } from './deal-effects.ts';
import { placeEffect } from './effect-placement.ts';

const FRAMES = 90;

/** Every setting of a kind that decides about time: what it starts from, whether it holds, its keys and its repeats. */
function randomEffect(preset: PresetId, random: RandomSource): Effect {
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
function randomFilm(random: RandomSource, kinds: readonly PresetId[]): Project {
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
    ...(random.chance(0.5)
      ? { video: { ...video, start: 5, end: 5 + (FRAMES / 30) * video.speed } }
      : { text: { content: 'Title' } as never }),
  });
  const project = testProject([clip], { tracks: [{ id: 'a' }] as never, durationInFrames: 120 });
  const layer = project.layers[0]!;
  for (const preset of kinds) {
    placeEffect(project, layer, randomEffect(preset, random), {
      at: start + random.integer(FRAMES - 5) / 30,
      span: (1 + random.integer(FRAMES)) / 30,
    });
  }
  return savable(project);
}

function cut(project: Project, frame: number, id: string): Project {
  const time = frame / project.fps;
  const clip = project.layers.find((layer) => clipStart(layer) < time && time < clipEnd(layer))!;
  const [left, right] = splitVideoClip(clip, time, project.fps, id);
  dealEffects(project, clip, partsInPlace(project, left, right));
  project.layers.splice(project.layers.indexOf(clip), 1, left, right);
  bindEffectTracks(project.tracks!, project.layers, projectSeconds(project), project.fps);
  return savable(project);
}

/** What is drawn, whichever clip it comes from. */
function drawn(project: Project, frame: number): unknown {
  const plain = (layers: readonly SceneLayer[]): unknown =>
    layers.map(({ id, originId, sourceId, children, ...node }) => ({
      ...node,
      children: children && plain(children.layers),
    }));
  return plain(sceneFrame(project, frame).layers);
}

/** The way to the first difference, or nothing. */
function difference(a: unknown, b: unknown, path = ''): string | undefined {
  if (typeof a === 'number' && typeof b === 'number') {
    return Math.abs(a - b) <= 1e-6 * Math.max(1, Math.abs(a)) ? undefined : `${path}: ${a} → ${b}`;
  }
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) {
    return a === b ? undefined : `${path}: ${a} → ${b}`;
  }
  for (const key of new Set([...Object.keys(a), ...Object.keys(b)])) {
    const found = difference(a[key as never], b[key as never], `${path}.${key}`);
    if (found) return found;
  }
  return undefined;
}

const KINDS = Object.keys(presets).filter(
  (preset) => !['none', 'duck', 'gate', 'eq', 'compressor', 'reverb', 'pin', 'sprite'].includes(preset),
) as PresetId[];

function firstChange(seed: number): string | undefined {
  const random = randomSource(seed);
  const kinds = Array.from({ length: 1 + random.integer(4) }, () => random.pick(KINDS));
  const whole = randomFilm(random, kinds);
  const before = Array.from({ length: 120 }, (_, frame) => drawn(whole, frame));
  const first = Math.round(clipStart(whole.layers[0]!) * 30);
  let parts = whole;
  for (let count = 1 + random.integer(3); count > 0; count--) {
    const at = first + 1 + random.integer(FRAMES - 2);
    if (parts.layers.some((clip) => Math.round(clipStart(clip) * 30) === at)) continue;
    parts = cut(structuredClone(parts), at, `part${count}`);
    const changed = before.findIndex((frame, index) => difference(frame, drawn(parts, index)));
    if (changed >= 0) {
      const what = difference(before[changed], drawn(parts, changed));
      return `seed ${seed}: ${kinds.join(', ')}, cut at ${at}, frame ${changed}: ${what}`;
    }
  }
  return undefined;
}

/** More of them, and others, with `RUNS=4000 SEED=1000`. */
const { RUNS = 150, SEED = 0 } = process.env;

test('a film or a title looks the same in every frame wherever it is cut', () => {
  const seeds = Array.from({ length: Number(RUNS) }, (_, index) => Number(SEED) + index);
  expect(seeds.map(firstChange).filter(Boolean)).toEqual([]);
}, 600_000);
