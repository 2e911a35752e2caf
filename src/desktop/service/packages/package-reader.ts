/** Reads packages on disk: their directory, and one entry's bytes. Media stay where they are. */
import type { Stats } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { TEXT_BYTES } from '#core/files/package.ts';
import { type PackageContents, readPackageContents } from '#core/files/package-contents.ts';
import { checkInflation } from '#core/files/saved-document.ts';
import type { ZipEntry } from '#core/formats/zip-reader.ts';
import { digestOf, readEntry } from '../../system/media-work.ts';
import { isReadError } from '../../system/request-error.ts';

export interface PackageDirectory extends PackageContents {
  /** The package's identity when it was read. */
  signature: string;
}

/** A package's identity. Renaming it or linking to it leaves it the same. */
export function archiveStatSignature(info: Stats): string {
  return [info.dev, info.ino, info.size, info.mtimeMs].join(':');
}

export async function readPackage(file: string): Promise<PackageDirectory> {
  const handle = await open(file);
  try {
    const info = await handle.stat();
    const directory = await readPackageContents((at, length) => readAt(handle, at, length), info.size);
    return Object.assign(directory, { signature: archiveStatSignature(info) });
  } finally {
    await handle.close();
  }
}

async function readAt(handle: FileHandle, at: number, length: number): Promise<Buffer> {
  const bytes = Buffer.allocUnsafe(length);
  for (let done = 0; done < length; ) {
    const { bytesRead } = await handle.read(bytes, done, length - done, at + done);
    if (!bytesRead) throw new Error('Incomplete archive read');
    done += bytesRead;
  }
  return bytes;
}

/** Holds the directory, with the checksum of every entry, of packages with thousands of files. */
const TAIL = 1024 * 1024;

export interface ArchiveIdentity {
  signature: string;
  /** The same for an identical copy of the file, whatever its times. */
  content: string;
  size: number;
}

/** With a size, of the file's beginning of that length. */
export async function archiveIdentity(file: string, part?: number): Promise<ArchiveIdentity> {
  const handle = await open(file);
  try {
    const info = await handle.stat();
    const size = part ?? info.size;
    const signature = archiveStatSignature(info);
    const length = Math.min(TAIL, size);
    const tail = await readAt(handle, size - length, length).catch(async (error) => {
      // Of what a disk doesn't give no copy can be told to be the same.
      if (isReadError(error)) return Buffer.from(signature);
      // Another program is just saving it, and has made it shorter.
      if (archiveStatSignature(await handle.stat()) !== signature) return null;
      throw error;
    });
    return tail ? { signature, content: digestOf(tail).hash, size } : archiveIdentity(file, part);
  } finally {
    await handle.close();
  }
}

/** The bytes of a text, such as the document. */
export async function packageEntry(file: string, entry: ZipEntry, name: string): Promise<Buffer> {
  if (entry.size > TEXT_BYTES) throw new Error('Invalid ZIP size');
  checkInflation(entry, name);
  const parts: Buffer[] = [];
  await readEntry(file, entry, (bytes) => {
    parts.push(bytes);
  });
  return Buffer.concat(parts);
}
