/** What a path that somebody opens stands for: a project folder, or a package. */
import { open, readdir, realpath, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { MEDIA_INDEX_FILE } from '#core/files/media-index.ts';
import { HISTORY_FILE, isPackageName, LEGACY_PROJECT_FILE, PROJECT_FILE } from '#core/files/package.ts';
import { decodeAnyText } from '#core/language/decode-text.ts';
import { t } from '#core/language/i18n.ts';
import { ifThere } from '../system/stored-file.ts';
import { resolveProjectPath } from './project-paths.ts';
import { SEARCH_FILES } from './search/search-files.ts';

/** In the order in which they are looked for. */
export const PROJECT_FILES = [PROJECT_FILE, LEGACY_PROJECT_FILE];

export type Target = { folder: string; package?: undefined } | { package: string; folder?: undefined };

/** The live document of a folder, or null. Older packages can bear the same name, so only the content tells. */
export async function projectFileIn(root: string): Promise<string | null> {
  for (const name of PROJECT_FILES) {
    const file = join(root, name);
    if (await isDocument(file)) return file;
  }
  return null;
}

/** False for a file that can't be read. */
export async function isDocument(file: string): Promise<boolean> {
  // A named pipe would never answer.
  const info = await stat(file).catch(() => null);
  const input = info?.isFile() ? await open(file).catch(() => null) : null;
  try {
    const head = await input?.read(Buffer.alloc(512), 0, 512, 0);
    if (!head) return false;
    return decodeAnyText(head.buffer.subarray(0, head.bytesRead)).trimStart().startsWith('{');
  } catch {
    return false;
  } finally {
    await input?.close();
  }
}

/** What the service reads of a project folder by fixed names. */
const OWN_FILES = [...PROJECT_FILES, HISTORY_FILE, MEDIA_INDEX_FILE, ...SEARCH_FILES];

/** Refuses a folder whose own files lead out of it: it may come from anybody, and go on to anybody. */
export async function checkOwnFiles(folder: string): Promise<void> {
  const root = await realpath(folder);
  for (const name of OWN_FILES) await checkOwnFile(root, name);
}

async function checkOwnFile(root: string, name: string): Promise<void> {
  try {
    const found = await ifThere(stat(await resolveProjectPath(root, name)));
    if (!found || found.isFile()) return;
  } catch {
    // It leads out of the folder.
  }
  throw new Error(t('프로젝트 폴더의 {0}이(가) 보통 파일이 아니어서 열지 않았습니다.', name));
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
  if (!packages[0]) return { folder: path };
  await checkOwnFile(await realpath(path), packages[0]);
  return { package: join(path, packages[0]) };
}

/** A package's file name as people say it. */
export function packageTitle(file: string): string {
  return basename(file).replace(/\.(vbrv|vimbrel\.zip|vimbrel|zip)$/i, '');
}
