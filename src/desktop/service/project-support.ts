/** Files that the application keeps in a project folder, without ever taking back what a person changed in them. */
import { lstat, open, readFile, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { randomHex, sha } from '../system/digest.ts';
import { errorCode, errorMessage } from '../system/request-error.ts';
import { ifThere, writeAtomic } from '../system/stored-file.ts';

export interface SupportFile {
  name: string;
  data: string | Uint8Array;
  /** Permission bits. */
  mode?: number;
}

export interface SupportResult {
  created: string[];
  updated: string[];
  /** Files that differ from ours because somebody made or changed them. */
  preserved: string[];
  error?: string;
}

interface Manifest {
  version: 1;
  /** The hash of what we last wrote, by file name. */
  files: Record<string, string>;
}

export const SUPPORT_MANIFEST = '.vimbrel-support.json';

/**
 * Does not reject when something fails on the way: the message goes into `error` and the log.
 * Files handled before the failure stay listed in the result, but the manifest is not written in
 * that run.
 */
export async function ensureProjectSupport(
  root: string,
  { files = [], log = () => {} }: { files?: readonly SupportFile[]; log?: (line: string) => void } = {},
): Promise<SupportResult> {
  const result: SupportResult = { created: [], updated: [], preserved: [] };
  try {
    const before = await readManifest(join(root, SUPPORT_MANIFEST));
    const known = new Map(Object.entries(before.files));
    const written: [string, string][] = [];
    for (const file of files) {
      const hash = sha(file.data);
      const outcome = await keepFile(join(root, file.name), file, hash, known.get(file.name));
      if (outcome) result[outcome].push(file.name);
      // A preserved file drops out of the manifest, so later runs have no hash for it and leave it
      // alone. If its bytes come to equal ours again, keepFile returns null and it is recorded
      // once more.
      if (outcome !== 'preserved') written.push([file.name, hash]);
    }
    const manifest: Manifest = { version: 1, files: Object.fromEntries(written) };
    const text = `${JSON.stringify(manifest, null, 1)}\n`;
    // Comes after the files. After a stop in between, a file that already holds our bytes is
    // simply recorded by the next run.
    if (text !== before.text) await writeAtomic(join(root, SUPPORT_MANIFEST), text, { durable: true });
    const changed = [...result.created, ...result.updated];
    if (changed.length) log(`project support: ${changed.join(', ')}`);
  } catch (error) {
    result.error = errorMessage(error);
    log(`Project support setup skipped: ${result.error}`);
  }
  return result;
}

async function readManifest(file: string): Promise<{ files: Manifest['files']; text: string | null }> {
  const info = await ifThere(lstat(file));
  if (!info) return { files: {}, text: null };
  // lstat does not follow links, so a link in this place is refused too, before any support file
  // is touched.
  if (!info.isFile()) throw new Error('Support manifest is not a regular file');
  const text = await readFile(file, 'utf8');
  return { files: (JSON.parse(text) as Manifest).files ?? {}, text };
}

/** Null when the file already holds these bytes. */
async function keepFile(
  path: string,
  file: SupportFile,
  hash: string,
  lastWritten: string | undefined,
): Promise<'created' | 'updated' | 'preserved' | null> {
  const info = await ifThere(lstat(path));
  // A false from create means that something appeared at the path since the lstat; it is left as
  // it is.
  if (!info) return (await create(path, file)) ? 'created' : 'preserved';
  if (!info.isFile()) return 'preserved';
  const found = sha(await readFile(path));
  if (found === hash) return null;
  // With no recorded hash, `lastWritten` is undefined and any differing file counts as somebody's
  // own.
  if (found !== lastWritten) return 'preserved';
  const temporary = `${path}.${randomHex(6)}.tmp`;
  try {
    await create(temporary, file);
    // Looks a second time, because somebody may have edited or removed the file while the
    // temporary one was being written.
    const now = await ifThere(lstat(path));
    if (!now?.isFile() || sha(await readFile(path)) !== found) return 'preserved';
    await rename(temporary, path);
    return 'updated';
  } finally {
    // After a successful rename nothing is left here, and `force` keeps that from being an error.
    await rm(temporary, { force: true });
  }
}

async function create(path: string, { data, mode = 0o644 }: SupportFile): Promise<boolean> {
  try {
    // The flag `wx` refuses a path that exists, so create cannot overwrite anything.
    const output = await open(path, 'wx', mode & 0o777);
    await output.writeFile(data).finally(() => output.close());
    return true;
  } catch (error) {
    if (errorCode(error) === 'EEXIST') return false;
    throw error;
  }
}
