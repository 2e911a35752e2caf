/*
 * Feeds whole FFmpeg banners to `parseMediaProbe` and compares the facts it reads: length,
 * picture, sound, alpha and a late start. The last test takes a parsed picture on to
 * `copiedLength`, which needs its rate to round the length of a copy to whole frames.
 */
import { expect, test } from 'vitest';
import { copiedLength, parseMediaProbe } from './media-probe.ts';

// A length of 1.33 s at 30 fps is 39.9 frames; the nearest whole count, 40, gives 1.3333 s, which
// is within 0.0051 s and so replaces it. Tracks are counted among the sound streams alone, from 0,
// so stream 0:2 is track 1 in the Korean film. There the missing "(default)" rules out the first
// track, while for headphones the unreadable codec does, though that track is marked as default.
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
  [
    'a description that tells of another film',
    `Input #0, mov,mp4,m4a,3gp,3g2,mj2, from 'Duration: 00:00:09.mp4':
  Metadata:
    title           : Duration: 00:03:25
    comment         : Stream #0:0: Video: vp9, yuva420p, 10x10, 5 fps
                    : Stream #0:1: Audio: ac3, 48000 Hz, 5.1
  Duration: 00:00:02.00, start: 0.000000, bitrate: 9 kb/s
  Stream #0:0: Video: h264, yuv420p, 320x180, 30 fps, 30 tbr`,
    { duration: 2, video: { codec: 'h264', width: 320, fps: 30 }, audio: null, alpha: false },
  ],
  [
    'a camera whose first picture comes a little late',
    `Input #0, mov,mp4,m4a,3gp,3g2,mj2, from 'film.mp4':
  Duration: 00:00:02.00, start: 0.083333, bitrate: 9 kb/s
  Stream #0:0: Video: h264, yuv420p, 320x180, 24 fps, 24 tbr`,
    { duration: 2, late: 0.083333 },
  ],
  [
    'a voice as FFmpeg 6.1 tells of it',
    `Input #0, wav, from 'voice.wav':
  Stream #0:0: Audio: pcm_s16le ([1][0][0][0] / 0x0001), 48000 Hz, 1 channels, s16, 768 kb/s`,
    { audio: { codec: 'pcm_s16le', mono: true, track: 0, plays: true } },
  ],
  [
    'a film whose first language is switched off',
    `Input #0, mov,mp4,m4a,3gp,3g2,mj2, from 'film.mp4':
  Stream #0:1[0x2](jpn): Audio: aac (LC) (mp4a / 0x6134706D), 48000 Hz, stereo, fltp, 69 kb/s
  Stream #0:2[0x3](kor): Audio: ac3 (ac-3 / 0x332D6361), 48000 Hz, 5.1(side), fltp, 341 kb/s (default)`,
    { audio: { codec: 'ac3', mono: false, track: 1, plays: false } },
  ],
  [
    'a phone film with a sound for headphones that nothing reads',
    `Input #0, mov,mp4,m4a,3gp,3g2,mj2, from 'film.mov':
  Stream #0:1[0x2](und): Audio: none (apac / 0x63617061), 48000 Hz, 4 channels, 384 kb/s (default)
  Stream #0:2[0x3](und): Audio: aac (LC) (mp4a / 0x6134706D), 48000 Hz, stereo, fltp, 69 kb/s (default)`,
    { audio: { codec: 'aac', track: 1, plays: true } },
  ],
  ['no media at all', 'Invalid data found when processing input', { video: null, audio: null }],
])('reads the banner of %s', (_, log, facts) => {
  // Matches only the fields a case names, in nested objects too, so each case can stay with what
  // it is about.
  expect(parseMediaProbe(log)).toMatchObject(facts);
});

test('a copy tells how long a film is that begins late, in whole pictures', () => {
  // This banner has no length; only the picture's rate of 24 fps is used below.
  const { video } = parseMediaProbe('  Stream #0:0: Video: vp9, yuv420p, 320x180, 24 fps, 24 tbr');
  // The copy says 48 / 24.01 = 1.9992 s. At 24 fps that is 47.98 frames, so 48 frames and exactly
  // 2 s come back. The 4.01 s of the file, which count the late start, are dropped.
  expect(copiedLength({ duration: 4.01, late: 2, video }, 48 / 24.01)).toBe(2);
  // Without a late start, a difference of 0.05 s is below `ROUNDED_OFF`, so the file's own 2 s
  // stand. Rounding the copy instead would leave 1.95, as the nearest frame is too far away.
  expect(copiedLength({ duration: 2, video }, 1.95)).toBe(2);
});
