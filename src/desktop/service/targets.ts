/** What a path that somebody opens stands for: a project folder, or a package. */
import { open, readdir, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { isPackageName, LEGACY_PROJECT_FILE, PROJECT_FILE } from '#core/formats/package.ts';

/** In the order in which they are looked for. */
export const PROJECT_FILES = [PROJECT_FILE, LEGACY_PROJECT_FILE];

export type Target = { folder: string; package?: undefined } | { package: string; folder?: undefined };

/** The live document of a folder, or null. Older packages can bear the same name, so only the content tells. */
export async function projectFileIn(root: string): Promise<string | null> {
  for (const name of PROJECT_FILES) {
    const file = join(root, name);
    if (await isDocument(file).catch(() => false)) return file;
  }
  return null;
}

async function isDocument(file: string): Promise<boolean> {
  const input = await open(file);
  try {
    const { buffer, bytesRead } = await input.read(Buffer.alloc(512), 0, 512, 0);
    return buffer.toString('utf8', 0, bytesRead).trimStart().startsWith('{');
  } finally {
    await input.close();
  }
}

export async function resolveTarget(target: string): Promise<Target> {
  const path = resolve(target);
  if ((await projectFileIn(dirname(path))) === path) return { folder: dirname(path) };
  const info = await stat(path).catch(() => null);
  if (isPackageName(path) || /\.zip$/i.test(path)) {
    if (!info) throw new Error(`Project file not found: ${target}`);
    if (info.isFile()) return { package: path };
  }
  if (!info) throw new Error(`Folder not found: ${target}`);
  if (await projectFileIn(path)) return { folder: path };
  if (!info.isDirectory()) throw new Error('Open the project folder containing this JSON file');
  const packages = (await readdir(path)).filter(isPackageName);
  if (packages.length > 1) throw new Error('Several .vimbrel files here; name the one to open');
  return packages[0] ? { package: join(path, packages[0]) } : { folder: path };
}

/** A package's file name as people say it. */
export function packageTitle(file: string): string {
  return basename(file).replace(/\.(vbrv|vimbrel\.zip|vimbrel|zip)$/i, '');
}
