/** Knows the content of a work copy's media before it is served, without reading again what has not changed. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { HISTORY_FILE, localSources, mediaNames, PROJECT_FILE } from '#core/files/package.ts';
import { parseSavedDocument } from '#core/files/saved-document.ts';
import { sha } from '../system/digest.ts';
import { type Fingerprint, fingerprintFile, mapMedia, rememberFingerprint } from '../system/media-tasks.ts';
import { readIfThere, readJson, writeAtomic } from '../system/stored-file.ts';
import { contentHashOf } from './packages/packing.ts';
import { resolveProjectPath } from './project-paths.ts';
import { parseHistory } from './saved-history.ts';

const CACHE = '.vimbrel-fingerprints.json';

type SavedFingerprint = Fingerprint & { src: string };

interface SavedFingerprints {
  version: 1;
  files: SavedFingerprint[];
  /** SHA-256 of the compact text of `files`. */
  checksum: string;
}

export interface VerifyOptions {
  /** The folder is the one that the fingerprints were written for. */
  trustCache: boolean;
  onProgress(progress: VerifyProgress): void;
}

export interface VerifyProgress {
  phase: 'verify';
  done: number;
  total: number;
  file?: string;
}

/** Gives the media that the document and its undo steps name. Fails when one is missing from the work copy, or damaged. */
export async function verifyMedia(
  root: string,
  { trustCache, onProgress }: VerifyOptions,
): Promise<ReadonlySet<string>> {
  if (trustCache) await recall(root);
  const project = parseSavedDocument(await readFile(join(root, PROJECT_FILE)), PROJECT_FILE);
  const undo = await readIfThere(join(root, HISTORY_FILE));
  const history = parseHistory(undo);
  if (undo && !history) throw new Error('Damaged undo history');
  const sources = localSources(project, history);
  const names = mediaNames(project, history);
  const total = sources.size;
  let done = 0;
  onProgress({ phase: 'verify', done, total });
  const files: SavedFingerprint[] = [];
  await mapMedia(sources, async (src) => {
    const file = names.get(src) ?? src;
    onProgress({ phase: 'verify', done, total, file });
    const { hash, crc, size, signature } = await fingerprintFile(await resolveProjectPath(root, src));
    if ((contentHashOf(src) ?? hash) !== hash) throw new Error(`Damaged project media: ${src}`);
    files.push({ src, hash, crc, size, signature });
    done += 1;
    onProgress({ phase: 'verify', done, total, file });
  });
  const saved: SavedFingerprints = { version: 1, files, checksum: sha(JSON.stringify(files)) };
  await writeAtomic(join(root, CACHE), JSON.stringify(saved));
  return sources;
}

async function recall(root: string): Promise<void> {
  const saved = await readJson<SavedFingerprints>(join(root, CACHE));
  if (!Array.isArray(saved?.files) || saved.checksum !== sha(JSON.stringify(saved.files))) return;
  await mapMedia(saved.files, async (entry) => {
    const file = await resolveProjectPath(root, entry.src).catch(() => null);
    if (file) await rememberFingerprint(file, { ...entry, unread: true }).catch(() => false);
  });
}
