/*
 * Mixes small made projects and compares the result sample by sample with values worked out
 * independently from the same source function. A made decoder returns sound by source index and
 * records its requests, so a test can check both what is heard and which stretches were read. Most
 * comparisons run through `mixed`, which collects one side of the chunks, and `error`, which finds
 * the worst deviation. The loudness tests use the same decoder but read the meter's figures
 * instead of samples.
 */
import { expect, test, vi } from 'vitest';
import { testClip } from '#core/document/testing.ts';
import type { Project } from '#core/records/project.ts';
import { chainPan, clipGain, dbToGain, panMatrix } from '#core/sound/audio-dsp.ts';
import { fxActiveAt } from '#core/sound/audio-fx.ts';
import { createSoundFx } from '#core/sound/fx-chain.ts';
import { noise } from '#core/sound/testing/signals.ts';
import { type MixOptions, measureClipLoudness, measureMixLoudness, mixAudioChunks } from './export-mix.ts';
import { madeDecoder, soundClip, soundProject } from './testing/made-sound.ts';

const RATE = 48_000;
/**
 * Whole numbers, as in a 16-bit file. The table covers 16 s; an index past its end gives
 * undefined, which ends as NaN in `error` and fails the comparison.
 */
const table = noise(16 * RATE, 20_000).map(Math.round);
const recorded = (index: number) => table[index]!;

/** All samples of one side, and the length of each chunk. */
async function mixed(project: Project, options: MixOptions, side: 0 | 1 = 0) {
  const samples: number[] = [];
  const sizes: number[] = [];
  for await (const { pcm, rate, channels } of mixAudioChunks(project, options)) {
    expect([rate, channels]).toEqual([options.rate ?? RATE, 2]);
    // Left and right alternate in `pcm`, so `side` is the first index and each step skips the
    // other side.
    for (let i = side; i < pcm.length; i += 2) samples.push(pcm[i]!);
    sizes.push(pcm.length / 2);
  }
  return { samples, sizes };
}

/**
 * Has to match the scaling in `toChunk`. Sources are divided by 32,768 but written times 32,767,
 * so a source sample of 20,000 leaves as 19,999.
 */
const written = (value: number) => Math.max(-32_768, Math.min(32_767, Math.round(value * 32_767)));

/** The largest difference to what each sample should be. */
function error(samples: readonly number[], expected: (at: number) => number): number {
  return samples.reduce((most, sample, at) => Math.max(most, Math.abs(sample - expected(at))), 0);
}

test('a plain clip leaves sample for sample, in chunks of five seconds', async () => {
  const { decode, requests } = madeDecoder(recorded);
  const project = soundProject([soundClip('a', { start: 1 }, { timing: { start: 2, end: 14 } })]);
  const { samples, sizes } = await mixed(project, { decode, start: 1.5, end: 13 });
  // 11.5 s are 552,000 samples: two full chunks of 240,000 and the 72,000 left over.
  expect(sizes).toEqual([240_000, 240_000, 72_000]);
  // The range starts half a second before the clip. Output sample 24,000 is the clip's first, and
  // it reads source sample 24,000 + 24,000 = 48,000, the trimmed start at 1 s.
  expect(error(samples, (at) => (at < RATE / 2 ? 0 : written(recorded(at + RATE / 2) / 32_768)))).toBe(0);
  // The first chunk spans 1.5 to 6.5 s but the clip begins at 2 s, hence 4.5 s of sound; each
  // later request goes on where the one before ended.
  expect(requests.map(({ start, length }) => [start, length])).toEqual([
    [1, 4.5],
    [5.5, 5],
    [10.5, 1.5],
  ]);
});

test('surround sound that is louder than full scale keeps its peaks until the limiter', async () => {
  // Four times the table goes beyond 16 bits, and the volume of 0.25 brings it back exactly.
  // Cutting the peaks off before the volume is applied would show as a difference.
  const loud = (index: number) => recorded(index) * 4;
  const { decode } = madeDecoder(loud);
  const project = soundProject([soundClip('a', { volume: 0.25 }, { timing: { start: 0, end: 3 } })]);
  const { samples } = await mixed(project, { decode, end: 3 });
  expect(error(samples, (at) => written(recorded(at) / 32_768))).toBe(0);
});

