/**
 * Merges what the person saved with what others wrote meanwhile. Changes that are sound on either side can contradict
 * each other together, such as an effect on a clip that is gone: the result must still be a project that opens.
 */

import { TIME_PARTS, TIMES } from '#core/clips/clip-times.ts';
import { type Difference, differences } from '#core/document/project-differences.ts';
import { valueAt, withValueAt } from '#core/document/project-merge.ts';
import type { StoredProject } from '#core/files/package.ts';
import { mergeDocuments } from '#core/merge/merge-documents.ts';
import type { Conflict } from '#core/records/project.ts';

export interface Merged {
  project: StoredProject;
  conflicts: Conflict[];
}

export async function mergeSave(
  base: StoredProject,
  mine: StoredProject,
  theirs: StoredProject,
  opens: (project: StoredProject) => Promise<boolean>,
): Promise<Merged> {
  const merged = mergeDocuments(base, mine, theirs);
  // What the person has can't be judged by others' faults in it: media that are missing, for one.
  if ((await opens(merged.project)) || !(await opens(mine))) return merged;

  let project = mine;
  let refused: Difference[] = [];
  /** Takes as much of the other side as fits, halving what doesn't. */
  async function take(changes: readonly Difference[]): Promise<void> {
    const next = written(project, changes);
    if (next && (await opens(next))) project = next;
    else if (changes.length === 1) refused.push(changes[0]!);
    else {
      const half = changes.length >> 1;
      await take(changes.slice(0, half));
      await take(changes.slice(half));
    }
  }
  await take(withWholeTimes(differences(mine, merged.project), merged.project));
  // Some only had to wait for another one.
  const again = refused;
  refused = [];
  for (const change of again) await take([change]);

  const lost = refused.map(({ path, value }) => ({
    key: JSON.stringify(path),
    path,
    base: valueAt(base, path),
    local: valueAt(project, path),
    remote: value,
  }));
  return { project, conflicts: [...merged.conflicts, ...lost] };
}

/** A clip takes the other side's times as one change: half of them would be a time that neither side had. */
function withWholeTimes(changes: readonly Difference[], merged: StoredProject): Difference[] {
  const whole = new Map<string, Difference>();
  for (const change of changes) {
    const [list, id, field, part] = change.path;
    const isTime =
      field === 'timing' || field === 'motion' || (field === 'video' && (!part || TIME_PARTS.has(part)));
    const isOfClip = list === 'layers' && id !== undefined && isTime;
    const path = isOfClip ? ['layers', id, TIMES] : change.path;
    const value = isOfClip ? valueAt(merged, path) : change.value;
    // A film that a clip gets or loses comes with its times.
    if (isOfClip && field === 'video' && !part) whole.set(JSON.stringify(change.path), change);
    whole.set(JSON.stringify(path), { path, value });
  }
  return [...whole.values()];
}

/** Null when a place to write to is gone. */
function written(project: StoredProject, changes: readonly Difference[]): StoredProject | null {
  try {
    return changes.reduce((document, { path, value }) => withValueAt(document, path, value), project);
  } catch {
    return null;
  }
}
