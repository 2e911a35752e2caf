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

  /** Null where a program was still writing. */
  function parsed(revision: string): StoredProject | null {
    try {
      return JSON.parse(decodeAnyText(kept.get(revision)!));
    } catch {
      return null;
    }
  }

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

    /** The last one that is whole. */
    newest(): Buffer | undefined {
      const revision = [...kept.keys()].findLast(parsed);
      return revision === undefined ? undefined : kept.get(revision);
    },

    /** An agent wrote this revision. */
    credit: (revision: string) => byAgents.add(revision),

    /** Tells whether the value that stands at a path now is an agent's. Reads each document once, however many paths are asked. */
    agentsValues(): (path: readonly string[]) => boolean {
      const documents = new Map<string, StoredProject | null>();
      const documentOf = (revision: string): StoredProject | null => {
        if (!documents.has(revision)) documents.set(revision, parsed(revision));
        return documents.get(revision)!;
      };
      const revisions = [...kept.keys()].reverse();
      return (path) => {
        let writer = revisions.find(documentOf);
        if (writer === undefined) return false;
        const newest = documentOf(writer)!;
        // Agents write effects into clips, and the editor puts them onto lanes.
        const clipId = effectOwner(newest, path, []);
        const valueIn = (document: StoredProject) =>
          valueAt(document, disputedPath(document, { path, clipId }));
        for (const revision of revisions) {
          const document = documentOf(revision);
          if (!document) continue;
          if (!projectEqual(valueIn(document), valueIn(newest))) break;
          writer = revision;
        }
        return byAgents.has(writer);
      };
    },
  };
}
