/*
 * Checks the pure functions that turn text and options into facts, keys and FFmpeg arguments. No
 * program is started and no file is read: the banners are written out here, and the results are
 * compared with fixed values. A changed key or filter text therefore shows at once.
 */
import { expect, test } from 'vitest';
import { exactFrameRate } from '#core/media/frame-rate.ts';
import { parseMediaProbe } from '#core/media/media-probe.ts';
import { soundFilters } from './local-sound.ts';
import { jobKey } from './media-jobs.ts';

// The phone film says 29.97 fps but 30 tbr, and is expected as 30 and not steady. A rate of 1k tbr
// alone counts as none, so fps is 0. A cover picture is no video. The banner rounds lengths to
// hundredths: 1.33 seconds at 30 pictures a second are 40 pictures, so 40 / 30 is expected.
test.each([
  [
    'a phone film lying on its side',
    `  Duration: 01:02:03.50, start: 0.000000, bitrate: 9 kb/s
  Stream #0:0(und): Video: h264 (High) (avc1 / 0x31637661), yuv420p(tv, bt709), 1920x1080 [SAR 1:1 DAR 16:9], 29.97 fps, 30 tbr
      displaymatrix: rotation of -90.00 degrees
  Stream #0:1(und): Audio: aac (LC) (mp4a / 0x6134706D), 44100 Hz, mono, fltp, 69 kb/s`,
    {
      duration: 3723.5,
      video: {
        codec: 'h264',
        width: 1920,
        height: 1080,
        fps: 30,
        steady: false,
        pixelFormat: 'yuv420p',
        rotation: -90,
        squarePixels: true,
      },
      audio: { codec: 'aac', mono: true },
      alpha: false,
    },
  ],
  [
    'wide pixels and alpha in WebM, without a rate',
    `  Duration: N/A
  Stream #0:0: Video: vp9 (Profile 0), yuv420p(tv), 320x240, SAR 2:1 DAR 8:3, 1k tbr (default)
      alpha_mode      : 1`,
    {
      duration: 0,
      video: { codec: 'vp9', fps: 0, squarePixels: false, pixelShape: 2, width: 320, height: 240 },
      audio: null,
      alpha: true,
    },
  ],
  [
    'a song with a cover',
    `  Duration: 00:00:02.00
  Stream #0:0: Audio: mp3, 44100 Hz, stereo, fltp, 128 kb/s
  Stream #0:1: Video: mjpeg (Baseline), yuvj420p(pc), 600x600, 90k tbr (attached pic)`,
    { duration: 2, video: null, audio: { codec: 'mp3', mono: false }, alpha: false },
  ],
  [
    'a length that ends with a picture',
    `  Duration: 00:00:01.33, start: 0.000000, bitrate: 9 kb/s
  Stream #0:0: Video: h264, yuv420p, 320x180, 30 fps, 30 tbr`,
    { duration: 40 / 30, audio: null },
  ],
  ['no media at all', 'Invalid data found when processing input', { video: null, audio: null }],
])('reads the banner of %s', (_, log, facts) => {
  // Only the members named in a case are compared; the parser may return more.
  expect(parseMediaProbe(log)).toMatchObject(facts);
});

// Banners round to two decimals: 24,000 / 1001 is 23.976 and is shown as 23.98. Rates that are
// exact already must stay as they are.
test('rounded television rates are made exact', () => {
  expect([23.98, 29.97, 59.94, 25, 30, 12.5].map(exactFrameRate)).toEqual([
    24_000 / 1001,
    30_000 / 1001,
    60_000 / 1001,
    25,
    30,
    12.5,
  ]);
});

// The members of the options are hashed in their written order, so reordering them here would
// change the key just as a new value would.
test('a job is known by the content of its file and by its options', () => {
  const abc = 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad';
  const frame = { op: 'frame', display: 2, time: 1.5, width: 128, height: 0, raw: false };
  expect(jobKey(abc, { op: 'probe', display: 2 })).toBe(
    '8f7694d5305687eb78e0e9518fd70bd9d0ff5d6ced2052945f53843d9ea8f03e',
  );
  expect(jobKey(abc, frame)).toBe('84d6d3043c8597c5b6c6c265b9f89e188046e1bd13ed2d1489e8a8ea48e80aec');
});

const plain = { speed: 1, rate: 48_000, pitch: 0, lead: 0 };
// The order of the filters matters: the pitch is changed at a known rate and its length restored
// before the speed is applied, and atrim comes last because it counts seconds of the sound as
// played.
test.each<[Partial<typeof plain>, string]>([
  [
    { speed: 1 },
    'aresample=first_pts=0:min_hard_comp=0.01,aresample=48000,atrim=start=0,asetpts=PTS-STARTPTS',
  ],
  [
    { speed: 3, lead: 0.1875 },
    'aresample=first_pts=0:min_hard_comp=0.01,atempo=2,atempo=1.5,aresample=48000,atrim=start=0.0625,asetpts=PTS-STARTPTS',
  ],
  [
    { speed: 0.25 },
    'aresample=first_pts=0:min_hard_comp=0.01,atempo=0.5,atempo=0.5,aresample=48000,atrim=start=0,asetpts=PTS-STARTPTS',
  ],
  [
    { pitch: 12, speed: 8 },
    'aresample=first_pts=0:min_hard_comp=0.01,aresample=48000,asetrate=96000,aresample=48000,atempo=0.5,atempo=2,atempo=2,atempo=2,aresample=48000,atrim=start=0,asetpts=PTS-STARTPTS',
  ],
])('the sound filters of %j', (change, filters) => {
  expect(soundFilters({ ...plain, ...change }, false)).toBe(filters);
});
