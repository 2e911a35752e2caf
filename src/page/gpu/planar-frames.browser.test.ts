import { expect, test, vi } from 'vitest';
import { runWithFiles } from '#page/media/prores.ts';
import { waitVideo } from '#page/media/video-lifecycle.ts';
import { byteSource, createVideoSequence } from '#page/media/video-sequence.ts';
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
