/**
 * Another run of the application, such as a colleague's in a shared folder, may append to a package at the same moment, or while this one
 * sleeps with its laptop. What lies right behind the old end tells whose turn it is: a mark, which counts once it has stayed for a moment,
 * and then the first bytes that were written.
 */
import { randomBytes } from 'node:crypto';
import type { FileHandle } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { archiveStatSignature, type PackageDirectory } from './package-reader.ts';

/** Longer than a run takes from its last look at a package to its first write. */
export const CLAIM_MS = 10;
/** An entry's header with its checksum, and the beginning of its text. */
const SIGN_BYTES = 256;

export type AppendClaim = ReturnType<typeof createClaim>;

export function createClaim(output: FileHandle, { signature, archiveSize }: PackageDirectory) {
  let sign: Uint8Array = randomBytes(16);
  const claim = {
    /** What follows the old end is the other run's. */
    isLost: false,

    async stake(): Promise<void> {
      if (archiveStatSignature(await output.stat()) === signature) {
        await output.write(sign, 0, sign.length, archiveSize);
        await wait(CLAIM_MS);
      }
      await claim.check();
    },

    /** These bytes have taken the mark's place. */
    begun(bytes: Uint8Array): void {
      sign = bytes.subarray(0, SIGN_BYTES);
    },

    async check(): Promise<void> {
      const { length } = sign;
      const { buffer } = await output.read(Buffer.alloc(length), 0, length, archiveSize);
      if (buffer.equals(sign)) return;
      claim.isLost = true;
      throw new Error('Package changed during save');
    },
  };
  return claim;
}
