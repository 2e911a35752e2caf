/** Merges what the person saved with what others wrote, and what others propose with what the person saved. */

import { inspect } from 'node:util';
import { withOwnIds } from '#core/agent/own-ids.ts';
import { inOneForm, type MergedSides } from '#core/agent/saved-form.ts';
import { differences } from '#core/document/project-differences.ts';
import { conflictAt, valueAt, withValueAt } from '#core/document/project-merge.ts';
import { withOpenEnds } from '#core/files/open-ranges.ts';
import type { StoredProject } from '#core/files/package.ts';
import { withChoice } from '#core/merge/choices.ts';
import { mergeDocuments } from '#core/merge/merge-documents.ts';
import type { Conflict } from '#core/records/project.ts';

export interface Merged {
  project: StoredProject;
  conflicts: Conflict[];
}

/** Whether a project can be opened. Media may be damaged that the `present` one has too, by default the one on the disk. */
export type Opens = (project: StoredProject, present?: StoredProject) => Promise<boolean>;

type Log = (line: string) => void;

/** Tells a log where in the merge something is wrong: nobody else hears of it. */
const tellTo = (log: Log) => (fault: unknown) => log(`merge: ${inspect(fault)}`);

/** Nobody has to choose between what the person saved and a value with which no project would open. */
export async function mergeSave(
  base: StoredProject,
  mine: StoredProject,
  written: StoredProject,
  opens: Opens,
  log: Log = () => {},
): Promise<Merged> {
  const theirs = withOwnIds(written, base);
  const merged = await joinSave(alike({ base, disk: mine, proposal: theirs }), opens, log);
  const broken = await brokenChoices(merged, theirs, opens);
  const conflicts = merged.conflicts.filter((conflict) => !broken.includes(conflict));
  return { project: withOpenEnds(merged.project), conflicts };
}

/** The conflicts whose other value breaks the project. Only a document that is broken itself has such values. */
export async function brokenChoices(
  { project, conflicts }: Merged,
  theirs: StoredProject,
  opens: Opens,
): Promise<Conflict[]> {
  if (!conflicts.length || (await opens(theirs, project)) || !(await opens(project, project))) return [];
  const broken: Conflict[] = [];
  for (const conflict of conflicts) {
    try {
      if (await opens(withChoice(project, conflict.path, conflict.remote), project)) continue;
    } catch {
      // It can't even be put there.
    }
    broken.push(conflict);
  }
  return broken;
}

/** Changes that are sound on either side can contradict each other together: the result must still be a project that opens. */
async function joinSave(
  { base, disk: mine, proposal: theirs }: MergedSides,
  opens: Opens,
  log: Log,
): Promise<Merged> {
  const merged = mergeDocuments(base, mine, theirs, tellTo(log));
  // What the person has can't be judged by others' faults in it: media that are missing, for one.
  if ((await opens(merged.project)) || !(await opens(mine))) return merged;

  const mergedWith = (paths: readonly string[][]) =>
    mergeDocuments(
      base,
      mine,
      paths.reduce((document, path) => withValueAt(document, path, valueAt(theirs, path)), base),
    );
  let taken: string[][] = [];
  let refused: string[][] = [];
  /** Takes as much of the other side as fits, halving what doesn't. */
  async function take(paths: readonly string[][]): Promise<void> {
    const next = [...taken, ...paths];
    if (await opens(mergedWith(next).project)) taken = next;
    else if (paths.length === 1) refused.push(paths[0]!);
    else {
      const half = paths.length >> 1;
      await take(paths.slice(0, half));
      await take(paths.slice(half));
    }
  }
  await take(changedRecords(base, theirs));
  // Some only had to wait for another one.
  const again = refused;
  refused = [];
  for (const path of again) await take([path]);

  const { project, conflicts } = mergedWith(taken);
  const lost = refused.map((path) => {
    const [before, local, remote] = [base, project, theirs].map((side) => valueAt(side, path));
    return conflictAt(path, { base: before, local, remote });
  });
  return { project, conflicts: [...conflicts, ...lost] };
}

/** The paths of all clips, tracks, other records and settings that differ. */
function changedRecords(base: StoredProject, theirs: StoredProject): string[][] {
  const places = differences(base, theirs).map(({ path }) => {
    const isInList = Array.isArray(valueAt(theirs, path.slice(0, 1)) ?? valueAt(base, path.slice(0, 1)));
    return path.slice(0, isInList ? 2 : 1);
  });
  return [...new Map(places.map((path) => [JSON.stringify(path), path])).values()];
}

/** Puts what an agent proposes into what the person has saved. */
export function mergeProposal(sides: MergedSides, log: Log = () => {}): Merged {
  const { base, disk, proposal } = alike(sides);
  const { project, conflicts } = mergeDocuments(base, disk, proposal, tellTo(log));
  return { project: withOpenEnds(project), conflicts };
}

/** Agents may still work on the short document that the editor has written out since. */
function alike(sides: MergedSides): MergedSides {
  try {
    return inOneForm(sides);
  } catch {
    // The check of the merged document tells the agent what is wrong with its own.
    return sides;
  }
}
