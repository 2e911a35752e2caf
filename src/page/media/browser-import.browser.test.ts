/*
 * Imports small generated films and pictures with the real engine and checks what the browser then
 * shows. A numbered film carries each frame's number in its picture, so reading the numbers back
 * at chosen times reveals pictures that were lost, doubled or shifted. Most tests make their
 * input, import it, and look at the registered blob through its source address. The last one
 * checks only the arithmetic that shares out a transparent film and sets its bitrate.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { WasmProbe } from '#core/media/engine-probe.ts';
import { forgetMedia, mediaBlob } from '#core/media/media-store.ts';
import { alphaBitrate, alphaParts, browserVideo, frameSplits } from './browser-import.ts';
import { browserImageConvert } from './convert-picture.ts';
import { runWithFiles } from './engine.ts';
import { installMediaResources } from './media-resources.ts';
import { FILM_HEIGHT, FILM_WIDTH, numberedFilm, numberIn } from './testing/numbered-film.ts';
import { seekVideo, waitVideo } from './video-lifecycle.ts';

beforeAll(installMediaResources);
afterAll(() => forgetMedia([]));

const tone = ['-f', 'lavfi', '-i', 'sine=d=2', '-c:a', 'pcm_s16le', '-shortest'];
const shown = { width: FILM_WIDTH, height: FILM_HEIGHT };

async function videoAt(source: string, time: number): Promise<HTMLVideoElement> {
  const video = document.createElement('video');
  const action = () => {
    video.src = source;
  };
  await waitVideo(video, 'loadeddata', { action });
  await seekVideo(video, time);
  return video;
}
async function numbersAt(source: string, seconds: readonly number[]): Promise<number[]> {
  const numbers: number[] = [];
  for (const time of seconds) numbers.push(numberIn(await videoAt(source, time)));
  return numbers;
}

test('a film that the browser plays stays as it is', async () => {
  const film = await numberedFilm({ frames: 50, fps: '25' });
  const media = await browserVideo(film, 'mp4');
  // The very same File object, not an equal copy: a file whose type already fits is registered
  // without being wrapped.
  expect(mediaBlob(media.src)).toBe(film);
  expect(media).toMatchObject({
    dimensions: shown,
    video: { duration: 2, fps: 25, hasAudio: false, muted: true },
  });
  // Looks for the keys themselves, as a key that is present but undefined would pass a comparison
  // of values.
  expect('alpha' in media.video || 'originalSrc' in media).toBe(false);
});

test('another film becomes an MP4 with the same pictures and sound', async () => {
  const film = await numberedFilm({
    frames: 50,
    fps: '25',
    name: 'old.avi',
    inputs: tone,
    encode: ['-c:v', 'mpeg4'],
  });
  const texts: string[] = [];
  const media = await browserVideo(film, 'avi', { onStatus: (text) => texts.push(text) });
  expect(mediaBlob(media.src)?.type).toBe('video/mp4');
  expect(media).toMatchObject({ dimensions: shown, video: { fps: 25, hasAudio: true } });
  // At 25 fps a frame lasts 0.04 s: 0.02 lies in the middle of frame 0, 1 is where frame 25
  // begins, and 1.98 is the middle of frame 49.
  expect(await numbersAt(media.src, [0.02, 1, 1.98])).toEqual([0, 25, 49]);
  expect([texts[0], texts.at(-1)]).toEqual([
    'old.avi · Preparing conversion engine…',
    expect.stringMatching(/^old\.avi · Converting for editing… \d+%$/),
  ]);
});

test.each(['ts', 'flv'])(
  'a recorded %s stream keeps its pictures, which takes a moment and not its length',
  async (ending) => {
    const inputs = ['-f', 'lavfi', '-i', 'sine=d=2:r=44100', '-c:a', 'aac', '-shortest'];
    const film = await numberedFilm({ frames: 50, fps: '25', name: `stream.${ending}`, inputs });
    const texts: string[] = [];
    const media = await browserVideo(film, ending, { onStatus: (text) => texts.push(text) });
    expect(texts).toContain(`${film.name} · Preparing video…`);
    // The 0% text is reported only when a full encode begins, so its absence shows that the
    // pictures were kept and not encoded again.
    expect(texts).not.toContain(`${film.name} · Converting for editing… 0%`);
    expect(media).toMatchObject({ dimensions: shown, video: { fps: 25, hasAudio: true } });
    // The sound of such a file begins a little before its pictures.
    expect(await numbersAt(media.src, [0.04, 1.04, 2])).toEqual([0, 25, 49]);
  },
);

test.each([
  ['mp4', ['-movflags', 'frag_keyframe+empty_moov+default_base_moof']],
  ['mkv', []],
])('a recording that broke off within a picture plays to its end: %s', async (ending, options) => {
  // A key picture at least every 12 frames limits how much depends on the part that is cut off. In
  // the fragmented MP4 each of them also begins a new fragment.
  const encode = ['-c:v', 'libx264', '-g', '12', ...options];
  const film = await numberedFilm({ frames: 50, fps: '25', name: `film.${ending}`, encode });
  const rest = new File([film.slice(0, film.size * 0.7)], film.name, { type: film.type });
  const { src, video } = await browserVideo(rest, ending);
  // The number the last frame should have, going by the length: 1.4 s would be 35 frames, the last
  // being 34.
  const last = Math.round(video.duration * 25) - 1;
  expect(last).toBeGreaterThan(20);
  // Those that lean on the broken one are gone with it.
  const [shown] = await numbersAt(src, [(last + 0.5) / 25]);
  expect(last - shown!).toBeLessThan(4);
});

test('a transparent film is converted in parts that join without a seam, and keeps its original', async () => {
  const half = ['-vf', 'format=rgba,colorchannelmixer=aa=0.5', '-pix_fmt', 'yuva444p10le'];
  const encode = ['-c:v', 'prores_ks', '-profile:v', '4444', ...half];
  // 151 frames at 29.97 fps last about 5.04 s, enough for two parts of at least 2 s. They split
  // into frames 0 to 74 and 75 to 150, which is why the numbers around 75 are read below.
  const film = await numberedFilm({ frames: 151, fps: '30000/1001', name: 'clear.mov', encode });
  // When the conversion in parts fails, the import only warns and converts in one piece. Without
  // this spy the test could pass that way and never touch the seam.
  const warned = vi.spyOn(console, 'warn');
  const media = await browserVideo(film, 'mov');
  expect(warned).not.toHaveBeenCalled();
  expect(media.video).toMatchObject({ alpha: true, fps: 29.97 });
  expect(mediaBlob(media.originalSrc!)?.type).toBe('video/quicktime');

  const video = await videoAt(media.src, 2.02);
  const canvas = new OffscreenCanvas(FILM_WIDTH, FILM_HEIGHT);
  // In memory: a canvas on the GPU is empty when that is lost, as other tests make it.
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.drawImage(video, 0, 0);
  // Half of 255 is about 128; the limits leave 8 on either side for the lossy encoding.
  expect(context.getImageData(8, 32, 1, 1).data[3]).toBeGreaterThan(120);
  expect(context.getImageData(8, 32, 1, 1).data[3]).toBeLessThan(136);
  // White columns are half transparent white: still bright.
  expect(
    await numbersAt(
      media.src,
      [0, 74, 75, 76, 150].map((frame) => ((frame + 0.5) * 1001) / 30000),
    ),
  ).toEqual([0, 74, 75, 76, 150]);
});

test('a film whose alpha channel is empty shows its pictures; one that fades in stays transparent', async () => {
  const clear = (alpha: string) => {
    // Brightness keeps the numbers, neutral chroma removes colour, and only the alpha expression
    // differs between the two films.
    const pixels = `format=yuva420p,geq=lum='lum(X,Y)':cb=128:cr=128:a='${alpha}'`;
    const encode = [
      '-vf',
      pixels,
      '-pix_fmt',
      'yuva420p',
      '-c:v',
      'libvpx',
      '-auto-alt-ref',
      '0',
      '-b:v',
      '2M',
    ];
    return numberedFilm({ frames: 40, fps: '30', name: 'clear.webm', encode });
  };
  const empty = await browserVideo(await clear('0'), 'webm');
  expect(empty.video.alpha).toBeUndefined();
  // At 30 fps, 0.51 s is 15.3 frames and 1.01 s is 30.3, so each time falls just inside its frame.
  expect(await numbersAt(empty.src, [0.51, 1.01])).toEqual([15, 30]);
  // Frames 0 to 19 are clear and 20 to 39 opaque, so a check of the beginning alone would wrongly
  // take this film for empty.
  const fading = await browserVideo(await clear('if(lt(N,20),0,255)'), 'webm');
  expect(fading.video.alpha).toBe(true);
});

test.each([
  ['noise.mp4', 'noise.mp4: No video track found.'],
  ['still.mp4', 'The file does not tell how long it is.'],
])('refuses %s', async (name, message) => {
  const noise = crypto.getRandomValues(new Uint8Array(5000));
  // A single picture as a bare MJPEG stream: it has a video track, so it passes the first check
  // and fails at the length. The second `-f` is needed because `out` has no ending to tell the
  // format.
  const args = ['-f', 'lavfi', '-i', 'color=s=64x64:d=0.1', '-f', 'mjpeg', '-frames:v', '1', 'out'];
  const still = async () => (await runWithFiles({ args, outputs: ['out'] })).outputs.out as ArrayBuffer;
  const data = name === 'noise.mp4' ? noise : await still();
  await expect(browserVideo(new File([data], name), 'mp4')).rejects.toThrow(message);
});

test('pictures that the browser can not draw become PNG files', async () => {
  const args = ['-f', 'lavfi', '-i', 'color=red:s=20x10', '-frames:v', '1', 'out.tiff'];
  const { outputs } = await runWithFiles({ args, outputs: ['out.tiff'] });
  const { src } = await browserImageConvert(new File([outputs['out.tiff']!], 'scan.tiff'), 'tiff');
  const picture = await createImageBitmap(mediaBlob(src)!);
  expect([picture.width, picture.height, mediaBlob(src)!.type]).toEqual([20, 10, 'image/png']);

  const damaged = new File(['no picture'], 'a.heic');
  await expect(browserImageConvert(damaged, 'heic')).rejects.toThrow('browser (For HEIC, export as JPG');
  await expect(browserImageConvert(damaged, 'tiff')).rejects.toThrow('(Save it as PNG in another program');
  await expect(browserImageConvert(damaged, 'psd')).rejects.toThrow('converted in your browser.');
  // One MiB over the limit and filled with zeros, so the message must come from the size and not
  // from decoding.
  const huge = new File([new Uint8Array(101 * 2 ** 20)], 'huge.psd');
  await expect(browserImageConvert(huge, 'psd')).rejects.toThrow('no larger than 100MB');
});

test('a picture from a renderer is as bright as it was there', async () => {
  // The EXR holds linear light, 128 / 255 or about 0.5. Encoded as sRGB that is about 188; values
  // copied without conversion would give 128.
  const args = ['-f', 'lavfi', '-i', 'color=0x808080:s=8x8,format=gbrpf32le', '-frames:v', '1', 'out.exr'];
  const { outputs } = await runWithFiles({ args, outputs: ['out.exr'] });
  const { src } = await browserImageConvert(new File([outputs['out.exr']!], 'render.exr'), 'exr');
  const context = new OffscreenCanvas(8, 8).getContext('2d')!;
  context.drawImage(await createImageBitmap(mediaBlob(src)!), 0, 0);
  // Half of white's light, in sRGB.
  expect(Math.abs(context.getImageData(4, 4, 1, 1).data[0]! - 188)).toBeLessThan(3);
});

test('a few bytes that claim to be a vast picture are refused at once', async () => {
  // 22,000 squared is 484 million pixels, at one byte each, claimed by a file of 300 bytes.
  const side = 22_000;
  // Tag, type and value: size, depth, no compression, and one strip of ten bytes.
  const entries = [
    ...[
      [256, 4, side],
      [257, 4, side],
      [258, 3, 8],
      [259, 3, 1],
      [262, 3, 1],
    ],
    ...[
      [273, 4, 200],
      [277, 3, 1],
      [278, 4, side],
      [279, 4, 10],
    ],
  ] as [number, number, number][];
  const file = new DataView(new ArrayBuffer(300));
  // The TIFF header in 16-bit units: little-endian mark, 42, the directory's offset 8 as a low and
  // a high half, then the number of entries, which already belongs to the directory.
  const write16 = [0x4949, 42, 8, 0, entries.length];
  for (const [index, value] of write16.entries()) file.setUint16(index * 2, value, true);
  for (const [index, [tag, type, value]] of entries.entries()) {
    // Entries follow the 8 bytes of header and 2 of count, 12 bytes each. Nine of them end at byte
    // 118, well before the strip at 200.
    const at = 10 + index * 12;
    file.setUint16(at, tag, true);
    file.setUint16(at + 2, type, true);
    file.setUint32(at + 4, 1, true);
    // Also right for type 3, a 16-bit value: in little-endian order its two bytes come first in
    // the field, and the rest stay zero.
    file.setUint32(at + 8, value, true);
  }
  const vast = new File([file.buffer], 'vast.tiff');
  await expect(browserImageConvert(vast, 'tiff')).rejects.toThrow(
    'vast.tiff: This format cannot be converted',
  );
});

test('how a transparent film is shared out', () => {
  // Parts start at the rounded-down thirds 0, 3 and 6, so the last one takes the odd frame.
  expect(frameSplits(10, 3)).toEqual([
    [0, 3],
    [3, 3],
    [6, 4],
  ]);
  // The starts are 0, 0 and 0 with the end at 1; the two parts without frames are dropped.
  expect(frameSplits(1, 3)).toEqual([[0, 1]]);
  const probe = { duration: 9, width: 0, height: 0, fps: Number.NaN } as WasmProbe;
  // Nine seconds allow floor(9 / 2) = 4 parts, which two engines reduce to 2. Nine engines leave
  // it at 4, and 3 s are enough for one part only.
  expect([alphaParts(probe, 2), alphaParts(probe, 9), alphaParts({ ...probe, duration: 3 }, 9)]).toEqual([
    2, 4, 1,
  ]);
  // An unknown length counts as 0 s, and the result never falls below one part.
  expect(alphaParts({ ...probe, duration: Number.NaN }, 9)).toBe(1);
  // Missing size and rate become 1280 × 720 at 30 fps: 921,600 × 30 × 0.5 = 13,824,000. The second
  // is 2,073,600 × 60 × 0.5, so both lie above the minimum of 8,000,000.
  expect([alphaBitrate(probe), alphaBitrate({ ...probe, width: 1920, height: 1080, fps: 60 })]).toEqual([
    13_824_000, 62_208_000,
  ]);
});
