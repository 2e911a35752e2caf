/*
 * Builds packages from predictable bytes, breaks chosen ones in a known way and reads them back
 * through `readVimbrelFile`, comparing media by their CRC-32. Damage is made in three ways: a last
 * byte that no longer fits its checksum, a checksum that is wrong from the start, and a stretch of
 * the file whose reads fail. Without `onDamaged`, damage to what the document names makes the read
 * reject; with it, the medium is named and the read goes on. The private disk, canvas, frames and
 * broadcast channels used here need a real browser.
 */
import { expect, test, vi } from 'vitest';
import { mediaSource } from '#core/document/layer-record.ts';
import { normalizeProject } from '#core/document/project.ts';
import { crc32 } from '#core/formats/crc32.ts';
import { craftZip } from '#core/formats/testing/craft-zip.ts';
import { readZipDirectory } from '#core/formats/zip-reader.ts';
import { setLocale } from '#core/language/i18n.ts';
import { mediaBlob, sourceBlob } from '#core/media/media-store.ts';
import { snapshotProjectFile } from '../export/file-sink.ts';
import { checkMedia, decode } from '../media/decode.ts';
import { knownFile } from '../media/known-file.ts';
import { completeSavedProject } from './complete-project.ts';
import { readAhead } from './read-ahead.ts';
import { readVimbrelFile } from './read-package.ts';

/**
 * Values stay at 250 or below, so putting 255 in the last place is sure to change the data. The
 * size also shifts the pattern, which gives the media in `sizes` different contents.
 */
const noise = (size: number) => Uint8Array.from({ length: size }, (_, index) => (index * 31 + size) % 251);

/** A package with one clip for each medium. */
function packageOf(media: Record<string, Uint8Array>, damaged = ''): Blob {
  const layers = Object.keys(media).map((src) => ({ src }));
  const files = { 'project.vimbrel': new TextEncoder().encode(JSON.stringify({ layers })), ...media };
  // The checksum is taken from the intact data, before the last byte of the `damaged` entry is
  // replaced, so that entry alone fails its check. `with` returns a copy, which keeps the shared
  // arrays in `sizes` whole for the other tests.
  const entries = Object.entries(files).map(([name, data]) => ({ name, data, crc: crc32(data) }));
  return new Blob([
    craftZip(
      entries.map((entry) => (entry.name === damaged ? { ...entry, data: entry.data.with(-1, 255) } : entry)),
    ).slice(),
  ]);
}

async function picture(): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(40, 30);
  // `convertToBlob` rejects on a canvas that has no context yet, so one is requested though
  // nothing is drawn.
  canvas.getContext('2d');
  return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
}

/**
 * The sizes fall on both sides of `SMALL_ENTRY`, 524,288 bytes: the two pictures are checked from
 * shared block reads, the film by `partChecksum` on the copy. Tests also rely on the key order,
 * which is the order of the layers.
 */
const sizes = { 'a.png': noise(200_000), 'b.png': noise(400_000), 'c.mp4': noise(900_000) };

test('media outlive the file that they were read from', async () => {
  const root = await navigator.storage.getDirectory();
  const handle = await root.getFileHandle(crypto.randomUUID(), { create: true });
  await packageOf(sizes)
    .stream()
    .pipeTo(await handle.createWritable());
  const { layers } = await readVimbrelFile(await handle.getFile(), { copyWith: snapshotProjectFile });
  // Removed before any medium is read, so the bytes below can only come from the copy that
  // `copyWith` made.
  await root.removeEntry(handle.name);
  const read = layers!.map(async ({ src }) => crc32(new Uint8Array(await mediaBlob(src!)!.arrayBuffer())));
  expect(await Promise.all(read)).toEqual(Object.values(sizes).map((bytes) => crc32(bytes)));
});

/** Bytes that a disk doesn't give. */
async function unread(size: number): Promise<Blob> {
  const root = await navigator.storage.getDirectory();
  const handle = await root.getFileHandle(crypto.randomUUID(), { create: true });
  await new Blob([noise(size)]).stream().pipeTo(await handle.createWritable());
  const file = await handle.getFile();
  // The `File` keeps its size after its entry is gone, but reading it fails. Set into a larger
  // blob, it makes a hole of the right length.
  await root.removeEntry(handle.name);
  return file;
}

