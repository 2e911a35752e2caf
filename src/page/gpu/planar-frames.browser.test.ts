import { expect, test, vi } from 'vitest';
import { runWithFiles } from '#page/media/prores.ts';
import { waitVideo } from '#page/media/video-lifecycle.ts';
import { byteSource, createVideoSequence } from '#page/media/video-sequence.ts';
import { planarPixels } from './color-matrix.ts';
import { createDevice } from './device.ts';
import type { PlanarFrame } from './frame-source.ts';
import { createPlanarFrames } from './planar-frames.ts';
import { clip, frameTester } from './test-frames.ts';

vi.setConfig({ testTimeout: 60_000 });

const tags = (name: string) => [
  '-colorspace',
  name,
  '-color_primaries',
  name,
  '-color_trc',
  name,
  '-color_range',
  'tv',
];

test.each([
  ['a small film without tags', 64, 'smpte170m', []],
  ['a small film of high definition colours', 64, 'bt709', tags('bt709')],
  ['a large film without tags', 720, 'bt709', []],
  ['a large film of standard definition colours', 720, 'smpte170m', tags('smpte170m')],
])('a decoded frame has the colours of a video element: %s', async (_, height, matrix, tagged) => {
  const size = { width: 192, height };
  const args = [
    ...[
      '-f',
      'lavfi',
      '-i',
      `smptebars=s=192x${height}:r=10:d=0.3`,
      '-vf',
      `scale=out_color_matrix=${matrix}`,
    ],
    ...['-c:v', 'libx264', '-crf', '5', '-pix_fmt', 'yuv420p', ...tagged, 'out.mp4'],
  ];
  const { outputs } = await runWithFiles({ args, outputs: ['out.mp4'] });
  const film = new Blob([outputs['out.mp4']!], { type: 'video/mp4' });
  const sequence = (await createVideoSequence(await byteSource({ blob: film })))!;
  const decoded = (await sequence.frameAt(0.1))!;
  expect('planes' in decoded).toBe(true);
  const video = document.createElement('video');
  const action = () => {
    video.src = URL.createObjectURL(film);
    video.currentTime = 0.1;
  };
  await waitVideo(video, 'seeked', { action });

  const { draw, compositor } = frameTester(size);
  const drawn = draw([clip('a', size)], { a: { element: decoded, video: true } });
  const shown = draw([clip('b', size)], { b: { element: video, video: true } });
  const bars = Array.from({ length: 7 }, (_, bar) => bar * 27 + 13);
  const off = bars.flatMap((x) =>
    drawn.at(x, 20).map((value, channel) => Math.abs(value - shown.at(x, 20)[channel]!)),
  );
  expect(Math.max(...off)).toBeLessThan(4);
  expect(drawn.at(bars[5]!, 20)[0]).toBeGreaterThan(180);
  sequence.close();
  compositor.dispose();
});

test.each([
  [{ matrix: 'bt709', fullRange: false } as const, [4, 2]],
  [{ matrix: 'smpte170m', fullRange: true } as const, [5, 3]],
])('the processor makes the same colours as the graphics card: %o', (colorSpace, [width, height]) => {
  const canvas = new OffscreenCanvas(1, 1);
  const gl = canvas.getContext('webgl2')!;
  const [halfWidth, halfHeight] = [Math.ceil(width! / 2), Math.ceil(height! / 2)];
  // Even colour, so that it does not matter how the card blends neighbours.
  const planes = new Uint8Array(width! * height! + halfWidth * halfHeight * 2).fill(90, width! * height!);
  planes.fill(200, width! * height! + halfWidth * halfHeight);
  for (let at = 0; at < width! * height!; at++) planes[at] = 30 + at * 12;
  const frame: PlanarFrame = { width: width!, height: height!, planes, colorSpace };

  vi.spyOn(gl, 'getExtension').mockReturnValue(null);
  const device = createDevice(gl, false);
  const frames = createPlanarFrames(device);
  const texture = device.createTexture();
  frames.upload(frame, texture, true);
  const pixels = new Uint8Array(width! * height! * 4);
  gl.readPixels(0, 0, width!, height!, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
  const computed = planarPixels(frame);
  const off = pixels.map((value, at) => Math.abs(value - computed[at]!));
  expect(Math.max(...off)).toBeLessThanOrEqual(1);
  frames.dispose();
});
