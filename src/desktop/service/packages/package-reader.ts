/** Reads packages on disk: their directory, and one entry's bytes. Media stay where they are. */
import type { Stats } from 'node:fs';
import { open } from 'node:fs/promises';
import { TEXT_BYTES } from '#core/formats/package.ts';
import { readZipDirectory, type ZipDirectory, type ZipEntry } from '#core/formats/zip-reader.ts';
import { readEntry } from '../../system/media-work.ts';

export interface PackageDirectory extends ZipDirectory {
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
    const directory = await readZipDirectory(async (at, length) => {
      const bytes = Buffer.allocUnsafe(length);
      for (let done = 0; done < length; ) {
        const { bytesRead } = await handle.read(bytes, done, length - done, at + done);
        if (!bytesRead) throw new Error('Incomplete archive read');
        done += bytesRead;
      }
      return bytes;
    }, info.size);
    return Object.assign(directory, { signature: archiveStatSignature(info) });
  } finally {
    await handle.close();
  }
}

/** The bytes of a text, such as the document. */
export async function packageEntry(file: string, entry: ZipEntry): Promise<Buffer> {
  if (entry.size > TEXT_BYTES) throw new Error('Invalid ZIP size');
  const parts: Buffer[] = [];
  await readEntry(file, entry, (bytes) => {
    parts.push(bytes);
  });
  return Buffer.concat(parts);
}
