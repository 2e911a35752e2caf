/*
 * Follows media sources through their life: registering, reading, saving, forgetting and
 * restoring. Sources here are registered files, streamed addresses, data URLs and saved paths, and
 * a video's sound is a further source that leads back to the same bytes. The store's state is
 * shared by all tests, so it is emptied after each one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { backupMedia, restoreMedia } from '../files/media-items.ts';
import type { Layer } from '../records/project.ts';
import {
  configureLocalMediaResolver,
  fileSource,
  forgetMedia,
  isKnownMedia,
  isRemote,
  liveSource,
  localMediaFor,
  mediaBlob,
  mediaSize,
  mediaType,
  onMediaRelease,
  registerLocalMedia,
  registerMedia,
  registerRemote,
  releaseMedia,
  soundBase,
  soundOf,
  sourceBlob,
  storedSource,
} from './media-store.ts';
import type { LocalAdapter } from './types.ts';

const film = () => new Blob(['moving'], { type: 'video/webm' });
const address = 'http://localhost/files/a%20b.mp4?v=1';

// Registered sources, the resolver and a stubbed `fetch` would otherwise outlive their test. An
// empty list keeps nothing.
afterEach(() => {
  forgetMedia([]);
  configureLocalMediaResolver();
  vi.unstubAllGlobals();
});

test('a file has one source as long as it is registered', () => {
  const file = film();
  const source = registerMedia(file);
  expect(registerMedia(file)).toBe(source);
  releaseMedia(source);
  expect(registerMedia(file)).not.toBe(source);
  // The cast gets a string past the compiler, so that the check at run time is reached.
  expect(() => registerMedia('path' as unknown as Blob)).toThrow('미디어 파일이 필요합니다.');
});

test.each([
  ['data:image/png;base64,AAAA', 'image/png', 3],
  ['data:,text', '', 3],
  ['media/a.png', '', null],
])('type and size without a registry: %s', (source, type, size) => {
  expect(mediaType(source)).toBe(type);
  expect(mediaSize(source)).toBe(size);
});

test('the sound of a video shares its bytes and follows it into saved paths and back', async () => {
  const video = registerMedia(film());
  const sound = soundOf(video)!;
  expect(mediaType(sound)).toBe('audio/webm');
  expect(await mediaBlob(sound)!.text()).toBe('moving');
  expect([soundBase(sound), fileSource(sound)]).toEqual([video, video]);
  // The callback has to be asked for the video, not for its sound; the mark "#audio" is added to
  // its answer.
  expect(storedSource(sound, (source) => (source === video ? 'media/a.webm' : 'wrong'))).toBe(
    'media/a.webm#audio',
  );
  expect(storedSource(sound, (source) => source)).toBe(`${video}#audio`);
  // On the way back the mark is taken off before the path is looked up. As the answer is a
  // registered video, its existing sound source is returned; the unknown path in the next check
  // just gets its mark back.
  expect(liveSource('media/a.webm#audio', (path) => (path === 'media/a.webm' ? video : 'wrong'))).toBe(sound);
  expect(liveSource('media/b.webm#audio', (path) => `x/${path}`)).toBe('x/media/b.webm#audio');
  expect(fileSource('media/a.webm#audio')).toBe('media/a.webm');
  expect(soundOf('media/a.webm')).toBeNull();
});

test('a streamed file is fetched whole once, and a failure stays until its size changes', async () => {
  const fetched = vi.fn(async () => ({ ok: false, status: 404, blob: async () => new Blob(['bytes']) }));
  vi.stubGlobal('fetch', fetched);
  registerRemote(address, { type: 'video/mp4', size: 5 });
  const sound = soundOf(address)!;
  expect([sound, mediaType(sound), isRemote(sound)]).toEqual([`${address}#audio`, 'audio/mp4', true]);
  await expect(sourceBlob(address)).rejects.toThrow('미디어를 읽지 못했습니다: 404');
  // The size is still 5, so the old type and the remembered failure both stay, and the sound fails
  // without a second request.
  registerRemote(address, { type: 'video/webm', size: 5 });
  await expect(sourceBlob(sound)).rejects.toThrow('404');
  expect([fetched.mock.calls.length, mediaType(address)]).toEqual([1, 'video/mp4']);

  // A new size counts as a new file: the type changes and fetching is tried again.
  registerRemote(address, { type: 'video/webm', size: 6 });
  fetched.mockImplementation(async () => ({ ok: true, status: 200, blob: async () => new Blob(['bytes']) }));
  const [video, voice] = await Promise.all([sourceBlob(address), sourceBlob(sound)]);
  expect([video.type, voice.type, await voice.text()]).toEqual(['video/webm', 'audio/mp4', 'bytes']);
  // One failed request and one that video and sound share, though both asked at the same time.
  expect(fetched).toHaveBeenCalledTimes(2);
});

test('data URLs give their bytes; other sources are refused', async () => {
  // "%20" becomes a space, but the lone "%" after 50 has to survive; `decodeURIComponent` on the
  // whole text would throw there.
  const svg = await sourceBlob('data:image/svg+xml,%3Csvg%20a="50%"/>');
  expect([svg.type, await svg.text()]).toEqual(['image/svg+xml', '<svg a="50%"/>']);
  // "%2B" must become "+" before the base64 is read: "/wD+" gives the bytes ff, 00, fe.
  const picture = await sourceBlob('data:image/png;base64,/wD%2B');
  expect([...new Uint8Array(await picture.arrayBuffer())]).toEqual([0xff, 0x00, 0xfe]);
  for (const source of [
    'data:text/html,hi',
    'data:image/png;base64,*',
    'media/a.png',
    'https://example.org/a.png',
  ]) {
    await expect(sourceBlob(source)).rejects.toThrow('등록되지 않은 미디어입니다.');
  }
});

test('a long sound in a document is decoded once, not again for each stretch of a mix', async () => {
  const sound = 'data:audio/wav;base64,AAAA';
  const film = await sourceBlob(sound);
  // `toBe` compares identity, so this holds only if the very same Blob is returned.
  expect(await sourceBlob(sound)).toBe(film);
  forgetMedia([sound]);
  expect(await sourceBlob(sound)).toBe(film);
  forgetMedia([]);
  expect(await sourceBlob(sound)).not.toBe(film);
});

test('keeping a sound view keeps its video; what else goes is announced', () => {
  const [kept, dropped] = [registerMedia(film()), registerMedia(film())];
  // Both sounds are made before anything is forgotten, so the dropped video takes a second source
  // with it.
  const [keptSound, droppedSound] = [soundOf(kept)!, soundOf(dropped)!];
  const gone: string[] = [];
  const stop = onMediaRelease((source) => gone.push(source));
  forgetMedia([keptSound]);
  // Ends the listening, so the cleanup after the test adds nothing to `gone`.
  stop();
  expect(gone).toEqual([dropped, droppedSound]);
  expect([kept, keptSound, dropped, droppedSound].map(isKnownMedia)).toEqual([true, true, false, false]);
  expect(soundBase(droppedSound)).toBeNull();
});

test('the adapter of a video also serves its sound, and a found one is remembered', () => {
  const adapter = { path: 'media/a.mp4' } as LocalAdapter;
  registerRemote(address, { type: 'video/mp4', size: 5 });
  registerLocalMedia(address, adapter);
  expect(localMediaFor(soundOf(address))).toBe(adapter);
  expect(localMediaFor('other')).toBeNull();
  const resolve = vi.fn(() => adapter);
  configureLocalMediaResolver(resolve);
  expect([localMediaFor('other'), localMediaFor('other'), localMediaFor('')]).toEqual([
    adapter,
    adapter,
    null,
  ]);
  // Two lookups of "other" ask the resolver once, and the empty source doesn't reach it.
  expect(resolve).toHaveBeenCalledOnce();
});

test('a backup holds the files of nested scenes and comes back under new sources', async () => {
  const [video, nested] = [registerMedia(film()), registerMedia(new Blob(['inner']))];
  const remote = registerRemote(address, { type: 'video/mp4', size: 5 });
  const clip = (src: string) => ({ src }) as Layer;
  const scene = { layers: [clip(nested)] };
  // The first clip names only the sound of the video, and the inner file is found only through the
  // scene of an asset.
  const project = { layers: [clip(soundOf(video)!), clip(remote)], assets: [{ src: 'data:,', scene }] };
  const saved = backupMedia([project as never]);
  // The sound is saved as its video's file; the streamed file and the data URL are left out.
  expect([...saved.keys()]).toEqual([video, nested]);
  // Empties the store, so the bytes read below can come only from the backup.
  forgetMedia([]);
  const source = restoreMedia(saved);
  expect(await mediaBlob(source(nested))!.text()).toBe('inner');
  expect(source('data:,')).toBe('data:,');
});
