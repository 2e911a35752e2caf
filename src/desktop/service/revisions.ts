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

    /** Tells whether the value that stands at a path now is an agent's. Reads each document once, however many paths are asked. */
    agentsValues(): (path: readonly string[]) => boolean {
      const documents = new Map<string, unknown>();
      const valueIn = (revision: string, path: readonly string[]) => {
        if (!documents.has(revision)) documents.set(revision, JSON.parse(`${kept.get(revision)}`));
        return valueAt(documents.get(revision), path);
      };
      const [newest, ...earlier] = [...kept.keys()].reverse();
      return (path) => {
        if (newest === undefined) return false;
        const value = valueIn(newest, path);
        let writer = newest;
        for (const revision of earlier) {
          if (!projectEqual(valueIn(revision, path), value)) break;
          writer = revision;
        }
        return byAgents.has(writer);
      };
    },
  };
}
