/*
 * Renders made-up sounds to samples, changes a copy of each by cutting, trimming or grouping, and
 * checks that the two mixes differ by at most one step of a 16-bit sample. A seeded random source
 * builds a project and then picks the cuts from the same stream, so a reported seed replays its
 * run only while the order of the draws stays as it is. Both projects go through the same decoder
 * and the same mixer settings before they are compared sample by sample. The last test compares
 * with fixed levels instead.
 */
import { expect, test } from 'vitest';
import { clone } from '#core/base/clone.ts';
import { clipSpan, projectSeconds } from '#core/clips/time-span.ts';
import { isGroup } from '#core/document/group-model.ts';
import { type RandomSource, randomSource, savable } from '#core/document/testing.ts';
import { splitVideoClip, trimVideoClip } from '#core/edits/clip-cuts.ts';
import { dealEffects, partsInPlace } from '#core/edits/deal-effects.ts';
import { createGroup, splitGroup } from '#core/edits/groups/group-edit.ts';
import { dissolveGroup } from '#core/edits/groups/group-levels.ts';
import { setGroupSpeed } from '#core/edits/groups/group-timing.ts';
import { reframeProject } from '#core/edits/resize-canvas.ts';
import { silenceParts } from '#core/edits/silence.ts';
import { deriveDucks } from '#core/mix/ducking.ts';
import type { Layer, Project, VideoSettings } from '#core/records/project.ts';
import { FX_TYPES } from '#core/sound/audio-fx.ts';
import { noise } from '#core/sound/testing/signals.ts';
import { mixAudioChunks } from './export-mix.ts';
import { madeDecoder, soundClip, soundProject } from './testing/made-sound.ts';

const RATES = [24, 25, 30, 50, 60];
/**
 * Noise differs from one sample to the next, so a part that reads its source slightly too early or
 * late shows up as a large difference. A steady tone or level could hide that.
 */
const recorded = noise(12 * 48_000, 20_000).map(Math.round);
const { decode } = madeDecoder((index) => recorded[index]!, 12);

async function mixed(project: Project): Promise<Int16Array> {
  const chunks: Int16Array[] = [];
  for await (const { pcm } of mixAudioChunks(project, { decode, seconds: 1.3 })) chunks.push(pcm);
  // A typed array can't grow, so the lengths are summed before anything is copied.
  const samples = new Int16Array(chunks.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const chunk of chunks) {
    samples.set(chunk, at);
    at += chunk.length;
  }
  return samples;
}

