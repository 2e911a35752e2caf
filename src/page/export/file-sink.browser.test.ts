/*
 * Runs the sinks and the project file copy against the browser's real private disk, and reads the
 * results back as bytes or text. Failures are made by stubbing globals, by a picker that hands out
 * chosen handles, or by a `write` that refuses. The tests share the disk's folders, so they
 * compare counts, filter names or remove their own files. Tiny part sizes passed to `downloadSink`
 * bring out the staging that otherwise needs many megabytes.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { type PrivateFolder, privateFolder, removeAbandonedEntries } from '../media/private-disk.ts';
import { downloadSink, fileSink, openSink, snapshotProjectFile } from './file-sink.ts';

const text = (value: string) => new TextEncoder().encode(value);
const textAt = async (url: string) => (await fetch(url)).text();

async function entriesOf(name: PrivateFolder): Promise<string[]> {
  const entries: string[] = [];
  for await (const entry of (await privateFolder(name))!.keys()) entries.push(entry);
  return entries;
}

// Undoes stubbed globals only. Tests that spy on `Date` or on a prototype restore those
// themselves.
afterEach(() => void vi.unstubAllGlobals());

test('a long download is staged on disk in parts, and leaves nothing when it is given up', async () => {
  const before = await entriesOf('vimbrel-download');
  // With parts of 4 bytes, 'one ' fills a part and goes to disk at once. 'two' has 3, stays in
  // memory and is joined to it by `close`.
  const sink = await downloadSink('film.mp4', 'video/mp4', 4);
  await sink.write(text('one '));
  await sink.write(text('two'));
  const { name, url } = (await sink.close()) as { name: string; url: string };
  expect([name, await textAt(url)]).toEqual(['film.mp4', 'one two']);

  // 'half' is exactly 4 bytes, so there is a file on disk for `abort` to remove.
  const given = await downloadSink('film.mp4', 'video/mp4', 4);
  await given.write(text('half'));
  await given.abort();
  await removeAbandonedEntries();
  expect((await entriesOf('vimbrel-download')).length, 'the finished one is still in use').toBe(
    before.length + 1,
  );
});

test('what closed pages left goes as soon as the browser must have copied it', async () => {
  const folder = (await privateFolder('vimbrel-opened'))!;
  for (const name of ['old', 'fresh']) {
    const stream = await (await folder.getFileHandle(name, { create: true })).createWritable();
    await stream.write('x');
    await stream.close();
  }
  // A page was closed in the middle of this one.
  await folder.getFileHandle('half', { create: true });
  // Converted films lie in folders, one for each run.
  const run = await folder.getDirectoryHandle('converted', { create: true });
  const film = await (await run.getFileHandle('out.mp4', { create: true })).createWritable();
  await film.write('x');
  await film.close();
  // Other tests open files at the same time.
  const left = async () => (await entriesOf('vimbrel-opened')).filter((name) => /^[a-z]+$/.test(name)).sort();
  // At the present time only the empty 'half' goes; whatever has content may still be being
  // copied.
  await removeAbandonedEntries();
  expect(await left()).toEqual(['converted', 'fresh', 'old']);
  // Sets the clock two minutes ahead, so that the entries count as old without waiting.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 2 * 60_000);
  // The set names entries to spare, whatever their age. The next call comes without it, and 'old'
  // goes as well.
  await removeAbandonedEntries(new Set(['old']));
  expect(await left(), 'a backup is to be restored from it').toEqual(['old']);
  await removeAbandonedEntries();
  // Before the last check, so that a failure there doesn't leave later tests with a stopped clock.
  vi.restoreAllMocks();
  expect(await left()).toEqual([]);
});

/**
 * A function, so that the rejection arises only when it is called. A promise rejected up front
 * would be reported as unhandled.
 */
const refused = () => Promise.reject(new DOMException('', 'SecurityError'));

test.each([
  ['without a private disk', () => vi.stubGlobal('navigator', { storage: undefined })],
  ['with one that is refused', () => vi.stubGlobal('navigator', { storage: { getDirectory: refused } })],
  ['with one that only workers write', () => vi.stubGlobal('FileSystemFileHandle', class {})],
])('%s a download is kept in memory', async (_, prepare) => {
  prepare();
  const sink = await downloadSink('sound.wav', 'audio/wav', 1);
  // With parts of 1 byte each letter finishes a part. The first finds no disk, and the others are
  // then kept in memory without another try.
  for (const piece of ['a', 'b', 'c']) await sink.write(text(piece));
  const { url } = (await sink.close()) as { url: string };
  expect(await textAt(url)).toBe('abc');
  const file = new File(['project'], 'a.vbrv');
  // The same object comes back: without a disk no copy is made.
  expect(await snapshotProjectFile(file)).toBe(file);
});