// The number is the hole's offset from the start of the medium's data. With 899,000 the 99 lost
// bytes end 901 bytes before the film does, so the list of contents shares a block with them and
// has to be read alone. With -9 the hole takes the last 9 bytes ahead of the data and the first 90
// of it.
test.each([
  ['within a medium', 'b.png', 9],
  ['shortly before the list of contents', 'c.mp4', 899_000],
  ['at the header of a medium', 'b.png', -9],
] as const)(
  'what a disk that fails %s gives of a package is read, for who hears of the rest',
  async (_where, lost, place) => {
    const whole = packageOf(sizes);
    // Looked up in the whole package, since the hole can only be placed once the start of the data
    // is known.
    const { size, start } = (await readZipDirectory(readAhead(whole), whole.size)).get(lost)!;
    const gap = start + place;
    const file = new Blob([whole.slice(0, gap), await unread(99), whole.slice(gap + 99)]);
    const heard: string[] = [];
    const open = (onDamaged?: (name: string) => void) =>
      readVimbrelFile(file, { copyWith: snapshotProjectFile, ...(onDamaged && { onDamaged }) });
    await expect(open()).rejects.toThrow();
    const { layers } = await open((name) => heard.push(name));
    expect(heard).toEqual([lost]);
    for (const [index, [name, bytes]] of Object.entries(sizes).entries()) {
      const medium = mediaBlob(layers![index]!.src!)!;
      // The lost medium has no bytes to compare. It is registered by `goneFile` with the size and
      // checksum from the list of contents, and those are what must survive.
      if (name === lost) expect(await knownFile(medium)).toMatchObject({ size, crc: crc32(bytes) });
      else expect(crc32(new Uint8Array(await medium.arrayBuffer())), name).toBe(crc32(bytes));
    }
  },
);

test.each(['project.vimbrel', ...Object.keys(sizes)])('a damaged %s is refused', async (name) => {
  // The expected message is Korean, so the locale must be set before the read fails.
  setLocale('ko');
  await expect(readVimbrelFile(packageOf(sizes, name), { tryClips: true })).rejects.toThrow(
    `손상되었습니다: ${name}`,
  );
});

test('what is left of damaged media is read for who hears of them', async () => {
  const heard: string[] = [];
  const { layers } = await readVimbrelFile(packageOf(sizes, 'c.mp4'), {
    onDamaged: (name) => heard.push(name),
  });
  expect(heard).toEqual(['c.mp4']);
  const bytes = new Uint8Array(await mediaBlob(layers![2]!.src!)!.arrayBuffer());
  // The expected checksum is that of the damaged bytes: a stored medium is kept as it lies in the
  // package, not mended or replaced.
  expect(crc32(bytes)).toBe(crc32(sizes['c.mp4'].with(-1, 255)));
});

test('a compressed medium with a wrong checksum is read as it is, and the undo steps that show it stay', async () => {
  const film = noise(300_000);
  const packed = new Blob([film.slice()]).stream().pipeThrough(new CompressionStream('deflate-raw'));
  const data = new Uint8Array(await new Response(packed).arrayBuffer());
  const layers = ['a.mp4', 'missing.mp4'].map((src) => ({ src }));
  const history = { index: 0, meta: [], entries: [{ layers }] };
  const files = { 'project.vimbrel': { layers }, 'history.json': history };
  const texts = Object.entries(files).map(([name, value]) => {
    const text = new TextEncoder().encode(JSON.stringify(value));
    return { name, data: text, crc: crc32(text) };
  });
  // The data inflates to the full 300,000 bytes and only the checksum is wrong, so `inflateRest`
  // can give back the whole film. `missing.mp4` has no entry at all.
  const entry = { name: 'a.mp4', data, size: film.length, method: 8, crc: 1 };
  const heard: string[] = [];
  const opened = await readVimbrelFile(new Blob([craftZip([...texts, entry]).slice()]), {
    withHistory: true,
    onDamaged: (name) => heard.push(name),
  });
  // Sorted because the media are checked at the same time, so the order of the reports isn't
  // fixed.
  expect(heard.sort()).toEqual(['a.mp4', 'missing.mp4']);
  const bytes = new Uint8Array(await mediaBlob(opened.project.layers![0]!.src!)!.arrayBuffer());
  expect(crc32(bytes)).toBe(crc32(film));
  // The step names the missing film too, but so does the document, and a step may lack what the
  // document lacks.
  expect(opened.history?.entries).toHaveLength(1);
});

