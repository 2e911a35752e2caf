/** Sound of every kind of recorder is as loud in the film as in the preview, channel by channel. */
import { afterAll, expect, test } from 'vitest';
import { forgetMedia } from '#core/media/media-store.ts';
import type { Layer } from '#core/records/project.ts';
import { runWithFiles } from '../media/engine.ts';
import { importMedia } from '../media/import-media.ts';
import { mediaUrl } from '../media/media-url.ts';
import { decodeAudioRange } from './audio-decoder.ts';
import { createPreviewMixer } from './preview-mixer.ts';

afterAll(() => forgetMedia([]));

const RATE = 48_000;
/** Each channel has a tone of its own, in hertz. */
const TONES = [400, 500, 600, 700, 800, 900, 1000, 1100];
/**
 * The keys are also the layout names handed to ffmpeg, so each must be one it knows, with this
 * number of channels.
 */
const COUNTS = { mono: 1, stereo: 2, quad: 4, '5.1': 6, '7.1': 8 };

/**
 * `first` picks where in TONES the channels begin: mono from 6 carries 1000 Hz, a tone that 5.1
 * from 0, with 400 to 900 Hz, does not contain.
 */
const tones = (layout: keyof typeof COUNTS, first = 0) => {
  const channels = TONES.slice(first, first + COUNTS[layout]).map((hertz) => `0.15*sin(${hertz}*2*PI*t)`);
  return ['-f', 'lavfi', '-i', `aevalsrc='${channels.join('|')}':c=${layout}:s=${RATE}:d=3`];
};
const pictures = ['-f', 'lavfi', '-i', 'color=red:s=64x36:r=30:d=3'];
const film = ['-pix_fmt', 'yuv420p', '-b:a', '400k'];

async function make(name: string, type: string, ...args: string[]): Promise<File> {
  const { outputs, log } = await runWithFiles({ args: [...args, name], outputs: [name] });
  // The end of the engine's log becomes the failure message when no file came out.
  expect(outputs[name], log.slice(-3).join()).toBeDefined();
  return new File([outputs[name]!], name, { type });
}

/** Decibels under full scale of each tone, on both sides. */
function levels(sides: readonly Float32Array[], rate: number): number[] {
  // Gives sixteen values: the eight tones of the left side, then those of the right.
  return sides.flatMap((samples) =>
    TONES.map((hertz) => {
      let [sine, cosine] = [0, 0];
      for (const [at, sample] of samples.entries()) {
        // A Hann window fades both ends of the stretch, so that a tone which does not fit a whole
        // number of times hardly leaks into its neighbours 100 Hz away. Its weights average 1, so
        // a sine of 0.15 still reads as 0.15, about −16.5 dB.
        const weighed = sample * (1 - Math.cos((2 * Math.PI * at) / samples.length));
        const angle = (at * hertz * 2 * Math.PI) / rate;
        // Sine and cosine sums together make the result independent of the phase, which differs
        // between the preview and the decoded file.
        sine += weighed * Math.sin(angle);
        cosine += weighed * Math.cos(angle);
      }
      // Below the floor nobody hears the difference.
      return Math.max(-50, 20 * Math.log10((2 * Math.hypot(sine, cosine)) / samples.length));
    }),
  );
}

