/*
 * Checks the sound twice over: the filter text alone, and then real conversions. Each of those
 * tests has the ffmpeg program write a short file of known tones into one temporary folder, asks
 * createLocalMedia for a stretch of it, and measures the 16-bit samples that come back. The folder
 * and the cache inside it are shared, so the tests use different file names. An ffmpeg that can be
 * started by name must be installed.
 */
import { execFile } from 'node:child_process';
import { mkdtempSync, readFileSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterAll, expect, test } from 'vitest';
import { toneAt } from '../../../tests/support/tone.ts';
import { resolveProjectPath } from '../service/project-paths.ts';
import { createLocalMedia } from './local-media.ts';
import { soundFilters } from './local-sound.ts';

const plain = { speed: 1, rate: 48_000, pitch: 0, lead: 0 };
test.each<[Partial<typeof plain>, string]>([
  [
    { speed: 1 },
    'aresample=first_pts=0:min_hard_comp=0.02,aresample=48000,atrim=start=0,asetpts=PTS-STARTPTS,aformat=sample_fmts=fltp:channel_layouts=stereo|mono',
  ],
  [
    { speed: 3, lead: 0.1875 },
    'aresample=first_pts=0:min_hard_comp=0.02,atempo=2,atempo=1.5,aresample=48000,atrim=start=0.0625,asetpts=PTS-STARTPTS,aformat=sample_fmts=fltp:channel_layouts=stereo|mono',
  ],
  [
    { speed: 0.25 },
    'aresample=first_pts=0:min_hard_comp=0.02,atempo=0.5,atempo=0.5,aresample=48000,atrim=start=0,asetpts=PTS-STARTPTS,aformat=sample_fmts=fltp:channel_layouts=stereo|mono',
  ],
  [
    { pitch: 12, speed: 8 },
    'aresample=first_pts=0:min_hard_comp=0.02,aresample=48000,asetrate=96000,aresample=48000,atempo=0.5,atempo=2,atempo=2,atempo=2,aresample=48000,atrim=start=0,asetpts=PTS-STARTPTS,aformat=sample_fmts=fltp:channel_layouts=stereo|mono',
  ],
])('the sound filters of %j', (change, filters) => {
  expect(soundFilters({ ...plain, ...change }, false)).toBe(filters);
});

const root = realpathSync(mkdtempSync(join(tmpdir(), 'levels-')));
afterAll(() => rmSync(root, { recursive: true }));

/** Channels with a tone each at -12 decibels, from a first one on, 100 hertz apart. */
const tones = (layout: string, count: number, first: number) => {
  // An amplitude of 0.25119 is 10 ^ (-12 / 20). Six channels from 400 hertz on give 400 to 900, so
  // a tone's frequency tells which channel it came from: 600 is the middle, 700 the low effects
  // and 800 the back left.
  const channels = Array.from({ length: count }, (_, at) => `0.25119*sin(${first + at * 100}*2*PI*t)`);
  return ['-f', 'lavfi', '-i', `aevalsrc='${channels.join('|')}':c=${layout}:s=48000:d=2`];
};
const [surround, voice] = [tones('5.1', 6, 400), tones('mono', 1, 1000)];
const film = ['-f', 'lavfi', '-i', 'color=red:s=64x36:r=30:d=2', '-pix_fmt', 'yuv420p', '-b:a', '400k'];
/**
 * Without these, FFmpeg would keep only one of the two sound tracks. The order puts the voice
 * first and the surround sound second.
 */
const both = ['-map', '0', '-map', '1', '-map', '2'];

/** As the Web Audio API mixes six channels to two: the middle and the back 3 decibels lower, without the low effects. */
const MIXED = { 400: -12, 600: -15, 700: -99, 800: -15 };

