/** For tests: a disk that is asked before each single change, and can refuse it. */
import type { FileHandle } from 'node:fs/promises';
import { join } from 'node:path';

/**
 * Shared by the argument and the result of `withDisk`, so code that takes a file system accepts
 * either.
 */
type FileSystem = typeof import('node:fs/promises');

export interface DiskChange {
  path: string;
  /** By how many bytes a file gets longer. */
  growth: number;
}

/** What Node does in several steps takes several changes: a file is there before its bytes are, and a folder goes piece by piece. */
export function withDisk(files: FileSystem, take: (change: DiskChange) => void): FileSystem {
  // `lstat` doesn't follow links, so a link whose target is gone still counts as there.
  const isThere = (path: string) =>
    files.lstat(path).then(
      () => true,
      () => false,
    );

  function written(handle: FileHandle, path: string): FileHandle {
    // The handle's own methods are bound before `Object.assign` puts the new ones in their place;
    // looked up later, they would call themselves.
    const write = handle.write.bind(handle) as (...args: unknown[]) => unknown;
    const [writeFile, truncate] = [handle.writeFile.bind(handle), handle.truncate.bind(handle)];
    // Only bytes beyond the present end count: 4 bytes at position 8 of a 10-byte file end at 12,
    // so the growth is 2. Overwriting gives 0, never less.
    const grow = async (end: number) => take({ path, growth: Math.max(0, end - (await handle.stat()).size) });
    return Object.assign(handle, {
      async write(bytes: Uint8Array, from: number, length: number, at: number) {
        await grow(at + length);
        return write(bytes, from, length, at);
      },
      async writeFile(data: string | Uint8Array) {
        // The whole data counts as growth, which fits a file that `open` has just emptied. A
        // string is measured in bytes, not characters.
        take({ path, growth: Buffer.byteLength(data) });
        return writeFile(data);
      },
      async truncate(size: number) {
        // A file that already has this size is not asked about; a shorter one is a change with
        // growth 0.
        if ((await handle.stat()).size !== size) await grow(size);
        return truncate(size);
      },
    });
  }

  const disk = {
    async open(path: string, flags = 'r', mode?: number) {
      if (flags === 'r') return files.open(path, flags, mode);
      // An `r+` handle alters nothing by being opened, so only its later writes are asked about.
      // Other flags may create or empty the file, which is a change of its own.
      if (!flags.startsWith('r')) take({ path, growth: 0 });
      return written(await files.open(path, flags, mode), path);
    },
    async writeFile(
      path: string,
      data: string | Uint8Array,
      { flag = 'w', mode }: { flag?: string; mode?: number } = {},
    ) {
      // Two questions, one for the file and one for its content. If `take` throws at the second,
      // the file stays behind empty, and the handle is still closed.
      const output = await disk.open(path, flag, mode);
      await output.writeFile(data).finally(() => output.close());
    },
    async copyFile(from: string, to: string, mode?: number) {
      take({ path: to, growth: (await files.stat(from)).size });
      return files.copyFile(from, to, mode);
    },
    async link(from: string, to: string) {
      take({ path: to, growth: 0 });
      return files.link(from, to);
    },
    async rename(from: string, to: string) {
      take({ path: to, growth: 0 });
      return files.rename(from, to);
    },
    async mkdir(path: string, options?: { recursive?: boolean; mode?: number }) {
      // A recursive call is one change for the last folder, however many parents are made with it.
      if (!(await isThere(path))) take({ path, growth: 0 });
      return files.mkdir(path, options);
    },
    async rmdir(path: string) {
      take({ path, growth: 0 });
      return files.rmdir(path);
    },
    async rm(path: string, options: { recursive?: boolean; force?: boolean } = {}) {
      if (options.recursive && (await files.lstat(path).catch(() => null))?.isDirectory()) {
        // Sorted, so that the changes come in the same order on every run. A refusal midway leaves
        // the later entries and the folder itself in place.
        for (const name of (await files.readdir(path)).sort()) await disk.rm(join(path, name), options);
        return disk.rmdir(path);
      }
      if (await isThere(path)) take({ path, growth: 0 });
      return files.rm(path, options);
    },
  };
  // What `disk` doesn't replace goes to `files` without a question.
  return { ...files, ...disk } as unknown as FileSystem;
}
