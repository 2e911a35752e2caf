/** The documents that this service served or wrote lately, by revision: what later saves are merged against. */
import { projectEqual, valueAt } from '#core/document/project-merge.ts';
import { sha } from '../system/digest.ts';

const KEPT = 48;

export function createRevisions() {
  /** In the order in which they were on the disk. */
  const kept = new Map<string, Buffer>();
  const byAgents = new Set<string>();
  return {
    remember(bytes: Buffer): string {
      const revision = sha(bytes);
      kept.delete(revision);
      kept.set(revision, bytes);
      if (kept.size > KEPT) {
        const oldest = kept.keys().next().value!;
        kept.delete(oldest);
        byAgents.delete(oldest);
      }
      return revision;
    },
    get: (revision: string): Buffer | undefined => kept.get(revision),

    /** An agent wrote this revision. */
    credit: (revision: string) => byAgents.add(revision),

    /** Whether the value that stands at a path now is an agent's. */
    isByAgent(path: readonly string[]): boolean {
      const valueIn = (revision: string) => valueAt(JSON.parse(`${kept.get(revision)}`), path);
      const [newest, ...earlier] = [...kept.keys()].reverse();
      if (newest === undefined) return false;
      const value = valueIn(newest);
      let writer = newest;
      for (const revision of earlier) {
        if (!projectEqual(valueIn(revision), value)) break;
        writer = revision;
      }
      return byAgents.has(writer);
    },
  };
}
