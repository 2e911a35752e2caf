import { sha256 } from '../kit/hash.ts';

/** Signatures are only compared, and the service refuses very long ones. */
const LONGEST = 1000;

export async function shortSignature(signature: string): Promise<string> {
  return signature.length > LONGEST ? `sha256:${await sha256(signature)}` : signature;
}
