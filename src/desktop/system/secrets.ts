/** Keeps projects, and the tokens that lead to them, from other users and out of logs. */
import { chmod, lstat, mkdir, readdir, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname } from 'node:path';
import { ifThere } from './stored-file.ts';

/** The first part of the path behind a loopback address, also where the address is percent-encoded. */
const TOKEN = /((?:127\.0\.0\.1|localhost)(?::|%3A)\d+(?:\/|%2F))[\w-]{24}/gi;
/** Longer than anything that the pattern finds. */
const OVERLAP = 64;

const STICKY = 0o1000;
const OTHERS_WRITE = 0o022;

export const withoutTokens = (text: string) => text.replace(TOKEN, '$1[redacted]');

/** The same for a stream, whose parts may end in the middle of a token. */
export async function* streamWithoutTokens(parts: AsyncIterable<Buffer>): AsyncIterable<Buffer> {
  let held = '';
  for await (const part of parts) {
    const text = withoutTokens(held + part.toString('latin1'));
    held = text.slice(-OVERLAP);
    yield Buffer.from(text.slice(0, -OVERLAP), 'latin1');
  }
  yield Buffer.from(held, 'latin1');
}

/**
 * Makes a folder for the application, and closes it to other users where the disk allows that. A setting may name one that
 * is there for other things too, or for everybody: that stays as it is.
 */
export async function ensurePrivateFolder(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true });
  const isOurs = /^vimbrel$/i.test(basename(folder)) || (await readdir(folder)).length === 0;
  if (isOurs && !((await stat(folder)).mode & STICKY)) await chmod(folder, 0o700).catch(() => {});
}

/** Makes a folder that only this user can get at. */
export async function ensureOwnFolder(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await checkOwnFolder(folder);
}

/** Fails for a folder among everybody's temporary files that another user has made first, under a name that can be guessed. */
export async function checkOwnFolder(folder: string): Promise<void> {
  if (process.platform === 'win32' || dirname(folder) !== tmpdir()) return;
  const info = await ifThere(lstat(folder));
  const isOwn = info?.isDirectory() && info.uid === process.getuid!() && !(info.mode & OTHERS_WRITE);
  if (info && !isOwn) throw new Error(`Another user can write to ${folder}. Remove it and try again.`);
}
