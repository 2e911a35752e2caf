/*
 * Hands FFmpeg banners, written as lists of log lines, to `parseProbe` and compares the flat
 * record it returns. The lines pass through the shared banner parser, then the size is stretched
 * and turned for display, and a length of 0 becomes NaN.
 */
import { expect, test } from 'vitest';
import { parseProbe } from './engine-probe.ts';

/**
 * Spread first in a case, so that keys listed after it win. Length and sound are missing here
 * because each case that spreads it names its own.
 */
const none = { video: null, width: 0, height: 0, fps: 0, hasAlpha: false };

// In the phone film, 1 h 2 min 3.5 s makes 3723.5, one quarter turn swaps 1920x1080 to 1080x1920,
// and the grid of 30 wins over the average of 29.97.
test.each([
  [
    'a film from a phone, turned by its own side data only',
    [
      "Input #0, mov,mp4,m4a,3gp,3g2,mj2, from 'in.mp4':",
      '  Duration: 01:02:03.50, start: 0.000000, bitrate: 17000 kb/s',
      '  Stream #0:0[0x1](und): Video: h264 (High) (avc1 / 0x31637661), yuv420p(tv, bt709), 1920x1080 [SAR 1:1 DAR 16:9], 17000 kb/s, 29.97 fps, 30 tbr, 90k tbn (default)',
      '      Side data:',
      '        displaymatrix: rotation of -90.00 degrees',
      '  Stream #0:1[0x2](und): Audio: aac (LC) (mp4a / 0x6134706D), 48000 Hz, stereo, fltp, 128 kb/s (default)',
    ],
    {
      duration: 3723.5,
      video: { codec: 'h264' },
      width: 1080,
      height: 1920,
      fps: 30,
      audio: expect.any(Object),
      hasAlpha: false,
    },
  ],
  [
    'the turn of a later picture is not that of the film',
    [
      '  Stream #0:0: Video: vp8, yuv420p(progressive), 640x480, SAR 1:1 DAR 4:3, 25 fps, 25 tbr, 1k tbn\n    Metadata:\n      alpha_mode      : 1',
      '  Stream #0:1: Video: mjpeg, 100x50\n        displaymatrix: rotation of 90.00 degrees',
    ],
    {
      ...none,
      duration: Number.NaN,
      video: { codec: 'vp8' },
      width: 640,
      height: 480,
      fps: 25,
      audio: null,
      hasAlpha: true,
    },
  ],
  [
    'transparent ProRes',
    [
      '  Stream #0:0: Video: prores (4444) (ap4h / 0x68347061), yuva444p12le(bt709, progressive), 64x36, 30 fps, 30 tbr, 15360 tbn (default)',
    ],
    {
      ...none,
      duration: Number.NaN,
      video: { codec: 'prores' },
      width: 64,
      height: 36,
      fps: 30,
      audio: null,
      hasAlpha: true,
    },
  ],
  [
    'sound without a known length',
    ['  Duration: N/A, bitrate: N/A', '  Stream #0:0: Audio: opus, 48000 Hz'],
    { ...none, duration: Number.NaN, audio: expect.any(Object) },
  ],
  [
    'no media',
    ['in.mp4: Invalid data found when processing input'],
    { ...none, duration: Number.NaN, audio: null },
  ],
])('%s', (_, log, expected) => {
  // Fields that a case doesn't name, such as `late`, go unchecked, and NaN counts as equal to NaN.
  expect(parseProbe(log)).toMatchObject(expected);
});
