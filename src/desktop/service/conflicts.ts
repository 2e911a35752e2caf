/** Properties that the person and somebody else changed at once, kept until the person decides. */
import { isRecord } from '#core/base/checks.ts';
import type { ConflictList, ResolvedConflict, StoredConflict } from '#core/desktop/project-service.ts';
import { projectEqual, valueAt } from '#core/document/project-merge.ts';
import type { Conflict } from '#core/records/project.ts';
import type { Announce } from './http/event-stream.ts';

const RESOLUTIONS_KEPT = 50;

function nameOf(value: unknown): string | undefined {
  const name = (value as { name?: unknown } | null | undefined)?.name;
  return typeof name === 'string' && name ? name : undefined;
}

/** Whether the clip is gone whose value was in dispute: there is nothing left to choose. */
function isOver({ path, theirs }: StoredConflict, document: unknown): boolean {
  if (path.length < 3) return false;
  const clip = isRecord(theirs) && theirs.clipId;
  return valueAt(document, typeof clip === 'string' ? ['layers', clip] : path.slice(0, 2)) === undefined;
}

export function createConflicts(announce: Announce) {
  let stored: StoredConflict[] = [];
  const resolved: ResolvedConflict[] = [];
  const tell = () => announce('conflicts', { count: stored.length });

  return {
    list: (): ConflictList => ({ conflicts: stored, resolved }),
    find: (key: unknown) => stored.find((conflict) => conflict.key === key),

    /** Takes in a merge's conflicts, and drops those whose other value has arrived after all or has nowhere to go. */
    keep(
      found: readonly (Conflict & Pick<StoredConflict, 'mineByAgent'>)[],
      document: unknown,
      source: StoredConflict['source'],
    ): void {
      const at = new Date().toISOString();
      const entries = new Map(stored.map((conflict) => [conflict.key, conflict]));
      for (const { key, path, base, local, remote, mineByAgent } of found) {
        const entity = valueAt(document, path.slice(0, 2));
        const entityName = nameOf(local) ?? nameOf(remote) ?? nameOf(base) ?? nameOf(entity);
        const entry = { key, path, base, mine: local, theirs: remote, source, at };
        entries.set(key, {
          ...entry,
          ...(entityName && { entityName }),
          ...(mineByAgent && { mineByAgent }),
        });
      }
      const kept = [...entries.values()].filter(
        (entry) => !projectEqual(entry.theirs, valueAt(document, entry.path)) && !isOver(entry, document),
      );
      const changed = found.length > 0 || kept.length !== stored.length;
      stored = kept;
      if (changed) tell();
    },

    resolve({ key, path, theirs, source }: StoredConflict, choice: ResolvedConflict['choice']): void {
      stored = stored.filter((conflict) => conflict.key !== key);
      resolved.push({ key, path, choice, theirs, source, at: new Date().toISOString() });
      if (resolved.length > RESOLUTIONS_KEPT) resolved.shift();
      tell();
    },
  };
}

export type Conflicts = ReturnType<typeof createConflicts>;
