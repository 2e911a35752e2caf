/*
 * Decodes generated sounds through the page's real FFmpeg and compares level, pitch, length and
 * joints with what was put in. The helpers turn samples into registered media files, from which
 * clips are made for decodeAudioRange. The desktop case replaces the service by a mock and checks
 * only what is asked of it and how its answer is judged. At the end the project's own loudness
 * meter is held against FFmpeg's.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { forgetMedia, mediaBlob, registerLocalMedia, registerMedia } from '#core/media/media-store.ts';
import type { LocalAdapter } from '#core/media/types.ts';
import { createLoudnessMeter } from '#core/sound/loudness.ts';
import { largest, noise, sine } from '#core/sound/testing/signals.ts';
import { runWithFiles } from '../media/engine.ts';
import { coverFile } from '../media/kept-files.ts';
import { decodeAudioRange, type SoundClip } from './audio-decoder.ts';
import { mixAudioChunks } from './export-mix.ts';
import { soundClip, soundProject } from './testing/made-sound.ts';

afterAll(() => forgetMedia([]));

const RATE = 48_000;
type Samples = Float32Array;

/** Raw samples of one or two sides, from −1 to 1, as FFmpeg reads them. */
function raw(...sides: Samples[]): { data: Blob; input: string[] } {
  // Interleaves the sides: with two of them, sample 3 of the left goes to index 6 and that of the
  // right to 7. Raw samples have no header, so the input arguments must tell FFmpeg format, rate
  // and sides.
  const pcm = new Float32Array(sides[0]!.length * sides.length);
  for (const [side, samples] of sides.entries()) {
    for (let i = 0; i < samples.length; i++) pcm[i * sides.length + side] = samples[i]!;
  }
  return { data: new Blob([pcm]), input: ['-f', 'f32le', '-ar', String(RATE), '-ac', String(sides.length)] };
}

async function soundFile(name: string, type: string, ...sides: Samples[]): Promise<string> {
  const { data, input } = raw(...sides);
  // FFmpeg picks the container by the ending of the name, so name and type have to agree. WAV
  // holds plain samples and takes no bit rate.
  const args = [...input, '-i', 'in.raw', ...(type === 'audio/wav' ? [] : ['-b:a', '192k']), name];
  const { outputs, log } = await runWithFiles({ files: [{ name: 'in.raw', data }], args, outputs: [name] });
  if (!outputs[name]) throw new Error(log.slice(-3).join('\n'));
  return registerMedia(new Blob([outputs[name]], { type }));
}

const clip = (src: string, video = {}) => ({ ...soundClip('a', { duration: 12, ...video }), src });
const plain = { start: 0, length: 1, speed: 1, rate: RATE };

test('a mono sound is as loud as the page plays it', async () => {
  const src = await soundFile('mono.wav', 'audio/wav', sine(440, 2 * RATE, 0.5));
  const samples = await decodeAudioRange(clip(src), { ...plain, start: 0.5 });
  expect(samples).toHaveLength(2 * RATE);
  // decodeInPage always asks for two sides and then corrects the level of a mono file, so the 0.5
  // of the file must come back unchanged. Indexes 1000 and 1001 are the left and right of the same
  // moment.
  expect(Math.max(...samples) / 32_768).toBeCloseTo(0.5, 3);
  expect(samples[1001]).toBe(samples[1000]);
});

test('the film has the sound of a clip’s own file, and that of its copy once only this is left', async () => {
  // The peak tells which file was decoded: 0.5 is the clip's own, 0.2 the copy. The copy is
  // compressed with loss, hence the wider tolerance below.
  const level = async (made: SoundClip) => Math.max(...(await decodeAudioRange(made, plain))) / 32_768;
  const src = await soundFile('copy.m4a', 'audio/mp4', sine(440, 2 * RATE, 0.2));
  const originalSrc = await soundFile('own.wav', 'audio/wav', sine(440, 2 * RATE, 0.5));
  expect(await level({ ...clip(src), originalSrc })).toBeCloseTo(0.5, 3);
  // The own file can't be decoded here, so decodeAudioRangeRaw catches the error and decodes src
  // instead.
  expect(await level({ ...clip(src), originalSrc: registerMedia(new Blob(['?'])) })).toBeCloseTo(0.2, 1);
  // The covering file is silent. A level of 0.2 therefore shows that neither it nor the own file
  // was decoded, but the copy.
  coverFile(originalSrc, mediaBlob(await soundFile('silence.m4a', 'audio/mp4', new Float32Array(RATE)))!);
  expect(await level({ ...clip(src), originalSrc })).toBeCloseTo(0.2, 1);
});