test('a broken sample in a file with decimals is silent, and all others are heard, however loud', async () => {
  const loud = (index: number) => (index === 48_000 ? -Infinity : recorded(index) * 20);
  const { decode } = madeDecoder(loud);
  const project = soundProject([soundClip('a', { volume: 0.05 }, { timing: { start: 0, end: 3 } })]);
  const { samples } = await mixed(project, { decode, end: 3 });
  // Left as it is, −Infinity would be clamped to −32,768 by `toChunk`, a loud click.
  expect(samples[48_000]).toBe(0);
  expect(error(samples, (at) => (at === 48_000 ? 0 : written(recorded(at) / 32_768)))).toBeLessThan(15);
});

test('a limiter shifts nothing and changes no length, however short the range', async () => {
  const { decode } = madeDecoder((index) => recorded(index) >> 1);
  const clips = [soundClip('a', {}, { timing: { start: 0, end: 20 } })];
  // Five seconds and one sample. The limiter delivers late, so the chunker drops its first
  // `latency` samples and a closing run of silence pushes out the end; the lone last sample tests
  // both.
  const range = { start: 1, end: 6 + 1 / RATE };
  const loud = await mixed(soundProject(clips, { master: { gain: 12, limiter: true } }), {
    decode,
    ...range,
  });
  expect(loud.sizes).toEqual([240_000, 1]);
  // The Set leaves at most 65,536 different 16-bit values; spreading all 240,001 samples as
  // arguments could exceed the engine's limit.
  expect(Math.max(...new Set(loud.samples))).toBe(written(dbToGain(-1)));
  const quiet = soundProject(clips, { master: { gain: 0, limiter: true } });
  const exact = await mixed(quiet, { decode, ...range });
  expect(error(exact.samples, (at) => written((recorded(at + RATE) >> 1) / 32_768))).toBe(0);
  expect((await mixed(quiet, { decode, start: 1, end: 1 + 1 / RATE })).sizes).toEqual([1]);
  // An empty range mixes no chunk, so no size is expected and the limiter's closing silence is not
  // handed out either.
  expect((await mixed(quiet, { decode, start: 1, end: 1 })).sizes).toEqual([]);
});

test('curves, fades, ducking, gains and places go on through every joint', async () => {
  const { decode } = madeDecoder(() => 16_384);
  const sound = {
    volume: 0.9,
    pan: 0.4,
    fadeIn: 1,
    fadeOut: 8,
    volumeKeys: [
      { time: 2, volume: 0.5, bend: 0.4 },
      { time: 7, volume: 1.5, curve: 'smooth' as const },
      { time: 11, volume: 0 },
      { time: 11.5, volume: 0.7 },
    ],
    duck: {
      ...{ amount: -12, attack: 0.3, release: 0.6 },
      ranges: [
        [4.5, 5.2],
        [9, 9.9, -6],
      ] as [number, number, number?][],
    },
  };
  const clip = soundClip('a', sound, { timing: { start: 0.5, end: 15.5 } });
  const tracks = [{ id: 'a', name: 'a', kind: 'audio' as const, gain: -3, pan: -0.7 }];
  const project = soundProject([clip], { tracks });
  // The clip's pan comes first, then the track's. Both inputs carry the same 0.5, so the right
  // output is that value times the sum of its two coefficients.
  const [, , lr, rr] = chainPan(panMatrix(0.4), panMatrix(-0.7));
  const right = (at: number) => {
    // Gains are worked out in clip time, which starts 0.5 s into the timeline; the chunk joints at
    // 5, 10 and 15 s thus fall at 4.5, 9.5 and 14.5 s of the clip.
    const time = at / RATE - 0.5;
    if (time < 0 || time >= 15) return 0;
    return written(0.5 * 0.9 * dbToGain(-3) * clipGain(sound, time, 15) * (lr + rr));
  };
  const { samples } = await mixed(project, { decode, start: 0, end: 16 }, 1);
  expect(error(samples, right)).toBeLessThanOrEqual(1);
  expect(samples[5 * RATE]).not.toBe(samples[6 * RATE]);
});

