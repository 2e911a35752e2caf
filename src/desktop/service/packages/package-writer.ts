/**
 * Writes packages, and updates them by appending: unchanged entries stay where they are in the file, changed ones
 * and a new directory follow behind the old end, or on a full disk go where earlier texts were. Whatever fails, the package
 * keeps its last complete content.
 */

import { spawn } from 'node:child_process';
import { constants, type Stats } from 'node:fs';
import { copyFile, type FileHandle, open, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { crc32 } from 'node:zlib';
import { safeZipName, type ZipEntries } from '#core/formats/zip-reader.ts';
import {
  centralHeader,
  endRecords,
  localHeader,
  MAX16,
  UTF8_NAMES,
  type ZipRecord,
} from '#core/formats/zip-records.ts';
import { hasRoomFor } from '../../system/disk-space.ts';
import {
  type Fingerprint,
  fingerprintFile,
  forgetFingerprint,
  mapMedia,
  mediaChanged,
  statSignature,
} from '../../system/media-tasks.ts';
import { digestOf, type MediaDigest } from '../../system/media-work.ts';
import { errorCode, isDiskFull, isForbidden, isMissing } from '../../system/request-error.ts';
import { ifThere, syncFolder, unfinishedPath } from '../../system/stored-file.ts';
import { type AppendClaim, CLAIM_MS, createClaim } from './append-claim.ts';
import { type Hole, holesBefore, takeRoom, unusedMedia } from './free-room.ts';
import { archiveStatSignature, type PackageDirectory, readPackage } from './package-reader.ts';
import {
  type FullReason,
  foldedName,
  gapBehindMedia,
  planReuse,
  type ReusePlan,
  writtenAnew,
} from './package-reuse.ts';

/**
 * One entry to write: bytes in memory, or a file that is streamed, with its fingerprint where it is known. What is kept stays as
 * the package has it, whether anybody can read it or not.
 */
export type PackageItem = { name: string; mode?: number } & (
  | { data: Uint8Array }
  | { file: string; fingerprint?: Fingerprint | null }
  | { isKept: true }
);

export interface PackageOptions {
  /** Reuse what an existing package already holds. */
  incremental?: boolean;
  /** Write into the existing file itself instead of a copy. */
  append?: boolean;
  clone?: (from: string, to: string) => Promise<void>;
  /** May still refuse the package right before others see it. `file` is what will be the package. */
  beforeCommit?: (file: string) => unknown;
  /** An append failed and was undone: the content is the old one, but the file has a new identity. */
  onTakenBack?: (signature: string) => void;
  /** The disk has taken so many more bytes. */
  onWritten?: (bytes: number) => void;
}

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
  /** The identity of the file that the digest belongs to, and whether nobody has read its bytes yet. */
  signature?: string;
  unread?: boolean;
}

const PIECE = 1024 * 1024;
/** Files copied at once: as many as Node waits for disks with. */
const COPIES = 4;
const CANNOT_CLONE = new Set(['ENOTSUP', 'EOPNOTSUPP', 'ENOSYS', 'EXDEV', 'EINVAL']);

export async function writePackage(
  target: string,
  items: readonly PackageItem[],
  options: PackageOptions = {},
): Promise<PackageResult> {
  const names = checkNames(items);
  const old = (options.incremental ?? true) ? await existingPackage(target) : null;
  if (old) await refuseProtected(target);
  const entries = await mapMedia(items, (item, index) => prepare(item, names[index]!, old));
  const planned = old ? await planReuse(target, old, entries) : writtenAnew<Prepared>('new-file');
  // A new file would lack what nobody can read. Where one is due the old one uses its room again instead.
  const keepsUnread = entries.some(({ item }) => 'isKept' in item);
  const plan: ReusePlan<Prepared> = keepsUnread ? { ...planned, reason: null } : planned;
  const writing = { target, entries, old, options };
  // A new file needs room for all of its media beside the old one, which may have most of them.
  const save = () =>
    writeWithin(writing, plan).catch(async (error) => {
      const freed = isDiskFull(error) && (await withoutUnused(writing).catch(() => null));
      if (!freed) throw error;
      return writeWithin({ ...writing, old: freed }, await planReuse(target, freed, entries));
    });
  const canAppend = options.append && plan.reused.size > 0;
  const mayBeReplaced = async () => !irreplaceable.has(target) && hasRoomFor(entries, target);
  if (canAppend && plan.reason !== null && !(await mayBeReplaced())) return save();
  const saved = keepsUnread && planned.reason !== null ? writeWithin(writing, plan) : write(writing, plan);
  return saved.catch((error) => {
    if (isForbidden(error)) irreplaceable.add(target);
    if (canAppend && (isDiskFull(error) || isForbidden(error))) return save();
    throw error;
  });
}