test('speed and pitch change by themselves', async () => {
  const src = await soundFile('tone.wav', 'audio/wav', sine(440, 4 * RATE, 0.5), sine(440, 4 * RATE, 0.5));
  const crossings = async (request: object, video = {}) => {
    const samples = await decodeAudioRange(clip(src, video), { ...plain, start: 0.5, ...request });
    let count = 0;
    // Counts where the left side rises through zero, once in each period of a tone. Dividing by
    // the stereo length and multiplying by twice the rate gives Hz: 440 crossings in one second
    // are 440.
    for (let i = 2; i < samples.length; i += 2) if (samples[i - 2]! < 0 && samples[i]! >= 0) count++;
    return (count / samples.length) * 2 * RATE;
  };
  // Speed 2 reads the source from 0.5 to 2.5 s for one second of output, and the tone must stay at
  // 440 Hz. Twelve semitones double it to 880.
  expect(Math.abs((await crossings({ speed: 2 })) - 440)).toBeLessThan(5);
  expect(Math.abs((await crossings({}, { pitch: 12 })) - 880)).toBeLessThan(8);
  // A pitch of 0 in the request still counts as given, and wins over the clip's 12.
  expect(Math.abs((await crossings({ pitch: 0 }, { pitch: 12 })) - 440)).toBeLessThan(3);
});

test.each(['audio/wav', 'audio/mpeg', 'audio/mp4'])(
  '%s goes on through the joints of a mix',
  async (type) => {
    // Tones, since an AAC decoder makes up the noise in a sound anew each time.
    const beat = sine(330, 6000, 0.7).map((value, at) => value * Math.exp(-at / 1200));
    // A beat every eighth of a second, faded to under 1% when the next begins. A stretch that is
    // decoded a little early or late misses these loud beginnings and shows up as a large
    // difference.
    const music = Float32Array.from({ length: 12 * RATE }, (_, i) => beat[i % 6000] ?? 0);
    const names: Record<string, string> = {
      'audio/wav': 'a.wav',
      'audio/mpeg': 'a.mp3',
      'audio/mp4': 'a.m4a',
    };
    const src = await soundFile(names[type]!, type, music, music);
    const project = soundProject([{ ...clip(src), timing: { start: 0, end: 11 } }]);
    // One decoding without joints is the measure for the mix, which decodes the same 11 seconds in
    // stretches.
    const whole = await decodeAudioRange(clip(src), { ...plain, length: 11 });
    let at = 0;
    let worst = 0;
    for await (const { pcm } of mixAudioChunks(project, { end: 11 })) {
      // The position runs on through all chunks, so a lost or doubled sample at a joint shifts
      // everything after it, and also fails the count below.
      for (const sample of pcm) worst = Math.max(worst, Math.abs(sample - whole[at++]!));
    }
    expect(at).toBe(2 * 11 * RATE);
    // Decoders that start in the middle of a file round otherwise at first.
    expect(worst).toBeLessThan(type === 'audio/mp4' ? 1500 : 3);
  },
);

test('a clip that goes on after its sound is silent there', async () => {
  const src = await soundFile('short.wav', 'audio/wav', sine(440, RATE, 0.5), sine(440, RATE, 0.5));
  // The file lasts one second, though the clip is made with a duration of 12. An empty answer
  // would be an error, but the beginning of the file can be decoded, so it means silence.
  expect(await decodeAudioRange(clip(src), { ...plain, start: 5 })).toHaveLength(0);
});