test('loops start over, and groups cut what lies outside them', async () => {
  // The value rises by one every 10 ms, so each sample tells its source time: 1000 + 100 *
  // seconds.
  const { decode, requests } = madeDecoder((index) => 1000 + Math.floor(index / 480));
  const group = testClip('group', { group: true, timing: { start: 2, end: 6 } });
  const clip = soundClip('a', { start: 1, end: 2.5, loop: true }, { groupId: 'group' });
  const project = soundProject([{ ...clip, timing: { start: 1, end: 9 } }, group]);
  const { samples } = await mixed(project, { decode, start: 0, end: 8, seconds: 3 });
  const at = (seconds: number) => samples[Math.round(seconds * RATE)]!;
  // The period is 1.5 s. At 2 s the clip is 1 s in and reads source second 2, so 1200; at 2.5 s it
  // wraps to source second 1, so 1100. Before 2 s and from 6 s on the group silences it.
  expect([1.99, 2, 2.49, 2.5, 3.99, 4, 5.99, 6].map(at)).toEqual([
    ...[0, 1200, 1249, 1100, 1249, 1100, 1149, 0],
  ]);
  // Requests break at each wrap and at the chunk joint at 3 s; the last chunk, 6 to 8 s, lies
  // outside the group and asks for nothing.
  expect(requests.map(({ start, length }) => [start, length])).toEqual([
    [2, 0.5],
    [1, 0.5],
    [1.5, 1],
    [1, 1.5],
    [1, 0.5],
  ]);
});

test('effects run on over chunks, and their bars count from the clip’s start', async () => {
  const { decode } = madeDecoder(recorded);
  const effect = (id: string, preset: string, start: number, end: number) => ({
    ...{ id, clipId: 'a', start, end, effect: { preset }, enabled: true },
  });
  const effects = [effect('room', 'reverb', 2, 3), effect('press', 'compressor', 2.5, 6)];
  const tracks = [{ id: 'a', name: 'a', effectTracks: [{ id: 'lane', name: 'lane', effects }] }];
  const project = soundProject([soundClip('a', {}, { timing: { start: 1, end: 8 } })], { tracks } as never);
  // 2.56 s are 122,880 samples, 960 whole blocks of 128, so the joints fall on the block borders
  // of the comparison below.
  const { samples } = await mixed(project, { decode, start: 1, end: 8, seconds: 2.56 });
  const fx = createSoundFx({ rate: RATE });
  // The same bars in clip time: the clip starts at 1 s, so 2 to 3 s becomes 1 to 2 s.
  const bars = [
    { type: 'reverb' as const, start: 1, end: 2 },
    { type: 'compressor' as const, start: 1.5, end: 5 },
  ];
  const left = Float32Array.from({ length: 7 * RATE }, (_, at) => recorded(at) / 32_768);
  // A copy, because `process` works in place and a shared buffer would go through the effects as
  // both sides.
  const right = left.slice();
  for (let from = 0; from < left.length; from += 128) {
    const piece = (side: Float32Array) => side.subarray(from, from + 128);
    fx.process(piece(left), piece(right), piece(left).length, fxActiveAt(bars, from / RATE));
  }
  expect(error(samples, (at) => written(left[at]!))).toBe(0);
});

test('a pitch curve that stays at its own pitch changes nothing', async () => {
  const { decode, requests } = madeDecoder(recorded);
  const curve = { pitchKeys: [{ time: 0, pitch: 0 }], loop: true, end: 4 };
  const project = soundProject([soundClip('a', curve, { timing: { start: 0, end: 12 } })]);
  const { samples } = await mixed(project, { decode, start: 0.5, end: 12 });
  // The range starts half a second in, so the 4 s loop starts over after 3.5 s of output.
  expect(
    error(samples, (at) => written(recorded((at + RATE / 2) % (4 * RATE)) / 32_768)),
  ).toBeLessThanOrEqual(1);
  expect(requests.every(({ pitch }) => pitch === 0)).toBe(true);
});

