/*
 * Checks scrub copies and thumbnails against films that are encoded on the spot in a real browser.
 * The pictures of these films carry their own numbers, so a test can tell which moment a thumbnail
 * shows. What can't be decoded and what is streamed get their own cases, with a plain blob and a
 * faked adapter.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { readVideoTrack } from '#core/formats/mp4-reader.ts';
import { forgetMedia, registerLocalMedia, registerMedia, registerRemote } from '#core/media/media-store.ts';
import type { LocalAdapter } from '#core/media/types.ts';
import { frameThumbnail } from './filmstrip.ts';
import { proxyUrl, requestProxy, setProxyUrl, wantsProxy } from './proxy.ts';
import { FILM_HEIGHT, numberedFilm, numberIn } from './testing/numbered-film.ts';
import { byteSource } from './video-sequence.ts';

afterEach(() => forgetMedia([]));

test('a scrub copy has the same pictures, each of them a key frame, and is built once', async () => {
  const source = registerMedia(await numberedFilm({ frames: 40, fps: '20' }));
  const ready = new Promise<string>((resolve) => {
    // The second request finds the entry that the first has just put in the map and returns, so
    // its `onReady` is not called.
    for (const attempt of [1, 2]) requestProxy(source, { onReady: (_, url) => resolve(`${attempt} ${url}`) });
  });
  expect(await ready).toBe(`1 ${proxyUrl(source)}`);
  const copy = await (await fetch(proxyUrl(source)!)).blob();
  const { read, size } = (await byteSource({ blob: copy }))!;
  // The array has to match in length too: 40 pictures went in, and 40 key frames have to come out,
  // at the unchanged height of 64.
  expect(await readVideoTrack(read, size)).toMatchObject({
    codedHeight: FILM_HEIGHT,
    samples: Array.from({ length: 40 }, () => ({ key: true })),
  });

  const broken = registerMedia(new Blob(['no film'], { type: 'video/mp4' }));
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // The promise resolves only through `onFailed`, so the warning has been written by the time it
  // is counted.
  await new Promise<void>((onFailed) => requestProxy(broken, { onFailed }));
  expect(warned).toHaveBeenCalledOnce();
  expect(proxyUrl(broken)).toBeNull();
  // The failed attempt leaves an entry without an address. It blocks a further request, but not a
  // copy that is handed in.
  setProxyUrl(broken, 'made elsewhere');
  expect(proxyUrl(broken)).toBe('made elsewhere');
});

test('which clips get a scrub copy', () => {
  const remote = registerRemote('http://localhost/a.mp4', { type: 'video/mp4', size: 1 });
  const video = { duration: 1 } as never;
  const wide = { width: 1080, height: 1920 };
  // The longer side decides, here the height: 1920 is above 640.
  expect(wantsProxy({ src: 'a', video, dimensions: wide })).toBe(true);
  // Exactly 640 is still small enough, since the comparison is strict.
  expect(wantsProxy({ src: 'a', video, dimensions: { width: 640, height: 480 } })).toBe(false);
  expect(wantsProxy({ src: 'a', video: { alpha: true } as never, dimensions: wide })).toBe(false);
  expect(wantsProxy({ src: 'a', dimensions: wide })).toBe(false);
  expect(wantsProxy({ src: remote, video, dimensions: wide })).toBe(false);
});

async function pictureOf(url: string | null): Promise<ImageBitmap> {
  return createImageBitmap(await (await fetch(url!)).blob());
}

test('thumbnails show the picture at their time, in the shape of the film', async () => {
  const source = registerMedia(await numberedFilm({ frames: 40, fps: '20' }));
  // At 20 pictures a second, number 20 is shown from 1.00 to 1.05 s. The film ends after 2 s, so
  // 99 has to give its last picture, number 39.
  const [second, last, clear] = await Promise.all([
    frameThumbnail(source, 1.0141),
    frameThumbnail(source, 99),
    frameThumbnail(source, 1, { alpha: true }),
  ]);
  expect([second?.slice(0, 15), clear?.slice(0, 14)]).toEqual(['data:image/jpeg', 'data:image/png']);
  const pictures = await Promise.all([second, last].map(pictureOf));
  // 192 by 64 at a height of 72 is 1.125 times as large, hence 216 wide.
  expect(pictures.map(({ width, height }) => [width, height])).toEqual([
    [216, 72],
    [216, 72],
  ]);
  expect(pictures.map((picture) => numberIn(picture, { width: 216, height: 72 }))).toEqual([20, 39]);
  // `toBe` compares the promises themselves: times this close have to share one.
  expect(frameThumbnail(source, 1.0144)).toBe(frameThumbnail(source, 1.0141));
  expect(await frameThumbnail(registerMedia(new Blob(['no film'])), 0)).toBeNull();
});

test('a streamed film is asked for its picture', async () => {
  const frame = vi.fn(async () => new Blob(['png'], { type: 'image/png' }));
  const source = registerLocalMedia('streamed', { path: 'a.mp4', frame } as unknown as LocalAdapter);
  // The end of the address is the three bytes of "png" in base64.
  expect(await frameThumbnail(source, 3)).toBe('data:image/png;base64,cG5n');
  expect(frame).toHaveBeenCalledWith({ time: 3, width: 128 });
});