test('a failure names the clip, the file and the stretch', async () => {
  const src = registerMedia(new Blob(['no sound at all'], { type: 'audio/mpeg' }));
  // At speed 2 one second of output takes two of the source, so the message names 2.000 to 4.000
  // s. The diagnostic keeps the request's own length of 1.
  const failing = decodeAudioRange({ ...clip(src), name: 'Song' }, { ...plain, start: 2, speed: 2 });
  await expect(failing).rejects.toMatchObject({
    code: 'AUDIO_DECODE_FAILED',
    message: expect.stringMatching(/^Song \(#a\) · blob:.* · source 2\.000–4\.000s: Song: /),
    diagnostic: { asset: src, clipId: 'a', start: 2, length: 1, speed: 2 },
  });
});

test('on the desktop the service decodes the file itself', async () => {
  const src = 'http://localhost/media/song.mp3';
  const audio = vi.fn(async () => new Int16Array([1, 2, 3, 4]).buffer);
  registerLocalMedia(src, { path: 'media/song.mp3', audio } as unknown as LocalAdapter);
  // The service is found through originalSrc, although src holds a data address.
  const streamed = { ...clip('data:audio/mpeg;base64,', { start: 1, pitch: 2 }), originalSrc: src };
  const request = { ...plain, start: 1.1, speed: 1.7 };
  expect([...(await decodeAudioRange(streamed, request))]).toEqual([1, 2, 3, 4]);
  // The lead is at most 0.15 s, but never reaches back before the clip's start: 1.1 − 1 leaves
  // 0.1, which is matched loosely because of rounding. The pitch comes from the clip, as the
  // request has none.
  expect(audio).toHaveBeenCalledWith({ ...request, pitch: 2, lead: expect.closeTo(0.1) });
  // A single sample can't be a left and right pair, so the answer is refused. The message then
  // names the service's path, not the address.
  audio.mockResolvedValue(new Int16Array([1]).buffer);
  await expect(decodeAudioRange(streamed, request)).rejects.toThrow(
    /^a \(#a\) · media\/song\.mp3 · .*Invalid or empty decoded PCM$/,
  );
});

/** A passage that gets louder and quieter, as music and speech do. */
const dynamic = (samples: Samples) =>
  samples.map((value, i) => value * (0.1 + 0.9 * Math.sin((Math.PI * i) / (3 * RATE)) ** 2));

// Integrated loudness leaves out passages that are much quieter than the rest, so steady tones
// alone would not test that part of the meter.
test.each<[string, Samples, Samples]>([
  ['a tone on one side', sine(997, 8 * RATE, 0.5), new Float32Array(8 * RATE)],
  ['noise with quiet passages', dynamic(noise(12 * RATE, 0.8, 1)), dynamic(noise(12 * RATE, 0.4, 2))],
  [
    'low tones with pauses',
    dynamic(sine(70, 12 * RATE, 0.9)),
    sine(300, 12 * RATE, 0.3).map((value, i) => (i % (4 * RATE) < 2 * RATE ? value : 0)),
  ],
])('loudness agrees with FFmpeg’s own meter: %s', async (_, left, right) => {
  const meter = createLoudnessMeter({ rate: RATE });
  meter.push(left, right);
  const { data, input } = raw(left, right);
  const { log } = await runWithFiles({
    files: [{ name: 'in.raw', data }],
    args: ['-hide_banner', ...input, '-i', 'in.raw', '-af', 'ebur128=peak=sample', '-f', 'null', '-'],
  });
  // The filter also logs values while it measures, so only what follows the summary's heading is
  // read.
  const summary = log.join('\n').split('Summary:')[1]!;
  const value = (name: string) => Number(new RegExp(`${name}: +(-?[\\d.]+)`).exec(summary)![1]);
  expect(Math.abs(meter.integrated - value('I'))).toBeLessThanOrEqual(0.1);
  // The meter's peak is a factor and FFmpeg's is in decibels: 0.5 becomes about −6.02, printed as
  // −6.0. The rounding to one decimal is why 0.1 is allowed.
  expect(Math.abs(20 * Math.log10(meter.peak) - value('Peak'))).toBeLessThanOrEqual(0.1);
  expect(meter.peak).toBe(Math.max(largest(left), largest(right)));
});