/** A sound with whatever can change along its way: fades, curves and effects. */
function soundAtRandom(random: RandomSource, fps: number): Project {
  const start = random.integer(20) / fps;
  // 20 to 59 frames, which at 25 frames a second is 0.8 to 2.36 seconds.
  const length = (20 + random.integer(40)) / fps;
  const speed = random.pick([0.5, 1, 1, 2, 0.75, 1.37, 3]);
  const source = random.next();
  // Any moment of the clip, not only whole frames. Keys therefore come in no order of time, and
  // the two fades may overlap.
  const time = () => random.next() * length;
  const some = <Value>(make: () => Value) => (random.chance(0.4) ? make() : undefined);
  const keys = (field: string, values: readonly number[]) =>
    Array.from({ length: 1 + random.integer(4) }, () => ({
      ...{ time: time(), [field]: random.pick(values) },
      ...random.pick([{}, { curve: 'smooth' }, { bend: random.next() * 2 - 1 }]),
    }));
  // The source range is as long as the clip needs at its speed: 2 seconds at speed 1.37 take 2.74
  // seconds of source. The longest case, 59 frames at 24 a second and speed 3, ends before 8.4
  // seconds and so within the 12 that are recorded.
  const video = {
    ...{ start: source, end: source + length * speed, speed, volume: 0.5, fps, oneShot: true },
    ...{ fadeIn: some(time), fadeOut: some(time) },
    volumeKeys: some(() => keys('volume', [0, 0.3, 1, 2])),
    pitchKeys: some(() => keys('pitch', [-3, 0, 0.77, 5])),
    pan: some(() => random.pick([-1, 0.3])),
    pitch: some(() => random.pick([-5, 0.5, 7])),
  };
  const effects = Array.from({ length: random.integer(3) }, (_, index) => {
    // Effects start on a frame in the first half and last half the clip, rounded up. In a clip of
    // 21 frames one starts at most 10 frames in and lasts 11, so it ends with the clip at the
    // latest.
    const from = start + Math.round((time() / 2) * fps) / fps;
    const effect = { preset: random.pick(FX_TYPES), eqHigh: 9, eqLowCut: 200 };
    return {
      id: `fx-${index}`,
      clipId: 'a',
      start: from,
      end: from + Math.ceil((length / 2) * fps) / fps,
      effect,
      enabled: true,
    };
  });
  const clip = soundClip('a', video as never, { timing: { start, end: start + length } });
  const tracks = [{ id: 'a', name: 'a', effectTracks: [{ id: 'lane', name: 'lane', effects }] }];
  // The clip ends by frame 78 (19 + 59), so 90 frames hold all of it at each rate.
  const project = soundProject([clip], { fps, durationInFrames: 90, tracks } as never);
  if (random.chance(0.3)) {
    project.layers.push(
      ...soundProject([soundClip('b', { end: 1 }, { timing: { start: 0, end: 1 } })]).layers,
    );
    createGroup(project, ['a', 'b'], { id: 'film' });
  }
  return savable(project);
}

/**
 * Changes the project in place. Clips inside a group are passed over, since the group is cut as a
 * whole.
 */
function cutSomewhere(project: Project, random: RandomSource): void {
  const clip = random.pick(project.layers.filter(({ groupId }) => !groupId)) as Layer;
  const { start, end } = clipSpan(clip, projectSeconds(project));
  const [first, last] = [start, end].map((time) => Math.round(time * project.fps)) as [number, number];
  // With fewer than two frames there is none strictly inside, so the project stays uncut.
  if (last - first < 2) return;
  // For a clip from frame 10 to 30 this gives frame 11 to 29, so neither part is empty.
  const time = (first + 1 + random.integer(last - first - 1)) / project.fps;
  if (isGroup(clip)) {
    splitGroup(project, clip.id, time, { partId: random.id('part') });
    return;
  }
  const parts = splitVideoClip(clip, time, project.fps, random.id('part'));
  // The effects are dealt out while the whole clip is still among the layers. Only then do the
  // parts take its place, at the same index.
  dealEffects(project, clip, partsInPlace(project, ...parts));
  project.layers.splice(project.layers.indexOf(clip), 1, ...parts);
}

/**
 * The lengths are compared first, because the loop runs over the first mix alone and would miss a
 * longer second one.
 */
function largestDifference(a: Int16Array, b: Int16Array): number {
  expect(b).toHaveLength(a.length);
  return a.reduce((most, sample, index) => Math.max(most, Math.abs(sample - b[index]!)), 0);
}

/** More of them, and others, with `RUNS=4000 SEED=1000`. */
const { RUNS = 60, SEED = 0 } = process.env;

