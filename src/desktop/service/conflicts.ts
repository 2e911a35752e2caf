/** Properties that the person and somebody else changed at once, kept until the person decides. */
import type { ConflictList, ResolvedConflict, StoredConflict } from '#core/desktop/project-service.ts';
import { projectEqual, valueAt } from '#core/document/project-merge.ts';
import { withOpenEnds } from '#core/files/open-ranges.ts';
import type { StoredProject } from '#core/files/package.ts';
import { withChoice } from '#core/merge/choices.ts';
import { disputedPath, effectOwner, effectPathNow, isWholeEffect } from '#core/merge/effect-paths.ts';
import { isChosen } from '#core/merge/kept-clips.ts';
import type { Conflict } from '#core/records/project.ts';
import type { Announce } from './http/event-stream.ts';
import { mergeProposal } from './merge-save.ts';

const RESOLUTIONS_KEPT = 50;

function nameOf(value: unknown): string | undefined {
  const name = (value as { name?: unknown } | null | undefined)?.name;
  return typeof name === 'string' && name ? name : undefined;
}

/** Whether what was in dispute is gone, or the group into which a clip was to come: there is nothing left to choose. */
function isOver({ path, clipId, theirs }: StoredConflict, document: StoredProject): boolean {
  const [list, , field] = path;
  if (!field) return false;
  const needed = [clipId ? ['layers', clipId] : path.slice(0, 2)];
  if (list === 'layers' && field === 'groupId' && theirs) needed.push(['layers', `${theirs}`]);
  const isGone = needed.some((place) => valueAt(document, place) === undefined);
  return isGone || (clipId !== undefined && !isWholeEffect(path) && !effectPathNow(document, path, clipId));
}

/** What stands in the document. Whole records are told as the merge has named them. */
const valueNow = (document: StoredProject, path: readonly string[], named: unknown) =>
  path.length === 2 ? named : valueAt(document, path);

/** With the path that leads to the value now, and what the person has made of that since. */
function followed(conflict: StoredConflict, document: StoredProject): StoredConflict {
  const path = [...disputedPath(document, conflict)];
  const mine = valueNow(document, path, conflict.mine);
  const { mineByAgent, ...rest } = conflict;
  const isSame = projectEqual(mine, conflict.mine);
  return { ...rest, path, mine, ...(isSame && mineByAgent && { mineByAgent }) };
}

/** The conflicts in which there still is something to choose, with the paths that lead there now. */
function left(conflicts: readonly StoredConflict[], document: StoredProject): StoredConflict[] {
  return conflicts
    .map((conflict) => followed(conflict, document))
    .filter((entry) => !isChosen(document, entry.path, entry.theirs) && !isOver(entry, document));
}

export function createConflicts(announce: Announce) {
  let stored: StoredConflict[] = [];
  /** The documents in which the values came into dispute, by the conflicts' keys. */
  const documents = new Map<string, StoredProject>();
  const resolved: ResolvedConflict[] = [];
  const tell = () => announce('conflicts', { count: stored.length });

  function forgetDocuments(): void {
    for (const key of documents.keys()) if (!stored.some((entry) => entry.key === key)) documents.delete(key);
  }

  return {
    list: (): ConflictList => ({ conflicts: stored, resolved }),

    /** With the path that leads there in this document. */
    find(key: unknown, document: StoredProject): StoredConflict | undefined {
      const conflict = stored.find((entry) => entry.key === key);
      return conflict && followed(conflict, document);
    },

    /** The document with the other side's value, as if that had come before all that was edited since. */
    withTheirs({ key, path, theirs }: StoredConflict, document: StoredProject): StoredProject {
      const base = documents.get(key);
      if (base) {
        const proposal = withChoice(base, JSON.parse(key) as string[], theirs);
        const { project, conflicts } = mergeProposal({ base, disk: document, proposal });
        if (!conflicts.length) return project;
      }
      // The person has changed that value once more.
      return withOpenEnds(withChoice(document, path, theirs));
    },

    /** Adds a merge's conflicts to those that are left in the merged document. */
    keep(
      found: readonly (Conflict & Pick<StoredConflict, 'mineByAgent'>)[],
      document: StoredProject,
      source: StoredConflict['source'],
    ): void {
      if (!found.length) return;
      const at = new Date().toISOString();
      const entries = new Map(stored.map((conflict) => [JSON.stringify(conflict.path), conflict]));
      for (const { key, path, base, local, remote, mineByAgent } of found) {
        const entity = valueAt(document, path.slice(0, 2));
        const entityName = nameOf(local) ?? nameOf(remote) ?? nameOf(base) ?? nameOf(entity);
        const clipId = effectOwner(document, path, [local, remote, base]);
        documents.set(key, document);
        // An effect of another clip may lie there since: with one key for both, a choice would be carried out on either.
        for (const [place, old] of entries) {
          if (old.key === key && place !== JSON.stringify(path)) entries.delete(place);
        }
        entries.set(JSON.stringify(path), {
          ...{ key, path, base, mine: valueNow(document, path, local), theirs: remote, source, at },
          ...(clipId && { clipId }),
          ...(entityName && { entityName }),
          ...(mineByAgent && { mineByAgent }),
        });
      }
      stored = left([...entries.values()], document);
      forgetDocuments();
      tell();
    },

    /** Drops those whose other value has arrived after all or has nowhere to go in the document of now. */
    follow(document: StoredProject): void {
      const kept = left(stored, document);
      const isSame = projectEqual(kept, stored);
      stored = kept;
      forgetDocuments();
      if (!isSame) tell();
    },

    resolve({ key, path, theirs, source }: StoredConflict, choice: ResolvedConflict['choice']): void {
      stored = stored.filter((conflict) => conflict.key !== key);
      forgetDocuments();
      resolved.push({ key, path, choice, theirs, source, at: new Date().toISOString() });
      if (resolved.length > RESOLUTIONS_KEPT) resolved.shift();
      tell();
    },
  };
}

export type Conflicts = ReturnType<typeof createConflicts>;