/**
 * A new file would take the place of one that somebody has protected. Only an attempt to write tells: permissions say little of a shared
 * folder, and some of those can't open a file for that at all.
 */
async function refuseProtected(target: string): Promise<void> {
  const output = await open(target, 'r+').catch((error) => {
    if (isForbidden(error)) throw error;
  });
  await output?.close();
}

/** Their folders take no new file, or keep everybody's from all others, and trying that again would write long films in vain. */
const irreplaceable = new Set<string>();

/**
 * Into the old file, as no new one can be written. It gets as short as it can: where removed media lie behind all others, the
 * texts take their room as soon as nothing lists them.
 */
async function writeWithin(writing: Writing, plan: ReusePlan<Prepared>): Promise<PackageResult> {
  const { target, entries, options } = writing;
  const result = await write({ ...writing, savesRoom: true }, { ...plan, reason: null });
  const now = options.append ? await existingPackage(target) : null;
  if (!now) return result;
  const media = entries.filter(({ item }) => !('data' in item));
  const reused = new Map(media.map((entry) => [entry, now.get(entry.item.name)!]));
  const gap = gapBehindMedia(now, reused.values());
  if (gap.end - gap.start < now.archiveSize - gap.end) return result;
  options.onTakenBack?.(now.signature);
  const outdated = gap.before(plan.outdated);
  // The package has everything already.
  return write({ ...writing, old: now, savesRoom: true }, { reason: null, reused, outdated }).catch(
    () => result,
  );
}

/**
 * Media that were removed are listed until there is room for a new file. Only when they aren't can others go where they lie: the
 * package must be whole at any moment, and nobody may take what is left of them for the media. Null where there are none.
 */
async function withoutUnused({
  target,
  entries: wanted,
  old,
  options,
}: Writing): Promise<PackageDirectory | null> {
  if (!old) return null;
  const unused = await unusedMedia(target, old);
  for (const { item } of wanted) if ('isKept' in item) unused.delete(item.name);
  const isStored = [...old.values()].every(({ method }) => method === 0);
  if (!unused.size || !isStored) return null;
  const items = [...old.keys()]
    .filter((name) => !unused.has(name))
    .map((name) => ({ name, isKept: true as const }));
  const names = checkNames(items);
  const entries = await Promise.all(items.map((item, index) => prepare(item, names[index]!, old)));
  const reused = new Map(entries.map((entry) => [entry, old.get(entry.item.name)!]));
  await write({ target, entries, old, options }, { reason: null, reused, outdated: new Map() });
  const now = await existingPackage(target);
  if (now) options.onTakenBack?.(now.signature);
  return now;
}

interface Writing {
  target: string;
  entries: readonly Prepared[];
  old: PackageDirectory | null;
  options: PackageOptions;
  /** What fits between the media and the last texts goes there, and all that follows leaves the file. */
  savesRoom?: boolean;
}

