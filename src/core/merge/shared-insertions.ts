/**
 * Both may have put the same clips into the film, and have moved all that follows. Then it is so in the film that both have begun with, too: what
 * is left to be merged is what else was done.
 */
import { clone } from '../base/clone.ts';
import { listsBy } from '../base/lists-by.ts';
import { clipEnd, clipStart, clipTrackId } from '../clips/clips.ts';
import { SAME_TIME } from '../clips/time-span.ts';
import { projectEqual } from '../document/project-merge.ts';
import { shiftClips } from '../edits/ripple.ts';
import type { Layer, Project } from '../records/project.ts';
import { isSameDelta } from './joined-times.ts';
import { clipsById, type Sides } from './sides.ts';

const lengthOf = (clip: Layer) => clipEnd(clip) - clipStart(clip);
const startOf = (clips: readonly Layer[]) => Math.min(...clips.map(clipStart));
const endOf = (clips: readonly Layer[]) => Math.max(...clips.map((clip) => clipEnd(clip)));
/** Of groups. What was so before may lie in a new one by now. */
const isOutside = (clip: Layer | undefined) => clip !== undefined && !clip.groupId;
const byStart = (a: Layer, b: Layer) => clipStart(a) - clipStart(b);

/** Whether a clip shows the same for as long, whenever that is. */
const isSame = (clip: Layer, twin: Layer | undefined) =>
  twin !== undefined &&
  isSameDelta(lengthOf(clip), lengthOf(twin)) &&
  projectEqual({ ...clip, timing: null }, { ...twin, timing: null });

export function shareInsertions(sides: Sides): void {
  const [before, mine, theirs] = clipsById(sides);
  const added = sides[1].layers.filter(
    ({ id, groupId }) => !groupId && !before.has(id) && isSame(mine.get(id)!, theirs.get(id)),
  );
  // What both have also cut or grouped alike was there before, and moves by the steps for that.
  if (added.some(({ group, partOf }) => group || partOf)) return;
  // Whoever has moved nothing has made no room, and there may be a thousand captions that both have.
  const [base, ...edited] = sides;
  if (edited.every((side) => !changesOfDelta(base, side, () => 0))) return;
  // What lies behind the last one is known, and then that one itself.
  for (const clips of putInTogether(added).reverse()) shareInsertion(sides, clips);
}

/** Those that play at the same time, as a film and its sound. */
function putInTogether(clips: Layer[]): Layer[][] {
  const found: Layer[][] = [];
  for (const clip of clips.sort(byStart)) {
    const last = found.at(-1);
    if (last && clipStart(clip) < endOf(last) - SAME_TIME) last.push(clip);
    else found.push([clip]);
  }
  return found;
}

function shareInsertion([base, ...sides]: Sides, added: readonly Layer[]): void {
  const [before, ...now] = clipsById([base, ...sides]);
  const length = endOf(added) - startOf(added);
  const behind = (at: number) =>
    base.layers.filter((clip) => isOutside(clip) && clipStart(clip) > at - SAME_TIME);
  /** Where in the base the clips lie before which either side has them. */
  const places = sides.flatMap((side, index) => {
    const end = endOf(added.map(({ id }) => now[index]!.get(id)!));
    const isNext = (clip: Layer) => isOutside(before.get(clip.id)) && clipStart(clip) > end - SAME_TIME;
    const [next] = side.layers.filter(isNext).sort(byStart);
    return next ? clipStart(before.get(next.id)!) : [];
  });
  const changesWith = (moved: ReadonlySet<Layer>) =>
    sides.reduce(
      (sum, side) => sum + changesOfDelta(base, side, (clip) => (moved.has(clip) ? length : 0)),
      0,
    );
  let least = changesWith(new Set());
  let found: number | undefined;
  for (const at of places) {
    const changes = changesWith(new Set(behind(at)));
    if (changes >= least) continue;
    least = changes;
    found = at;
  }
  if (found === undefined) return;
  const shifts = behind(found).map((clip) => ({ clip, delta: length }));
  const copies = added.map(clone);
  base.layers.push(...copies);
  const delta = found - startOf(added);
  shiftClips(base, [...shifts, ...copies.map((clip) => ({ clip, delta }))]);
}

/** How often one side has moved a clip further than those before it on its track. `moved` is how far all copies have it moved. */
function changesOfDelta(base: Project, side: Project, moved: (clip: Layer) => number): number {
  const now = clipsById([side])[0];
  const left = base.layers.filter(isOutside);
  let changes = 0;
  for (const row of listsBy(left, clipTrackId).values()) {
    let last = 0;
    for (const clip of row.sort(byStart)) {
      const own = now.get(clip.id);
      if (!own) continue;
      const delta = clipStart(own) - clipStart(clip) - moved(clip);
      if (!isSameDelta(delta, last)) changes++;
      last = delta;
    }
  }
  return changes;
}
