/** For tests: what comes out when one side undoes its work after the other one has built on that. */
import { clipStart } from '#core/clips/clips.ts';
import type { StoredProject } from '#core/files/package.ts';
import type { Copy } from './copy.ts';
import { opened } from './documents.ts';
import { filmDifference, unstacked } from './film-difference.ts';
import { type Form, mergedIn } from './forms.ts';
import { play } from './orders.ts';
import { choiceProblem, type Fault, framesBeside, problemOf } from './outcome.ts';
import { clipOf, type Work } from './work-parts.ts';

export interface Undoing {
  /** Without the work that is undone, with it, and with what the other side has made of that. */
  copies: readonly [before: Copy, saved: Copy, theirs: Copy];
  undone: readonly Work[];
  built: readonly Work[];
  form: Form;
}

/** What is wrong with the merge, unless the other side's work could as well have been done to the film from before. */
export function undoFault(base: StoredProject, { copies, undone, built, form }: Undoing): Fault | undefined {
  const [before, saved, theirs] = copies;
  const { project, conflicts } = mergedIn(form, [saved, before, theirs]);
  // Then the editor saves first.
  if (form === 'live' && conflicts.length) return undefined;
  const closed = problemOf(project);
  if (closed) return { kind: 'closed', what: closed };
  const choice = choiceProblem(project, conflicts, theirs.film);
  if (choice) return { kind: 'choice', what: choice };
  if (conflicts.length) return undefined;
  /** What was done to one part of a clip needs the cut. */
  const cuts = undone.flatMap((work): Work[] => {
    const { clip, at, id } = work.args;
    if (work.kind === 'cut') return [work];
    return work.kind === 'freeze' ? [{ ...work, kind: 'cut', args: { clip, at, part: `${id}-after` } }] : [];
  });
  const film = unstacked(opened(project));
  const frames = framesBeside([...undone, ...built]);
  /** A new clip goes along with the film, or stays. */
  const placed = built.map((work) => {
    const { id, start, end } = work.args;
    const by = work.kind === 'newClip' ? clipStart(clipOf(film, id)) - start : 0;
    return by ? { ...work, args: { ...work.args, start: start + by, end: end + by } } : work;
  });
  /** Clips stand where the other side has put them in the picture, also when the canvas is given back after that. */
  const { width, height } = before.film;
  const isCanvas = undone.some(({ kind }) => kind === 'canvas');
  const givenBack = undone.map((work): Work => ({ ...work, args: { width, height } }));
  const ways = [placed, [...cuts, ...placed], ...(isCanvas ? [[...undone, ...placed, ...givenBack]] : [])];
  let what = '';
  for (const works of ways) {
    const wanted = play(base, works);
    const change = !wanted.refused.length && filmDifference(unstacked(wanted.copy.film), film, frames);
    if (!change) return undefined;
    what = what ? `${what} | ${change}` : change;
  }
  return { kind: 'lost', what };
}
