/** What a media file holds, by the SHA-256 of its bytes. The cache tells other processes of large files, which take long to read. */
import { createHash } from 'node:crypto';
import { mkdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { fingerprintFile, statSignature } from '../system/media-tasks.ts';
import { writeAtomic } from '../system/stored-file.ts';

const LARGE = 1024 * 1024;

export async function contentId(file: string, cache: string): Promise<string> {
  const info = await stat(file);
  if (info.size < LARGE) return (await fingerprintFile(file)).hash;
  const folder = join(cache, 'contents');
  const noteOf = (signature: string) => join(folder, createHash('sha256').update(signature).digest('hex'));
  const noted = await readFile(noteOf(statSignature(info)), 'utf8').catch(() => '');
  if (/^[0-9a-f]{64}$/.test(noted)) return noted;
  const { hash, signature } = await fingerprintFile(file);
  // It is only quicker with a note.
  await mkdir(folder, { recursive: true })
    .then(() => writeAtomic(noteOf(signature), hash))
    .catch(() => {});
  return hash;
}
