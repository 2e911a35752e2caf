/** Hashes, random names and the comparison of secrets. */
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';

/** SHA-256 of bytes, or of a text's UTF-8 bytes, in hex. */
export const sha = (data: string | Uint8Array) => createHash('sha256').update(data).digest('hex');

export const randomHex = (bytes: number) => randomBytes(bytes).toString('hex');

/** Compares two secrets without telling by its time where they differ. */
export function safeEqual(a: string, b: string): boolean {
  const [left, right] = [Buffer.from(a), Buffer.from(b)];
  return left.length === right.length && timingSafeEqual(left, right);
}