/** Whoever listens to the cut sound hears nothing else than the whole one, also at another frame rate and speed. */
async function differenceAfterCuts(seed: number): Promise<string | undefined> {
  const random = randomSource(seed);
  const whole = soundAtRandom(random, random.pick(RATES));
  const cut = clone(whole);
  // A later cut can hit a part that an earlier one made.
  for (let count = 1 + random.integer(3); count > 0; count--) cutSomewhere(cut, random);
  const differ = async (a: Project, b: Project) =>
    largestDifference(await mixed(savable(a)), await mixed(savable(b))) > 1;
  if (await differ(whole, cut)) return `seed ${seed}`;
  const fps = random.pick(RATES);
  // Both are converted after the cutting, so cuts made on frames of the old rate have to fit the
  // new one too. The rate drawn can also be the old one.
  const [a, b] = [whole, cut].map((project) => reframeProject(project, { fps }).project) as [
    Project,
    Project,
  ];
  if (await differ(a, b)) return `seed ${seed} at ${fps} frames a second`;
  const groups = cut.layers.filter(isGroup);
  if (groups.length !== 1) return undefined;
  const speed = random.pick([0.5, 1.5, 2]);
  // Changes both projects in place, which is why it comes last. The group is looked up by the same
  // id in each.
  for (const project of [whole, cut]) setGroupSpeed(project, groups[0]!.id, speed);
  return (await differ(whole, cut)) ? `seed ${seed} at speed ${speed}` : undefined;
}

test('no cut changes a sample of the mix, at any frame rate', async () => {
  const changes: (string | undefined)[] = [];
  for (let run = 0; run < Number(RUNS); run++) changes.push(await differenceAfterCuts(Number(SEED) + run));
  // Failing seeds are collected, so one run names them all instead of stopping at the first.
  expect(changes.filter(Boolean)).toEqual([]);
});

/** Draws one edge of a sound in, or cuts off what lies there, and then draws it out again. */
function shortenForAWhile(project: Project, random: RandomSource): void {
  const { fps } = project;
  const clip = project.layers[0]!;
  // Kept from before the trim, as the edge has to return to exactly this place.
  const { start, end } = clip.timing as { start: number; end: number };
  const edge = random.pick(['start', 'end'] as const);
  const time = start + (1 + random.integer(Math.round((end - start) * fps) - 1)) / fps;
  let shorter = trimVideoClip(clip, edge, time, fps);
  if (random.chance(0.5)) {
    // Each part keeps the fade at its own edge alone.
    for (const field of ['fadeIn', 'fadeOut'] as const) delete clip.video![field];
    // Cutting at the start keeps the right part, cutting at the end the left one. The trimmed clip
    // from above is dropped then.
    shorter = splitVideoClip(clip, time, fps, 'part')[edge === 'start' ? 1 : 0];
  }
  // The clip passes through savable while it is short, so drawing it out again can rely only on
  // what that leaves in it.
  const { layers } = savable({ ...project, layers: [shorter], tracks: [] });
  project.layers[0] = trimVideoClip(layers[0]!, edge, { start, end }[edge], fps);
}

test('a sound that was shorter for a while is heard as before', async () => {
  for (let run = 0; run < Number(RUNS); run++) {
    const seed = Number(SEED) + run;
    const random = randomSource(seed);
    const project = soundAtRandom(random, random.pick(RATES));
    // Effects that lay behind the edge are gone.
    project.tracks = [];
    // The sound may have been grouped with a second one; it is taken out of the group and left
    // alone.
    project.layers = project.layers.filter(({ id }) => id === 'a').map(({ groupId: _, ...clip }) => clip);
    const shortened = clone(project);
    for (let count = 1 + random.integer(2); count > 0; count--) shortenForAWhile(shortened, random);
    const fades = shortened.layers[0]!.video!;
    // A fade that was lost on the way is taken from the untouched sound too, or the fade itself
    // would count as a difference.
    for (const field of ['fadeIn', 'fadeOut'] as const)
      if (!fades[field]) delete project.layers[0]!.video![field];
    const [was, is] = [await mixed(savable(project)), await mixed(savable(shortened))];
    expect(largestDifference(was, is), `seed ${seed}`).toBeLessThanOrEqual(1);
  }
});