test('ends when it is canceled, with the decoder’s own error where decoding fails', async () => {
  const project = soundProject([soundClip('a')]);
  const stop = new AbortController();
  const decode = vi.fn(async () => {
    // The abort arrives while a decode is under way, and that decode still succeeds; the mix has
    // to notice by itself before it asks for another.
    stop.abort();
    return new Int16Array(2);
  });
  await expect(mixed(project, { decode, signal: stop.signal })).rejects.toMatchObject({
    name: 'AbortError',
    message: '출력을 취소했습니다.',
  });
  expect(decode).toHaveBeenCalledTimes(1);
  const failure = new Error('broken');
  // The very same error object, not a wrapped one.
  await expect(mixed(project, { decode: () => Promise.reject(failure) })).rejects.toBe(failure);
});

test('the page can answer, and cancel, while hours without a sound are mixed', async () => {
  const stop = new AbortController();
  // The timer can fire only if the mix gives way to the event loop; promises that resolve at once
  // would keep it waiting through all ten hours.
  setTimeout(() => stop.abort());
  const silence = measureMixLoudness(soundProject([]), { end: 36_000, rate: 8000, signal: stop.signal });
  await expect(silence).rejects.toMatchObject({ name: 'AbortError' });
});

test('measures the mix before the master stage, and a clip at its full volume', async () => {
  // A 1 kHz sine with a peak of 0.1. Each side has a mean square of 0.005, together 0.01, which
  // reads as −20 LUFS.
  const { decode } = madeDecoder((index) => 3277 * Math.sin((2 * Math.PI * 1000 * index) / RATE));
  const quiet = { volume: 0.1, fadeIn: 3, volumeKeys: [{ time: 0, volume: 0.5 }] };
  const clips = [soundClip('a', quiet, { timing: { start: 5, end: 9 } })];
  const tracks = [
    { id: 'a', name: 'a', kind: 'audio' as const, visible: false, gain: -20 },
    { id: 'b', name: 'b', kind: 'audio' as const, solo: true as const },
  ];
  const project = soundProject(clips, { tracks, master: { gain: -12, limiter: true } });
  // `soloProject` drops the fades, volume keys, track gain and the other track's solo, and sets
  // the volume to 1, so none of them lowers the figure.
  const loudness = await measureClipLoudness(project, project.layers[0]!, { decode });
  expect(loudness.integrated).toBeCloseTo(-20, 1);
  expect(loudness.peak).toBeCloseTo(0.1, 3);
  // The same project as a mix is silent: the clip's track is hidden and another one is solo.
  expect(await measureMixLoudness(project, { decode })).toEqual({ integrated: -Infinity, peak: 0 });
  const alone = soundProject([soundClip('a')], { master: { gain: -12, limiter: true } });
  expect((await measureMixLoudness(alone, { decode, end: 4 })).integrated).toBeCloseTo(-20, 1);
});

test('how loud a member of a cut group is goes by what is heard of it', async () => {
  // The second half of the sound, which the group has cut away, is ten times as loud.
  const { decode } = madeDecoder((index) => (index < 4 * RATE ? 1000 : 10_000) * (index % 100 < 50 ? 1 : -1));
  const group = testClip('group', { group: true, timing: { start: 0, end: 4 } });
  const sound = soundClip('a', { end: 8 }, { groupId: 'group', timing: { start: 0, end: 8 } });
  const project = soundProject([sound, group]);
  const { peak } = await measureClipLoudness(project, project.layers[0]!, { decode });
  // The group stays in the solo project and ends the clip at 4 s. Measured to its own end, the
  // peak would be 10,000 / 32,768, about 0.31 instead of 0.03.
  expect(peak).toBeCloseTo(1000 / 32_768, 4);
});
