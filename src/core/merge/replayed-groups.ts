/**
 * What one side has done to the places of clips in a group is done again in the other side's copy of that, as if the group were a film by
 * itself, unless somebody has moved the group, cut it or made it faster.
 */
import { contentRate } from '../clips/content.ts';
import { groupAncestors, isGroup } from '../document/group-model.ts';
import type { Layer, Project } from '../records/project.ts';
import { familyOf } from './cuts-since.ts';
import { levelsOf } from './given-times.ts';
import { keepReach } from './group-lengths.ts';
import { isSameDelta, isUnmoved, timeIn, timesIn } from './joined-times.ts';
import { replayParts } from './replayed-parts.ts';
import { type Replayed, replayPlaces } from './replayed-places.ts';
import type { Speeds } from './settled-ranges.ts';
import { byId, clipsById, type Sides } from './sides.ts';

/**
 * Replays the film, and then each group in which both sides have worked. What it returns does so with parts, once all copies have them, and
 * tells the speeds that clips had.
 */
export function replayFilms(sides: Sides): () => ReadonlyMap<string, Speeds> {
  const film = replayPlaces(sides);
  const groups = groupsOfBoth(sides).flatMap((id) => replayGroup(sides, id) ?? []);
  return () => {
    const speeds = film ? [...replayParts(sides, film)] : [];
    return new Map([...speeds, ...groups.flatMap((replay) => [...replay()])]);
  };
}

/** The groups in which both sides have changed places, the outer ones first. */
function groupsOfBoth(sides: Sides): string[] {
  const [base] = sides;
  const before = byId(base.layers);
  const [mine, theirs] = sides.slice(1).map((side) => {
    const now = byId(side.layers);
    const isChanged = (clip: Layer) => {
      const old = before.get(clip.id);
      return !old || !isUnmoved(old, clip);
    };
    const changed = [...side.layers.filter(isChanged), ...base.layers.filter(({ id }) => !now.has(id))];
    return new Set(changed.flatMap(({ groupId }) => groupId ?? []));
  });
  const isShared = (clip: Layer) => isGroup(clip) && mine!.has(clip.id) && theirs!.has(clip.id);
  return levelsOf(base, base.layers.filter(isShared)).flatMap((level) => level.map(({ id }) => id));
}

function replayGroup(sides: Sides, id: string): (() => ReadonlyMap<string, Speeds>) | undefined {
  if (!liesAlike(sides, id) || !holdsItsOwn(sides, id)) return undefined;
  const replay = <T>(act: (films: Sides) => T): T => {
    // Groups around it reach over it, too.
    const reaches = sides.flatMap((side) => {
      const group = byId(side.layers).get(id)!;
      return [group, ...groupAncestors(side, group)].map((one) => keepReach(side, one));
    });
    const found = asFilms(sides, id, act);
    for (const reachAgain of reaches) reachAgain();
    return found;
  };
  const replayed: Replayed | undefined = replay(replayPlaces);
  return replayed && (() => replay((films) => replayParts(films, replayed)));
}

/** Whether a group plays when and as fast as before in all copies, and nobody has cut it. */
function liesAlike(sides: Sides, id: string): boolean {
  const copies = clipsById(sides).map((clips) => clips.get(id));
  if (copies.includes(undefined)) return false;
  const [was, ...times] = copies.map((group, index) => timesIn(group!, sides[index]!));
  const isAlike = (now: (typeof times)[number]) =>
    isSameDelta(contentRate(was!.clip), contentRate(now.clip)) &&
    isSameDelta(timeIn(was!, 0), timeIn(now, 0));
  const parts = sides.map(
    ({ layers }) => layers.filter((clip) => familyOf(clip) === familyOf(was!.clip)).length,
  );
  return times.every(isAlike) && new Set(parts).size === 1;
}

/** Whether nobody has put clips or their parts into a group that were there before, or has taken some out. */
function holdsItsOwn(sides: Sides, id: string): boolean {
  const before = byId(sides[0].layers);
  return sides.every(({ layers }) =>
    layers.every((clip) => {
      const old = before.get(clip.id) ?? before.get(familyOf(clip));
      return !old || (old.groupId === id) === (clip.groupId === id);
    }),
  );
}

/** Lets what a group holds be all there is for a while. */
function asFilms<T>(sides: Sides, id: string, act: (films: Sides) => T): T {
  const held = sides.map(({ layers }) => layers.filter(({ groupId }) => groupId === id));
  const films = sides.map((side) => ({ ...side, layers: inside(side, id) })) as unknown as Sides;
  // Records that have lost a member are read slowly.
  for (const clip of held.flat()) clip.groupId = undefined;
  try {
    return act(films);
  } finally {
    for (const clip of held.flat()) clip.groupId = id;
  }
}

/** All that a group holds, with what its groups do. */
function inside({ layers }: Project, id: string): Layer[] {
  const clips = byId(layers);
  const isInside = ({ groupId }: Layer): boolean =>
    groupId !== undefined && (groupId === id || isInside(clips.get(groupId)!));
  return layers.filter(isInside);
}