test('a picked file that refuses writing becomes a download; other failures are told', async () => {
  // A file on the private disk takes the place of a picked one, since a test can't work the
  // browser's dialog.
  const root = await navigator.storage.getDirectory();
  const handle = await root.getFileHandle('picked.mp4', { create: true });
  const picker = vi.fn(async () => handle as Partial<FileSystemFileHandle>);
  vi.stubGlobal('showSaveFilePicker', picker);
  const sink = await openSink('film.mp4', 'video/mp4', 'mp4');
  expect(picker).toHaveBeenCalledWith({
    suggestedName: 'film.mp4',
    types: [{ description: 'MP4', accept: { 'video/mp4': ['.mp4'] } }],
  });
  await sink.write(text('film'));
  expect(await sink.close()).toEqual({ name: 'picked.mp4' });
  expect(await (await handle.getFile()).text()).toBe('film');
  await root.removeEntry('picked.mp4');

  // Picking succeeds and only opening for writing fails, so the name the person chose is known by
  // then.
  const refusal = (name: string) => ({
    name: 'mine.mp4',
    createWritable: () => Promise.reject(new DOMException('refused', name)),
  });
  // Holds for the next call only. The download takes the handle's name, 'mine.mp4', over the
  // suggested 'film.mp4'.
  picker.mockResolvedValueOnce(refusal('NotAllowedError'));
  const download = await openSink('film.mp4', 'video/mp4', 'mp4');
  expect(await download.close()).toMatchObject({ name: 'mine.mp4', url: expect.stringMatching(/^blob:/) });
  // Not one of the names `writeBlocked` accepts, so the error goes to the caller instead of
  // becoming a download.
  picker.mockResolvedValueOnce(refusal('NotFoundError'));
  await expect(openSink('film.mp4', 'video/mp4', 'mp4')).rejects.toThrow('refused');
});

test('many small parts reach the file in order and in few writes, whatever becomes of their bytes', async () => {
  const root = await navigator.storage.getDirectory();
  const handle = await root.getFileHandle('parts.vbrv', { create: true });
  const stream = await handle.createWritable();
  const writes = vi.spyOn(stream, 'write');
  const sink = fileSink(stream, handle);
  // One array for all rounds: a sink that kept it without copying would write later numbers in
  // place of earlier ones.
  const reused = new Uint8Array(1);
  // A round adds 65,537 bytes, so 4 MiB are reached in every 64th. 200 rounds make three writes,
  // and `close` adds one for the 8 left over.
  for (let number = 0; number < 200; number++) {
    reused[0] = number;
    await sink.write(reused);
    await sink.write(new Blob([new Uint8Array(2 ** 16).fill(number)]));
  }
  // The last rounds still wait in memory here. 255 occurs nowhere else, so it would show if they
  // shared this array.
  reused[0] = 255;
  await sink.close();
  expect(writes.mock.calls.length).toBeLessThan(10);
  const bytes = new Uint8Array(await (await handle.getFile()).arrayBuffer());
  const wanted = Uint8Array.from({ length: 200 * (2 ** 16 + 1) }, (_, at) => Math.floor(at / (2 ** 16 + 1)));
  expect(bytes.length).toBe(wanted.length);
  // Gives the place of the first wrong byte, or -1, instead of comparing 13 million entries in a
  // printed difference.
  expect(bytes.findIndex((byte, at) => byte !== wanted[at])).toBe(-1);
  await root.removeEntry('parts.vbrv');
});

test('a copy of an opened file keeps its bytes', async () => {
  const file = new File([new Uint8Array(2 ** 20 + 5).fill(7)], 'a.vbrv');
  const copy = await snapshotProjectFile(file);
  expect(copy).not.toBe(file);
  expect([copy.size, new Uint8Array(await copy.slice(-1).arrayBuffer())[0]]).toEqual([2 ** 20 + 5, 7]);
});

// The second name reaches the same end by way of `writePart`: the part proves readable, so the
// error is turned into one for a full disk.
test.each(['QuotaExceededError', 'NotReadableError'])(
  'on a full disk (%s) the rest of a download, and the copy of an opened file, are kept in memory',
  async (name) => {
    // Taken before the spy replaces it, so that the mock can still do a real write.
    const { write } = FileSystemWritableFileStream.prototype;
    let room = 1;
    vi.spyOn(FileSystemWritableFileStream.prototype, 'write').mockImplementation(function (
      this: FileSystemWritableFileStream,
      content,
    ) {
      return room-- > 0 ? write.call(this, content) : Promise.reject(new DOMException('', name));
    });
    // 'disk' uses up the one write. 'full' is refused and stays in memory, and 'and' with ' on'
    // makes 6 bytes that no longer try the disk. The copy below is refused at its first write.
    const sink = await downloadSink('film.mp4', 'video/mp4', 4);
    for (const piece of ['disk', 'full', 'and', ' on']) await sink.write(text(piece));
    const { url } = (await sink.close()) as { url: string };
    const copy = await snapshotProjectFile(new File(['project'], 'a.vbrv'));
    vi.restoreAllMocks();
    expect([await textAt(url), await copy.text()]).toEqual(['diskfulland on', 'project']);
  },
);
