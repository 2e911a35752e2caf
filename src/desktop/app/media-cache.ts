/** The copies and pictures of media that are made again when needed. Projects and their recovery copies lie elsewhere. */
import { existsSync, renameSync } from 'node:fs';
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { mediaCacheRoot } from '../media/find-ffmpeg.ts';
import type { Log } from './main-log.ts';
import type { ProjectWindows } from './project-windows.ts';

export interface MediaCache {
  info(): Promise<{ bytes: number; openProjects: number }>;
  /** Open projects play from it, so it stays while there are any. */
  clear(): Promise<{ cleared: true; bytes: number } | { cleared: false; openProjects: number }>;
}

export function createMediaCache(
  projects: Pick<ProjectWindows, 'count'>,
  log: Log,
  root = mediaCacheRoot(),
): MediaCache {
  const folder = join(root, 'media');
  const cleared = join(root, 'media-cleared');
  return {
    info: async () => ({ bytes: await folderBytes(folder), openProjects: projects.count }),
    async clear() {
      await rm(cleared, { recursive: true, force: true });
      if (projects.count > 0) return { cleared: false, openProjects: projects.count };
      // In one step, so that a project which opens from now on keeps what it makes.
      if (existsSync(folder)) renameSync(folder, cleared);
      const bytes = await folderBytes(cleared);
      await rm(cleared, { recursive: true, force: true });
      log(`cache cleared: ${bytes} bytes`);
      return { cleared: true, bytes };
    },
  };
}

/** What the regular files below a folder take. What can't be read counts nothing. */
export async function folderBytes(folder: string): Promise<number> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const sizes = entries.map((entry) => {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) return folderBytes(path);
    if (!entry.isFile()) return 0;
    return stat(path).then(
      ({ size }) => size,
      () => 0,
    );
  });
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
}