test('an undo step with a damaged medium is left out, the others stay', async () => {
  const step = (...sources: string[]) => ({ layers: sources.map((src) => ({ src })) });
  const history = {
    index: 2,
    meta: ['one', 'two', 'three'].map((label) => ({ label })),
    entries: [step('a.png'), step('a.png', 'b.png'), step('a.png')],
  };
  const text = (value: object) => new TextEncoder().encode(JSON.stringify(value));
  const files = {
    ...{ 'project.vimbrel': text(step('a.png')), 'history.json': text(history) },
    ...{ 'a.png': noise(500), 'b.png': noise(600) },
  };
  // Adding `true` as a number puts the checksum of `b.png` off by one; the others get 0 added.
  // Only the second undo step names `b.png`, so the read passes even without `onDamaged`.
  const entries = Object.entries(files).map(([name, data]) => ({
    ...{ name, data },
    crc: crc32(data) + Number(name === 'b.png'),
  }));
  const file = new Blob([craftZip(entries).slice()]);
  const opened = await readVimbrelFile(file, { withHistory: true });
  // The index moves from 2 to 1 because a step before the current one is gone; it still points at
  // 'three'.
  expect([opened.history?.index, opened.history?.meta.map(({ label }) => label)]).toEqual([
    1,
    ['one', 'three'],
  ]);
});

test.each(['broken.png', 'broken.mp4'])(
  '%s, intact but unreadable, fails the check of media',
  async (name) => {
    const file = packageOf({ 'good.png': await picture(), [name]: noise(500) });
    const { layers } = await readVimbrelFile(file, { tryClips: true });
    const check = (clips: unknown) => checkMedia({ layers: clips as [] });
    // The good picture passes by itself, so the rejection below must come from the broken medium.
    await check(layers!.slice(0, 1));
    await expect(check(layers)).rejects.toThrow();
  },
);

test('a drawing of a package is shown as it is, and its script never runs as the page', async () => {
  const drawing =
    '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"><rect width="40" height="30" fill="red"/>' +
    '<script>new BroadcastChannel("ran").postMessage(1)</script></svg>';
  const { layers } = await readVimbrelFile(packageOf({ 'logo.svg': new TextEncoder().encode(drawing) }));
  const src = mediaSource({ ...layers![0] });
  expect(await (await sourceBlob(src)).text()).toBe(drawing);
  const { width, height } = await decode(src);
  // Only the ratio is compared, which leaves open at what size a drawing is decoded.
  expect(width / height).toBe(40 / 30);

  // Only pages of one origin hear each other.
  const heard = vi.fn();
  // Listening starts before the frame loads; a message sent earlier would be missed and the test
  // would pass wrongly.
  const channel = new BroadcastChannel('ran');
  channel.onmessage = heard;
  const frame = document.createElement('iframe');
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve));
  frame.src = src;
  document.body.append(frame);
  await loaded;
  // Messages arrive asynchronously, and silence can't be awaited, so a late one gets 100 ms after
  // the load.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(heard).not.toHaveBeenCalled();
  frame.remove();
  channel.close();
});

test('clips in the short form, their tracks and their assets are named after their files', async () => {
  // The stored document holds just `src: 'media/cat.png'`, without names, tracks or assets. These
  // are filled in afterwards, and the folder must not show in the names.
  const stored = await readVimbrelFile(packageOf({ 'media/cat.png': await picture() }));
  const { layers, tracks, assets } = normalizeProject(
    (await completeSavedProject(stored)) as { layers: unknown[] },
  );
  expect([layers[0]!.name, tracks![0]!.name, assets![0]!.name]).toEqual(['cat.png', 'cat.png', 'cat.png']);
});
