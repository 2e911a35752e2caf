/*
 * Checks checksums against known values, with real workers and a real file on the private disk.
 * The tests load the module anew, replacing the global Worker first where they count or block
 * workers, so that no pool or remembered checksum passes from one to the next.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { crc32 } from '#core/formats/crc32.ts';

// Each test takes a page of its own: a broken worker turns the pool off for the page's life.
async function freshTasks() {
  vi.resetModules();
  return import('./media-tasks.ts');
}

const RealWorker = Worker;
let started: Worker[] = [];

function countWorkers() {
  started = [];
  class CountedWorker extends RealWorker {
    constructor(address: string | URL, options?: WorkerOptions) {
      super(address, options);
      started.push(this);
    }
  }
  vi.stubGlobal('Worker', CountedWorker);
}

afterEach(() => void vi.unstubAllGlobals());

test('a fingerprint is size and checksum; large files are read in workers', async () => {
  countWorkers();
  const { fingerprintBlob } = await freshTasks();
  const abc = new Blob(['abc']);
  expect(await fingerprintBlob(abc)).toEqual({ crc: 0x352441c2, key: '3-352441c2' });
  expect((await fingerprintBlob(new Blob())).key).toBe('0-0');
  const almost = new Uint8Array(2 ** 23 - 1);
  await fingerprintBlob(new Blob([almost]));
  expect(started.length).toBe(0);

  // Exactly 2 ** 23 bytes, one more than above, and that starts a worker. Two calls at once for
  // the same blob share it.
  const large = new Blob([almost, 'a']);
  const [first, second] = await Promise.all([fingerprintBlob(large), fingerprintBlob(large)]);
  expect([started.length, second]).toEqual([1, first]);
  const copy = new Blob([large]);
  expect((await fingerprintBlob(copy)).key).toBe(first.key);
});

test('a part of a file on the private disk has the checksum of its bytes', async () => {
  const { partChecksum } = await freshTasks();
  // Imported after the reset, so that this is the instance media-tasks.ts uses, and it finds the
  // handle remembered below.
  const { rememberHandle } = await import('./private-disk.ts');
  const bytes = Uint8Array.from({ length: 9 * 2 ** 20 }, (_, index) => (index * 7919) >> 5);
  const disk = await navigator.storage.getDirectory();
  const handle = await disk.getFileHandle(crypto.randomUUID(), { create: true });
  const stream = await handle.createWritable();
  await stream.write(bytes);
  await stream.close();
  // Leaves out 5 bytes in front and 7 behind, 12 in all: the last argument of partChecksum is a
  // length, not an end.
  const crc = crc32(bytes.subarray(5, -7));
  const part = (file: Blob) => partChecksum(file, 5, bytes.length - 12);
  expect(await part(await handle.getFile())).toBe(crc);
  // The file itself isn't read where its handle is known.
  const unread = new Blob([new Uint8Array(bytes.length)]);
  // The blob is all zeros, so the checksum can match only if the bytes come through the handle.
  rememberHandle(unread, handle);
  expect(await part(unread)).toBe(crc);
  await disk.removeEntry(handle.name);
});

test('without workers the page reads every file itself', async () => {
  const broken = vi.fn(() => {
    throw new Error('blocked');
  });
  vi.stubGlobal('Worker', broken);
  const { fingerprintBlob } = await freshTasks();
  const files = [1, 2].map((byte) => new Blob([new Uint8Array(2 ** 23).fill(byte)]));
  const keys = await Promise.all(files.map(async (file) => (await fingerprintBlob(file)).key));
  expect(keys.every((key) => key.startsWith('800000-'))).toBe(true);
  // Both files are large enough for a worker, but after the first failure no other is tried.
  expect(broken).toHaveBeenCalledOnce();
});