async function write(
  { target, entries, old, options, savesRoom }: Writing,
  plan: ReusePlan<Prepared>,
): Promise<PackageResult> {
  const { incremental = true, append = false, clone = cloneArchive, beforeCommit, onWritten } = options;
  const temporary = unfinishedPath(target, 8);
  let { reason } = plan;
  let output: FileHandle | undefined;
  let end = 0;
  let claim: AppendClaim | null = null;
  let isAnnounced = false;
  const appending = append && old !== null && reason === null;
  try {
    if (old && reason === null) {
      await sameArchive(target, old);
      if (append) await beforeCommit?.(target);
      else if (!(await tryClone(clone, target, temporary))) reason = 'clone-unavailable';
    }
    const { reused, outdated } = reason ? writtenAnew<Prepared>(reason) : plan;
    const size = reason ? 0 : old!.archiveSize;
    const gap = appending && savesRoom ? gapBehindMedia(old, reused.values()) : null;
    const arranged = (start: number) =>
      arrange(entries, {
        ...{ start, reused, outdated: gap ? gap.before(outdated) : outdated },
        holes: gap ? holesBefore(gap.start, old!) : [],
      });
    const inGap = gap && arranged(gap.start);
    const layout = inGap && inGap.end <= gap.end ? inGap : arranged(size);
    output = await open(appending ? target : temporary, reason ? 'wx' : 'r+');
    end = layout.end;
    if (appending && !gap) {
      claim = createClaim(output, old);
      await claim.stake();
    }
    await output.truncate(size);

    const parts = [...layout.writes];
    if (claim) {
      const first = parts.shift();
      if (first) await writePart(output, first);
      claim.begun(first && 'bytes' in first ? first.bytes : new Uint8Array());
    }
    const watch = { onWritten, beforePiece: claim?.check };
    await mapMedia(parts, (part) => writePart(output!, part, watch), { concurrency: COPIES });
    // Without this, a power cut could leave a complete directory over data that never arrived.
    if (!reason) await output.datasync();
    await claim?.check();
    await writeAt(output, layout.directory, layout.directoryStart);
    await Promise.all(entries.map(unchanged));
    if (appending) await sameFile(target, output, Math.max(end, size));
    else if (old) await keepPermissions(output, target);
    await output.sync();
    if (end < size) {
      // Until now the old end record was the last one.
      await output.truncate(end);
      await output.sync();
    }
    const signature = archiveStatSignature(await output.stat());
    await output.close();
    output = undefined;
    if (!appending) {
      await beforeCommit?.(temporary);
      isAnnounced = true;
      if (old) await sameArchive(target, old);
      // Two long copies may have been given one name, and each of them is somebody's backup.
      else if (incremental && (await ifThere(stat(target)))) throw new Error('A file with that name exists');
      await rename(temporary, target);
      if (old) await assertInPlace(target, signature);
      await syncFolder(dirname(target));
    }
    remember(target, Object.assign(layout.entries, { signature, archiveSize: end }));
    const reusedBytes = [...reused.values()].reduce((sum, entry) => sum + entry.compressed, 0);
    const mode = reason ? 'full' : 'incremental';
    return { mode, reason, bytesWritten: layout.written, reusedBytes, size: end };
  } catch (error) {
    if (output) {
      // Once it is lost, what follows the old end is the other run's.
      const signature = appending && !claim?.isLost ? await takeBack(output, end, old.archiveSize) : null;
      if (signature) {
        old!.signature = signature;
        options.onTakenBack?.(signature);
      }
      await output.close().catch(() => {});
    }
    // The new file was known as the package already. Until then the old one may be what somebody else has just put there.
    if (old && isAnnounced) options.onTakenBack?.(old.signature);
    await rm(temporary, { force: true });
    throw error;
  }
}

function checkNames(items: readonly PackageItem[]): Uint8Array[] {
  const taken = new Set<string>();
  return items.map(({ name }) => {
    const spelling = foldedName(safeZipName(name));
    if (taken.has(spelling)) throw new Error(`Duplicate package entry: ${name}`);
    taken.add(spelling);
    const bytes = new TextEncoder().encode(name);
    if (bytes.length > MAX16) throw new Error('Package entry name too long');
    return bytes;
  });
}

async function prepare(
  item: PackageItem,
  nameBytes: Uint8Array,
  old: PackageDirectory | null,
): Promise<Prepared> {
  if ('isKept' in item) {
    const entry = old?.get(item.name);
    if (!entry) throw new Error('Package changed during save');
    return { item, nameBytes, hash: '', ...entry };
  }
  const digest =
    'data' in item ? digestOf(item.data) : (item.fingerprint ?? (await fingerprintFile(item.file)));
  return { item, nameBytes, ...digest };
}

/** The directories of packages written last: reading one takes a look at every entry, and a save comes soon again. */
const written = new Map<string, PackageDirectory>();
const REMEMBERED = 8;

function remember(target: string, directory: PackageDirectory): void {
  written.delete(target);
  written.set(target, directory);
  if (written.size > REMEMBERED) written.delete(written.keys().next().value!);
}

