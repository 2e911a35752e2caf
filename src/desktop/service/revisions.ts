/** The documents that this service served or wrote lately, by revision: what later saves are merged against. */
import { sha } from '../system/digest.ts';

const KEPT = 48;

export function createRevisions() {
  const kept = new Map<string, Buffer>();
  return {
    remember(bytes: Buffer): string {
      const revision = sha(bytes);
      kept.delete(revision);
      kept.set(revision, bytes);
      if (kept.size > KEPT) kept.delete(kept.keys().next().value!);
      return revision;
    },
    get: (revision: string): Buffer | undefined => kept.get(revision),
  };
}
