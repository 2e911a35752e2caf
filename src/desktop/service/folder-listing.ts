/** The media files and folders of a project folder, as the library mirrors them. */
import type { Dirent } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { ListedFile } from '#core/desktop/project-service.ts';
import { extensionOf, isAssetExtension } from '#core/files/package.ts';

interface Bounds {
  depth?: number;
  limit?: number;
}

/** What agents render is never library material. */
const RENDERS = 'renders';

/**
 * A folder that can't be read counts as empty, so one failure doesn't end the whole walk. The name
 * in RENDERS is skipped only at the root, where `folder` is empty; deeper down it is an ordinary
 * name. The sort gives each walk the same order, which the text compared in createFolderLook
 * relies on.
 */
async function entriesOf(root: string, folder: string): Promise<Dirent[]> {
  const entries = await readdir(join(root, folder), { withFileTypes: true }).catch(() => []);
  return entries
    .filter(({ name }) => !name.startsWith('.') && name !== 'node_modules' && (folder || name !== RENDERS))
    .sort((a, b) => a.name.localeCompare(b.name));
}

const within = (folder: string, name: string) => (folder ? `${folder}/${name}` : name);

/**
 * The root is level 0, so with depth 3 a/b/c/x.png is listed and a/b/c/d/x.png is not.
 */
async function listMedia(root: string, { depth = 3, limit = 1000 }: Bounds = {}): Promise<ListedFile[]> {
  const files: ListedFile[] = [];
  async function walk(folder: string, level: number): Promise<void> {
    for (const entry of await entriesOf(root, folder)) {
      // Outer walks stop here too, at their next entry, as all share one list.
      if (files.length >= limit) return;
      if (entry.name.endsWith('.tmp')) continue;
      const path = within(folder, entry.name);
      if (entry.isDirectory() && level < depth) await walk(path, level + 1);
      if (!entry.isFile() || !isAssetExtension(extensionOf(entry.name))) continue;
      // A file that vanished after its folder was read is left out.
      const info = await stat(join(root, path)).catch(() => null);
      if (info) files.push({ path, size: info.size, modified: Math.round(info.mtimeMs) });
    }
  }
  await walk('', 0);
  return files;
}

/** Lists the media of a folder, and tells when they have changed since somebody last looked. */
export function createFolderLook(root: string, onChange: () => void): () => Promise<ListedFile[]> {
  // Null until the first look, which therefore has nothing to compare with and reports no change.
  let last: string | null = null;
  return async () => {
    const files = await listMedia(root);
    const now = files.map(({ path, size, modified }) => `${path}:${size}:${modified}`).join('|');
    const isOther = last !== null && now !== last;
    last = now;
    if (isOther) onChange();
    return files;
  };
}

export async function listFolders(
  root: string,
  { depth = 3, limit = 500 }: Bounds = {},
): Promise<{ path: string }[]> {
  const folders: { path: string }[] = [];
  async function walk(folder: string, level: number): Promise<void> {
    for (const entry of await entriesOf(root, folder)) {
      if (folders.length >= limit) return;
      if (!entry.isDirectory()) continue;
      const path = within(folder, entry.name);
      folders.push({ path });
      // Folders are pushed one level above the walk that reads them, hence the + 1: with depth 3
      // the deepest is a/b/c, as in listMedia.
      if (level + 1 < depth) await walk(path, level + 1);
    }
  }
  await walk('', 0);
  return folders;
}