// The loop repeats 1.25 seconds of source in a clip of 3, so the cut at second 1 falls within its
// first pass. The other sound has 2 seconds of source for the same 3.
test.each<[string, Partial<VideoSettings>, boolean]>([
  ['the echo of a loop goes on', { end: 1.25, loop: true }, false],
  ['a sound that is over before its clip fades out as before', { end: 2, oneShot: true, fadeOut: 1.5 }, true],
])('where a group is cut, %s', async (_, video, isDissolved) => {
  const echo = { id: 'echo', clipId: 'a', start: 0, end: 3, effect: { preset: 'reverb' }, enabled: true };
  const tracks = [{ id: 'a', name: 'a', effectTracks: [{ id: 'lane', name: 'lane', effects: [echo] }] }];
  const clip = soundClip('a', video, { timing: { start: 0, end: 3 } });
  const whole = soundProject([clip], { durationInFrames: 90, tracks } as never);
  const cut = clone(whole);
  // The option is needed because this group holds a single clip.
  createGroup(cut, ['a'], { id: 'group', mayHoldOne: true });
  splitGroup(cut, 'group', 1, { partId: 'part' });
  if (isDissolved) for (const id of ['group', 'part']) dissolveGroup(cut, id);
  expect(largestDifference(await mixed(whole), await mixed(savable(cut)))).toBeLessThanOrEqual(1);
});

test('a cut sound goes down for speech as the whole one did', async () => {
  for (let seed = 0; seed < 20; seed++) {
    const random = randomSource(seed);
    const bar = { id: 'duck', clipId: 'a', start: 0, end: 3, effect: { preset: 'duck' }, enabled: true };
    const tracks = [{ id: 'a', name: 'a', effectTracks: [{ id: 'lane', name: 'lane', effects: [bar] }] }];
    const clip = soundClip('a', { end: 3 }, { timing: { start: 0, end: 3 } });
    const whole = soundProject([clip], { fps: 25, durationInFrames: 75, tracks } as never);
    const cut = clone(whole);
    cutSomewhere(cut, random);
    cutSomewhere(cut, random);
    // Speech begins by 1.5 seconds and lasts 0.7, so it ends by 2.2, within the 3 seconds of the
    // clip.
    const begun = Math.round(random.next() * 1500) / 1000;
    const [a, b] = [whole, cut].map((project) => {
      const ducks = deriveDucks(project, [[begun, begun + 0.7]]);
      for (const layer of project.layers) layer.video!.duck = ducks.get(layer.id)!;
      return savable(project);
    });
    // Without this, two mixes with no ducking at all would be equal and the test would pass
    // without showing anything.
    expect(a!.layers[0]!.video!.duck!.ranges).toHaveLength(1);
    expect(largestDifference(await mixed(a!), await mixed(b!)), `seed ${seed}`).toBeLessThanOrEqual(1);
  }
});

test('what is cut out of a long fade leaves no click, and the rest is as loud as before', async () => {
  // A constant source makes each sample show the gain at its moment.
  const { decode } = madeDecoder(() => 10_000, 12);
  const fade = soundClip('a', { end: 3, fadeIn: 3 }, { timing: { start: 0, end: 3 } });
  const parts = silenceParts(fade, [
    [0, 1],
    [1.5, 2],
  ]);
  const project = soundProject(parts.map(({ clip }) => clip));
  const chunks: Int16Array[] = [];
  for await (const { pcm } of mixAudioChunks(project, { decode, seconds: 3 })) chunks.push(pcm);
  // Two channels alternate in the samples, so second 0.9 is read at index 86,400. Full level gives
  // 100.
  const levelAt = (second: number) => Math.round(chunks[0]![Math.round(second * 48_000) * 2]! / 100);
  // The fade alone gives 0.9 / 3 = 30 and 1.9 / 3 = 63. One millisecond from a cut the level is
  // about a tenth of the fade's, 5 instead of 50 and 7 instead of 67, while 10 milliseconds after
  // it the full 50 is back.
  expect([0.9, 1.501, 1.51, 1.9, 1.999].map(levelAt)).toEqual([30, 5, 50, 63, 7]);
});