/** What the preview sends to the speakers while it plays a source over and over. */
function listen(src: string, withProcessor: boolean) {
  const context = new AudioContext({ sampleRate: RATE });
  const speakers = context.createGain();
  const splitter = context.createChannelSplitter(2);
  speakers.connect(splitter);
  // An analyser mixes its input down to one channel, so each side needs its own behind the
  // splitter. 16,384 samples are about a third of a second.
  const ears = [0, 1].map((side) => {
    const ear = context.createAnalyser();
    ear.fftSize = 16_384;
    splitter.connect(ear, side);
    return ear;
  });
  // Shadows the context's own output, so what the mixer sends to its destination lands in
  // `speakers`. It has to be in place before the mixer gets the context.
  Object.defineProperty(context, 'destination', { value: speakers });
  const mixer = createPreviewMixer({ createContext: () => context });
  const element = Object.assign(document.createElement('video'), { src: mediaUrl(src), loop: true });
  mixer.attach('clip', element, 'track');
  mixer.setMaster({ limiter: false });
  mixer.setGain('clip', 1);
  // Moves nothing, but what is heard passes through it.
  if (withProcessor) mixer.setPitch('clip', 0);
  void element.play();
  return {
    isReady: () => mixer.metering,
    levels: () =>
      levels(
        ears.map((ear) => {
          const samples = new Float32Array(ear.fftSize);
          ear.getFloatTimeDomainData(samples);
          return samples;
        }),
        RATE,
      ),
    stop() {
      element.pause();
      mixer.dispose();
    },
  };
}

test.each<[string, () => Promise<File>]>([
  ['mono WAV', () => make('mono.wav', 'audio/wav', ...tones('mono'))],
  ['stereo MP3', () => make('stereo.mp3', 'audio/mpeg', ...tones('stereo'))],
  ['5.1 WAV', () => make('surround.wav', 'audio/wav', ...tones('5.1'))],
  ['quadraphonic WAV', () => make('quad.wav', 'audio/wav', ...tones('quad'))],
  ['a film with 5.1', () => make('surround.mp4', 'video/mp4', ...pictures, ...tones('5.1'), ...film)],
  ['a film with 7.1', () => make('wide.mp4', 'video/mp4', ...pictures, ...tones('7.1'), ...film)],
  [
    'a film with sound that browsers leave out',
    () => make('alac.mp4', 'video/mp4', ...pictures, ...tones('quad'), ...film, '-c:a', 'alac'),
  ],
  [
    'a film in two languages, the second in 5.1',
    () => {
      // Without explicit maps ffmpeg would keep a single audio stream, and the file would have one
      // language only.
      const map = ['-map', '0', '-map', '1', '-map', '2'];
      return make('two.mp4', 'video/mp4', ...pictures, ...tones('mono', 6), ...tones('5.1'), ...map, ...film);
    },
  ],
  [
    'a film whose first language is switched off',
    () => {
      // Input 1, the 5.1 sound, loses its default flag and input 2, the mono sound, gets it. Their
      // tones differ, so a preview and an export that pick different streams cannot agree.
      const map = [
        '-map',
        '0',
        '-map',
        '1',
        '-map',
        '2',
        '-disposition:a:0',
        '0',
        '-disposition:a:1',
        'default',
      ];
      return make('off.mp4', 'video/mp4', ...pictures, ...tones('5.1'), ...tones('mono', 6), ...map, ...film);
    },
  ],
])('%s is as loud in the film as in the preview', async (_, record) => {
  const { src, video } = await importMedia(await record());
  const clip = { id: 'clip', name: 'clip', src, video } as Layer;
  // Half a second from the middle of the three, away from both ends of the file.
  const samples = await decodeAudioRange(clip, { start: 1, length: 0.5, speed: 1, rate: RATE });
  const side = (first: number) =>
    Float32Array.from({ length: samples.length / 2 }, (_, at) => samples[2 * at + first]! / 32_768);
  const exported = levels([side(0), side(1)], RATE);
  // Two silent results would agree perfectly at the −50 dB floor, so at least one tone must be
  // clearly there.
  expect(Math.max(...exported)).toBeGreaterThan(-25);

  for (const withProcessor of [false, true]) {
    const preview = listen(src, withProcessor);
    await expect.poll(preview.isReady).toBe(true);
    // The worst of the sixteen differences, read anew at each poll: the analysers still hold
    // silence from before playback at first.
    const furthest = () => {
      const heard = preview.levels();
      return Math.max(...exported.map((level, at) => Math.abs(level - heard[at]!)));
    };
    await expect.poll(furthest).toBeLessThan(0.5);
    preview.stop();
  }
});
