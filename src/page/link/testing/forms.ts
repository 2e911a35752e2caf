/** For tests: the forms in which the documents of two meet, and what the service or the editor makes of them. */
import { inOneForm, type MergedSides } from '#core/agent/saved-form.ts';
import { savable } from '#core/document/testing.ts';
import type { StoredProject } from '#core/files/package.ts';
import { mergeFilms } from '#core/merge/merge-documents.ts';
import type { Conflict, Project } from '#core/records/project.ts';
import { mergedForm } from '../exchanged-document.ts';
import type { Copy } from './copy.ts';
import { opened, written } from './documents.ts';

const whole = ({ film }: Copy): StoredProject => written(savable(film));
const short = ({ document }: Copy): StoredProject => document;
/** With the library's files, which no agent may delete. */
const rewritten = (copy: Copy): StoredProject => ({ ...copy.document, assets: whole(copy).assets });
const live = ({ film }: Copy) => mergedForm(film) as StoredProject;

/** How the document that both have opened, the person's side and the other one are written. */
const FORMS = {
  /** An agent's patch meets what was written since, or the person saves a short document for the first time. */
  applied: [short, short, short],
  /** The editor has opened and saved the disk's document since the agent read it. */
  opened: [short, whole, short],
  /** An agent goes on with a short document of its own after the editor has saved it. */
  rewritten: [whole, whole, rewritten],
  /** One agent has put such a document onto the disk, and another one goes on with what the editor had saved. */
  replaced: [whole, rewritten, whole],
  /** The editor saves and has completed the others' document, or two editors have saved. */
  saved: [whole, whole, whole],
  /** The editor brings what lies on the disk into its live document. */
  live: [live, live, live],
} as const;

export type Form = keyof typeof FORMS;

interface Merged {
  sides: MergedSides;
  project: StoredProject;
  conflicts: Conflict[];
}

export function mergedIn(form: Form, copies: readonly [base: Copy, mine: Copy, theirs: Copy]): Merged {
  const [base, disk, proposal] = FORMS[form].map((write, index) => write(copies[index]!)) as [
    StoredProject,
    StoredProject,
    StoredProject,
  ];
  if (form === 'live') {
    const { project, conflicts } = mergeFilms(base, disk, proposal);
    return { sides: { base, disk, proposal }, project: written(project as Project), conflicts };
  }
  const sides = inOneForm({ base, disk, proposal });
  return { sides, ...mergeFilms(sides.base, sides.disk, sides.proposal) };
}

/** What the person has done since a save comes to the disk, where that was merged with the other side's work meanwhile. */
export function mergedNext(disk: StoredProject, [saved, mine]: readonly [saved: Copy, mine: Copy]): Merged {
  const sides = { base: whole(saved), disk: whole(mine), proposal: written(savable(opened(disk))) };
  return { sides, ...mergeFilms(sides.base, sides.disk, sides.proposal) };
}