/** Null when there is none. */
export async function existingPackage(target: string): Promise<PackageDirectory | null> {
  try {
    const known = written.get(target);
    if (known?.signature === archiveStatSignature(await stat(target))) return known;
    return await readPackage(target);
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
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

/** Bytes in memory, or a file to copy, with their place in the package. */
type Part = { at: number; bytes: Uint8Array } | { at: number; entry: Prepared; file: string };

/** Nothing is compressed, so the place of every byte is known before the first one is written. */
function arrange(
  entries: readonly Prepared[],
  { start, reused, outdated, holes }: Omit<ReusePlan<Prepared>, 'reason'> & { start: number; holes: Hole[] },
) {
  const writes: Part[] = [];
  const records: ZipRecord[] = [];
  const found: ZipEntries = new Map();
  let at = start;
  let inHoles = 0;
  let joined: Uint8Array[] = [];
  const endRun = () => {
    const bytes = Buffer.concat(joined);
    if (bytes.length) writes.push({ at: at - bytes.length, bytes });
    joined = [];
  };
  for (const entry of entries) {
    const { item, nameBytes: name, size, crc, hash } = entry;
    const record = { name, size, crc, hash, mode: item.mode };
    const before = reused.get(entry);
    if (before) {
      records.push({ ...record, flags: before.flags, offset: before.offset });
      found.set(item.name, { ...before, ...(hash && { hash }) });
      continue;
    }
    const header = localHeader({ ...record, flags: UTF8_NAMES, offset: 0 });
    const free = takeRoom(holes, header.length + size);
    const offset = free ?? at;
    const data = offset + header.length;
    records.push({ ...record, flags: UTF8_NAMES, offset });
    found.set(item.name, {
      start: data,
      size,
      compressed: size,
      method: 0,
      crc,
      offset,
      hash,
      flags: UTF8_NAMES,
    });
    const bytes = 'data' in item ? [header, item.data] : [header];
    if (free === null) {
      joined.push(...bytes);
      at += header.length + ('data' in item ? size : 0);
    } else {
      writes.push({ at: free, bytes: Buffer.concat(bytes) });
      inHoles += header.length + size;
    }
    if (!('file' in item)) continue;
    if (free === null) {
      endRun();
      at += size;
    }
    writes.push({ at: data, entry, file: item.file });
  }
  endRun();
  for (const [name, entry] of outdated) {
    records.push({ ...entry, name: new TextEncoder().encode(name) });
    found.set(name, entry);
  }
  const headers = records.map(centralHeader);
  const length = headers.reduce((sum, header) => sum + header.length, 0);
  const directory = Buffer.concat([...headers, endRecords(records.length, at, length)]);
  const end = at + directory.length;
  return {
    written: end - start + inHoles,
    end,
    writes,
    directory,
    directoryStart: at,
    entries: Object.assign(found, { directoryStart: at }),
  };
}

async function writeAt(output: FileHandle, bytes: Uint8Array, at: number): Promise<void> {
  for (let done = 0; done < bytes.length; ) {
    const { bytesWritten } = await output.write(bytes, done, bytes.length - done, at + done);
    if (!bytesWritten) throw new Error('Incomplete package write');
    done += bytesWritten;
  }
}

/** The next piece of a file is read while the last one is written. */
async function writePart(
  output: FileHandle,
  part: Part,
  { onWritten, beforePiece }: Pick<PackageOptions, 'onWritten'> & { beforePiece?: () => Promise<void> } = {},
): Promise<void> {
  if ('bytes' in part) return writeAt(output, part.bytes, part.at);
  const { entry, file } = part;
  const input = await open(file);
  try {
    const same = async () => statSignature(await input.stat()) === entry.signature;
    if (!(await same())) throw mediaChanged(basename(file));
    const buffers = [0, 1].map(() => Buffer.allocUnsafe(Math.min(PIECE, entry.size + 1)));
    const read = async () => {
      const buffer = buffers.reverse()[0]!;
      const { bytesRead } = await input.read(buffer, 0, buffer.length);
      return buffer.subarray(0, bytesRead);
    };
    let size = 0;
    let crc = 0;
    for (let piece = await read(); piece.length && size + piece.length <= entry.size; ) {
      await beforePiece?.();
      const writing = writeAt(output, piece, part.at + size);
      const next = read();
      if (entry.unread) crc = crc32(piece, crc);
      size += piece.length;
      const [follower] = await Promise.all([next, writing]);
      onWritten?.(piece.length);
      piece = follower;
    }
    // After a power cut a file can lack bytes that its times and its size still speak of.
    const isLost = entry.unread && crc !== entry.crc;
    if (isLost) forgetFingerprint(file);
    if (size !== entry.size || isLost || !(await same())) throw mediaChanged(basename(file));
  } finally {
    await input.close();
  }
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

/** Of two new files that took the old one's place at the same moment only the later is there. */
async function assertInPlace(target: string, signature: string): Promise<void> {
  await wait(CLAIM_MS);
  const now = await stat(target).catch(() => null);
  if (now && archiveStatSignature(now) !== signature) throw new Error('Package changed during save');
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
async function takeBack(output: FileHandle, end: number, archiveSize: number): Promise<string | null> {
  try {
    const { size } = await output.stat();
    if (size > Math.max(end, archiveSize) || size < archiveSize) return null;
    await output.truncate(archiveSize);
    return archiveStatSignature(await output.stat());
  } catch {
    // Readers find the old end record anyway.
    return null;
  }
}
