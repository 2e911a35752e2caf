/*
 * Checks that frames drawn from a decoder's planes look like the same frames from other sources.
 * Real films are encoded, decoded and compared with a video element; made-up stripes are compared
 * with plain pixels under many looks and at several sizes. The stripes come in both forms from one
 * formula, so a difference comes from the drawing. Testers stay alive across draws, which also
 * brings out what is left over from an earlier frame.
 */
import { expect, test } from 'vitest';
import type { SceneLayer } from '#core/frame/types.ts';
import { runWithFiles } from '../media/engine.ts';
import { waitVideo } from '../media/video-lifecycle.ts';
import { byteSource, createVideoSequence } from '../media/video-sequence.ts';
import type { PlanarFrame } from './frame-source.ts';
import { clip, frameTester, picture, solid } from './test-frames.ts';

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

// The matrix is the one the film is encoded with. Without tags the height alone has to tell it,
// and the tagged rows contradict what their height would suggest.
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
  // Otherwise a frame without planes could pass without the planar shader having run.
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
  // The points 13, 40, 67 and so on up to 175 each lie inside another of the seven bars, away from
  // the borders where halved colour planes mix.
  const bars = Array.from({ length: 7 }, (_, bar) => bar * 27 + 13);
  const off = bars.flatMap((x) =>
    drawn.at(x, 20).map((value, channel) => Math.abs(value - shown.at(x, 20)[channel]!)),
  );
  expect(Math.max(...off)).toBeLessThan(4);
  // Two black frames would agree as well. The sixth bar is red, so its first channel has to be
  // strong.
  expect(drawn.at(bars[5]!, 20)[0]).toBeGreaterThan(180);
  sequence.close();
  compositor.dispose();
});

/** A frame of grey stripes, as planes and as plain pixels. */
function stripes(side: number, shift: number) {
  const size = { width: side, height: side };
  // Six greys from 0 to 255 in steps of 51: with no shift, x = 1 and y = 2 give 5 * 51 = 255.
  // Another shift moves the stripes, so a stale frame shows.
  const greyAt = (x: number, y: number) => ((x + 2 * y + shift) % 6) * 51;
  // Brightness comes first, then blue and red at half the side, rounded up: 21 gives 441 + 2 * 121
  // bytes. At 128 the colour planes are neutral, and the full range leaves the greys as they are.
  const planes = new Uint8Array(side * side + 2 * Math.ceil(side / 2) ** 2).fill(128);
  for (let at = 0; at < side * side; at++) planes[at] = greyAt(at % side, Math.floor(at / side));
  const planar: PlanarFrame = {
    ...size,
    planes,
    colorSpace: { matrix: 'bt709', fullRange: true },
    close() {},
  };
  const plain = picture(size, (x, y) => [greyAt(x, y) / 255, greyAt(x, y) / 255, greyAt(x, y) / 255, 1]);
  return { planar, plain };
}

test('planes look like pixels under every look, also when look, frame and size change', () => {
  const stage = { width: 40, height: 40 };
  const looks: Partial<SceneLayer>[] = [
    {},
    { opacity: 0.5 },
    { blur: 2 },
    { grade: { brightness: 0.3 } },
    { blend: 'multiply' },
    { uv: [0.25, 0.25, 1, 1] },
    { fill: { rgb: [0, 1, 0], opacity: 1 } },
    { shadow: { rgb: [0, 0, 0], opacity: 1, size: 1, blur: 2, x: 5, y: 5 } },
    {},
  ];
  const below = solid(stage, [1, 0.5, 0, 1]);
  // One tester only ever sees planes and the other only pixels, so neither can borrow the other's
  // textures.
  const [ours, theirs] = [frameTester(stage), frameTester(stage)];
  for (const [index, look] of looks.entries()) {
    // The side changes once on the way, from 16 to an odd 21, while the layer keeps its id. The
    // planes have to be made anew for it.
    const { planar, plain } = stripes(index < 3 ? 16 : 21, index);
    const film = clip(
      'film',
      { width: 24, height: 24 },
      { matrix: [0.9, 0.3, -0.3, 0.9, 11.3, 2.6], ...look },
    );
    const layers = [clip('below', stage), film];
    const drawn = ours.draw(layers, { below, film: { element: planar, video: true } });
    const wanted = theirs.draw(layers, { below, film: { element: plain, video: true } });
    expect(drawn.difference(wanted), JSON.stringify(look)).toBeLessThan(3);
  }
  for (const { compositor } of [ours, theirs]) compositor.dispose();
});

test('a video at less than half its size is as even as a picture, and sharp again when it grows', () => {
  const stage = { width: 40, height: 40 };
  const tester = frameTester(stage);
  const wanted = tester.draw([clip('picture', stage)], { picture: stripes(150, 0).plain });
  for (const kind of ['planar', 'plain'] as const) {
    // Over an empty stage each of these looks leaves the film nearly as it was, so one wanted
    // frame serves them all.
    for (const look of [{}, { blend: 'screen' }, { blur: 0.01 }] as const) {
      const film = { film: { element: stripes(150, 0)[kind], video: true } };
      const drawn = tester.draw([clip('film', stage, look)], film);
      expect(drawn.difference(wanted), `${kind} ${JSON.stringify(look)}`).toBeLessThan(8);
      const whole = tester.draw([clip('film', { width: 150, height: 150 }, look)], film);
      // At full size these two pixels are 51 and 204. Had the smaller version stayed in use, both
      // would be close to the same middle grey.
      expect(Math.abs(whole.at(1, 0)[0]! - whole.at(4, 0)[0]!)).toBeGreaterThan(100);
    }
  }
  tester.compositor.dispose();
});
