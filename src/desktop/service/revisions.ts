/** The documents that this service served or wrote lately, by revision: what later saves are merged against. */
import { projectEqual, valueAt } from '#core/document/project-merge.ts';
import type { StoredProject } from '#core/files/package.ts';
import { decodeAnyText } from '#core/language/decode-text.ts';
import { disputedPath, effectOwner } from '#core/merge/effect-paths.ts';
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
      const documents = new Map<string, StoredProject>();
      const documentOf = (revision: string): StoredProject => {
        if (!documents.has(revision)) documents.set(revision, JSON.parse(decodeAnyText(kept.get(revision)!)));
        return documents.get(revision)!;
      };
      const [newest, ...earlier] = [...kept.keys()].reverse();
      return (path) => {
        if (newest === undefined) return false;
        // Agents write effects into clips, and the editor puts them onto lanes.
        const clipId = effectOwner(documentOf(newest), path, []);
        const valueIn = (revision: string) => {
          const document = documentOf(revision);
          return valueAt(document, disputedPath(document, { path, clipId }));
        };
        const value = valueIn(newest);
        let writer = newest;
        for (const revision of earlier) {
          if (!projectEqual(valueIn(revision), value)) break;
          writer = revision;
        }
        return byAgents.has(writer);
      };
    },
  };
}
