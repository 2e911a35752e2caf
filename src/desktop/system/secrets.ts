/** Keeps projects, and the tokens that lead to them, from other users and out of logs. */
import { chmod, mkdir, readdir, stat } from 'node:fs/promises';
import { basename } from 'node:path';

/** The first part of the path behind a loopback address, also where the address is percent-encoded. */
const TOKEN = /((?:127\.0\.0\.1|localhost)(?::|%3A)\d+(?:\/|%2F))[\w-]{24}/gi;
/** Longer than anything that the pattern finds. */
const OVERLAP = 64;

const STICKY = 0o1000;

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
