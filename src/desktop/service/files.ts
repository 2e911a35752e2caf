/** Small steps with files that the whole service shares. */
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';
import { open, readFile, rename, rm } from 'node:fs/promises';
import { isMissing } from './request-error.ts';

/** SHA-256 of bytes, or of a text's UTF-8 bytes, in hex. */
export const sha = (data: string | Uint8Array) => createHash('sha256').update(data).digest('hex');

export const randomHex = (bytes: number) => randomBytes(bytes).toString('hex');

/** Compares two secrets without telling by its time where they differ. */
export function safeEqual(a: string, b: string): boolean {
  const [left, right] = [Buffer.from(a), Buffer.from(b)];
  return left.length === right.length && timingSafeEqual(left, right);
}

/**
 * Replaces a file in one step. A durable file's bytes are on the disk before the old ones are gone, so that it also
 * survives a power cut; what can be made again does without that wait.
 */
export async function writeAtomic(
  file: string,
  data: string | Uint8Array,
  { durable = false }: { durable?: boolean } = {},
): Promise<void> {
  const temporary = `${file}.${randomHex(4)}.tmp`;
  try {
    const output = await open(temporary, 'wx');
    try {
      await output.writeFile(data);
      if (durable) await output.datasync();
    } finally {
      await output.close();
    }
    await rename(temporary, file);
  } catch (error) {
    await rm(temporary, { force: true });
    throw error;
  }
}

/** The file's bytes, or null when there is no such file. */
export async function readIfThere(file: string): Promise<Buffer | null> {
  try {
    return await readFile(file);
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}

/** The parsed file, or null when it is missing or can't be read. */
export async function readJson<T>(file: string): Promise<T | null> {
  try {
    return JSON.parse(await readFile(file, 'utf8')) as T;
  } catch {
    return null;
  }
}
