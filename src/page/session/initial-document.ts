/** The document a page starts with: empty, or the two sample clips of the browser's editor. */
import { automaticName } from '#core/clips/names.ts';
import { defaultEffect } from '#core/effects/effect-defaults.ts';
import { normalizeEffect } from '#core/effects/effects.ts';
import type { Effect, EffectSegment, PresetId, TransitionMotion } from '#core/records/effects.ts';
import type { Asset, Layer, Project, Track } from '#core/records/project.ts';

/**
 * Every call builds new lists, so a caller may fill them in place without touching another
 * project.
 */
export function emptyProject(durationInFrames: number): Project {
  return {
    version: 2,
    width: 1280,
    height: 720,
    fps: 30,
    durationInFrames,
    transparent: true,
    layers: [],
    tracks: [],
    assets: [],
    scenes: [],
  };
}

/**
 * Accepts a value of any type; the prefix must come first, so 'demo-cat' passes and the asset id
 * 'asset-demo-cat' does not.
 */
export function isDemo(id: unknown): boolean {
  return typeof id === 'string' && id.startsWith('demo-');
}

/**
 * 120 frames at 30 fps last 4 seconds, which is where the loop ranges of `demoClip` end: change
 * both together.
 */
export function sampleProject(): Project {
  const samples = [
    demoClip('demo-cat', 'sample.cat', -300, 'pop', 'float'),
    demoClip('demo-dog', 'sample.dog', 300, 'slide', 'wobble'),
  ];
  return {
    ...emptyProject(120),
    layers: samples.map(({ layer }) => layer),
    tracks: samples.map(({ track }) => track),
    assets: samples.map(({ asset }) => asset),
  };
}

/** A sample picture on a track of its own: it enters, then keeps moving. */
export function demoClip(
  id: string,
  nameKey: 'sample.cat' | 'sample.dog',
  x: number,
  entrance: TransitionMotion,
  loop: PresetId,
): { asset: Asset; layer: Layer; track: Track } {
  // The prefix is cut off by its length, unchecked: 'demo-cat' gives 'cat.png', and an id without
  // it would lose its first five characters.
  const src = `/image-effects/assets/${id.slice('demo-'.length)}.png`;
  const dimensions = { width: 800, height: 800 };
  const range = (part: string, start: number, end: number, effect: Partial<Effect>): EffectSegment => ({
    id: `effect-${id}-${part}`,
    clipId: id,
    start,
    end,
    effect: normalizeEffect(effect),
    enabled: true,
  });
  // The two lanes meet at 0.6, so the loop takes over just as the entrance ends.
  const effectTracks = [
    {
      id: `fx-${id}-in`,
      ...automaticName('entrance'),
      effects: [
        range('in', 0, 0.6, {
          preset: 'enter',
          transitionMotion: entrance,
          transitionFade: true,
          curve: 'easeOut',
        }),
      ],
    },
    {
      id: `fx-${id}-loop`,
      ...automaticName('loop'),
      effects: [range('loop', 0.6, 4, { preset: loop, strength: 1, speed: 1 })],
    },
  ];
  // Clip and track share one id, and `trackId` ties them together. The asset gets its own copy of
  // the dimensions, so that changing them in place on one record leaves the other alone.
  return {
    asset: { id: `asset-${id}`, ...automaticName(nameKey), src, dimensions: { ...dimensions } },
    layer: {
      id,
      trackId: id,
      ...automaticName(nameKey),
      src,
      dimensions,
      placement: { x, y: 30, scale: 1 },
      effect: defaultEffect(),
      visible: true,
    },
    track: { id, ...automaticName(nameKey), effectTracks },
  };
}
