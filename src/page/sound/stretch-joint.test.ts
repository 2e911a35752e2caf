import { expect, test } from 'vitest';
import type { VideoSettings } from '#core/records/project.ts';
import { noise } from '#core/sound/testing/signals.ts';
import { mixAudioChunks } from './export-mix.ts';
import { madeDecoder, soundClip, soundProject } from './testing/made-sound.ts';

const RATE = 48_000;

/**
 * Mixes 20 s with a decoder whose every answer comes some milliseconds late, as tempo filters do, and tells how late
 * each window is: where the samples of its middle stand in the source.
 */
async function lateness(
  sample: (index: number) => number,
  delays: readonly number[],
  video: Partial<VideoSettings> = {},
) {
  const { decode: exact } = madeDecoder(sample);
  let answers = 0;
  const project = soundProject([soundClip('a', video, { timing: { start: 0, end: 20 } })]);
  const late: number[] = [];
  let largestStep = 0;
  let last = sample(0);
  const mix = mixAudioChunks(project, {
    alignChunks: true,
    end: 20,
    decode: (clip, request) => {
      const delay = delays[answers++]! / 1000;
      return exact(clip, { ...request, start: request.start + delay });
    },
  });
  for await (const { pcm } of mix) {
    for (let i = 0; i < pcm.length; i += 2) {
      largestStep = Math.max(largestStep, Math.abs(pcm[i]! - last));
      last = pcm[i]!;
    }
    const middle = late.length * 5 * RATE + 2 * RATE;
    late.push(shift(pcm, 2 * RATE, sample, middle));
  }
  return { late, largestStep };
}

/** How many milliseconds later in the source the best match of a passage is. */
function shift(pcm: Int16Array, at: number, sample: (index: number) => number, place: number): number {
  const reach = 200;
  let best = Number.POSITIVE_INFINITY;
  let found = 0;
  for (let late = -reach; late <= reach; late++) {
    let difference = 0;
    for (let i = 0; i < 24_000; i += 53) {
      difference += Math.abs(pcm[(at + i) * 2]! - sample(place + i + late * 48));
    }
    if (difference < best) [best, found] = [difference, late];
  }
  return found;
}

/** Smooth enough for a click to stand out. */
const speech = noise(25 * RATE, 30_000);
for (let pass = 0; pass < 3; pass++) {
  for (let i = 1; i < speech.length; i++) speech[i] = speech[i - 1]! + (speech[i]! - speech[i - 1]!) * 0.1;
}

test.each([
  ['', {}],
  [', also under a pitch curve', { pitchKeys: [{ time: 0, pitch: 0 }] }],
])('a stretch that comes late goes on where the last one ended%s', async (_, video) => {
  const steady = await lateness((index) => speech[index] ?? 0, [0, 0, 0, 0], video);
  const jumping = await lateness((index) => speech[index] ?? 0, [0, 12, -9, 20], video);
  expect(steady.late).toEqual([0, 0, 0, 0]);
  expect(jumping.late).toEqual([0, 0, 0, 0]);
  expect(jumping.largestStep).toBeLessThanOrEqual(steady.largestStep);
});

test('repeating music keeps its beat', async () => {
  // One hit every 125 ms, each with a loudness of its own.
  const hit = noise(3000, 20_000).map((value, at) => value * Math.exp(-at / 500));
  const loudness = noise(400, 0.3).map((value) => 0.7 + value);
  const drum = (index: number) =>
    Math.round((hit[index % 6000] ?? 0) * (loudness[Math.floor(index / 6000)] ?? 0));
  expect((await lateness(drum, [0, 0, 0, 0])).late).toEqual([0, 0, 0, 0]);
  const { late } = await lateness(drum, [0, 6, -4, 8]);
  expect(Math.max(...late.map(Math.abs))).toBeLessThan(10);
});

test('what follows a pause sets in on time', async () => {
  // The pause is around a joint. Its last bit stirs a little, and a knock ends it.
  const sample = (index: number) => {
    const late = index - 5 * RATE;
    if (late < -14_400 || late > 4800) return speech[index] ?? 0;
    if (late > -2400 && late < -2200) return 1;
    return late > 0 && late < 200 ? 8000 : 0;
  };
  expect((await lateness(sample, [0, 0, 0, 0])).late).toEqual([0, 0, 0, 0]);
});