// A level of -99 marks a tone that must not be heard. In the last case the default mark moves to
// the second track, so the surround tones are expected and the voice at 1000 hertz is not.
test.each<[string, string[], Record<number, number>]>([
  ['surround.wav', surround, MIXED],
  ['surround.mp4', [...surround, ...film], MIXED],
  ['mono.wav', voice, { 1000: -12 }],
  ['two-languages.mp4', [...voice, ...surround, ...film, ...both], { 1000: -12, 600: -99 }],
  [
    'first-off.mp4',
    [...voice, ...surround, ...film, ...both, '-disposition:a:0', '0', '-disposition:a:1', 'default'],
    { ...MIXED, 1000: -99 },
  ],
])('%s is as loud as browsers play it', async (name, args, expected) => {
  await promisify(execFile)('ffmpeg', ['-v', 'error', '-y', ...args, join(root, name)]);
  const media = createLocalMedia({ root, inside: resolveProjectPath, cache: join(root, 'cache') });
  const bytes = readFileSync(await media.audio(name, { start: 0.5, length: 1 }));
  // The copy gives the bytes a buffer of their own that starts at 0; a Buffer may be a view into a
  // larger one.
  const samples = new Int16Array(new Uint8Array(bytes).buffer);
  for (const [hertz, level] of Object.entries(expected)) {
    const found = toneAt(samples, 0.2, Number(hertz));
    if (level === -99) expect(found).toBeLessThan(-50);
    else expect(Math.abs(found - level)).toBeLessThan(0.5);
  }
  // Speech and silence are found by the peaks, which must not be those of a softer mix.
  const { values } = (await media.waveform(name, 16))!;
  // A tone at -12 decibels peaks near 0.25 on the scale of 0 to 1.
  expect(Math.max(...values)).toBeGreaterThan(0.2);
});

test('the beats of an Ogg file come out whole', async () => {
  const ffmpeg = (...args: string[]) => promisify(execFile)('ffmpeg', ['-v', 'error', '-y', ...args]);
  const [file, plain] = [join(root, 'beats.ogg'), join(root, 'beats.pcm')];
  // A beat starts every 0.4 seconds and has faded to e ^ -8 of its strength before the next. The
  // comma is escaped because a bare one would end the filter.
  const beats = 'aevalsrc=0.5*sin(2000*PI*t)*exp(-20*mod(t\\,0.4)):s=44100:d=3';
  await ffmpeg('-f', 'lavfi', '-i', beats, '-ac', '2', '-c:a', 'libvorbis', file);
  // The same file decoded in one go is the measure for what the media service returns.
  await ffmpeg('-i', file, '-ar', '48000', '-f', 's16le', plain);
  const media = createLocalMedia({ root, inside: resolveProjectPath, cache: join(root, 'cache') });
  const [heard, wanted] = [await media.audio('beats.ogg', { start: 0, length: 3 }), plain].map((path) => {
    return new Int16Array(new Uint8Array(readFileSync(path!)).buffer);
  });
  const apart = heard!.map((sample, at) => Math.abs(sample - wanted![at]!));
  // Three seconds of stereo are 288,000 samples, too many to spread into Math.max as arguments.
  // The limit of 100 is about 0.3 percent of full scale.
  expect(apart.reduce((most, one) => Math.max(most, one), 0)).toBeLessThan(100);
});

test('a film whose sound begins a little before its pictures is heard from its first moment', async () => {
  const args = [...voice, ...film, '-c:a', 'libopus', '-b:a', '128k', join(root, 'early.webm')];
  await promisify(execFile)('ffmpeg', ['-v', 'error', '-y', ...args]);
  const media = createLocalMedia({ root, inside: resolveProjectPath, cache: join(root, 'cache') });
  const bytes = readFileSync(await media.audio('early.webm', { start: 0, length: 0.1 }));
  const samples = new Int16Array(new Uint8Array(bytes).buffer);
  // Left and right samples alternate, so half the index is the moment in samples: 3 milliseconds
  // are 144 of them. The tone peaks near 8231 and passes 4000 within its first tenth of a
  // millisecond.
  expect(samples.findIndex((sample) => sample > 4000) / 2 / 48_000).toBeLessThan(0.003);
});

test('a part of an MP3 is heard from where it was cut', async () => {
  await promisify(execFile)('ffmpeg', ['-v', 'error', '-y', ...voice, '-b:a', '64k', join(root, 'cut.mp3')]);
  const media = createLocalMedia({ root, inside: resolveProjectPath, cache: join(root, 'cache') });
  const bytes = readFileSync(await media.audio('cut.mp3', { start: 1.2, length: 0.1 }));
  const samples = new Int16Array(new Uint8Array(bytes).buffer);
  // An MP3 frame at 48,000 hertz lasts 24 milliseconds, so one lost at the cut would exceed this
  // limit.
  expect(samples.findIndex((sample) => sample > 4000) / 2 / 48_000).toBeLessThan(0.003);
});
