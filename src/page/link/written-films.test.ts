/** A film with clips, looks and sounds of every kind comes back from the disk as it was. */
import { expect, test } from 'vitest';
import {
  type RandomSource,
  randomSource,
  savable,
  testClip,
  testProject,
  WAV,
} from '#core/document/testing.ts';
import { placeEffect } from '#core/edits/effect-placement.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { anyCanvas, anyContent, KINDS, randomEffect } from '#core/edits/testing-motions.ts';
import { changedFrame } from '#core/frame/testing-film.ts';
import { BLEND_MODES } from '#core/graphics/blend-mode.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { FX_TYPES } from '#core/sound/audio-fx.ts';
import { opened, written } from './testing/documents.ts';

/**
 * Functions rather than values, so a look draws its numbers only when it is picked, and anew for
 * each clip.
 */
const LOOKS: ((random: RandomSource) => object)[] = [
  () => ({}),
  () => ({ visible: false }),
  (random) => ({ shadow: { blur: random.next() * 20, distance: random.next() * 12, size: 1.1 } }),
  (random) => ({ blend: random.pick(BLEND_MODES) }),
  (random) => ({ mask: { shape: 'ellipse', x: random.next() / 3, y: 0.1, width: 0.5, height: 0.7 } }),
  (random) => ({ brushMask: { base: 'full', strokes: [{ mode: 'erase', size: 0.4, points: [[random.next(), 0.3]] }] } }), // biome-ignore format: one line
  (random) => ({ corners: { tl: [random.next() / 3, 0], tr: [0, 0.1] } }),
  () => ({ alphaSelection: { mode: 'image', threshold: 20, padding: 3 } }),
];

/**
 * Gives the fields that make a clip a sound; `WAV` as its `src` is also how the code below
 * recognises one.
 */
function anySound(random: RandomSource): Partial<Layer> {
  // Tosses first and calls `make` only on success. Otherwise the key is there with `undefined`, so
  // fields that are not set are covered too.
  const some = <Value>(make: () => Value) => (random.chance(0.5) ? make() : undefined);
  // With draws between 0 and 1, `start` stays below 1 and `end` is at least 2, so the range is
  // never empty or reversed.
  const video = {
    ...{ duration: 60, start: random.next(), end: 2 + random.next() * 20, speed: 0.3 + random.next() * 3 },
    ...{ loop: random.chance(0.3), muted: random.chance(0.2), volume: random.next() * 3 },
    ...{
      pan: some(random.next),
      pitch: some(random.next),
      fadeIn: some(random.next),
      fadeOut: some(random.next),
    },
    volumeKeys: some(() => [{ time: random.next(), volume: random.next(), bend: random.next() }]),
    pitchKeys: some(() => [{ time: random.next(), pitch: random.next() * 5, curve: 'smooth' }]),
  };
  return { src: WAV, video: video as never };
}

/** Times and places are any, as agents give them. */
function anyFilm(random: RandomSource): Project {
  // Drawn before the layers and needed again below, where five seconds become `5 * canvas.fps`
  // frames. Moving a draw changes the film that a seed stands for.
  const canvas = anyCanvas(random);
  const layers = Array.from({ length: 4 }, (_, index) => {
    const start = random.next() * 2;
    const content = { ...anyContent(random), ...random.pick(LOOKS)(random) };
    const id = `clip-${index}`;
    return testClip(id, {
      trackId: id,
      timing: { start, end: start + 0.1 + random.next() * 2 },
      placement: {
        x: random.next() * 300 - 150,
        y: 0,
        scale: 0.2 + random.next(),
        rotation: random.next() * 360,
      },
      ...((random.chance(0.3) ? anySound(random) : content) as object),
      // As large as texts are drawn when they are opened.
      ...('text' in content && { dimensions: { width: 100, height: 50 } }),
    });
  });
  // Drawn once per film: two tracks that both pick the voice get the same gain and pan.
  const sides = [
    {},
    { gain: random.next(), pan: random.next(), role: 'voice' },
    { solo: true },
    { visible: false },
  ];
  const film = testProject(layers, {
    ...{
      ...canvas,
      durationInFrames: 5 * canvas.fps,
      output: { start: random.next(), end: 2 + random.next() },
    },
    tracks: layers.map(({ id }) => ({ id, name: id, ...random.pick(sides) })) as never,
    master: { gain: random.next() * 5, limiter: random.chance(0.5) },
  });
  // Sounds take sound effects and everything else takes motions, as the two lists do not mix.
  for (const clip of film.layers) {
    const effects = clip.src === WAV ? FX_TYPES : KINDS;
    for (let count = random.integer(3); count > 0; count--) {
      const place = { at: random.next() * 4, span: 0.1 + random.next() * 3, enabled: random.chance(0.9) };
      placeEffect(film, clip, randomEffect(random.pick(effects), random), place);
    }
  }
  // Comes after the loop, so the effects go to the clips and none to the group itself.
  createGroup(film, ['clip-0', 'clip-1'], { id: 'group' });
  return savable(film);
}

/** More of them, and others, with `RUNS=4000 SEED=1000`. */
const { RUNS = 20, SEED = 0 } = process.env;

test('a film with clips of every kind opens as it was written', () => {
  // Variables of the environment are strings, and `+` would join them. As numbers, `SEED=1000` and
  // `RUNS=4000` cover the seeds 1000 to 4999.
  for (let seed = Number(SEED); seed < Number(SEED) + Number(RUNS); seed++) {
    const film = anyFilm(randomSource(seed));
    const again = opened(written(film));
    // The first trip is judged by its frames, since the record itself may be put differently after
    // it.
    expect(changedFrame(film, again), `seed ${seed}`).toBeUndefined();
    // From then on nothing may change any more: a second trip has to give an equal record.
    expect(opened(written(again)), `seed ${seed}`).toEqual(again);
    const soundsIn = ({ layers }: Project) =>
      layers.filter(({ src }) => src === WAV).map(({ video }) => video);
    // Sounds are compared field by field, as a frame does not show a wrong volume or pitch.
    expect(soundsIn(again), `seed ${seed}`).toEqual(soundsIn(film));
  }
}, 600_000);
