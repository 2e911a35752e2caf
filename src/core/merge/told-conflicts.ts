/** Where the document has a value that both sides want otherwise, once all is merged. */
import { clipTrackId } from '../clips/clips.ts';
import { shiftSpan } from '../clips/time-span.ts';
import { conflictAt, ORDER } from '../document/project-merge.ts';
import type { Conflict, Layer, Project } from '../records/project.ts';
import { type HeldRange, laidRange } from './clip-ranges.ts';
import { isCalled } from './forms/word-names.ts';
import { exactly } from './given-times.ts';
import { deltaOf, type Times, timesIn } from './joined-times.ts';
import { isChosen } from './kept-clips.ts';
import type { Sides } from './sides.ts';

/** A conflict as one of the document, in which effects lie on lanes. */
export function inDocument(conflict: Conflict, project: Project, sides: Sides): Conflict[] {
  const [list, id, field, rangeId, part, ...rest] = conflict.path;
  if (list === 'layers' && !field && id !== ORDER) {
    // Effects were packed for the comparison alone.
    const [base, local, remote] = sides.map(({ layers }) => layers.find((clip) => clip.id === id));
    return [{ ...conflict, base, local, remote }];
  }
  if (list === 'layers' && field === 'frame') {
    const [base, local, remote] = [conflict.base, conflict.local, conflict.remote].map((value) =>
      Array.isArray(value) ? value[0] : value,
    );
    return [{ ...conflict, base, local, remote }];
  }
  if (list !== 'layers' || field !== 'effects' || !rangeId) {
    // The order of clips follows from that of their tracks, and those come and go with their clips, and lie in their groups.
    const isTheirs =
      list === 'layers'
        ? id === ORDER && project.tracks
        : list === 'tracks' && (field === 'groupId' || (!field && isGone(conflict)));
    return isTheirs || isMadeUp(conflict, sides) ? [] : [conflict];
  }
  // Which effect comes first on a lane follows from their times.
  if (rangeId === ORDER) return [];
  const clip = project.layers.find((layer) => layer.id === id)!;
  const now = timesIn(clip, project);
  const ranges = sides.map((side) => heldRange(side, now, rangeId));
  const held = ranges[1] ?? ranges[2] ?? ranges[0]!;
  const { lane, own = rangeId } = held;
  // The side whose effect it is now may have none on lanes.
  const isOnClip = lane === undefined || clip.effects?.some(({ id }) => id === own);
  const place = isOnClip ? undefined : laidPlace(project, clip, own);
  const path = place
    ? ['tracks', place.track, 'effectTracks', place.lane, 'effects', own]
    : isOnClip
      ? ['layers', id!, 'effects', own]
      : ['tracks', clipTrackId(clip), 'effectTracks', lane, 'effects', own];
  if (part !== undefined && part !== 'when') {
    const inside = [...path, part, ...rest];
    return [conflictAt(inside, conflict)];
  }
  const [base, local, remote] = ranges.map((range) => range && laidRange(clip, range));
  return isChosen(project, path, remote) ? [] : [conflictAt(path, { base, local, remote })];
}

/** Whether nobody has chosen a name: programs number tracks, or call them after what lay first on them. */
function isMadeUp({ path: [list, id, field] }: Conflict, [, ...sides]: Sides): boolean {
  if (field !== 'name' || list !== 'tracks') return field === 'autoName';
  return sides.every(({ tracks, layers }) => {
    const { name, autoName } = tracks!.find((track) => track.id === id)!;
    return autoName || layers.some((clip) => isCalled(clip, name));
  });
}

const isGone = ({ local, remote }: Conflict) => local === undefined || remote === undefined;

/** An effect of one side, at its time in the merged clip, which a transition may have moved since. */
function heldRange(side: Project, now: Times, id: string): HeldRange | undefined {
  const own = side.layers.find((other) => other.id === now.clip.id);
  const range = own?.effects?.find((effect) => effect.id === id);
  const delta = own ? deltaOf(timesIn(own, side), now) : 0;
  if (!range || !delta) return range;
  const moved = { ...range };
  shiftSpan(moved, delta, exactly);
  return moved;
}

function laidPlace(project: Project, clip: Layer, id: string): { track: string; lane: string } | undefined {
  for (const track of project.tracks ?? []) {
    const lane = track.effectTracks?.find(({ effects }) =>
      effects.some((range) => range.clipId === clip.id && range.id === id),
    );
    if (lane) return { track: track.id, lane: lane.id };
  }
  return undefined;
}
