/**
 * Who writes a document anew may give its clips other ids. What one side has deleted, and has put there again, is one clip, on which the other side
 * may have worked, or which that has deleted: all copies call it as that side does.
 */
import { derivedId } from '../../base/ids.ts';
import { listsBy } from '../../base/lists-by.ts';
import { clipEnd, clipStart } from '../../clips/clips.ts';
import { isGroup } from '../../document/group-model.ts';
import { projectEqual } from '../../document/project-merge.ts';
import type { Conflict, Layer, Project } from '../../records/project.ts';
import { renameClip } from '../cuts/make-cut.ts';
import { isSameDelta } from '../joined-times.ts';
import { bothWays, byId, clipsById, type Sides } from '../sides.ts';

export function shareNames([base, ...sides]: Sides): void {
  for (const [side, other] of bothWays(sides)) {
    const [before, now, theirs] = clipsById([base, side, other]);
    const isNew = ({ id, partOf }: Layer) => !partOf && !before.has(id) && !theirs.has(id);
    const gone = base.layers.filter((clip) => !isGroup(clip) && !now.has(clip.id));
    const added = gone.length ? side.layers.filter((clip) => !isGroup(clip) && isNew(clip)) : [];
    const films = listsBy(added.length ? gone : [], shownBy);
    for (const [shown, clips] of listsBy(added, shownBy))
      for (const [clip, old] of renamed(films.get(shown) ?? [], clips)) {
        const { id } = old;
        for (const copy of [base, side, other]) renameClip(copy, id, clip.id);
        if (old.partOf) clip.partOf = { ...old.partOf };
      }
  }
}

/**
 * Another clip that has got the id of one that is gone has an id of its own until the end: what the other side has done to that isn't meant for it.
 * Returns what gives it back, unless the old one is still there, or can be chosen.
 */
export function partNames([base, ...sides]: Sides): (
  project: Project,
  conflicts: readonly Conflict[],
) => void {
  const before = byId(base.layers);
  const isReused = (clip: Layer) => before.has(clip.id) && isAnother(before.get(clip.id)!, clip);
  const reused = new Set(sides.flatMap(({ layers }) => layers.filter(isReused).map(({ id }) => id)));
  if (!reused.size) return () => {};
  const known = new Set([base, ...sides].flatMap(({ layers }) => layers.map(({ id }) => id)));
  const names = new Map([...reused].map((id) => [id, freeId(id, known)]));
  for (const side of sides) {
    // What was cut off the old one, or took over from it, is still named after that.
    for (const clip of side.layers.filter(isReused))
      renameClip({ ...side, layers: [clip] }, clip.id, names.get(clip.id)!);
  }
  return (project, conflicts) => {
    for (const [id, name] of names) {
      const isTaken = project.layers.some((clip) => clip.id === id);
      if (!isTaken && conflicts.every(({ path }) => path[1] !== id)) renameClip(project, name, id);
    }
  };
}

function freeId(id: string, known: ReadonlySet<string>, ending = '-again'): string {
  const next = derivedId(id, ending);
  return known.has(next) ? freeId(id, known, `${ending}-again`) : next;
}

/** Whether nothing is left of a clip but its id. Other words are still the same text. */
function isAnother(old: Layer, clip: Layer): boolean {
  const kindOf = ({ src, text, shape }: Layer) => (text && 'text') || (shape && 'shape') || src;
  return (
    old.trackId !== clip.trackId &&
    !isGroup(old) &&
    kindOf(old) !== kindOf(clip) &&
    !isSameDelta(clipStart(old), clipStart(clip)) &&
    !isSameDelta(clipEnd(old), clipEnd(clip))
  );
}

/** What a clip shows. On another canvas letters have another size. */
const shownBy = ({ src, text, shape, groupId }: Layer): string =>
  JSON.stringify([text ? text.content : src, shape, groupId]);

/** Which of those that are gone are there again, where all show the same file. */
function renamed(gone: readonly Layer[], added: readonly Layer[]): Map<Layer, Layer> {
  const old = new Map<Layer, Layer>();
  const left = new Set(gone);
  const join = (clip: Layer, one: Layer) => left.delete(one) && old.set(clip, one);
  for (const clip of added) {
    const [one, ...others] = gone.filter((other) => isLike(other, clip));
    // It may have moved on its track since, if nothing else is like it. A copy lies right behind its clip.
    const isOnly = !others.length && !added.some((other) => other !== clip && isLike(other, clip));
    if (!one || !isOnly || isSameDelta(clipStart(clip), clipEnd(one))) continue;
    if (one.trackId === clip.trackId || isSameDelta(clipStart(clip), clipStart(one))) join(clip, one);
  }
  for (const clip of added.filter((one) => !old.has(one))) {
    const one = [...left].find((other) => isInPlace(other, clip));
    if (one) join(clip, one);
  }
  return old;
}

/** Whether two clips show the same for as long. */
const isLike = (a: Layer, b: Layer) =>
  isSameDelta(clipEnd(a) - clipStart(a), clipEnd(b) - clipStart(b)) && projectEqual(a.video, b.video);

const UNTIMED = { start: 0, end: 0, speed: 1 };

/** Whether one begins or ends where the other one did, as when it was trimmed or made faster, too. Another part of a film is another clip. */
const isInPlace = (a: Layer, b: Layer) =>
  a.trackId === b.trackId &&
  projectEqual({ ...a.video, ...UNTIMED }, { ...b.video, ...UNTIMED }) &&
  (a.video?.start === b.video?.start || a.video?.end === b.video?.end) &&
  (isSameDelta(clipStart(a), clipStart(b)) || isSameDelta(clipEnd(a), clipEnd(b)));
