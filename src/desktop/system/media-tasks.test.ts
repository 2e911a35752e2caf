/** The threads for large files exist only once everything is built, so these tests build their part. */
import {
  appendFileSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { build } from 'vite';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { readPackage } from '../service/packages/package-reader.ts';
import { writePackage } from '../service/packages/package-writer.ts';
import { sha } from './digest.ts';
import type * as MediaTasks from './media-tasks.ts';

let folder: string;
let tasks: typeof MediaTasks;
// The build must finish before the import, since media-tasks.ts looks for the thread's program
// once, while it loads. Both entries land in one folder under their plain names, where that lookup
// finds `media-worker.js`. Without it, large files would be hashed in place and no thread would
// ever start.
beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'tasks-'));
  const sources = resolve(import.meta.dirname);
  await build({
    configFile: false,
    logLevel: 'error',
    ssr: { noExternal: true, target: 'node' },
    build: {
      outDir: folder,
      ssr: true,
      rolldownOptions: {
        input: { tasks: join(sources, 'media-tasks.ts'), 'media-worker': join(sources, 'media-worker.ts') },
        output: { entryFileNames: '[name].js', chunkFileNames: 'parts/[name].js' },
      },
    },
  });
  tasks = await import(join(folder, 'tasks.js'));
});
afterAll(() => rmSync(folder, { recursive: true }));

let workers = 0;
// Node emits this event for each thread the process starts. The count runs on across tests, so the
// expected 0 and then 1 hold only while the first test below stays first.
process.on('worker', () => workers++);
const file = (name: string, size: number) => {
  const path = join(folder, name);
  writeFileSync(path, Buffer.alloc(size, name));
  return path;
};

describe('a fingerprint', () => {
  test('is taken in a thread for large files, and once for all who ask', async () => {
    // One byte below the limit of 1,048,576, so it is hashed in place; the next file has exactly
    // that size and goes to a thread.
    const small = await tasks.fingerprintFile(file('small', 2 ** 20 - 1));
    expect(workers).toBe(0);
    const path = file('large', 2 ** 20);
    // Both calls see the same signature and share one running digest. Each wraps it in an object
    // of its own, so only the hashes are compared.
    const [one, two] = await Promise.all([tasks.fingerprintFile(path), tasks.fingerprintFile(path)]);
    expect(workers).toBe(1);
    expect(one).toMatchObject({ hash: sha(readFileSync(path)), size: 2 ** 20 });
    expect(two.hash).toBe(one.hash);
    // Now the signature is known, and the remembered object itself comes back.
    expect(await tasks.fingerprintFile(path)).toBe(tasks.cachedFingerprint(path));
    expect(small.size).toBe(2 ** 20 - 1);
  });

  test('is taken again when the file was touched, and never of a file that keeps changing', async () => {
    const path = file('restless', 3 * 2 ** 20);
    const first = await tasks.fingerprintFile(path);
    // The bytes stay the same, but the new modification time changes the signature, so a new
    // object is made.
    utimesSync(path, new Date(), new Date(0));
    expect(await tasks.fingerprintFile(path)).not.toBe(first);
    let isChanging = true;
    // Appends a byte on every turn of the event loop, so the size differs between the looks before
    // and after hashing. After three such attempts the fingerprint is given up. The flag must fall
    // in the end, or the loop would go on.
    const change = () => {
      if (!isChanging) return;
      appendFileSync(path, 'x');
      setImmediate(change);
    };
    change();
    const fingerprint = tasks.fingerprintFile(path).finally(() => {
      isChanging = false;
    });
    await expect(fingerprint).rejects.toMatchObject({ code: 'MEDIA_CHANGED' });
    await expect(tasks.fingerprintFile(join(folder, 'missing'))).rejects.toMatchObject({ code: 'ENOENT' });
  });

  test('is taken over from elsewhere only when it can be that of the file', async () => {
    const path = file('known', 10);
    // An invented hash for a file of ten bytes: getting it back later proves that the content was
    // not read.
    const info = { hash: 'a'.repeat(64), crc: 1, size: 10 };
    expect(await tasks.rememberFingerprint(path, { ...info, size: 11 })).toBe(false);
    expect(await tasks.rememberFingerprint(path, { ...info, hash: 'A'.repeat(64) })).toBe(false);
    // Without a colon nothing is cut off as the disk's number, so `other` is compared whole and
    // differs.
    expect(await tasks.rememberFingerprint(path, { ...info, signature: 'other' })).toBe(false);
    // Its disk has got another number since.
    const signature = tasks.statSignature(statSync(path)).replace(/^\d+/, '0');
    expect(await tasks.rememberFingerprint(path, { ...info, signature })).toBe(true);
    expect((await tasks.fingerprintFile(path)).hash).toBe(info.hash);
    // With no signature to compare, the matching size is enough.
    expect(await tasks.rememberFingerprint(path, info)).toBe(true);
  });
});

test('an entry is taken out of a package in a thread, checked on the way, and can be called off', async () => {
  const archive = join(folder, 'a.vbrv');
  const path = file('film', 5 * 2 ** 20);
  await writePackage(archive, [{ name: 'film', file: path }]);
  const entry = (await readPackage(archive)).get('film')!;
  const target = join(folder, 'out');
  const progress: number[] = [];
  const onProgress = (bytes: number) => progress.push(bytes);
  expect(await tasks.extractMedia(archive, entry, target, { onProgress })).toMatchObject({
    hash: entry.hash,
  });
  // The last report comes after the checks and outside the 100 ms throttle, so it equals the full
  // size.
  expect(progress.at(-1)).toBe(entry.size);
  expect(readFileSync(target).equals(readFileSync(path))).toBe(true);

  const refused = (change: object, name: string) =>
    tasks.extractMedia(archive, { ...entry, ...change }, join(folder, name));
  // The target is opened only if it doesn't exist yet, and `out` was written above. The error's
  // code survives the way back from the thread.
  await expect(refused({}, 'out')).rejects.toMatchObject({ code: 'EEXIST' });
  await expect(refused({ crc: 1 }, 'crc')).rejects.toThrow('Damaged project ZIP entry');
  await expect(refused({ hash: 'a' }, 'hash')).rejects.toThrow('Damaged project ZIP hash');
  // Still large enough for a thread. Reading stops as soon as the data exceeds the claimed 1 MiB.
  await expect(refused({ size: 2 ** 20 }, 'size')).rejects.toThrow('Invalid ZIP size');

  const controller = new AbortController();
  const stopped = tasks.extractMedia(archive, entry, join(folder, 'stopped'), { signal: controller.signal });
  // The task is already queued or handed over here, so this ends its thread; the extraction after
  // it shows that the pool starts another.
  controller.abort();
  await expect(stopped).rejects.toMatchObject({ name: 'AbortError' });
  expect((await tasks.extractMedia(archive, entry, join(folder, 'next'))).size).toBe(entry.size);
});
