/**
 * Writes packages, and updates them by appending: unchanged entries stay where they are in the file, changed ones
 * and a new directory follow behind the old end. Whatever fails, the package keeps its last complete content.
 */
import { spawn } from 'node:child_process';
import { constants, type Stats } from 'node:fs';
import { copyFile, type FileHandle, open, rename, rm, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { crc32 } from 'node:zlib';
import { safeZipName, type ZipEntry } from '#core/formats/zip-reader.ts';
import { centralHeader, endRecords, localHeader, MAX16, UTF8_NAMES } from '#core/formats/zip-records.ts';
import { randomHex } from './files.ts';
import { type Fingerprint, fingerprintFile, mapMedia, mediaChanged, statSignature } from './media-tasks.ts';
import { digestOf, type MediaDigest, readEntry } from './media-work.ts';
import { archiveStatSignature, type PackageDirectory, readPackage } from './package-reader.ts';
import { errorCode, isMissing } from './request-error.ts';

/** One entry to write: bytes in memory, or a file that is streamed, with its fingerprint where it is known. */
export type PackageItem = { name: string; mode?: number } & (
  | { data: Uint8Array }
  | { file: string; fingerprint?: Fingerprint | null }
);

export interface PackageOptions {
  /** Reuse what an existing package already holds. */
  incremental?: boolean;
  /** Write into the existing file itself instead of a copy. */
  append?: boolean;
  clone?: (from: string, to: string) => Promise<void>;
  /** May still refuse the package right before others see it. */
  beforeCommit?: () => unknown;
}

export type FullReason =
  'new-file' | 'media-changed' | 'compaction' | 'no-reusable-entries' | 'clone-unavailable';

export interface PackageResult {
  mode: 'full' | 'incremental';
  /** Why everything was written. */
  reason: FullReason | null;
  bytesWritten: number;
  reusedBytes: number;
  size: number;
}

interface Prepared extends MediaDigest {
  item: PackageItem;
  nameBytes: Uint8Array;
  /** The identity of the file that the digest belongs to. */
  signature?: string;
}

const PIECE = 4 * 1024 * 1024;
/** Small writes are joined up to this size. */
const JOINED = 1024 * 1024;
const DEAD_BYTES = 16 * 1024 * 1024;
const CANNOT_CLONE = new Set(['ENOTSUP', 'EOPNOTSUPP', 'ENOSYS', 'EXDEV', 'EINVAL']);

export async function writePackage(
  target: string,
  items: readonly PackageItem[],
  { incremental = true, append = false, clone = cloneArchive, beforeCommit }: PackageOptions = {},
): Promise<PackageResult> {
  const names = checkNames(items);
  const entries = await mapMedia(items, (item, index) => prepare(item, names[index]!));
  const old = incremental ? await readExisting(target) : null;
  const plan = old ? await planReuse(target, old, entries) : { reason: 'new-file' as const };
  const temporary = `${target}.${randomHex(8)}.tmp`;

  let reused = new Map<Prepared, ZipEntry>();
  let reason: FullReason | null = plan.reason;
  let output: FileHandle | undefined;
  let writer: ReturnType<typeof createOutput> | undefined;
  const appending = append && old !== null && plan.reason === null;
  try {
    if (old && plan.reason === null) {
      await sameArchive(target, old);
      if (append) await beforeCommit?.();
      else if (!(await tryClone(clone, target, temporary))) reason = 'clone-unavailable';
      if (!reason) reused = plan.reused;
    }
    const start = reason ? 0 : old!.archiveSize;
    output = await open(appending ? target : temporary, reason ? 'wx' : 'r+');
    if (appending) await output.truncate(start);
    writer = createOutput(output, start);

    const offsets = await writeEntries(writer, entries, reused);
    // Without this, a power cut could leave a complete directory over data that never arrived.
    if (!reason) await writer.sync();
    await writeDirectory(writer, entries, reused, offsets);
    await Promise.all(entries.map(unchanged));
    await writer.flush();
    if (appending) await sameFile(target, output, writer.end);
    else if (old) await keepPermissions(output, target);
    await output.truncate(writer.end);
    await output.sync();
    await output.close();
    output = undefined;
    if (!appending) {
      if (old) await sameArchive(target, old);
      await beforeCommit?.();
      await rename(temporary, target);
    }
    const reusedBytes = [...reused.values()].reduce((sum, entry) => sum + entry.compressed, 0);
    const mode = reason ? 'full' : 'incremental';
    return { mode, reason, bytesWritten: writer.end - start, reusedBytes, size: writer.end };
  } catch (error) {
    if (output) {
      if (appending && writer) await takeBack(output, writer.end, old.archiveSize);
      await output.close().catch(() => {});
    }
    await rm(temporary, { force: true });
    throw error;
  }
}

function checkNames(items: readonly PackageItem[]): Uint8Array[] {
  const taken = new Set<string>();
  return items.map(({ name }) => {
    const spelling = safeZipName(name).normalize('NFC').toLowerCase();
    if (taken.has(spelling)) throw new Error(`Duplicate package entry: ${name}`);
    taken.add(spelling);
    const bytes = new TextEncoder().encode(name);
    if (bytes.length > MAX16) throw new Error('Package entry name too long');
    return bytes;
  });
}

async function prepare(item: PackageItem, nameBytes: Uint8Array): Promise<Prepared> {
  const digest =
    'data' in item ? digestOf(item.data) : (item.fingerprint ?? (await fingerprintFile(item.file)));
  return { item, nameBytes, ...digest };
}

async function readExisting(target: string): Promise<PackageDirectory | null> {
  try {
    return await readPackage(target);
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}

type Plan = { reason: FullReason } | { reason: null; reused: Map<Prepared, ZipEntry> };

/** Removed and replaced media would stay in the file as dead bytes, so they ask for a new one. */
async function planReuse(target: string, old: PackageDirectory, entries: Prepared[]): Promise<Plan> {
  const reused = new Map<Prepared, ZipEntry>();
  const names = new Set(entries.map(({ item }) => item.name));
  let mediaChanged = [...old.keys()].some((name) => !names.has(name));
  let live = 0;
  for (const entry of entries) {
    const { name } = entry.item;
    live += entry.size + 30 + entry.nameBytes.length;
    const before = old.get(name);
    if (!before) continue;
    const comparable = before.method === 0 && before.size === entry.size && before.crc === entry.crc;
    const same = comparable && (before.hash ?? (await storedHash(target, name, before))) === entry.hash;
    if (same) reused.set(entry, before);
    else if (before.method !== 0 || name.startsWith('media/')) mediaChanged = true;
  }
  if (mediaChanged) return { reason: 'media-changed' };
  if (old.archiveSize - live > Math.max(DEAD_BYTES, live / 5)) return { reason: 'compaction' };
  return reused.size ? { reason: null, reused } : { reason: 'no-reusable-entries' };
}

/** Older writers kept no hash. */
async function storedHash(target: string, name: string, entry: ZipEntry): Promise<string> {
  try {
    return (await readEntry(target, entry, () => {})).hash;
  } catch {
    throw new Error(`Damaged package entry: ${name}`);
  }
}

async function tryClone(clone: typeof cloneArchive, from: string, to: string): Promise<boolean> {
  try {
    await clone(from, to);
    return true;
  } catch (error) {
    await rm(to, { force: true });
    if (CANNOT_CLONE.has(errorCode(error) ?? '')) return false;
    throw error;
  }
}

/** A copy that shares the old file's blocks until one of the two changes. */
export async function cloneArchive(from: string, to: string): Promise<void> {
  if (process.platform !== 'darwin') return copyFile(from, to, constants.COPYFILE_FICLONE_FORCE);
  await new Promise<void>((resolve, reject) => {
    const copy = spawn('/bin/cp', ['-c', from, to], { stdio: ['ignore', 'ignore', 'pipe'] });
    let log = '';
    copy.stderr.on('data', (text: Buffer) => {
      if (log.length < 4096) log += text;
    });
    copy.on('error', reject);
    copy.on('close', (code) =>
      code === 0 ? resolve() : reject(new Error(`Package clone failed: ${log.trim()}`)),
    );
  });
}

/** Joins small writes, and knows where the file ends. */
function createOutput(output: FileHandle, start: number) {
  let joined: Uint8Array[] = [];
  let length = 0;
  let end = start;

  async function flush(): Promise<void> {
    if (!length) return;
    const bytes = joined.length === 1 ? joined[0]! : Buffer.concat(joined, length);
    joined = [];
    length = 0;
    for (let done = 0; done < bytes.length; ) {
      const { bytesWritten } = await output.write(bytes, done, bytes.length - done, end);
      if (!bytesWritten) throw new Error('Incomplete package write');
      done += bytesWritten;
      end += bytesWritten;
    }
  }

  return {
    /** Where the next byte goes. */
    get position() {
      return end + length;
    },
    /** Where the file ends as it stands. */
    get end() {
      return end;
    },
    async write(bytes: Uint8Array) {
      joined.push(bytes);
      length += bytes.length;
      if (length >= JOINED) await flush();
    },
    flush,
    async sync() {
      await flush();
      await output.datasync();
    },
  };
}
type Output = ReturnType<typeof createOutput>;

async function writeEntries(
  output: Output,
  entries: Prepared[],
  reused: Map<Prepared, ZipEntry>,
): Promise<Map<Prepared, number>> {
  const offsets = new Map<Prepared, number>();
  for (const entry of entries) {
    if (reused.has(entry)) continue;
    const { item, nameBytes: name, size, crc, hash } = entry;
    const offset = output.position;
    offsets.set(entry, offset);
    await output.write(localHeader({ name, size, crc, hash, flags: UTF8_NAMES, offset }));
    if ('data' in item) await output.write(item.data);
    else await copyMedium(output, entry, item.file);
  }
  return offsets;
}

/** The next piece is read while the last one is written. */
async function copyMedium(output: Output, entry: Prepared, file: string): Promise<void> {
  const input = await open(file);
  try {
    const same = async () => statSignature(await input.stat()) === entry.signature;
    if (!(await same())) throw mediaChanged(basename(file));
    const buffers = [0, 1].map(() => Buffer.allocUnsafe(Math.min(PIECE, entry.size + 1)));
    // Only the last piece is shorter than its buffer, so no buffer is filled again before it was written.
    const read = async () => {
      const buffer = buffers.reverse()[0]!;
      let length = 0;
      while (length < buffer.length) {
        const { bytesRead } = await input.read(buffer, length, buffer.length - length);
        if (!bytesRead) break;
        length += bytesRead;
      }
      return buffer.subarray(0, length);
    };
    let size = 0;
    let crc = 0;
    let next = read();
    for (let piece = await next; piece.length; piece = await next) {
      next = read();
      size += piece.length;
      const writing = output.write(piece);
      crc = crc32(piece, crc);
      await Promise.all([writing, next]);
      if (size > entry.size) break;
    }
    await next;
    // The bytes are checked as well: a disk can lose them without a trace in the file's times.
    if (size !== entry.size || crc !== entry.crc || !(await same())) throw mediaChanged(basename(file));
  } finally {
    await input.close();
  }
}

async function writeDirectory(
  output: Output,
  entries: Prepared[],
  reused: Map<Prepared, ZipEntry>,
  offsets: Map<Prepared, number>,
): Promise<void> {
  const start = output.position;
  for (const entry of entries) {
    const { item, nameBytes: name, size, crc, hash } = entry;
    const before = reused.get(entry);
    const offset = before?.offset ?? offsets.get(entry)!;
    const flags = before?.flags ?? UTF8_NAMES;
    await output.write(centralHeader({ name, size, crc, hash, flags, offset, mode: item.mode }));
  }
  await output.write(endRecords(entries.length, start, output.position - start));
}

async function unchanged({ item, signature }: Prepared): Promise<void> {
  if (!('file' in item)) return;
  const now = await stat(item.file).catch(() => null);
  if (!now || statSignature(now) !== signature) throw mediaChanged(basename(item.file));
}

async function sameArchive(target: string, old: PackageDirectory): Promise<void> {
  const now = await stat(target).catch(() => null);
  if (!now || archiveStatSignature(now) !== old.signature) throw new Error('Package changed during save');
}

/** The file that is written must still be the one at the path, and nobody else may have written to it. */
async function sameFile(target: string, output: FileHandle, end: number): Promise<void> {
  const ours = await output.stat();
  const there: Stats | null = await stat(target).catch(() => null);
  if (there?.dev !== ours.dev || there.ino !== ours.ino || ours.size !== end) {
    throw new Error('Package changed during append');
  }
}

/** Some disks have no permissions to set. */
async function keepPermissions(output: FileHandle, target: string): Promise<void> {
  const { mode } = await stat(target);
  await output.chmod(mode & 0o777).catch(() => {});
}

/** Makes the old end record the last one again, unless somebody else wrote behind ours. */
async function takeBack(output: FileHandle, end: number, archiveSize: number): Promise<void> {
  try {
    if ((await output.stat()).size === end) await output.truncate(archiveSize);
  } catch {
    // Readers find the old end record anyway.
  }
}
