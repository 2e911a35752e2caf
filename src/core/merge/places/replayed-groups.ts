/**
 * What one side has done to the places of clips in a group is done again in the other side's copy of that, as if the group were a film by
 * itself, unless somebody has cut the group or given it another speed.
 */
import { listsBy } from '../../base/lists-by.ts';
import { clipStart } from '../../clips/clips.ts';
import { contentRate } from '../../clips/content.ts';
import { clipSpan, projectSeconds, timeRange } from '../../clips/time-span.ts';
import { clipsByGroup, groupAncestors, isGroup } from '../../document/group-model.ts';
import { shiftClips } from '../../edits/ripple.ts';
import type { Layer, Project } from '../../records/project.ts';
import { familyOf } from '../cuts/cuts-since.ts';
import { levelsOf } from '../given-times.ts';
import { asGroups, type DissolvedGroup } from '../groups/dissolved-groups.ts';
import { keepReach } from '../groups/group-reaches.ts';
import { isSameDelta, isUnmoved, timeIn, timesIn } from '../joined-times.ts';
import type { Speeds } from '../settled-ranges.ts';
import { byId, clipsById, type Sides } from '../sides.ts';
import { replayParts } from './replayed-parts.ts';
import { type Replayed, replayPlaces } from './replayed-places.ts';

/**
 * Replays the film, and then each group in which both sides have worked. Those that one side has `dissolved` go along with the film. What it
 * returns does so with parts, once all copies have them, and tells the speeds that clips had.
 */
export function replayFilms(
  sides: Sides,
  dissolved: readonly DissolvedGroup[],
): () => ReadonlyMap<string, Speeds> {
  const film = asGroups(dissolved, () => replayPlaces(sides));
  const ids = groupsOfBoth(sides);
  if (!ids.length) return () => (film ? replayParts(sides, film) : new Map());
  const refilled = refilledGroups(sides);
  const held = heldIn(sides);
  const families = sides.map(({ layers }) => listsBy(layers.filter(isGroup), familyOf));
  const isLeft = (id: string) => !refilled.has(id) && playsAlike(sides, id, families);
  const groups = ids.filter(isLeft).flatMap((id): [string, Replayed][] => {
    const replayed = replayIn(sides, id, held, replayPlaces, (found) => found?.index);
    return replayed ? [[id, replayed]] : [];
  });
  return () => {
    const speeds = film ? [...replayParts(sides, film)] : [];
    const now = heldIn(sides);
    const replay = ([id, replayed]: [string, Replayed]) => [
      ...replayIn(
        sides,
        id,
        now,
        (films) => replayParts(films, replayed),
        () => replayed.index,
      ),
    ];
    return new Map([...speeds, ...groups.flatMap(replay)]);
  };
}

/**
 * Programs may give one id to new clips that have nothing to do with each other. While places are replayed, the other side's have ids that no
 * document can have. Returns what gives them back their own.
 */
export function nameApart(sides: Sides): () => void {
  const [before, mine] = clipsById(sides);
  const [, own, others] = heldIn(sides);
  const { layers } = sides[2];
  /** A group is the same as long as it holds something that is. */
  const showsSame = (clip: Layer, twin: Layer | undefined): boolean => {
    if (!twin || clip.src !== twin.src || clip.text?.content !== twin.text?.content) return false;
    const held = others!.get(clip.id);
    return !held || held.some((one) => own!.get(clip.id)?.some((other) => showsSame(one, other)));
  };
  const deltaOf = (clip: Layer) => clipStart(clip) - clipStart(mine.get(clip.id)!);
  const isAnother = (clip: Layer) => {
    const twin = before.has(clip.id) || clip.partOf ? undefined : mine.get(clip.id);
    if (!twin || !showsSame(clip, twin)) return twin !== undefined;
    // One side may have put something before the film, which moves clips that were there, too.
    const delta = deltaOf(clip);
    const isAlong = (old: Layer) =>
      before.has(old.id) && mine.has(old.id) && isSameDelta(deltaOf(old), delta);
    return !isSameDelta(delta, 0) && !layers.some(isAlong);
  };
  const ids = new Set(layers.filter(isAnother).map(({ id }) => id));
  const clips = layers.filter(({ id, groupId }) => ids.has(id) || ids.has(groupId!));
  const names = clips.map(({ id, groupId }) => ({ id, ...(groupId && { groupId }) }));
  for (const clip of clips) {
    if (ids.has(clip.id)) clip.id += ' ';
    if (ids.has(clip.groupId!)) clip.groupId += ' ';
  }
  return () => {
    for (const [index, clip] of clips.entries()) Object.assign(clip, names[index]);
  };
}

/** What each group holds in each copy. */
type Held = readonly ReadonlyMap<string, readonly Layer[]>[];

const heldIn = (sides: Sides): Held => sides.map(({ layers }) => clipsByGroup(layers));

/** The groups in which both sides have changed places, the outer ones first. A single clip is joined by itself. */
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
    return listsBy(changed, ({ groupId }) => groupId);
  });
  const isShared = (clip: Layer) => {
    const [own, others] = [mine!.get(clip.id), theirs!.get(clip.id)];
    return isGroup(clip) && own && others && new Set([...own, ...others].map(({ id }) => id)).size > 1;
  };
  return levelsOf(base, base.layers.filter(isShared)).flatMap((level) => level.map(({ id }) => id));
}

/** `indexOf` tells which side's places all copies have then. */
function replayIn<T>(
  sides: Sides,
  id: string,
  held: Held,
  act: (films: Sides) => T,
  indexOf: (found: T) => 1 | 2 | undefined,
): T {
  const edges = sides.map((side) => {
    const seconds = projectSeconds(side);
    return groupsAround(side, id).map((group) => ({ group, ...clipSpan(group, seconds) }));
  });
  // Groups around it reach over it, too.
  const reaches = edges.flatMap((around, index) =>
    around.map(({ group }) => keepReach(group, held[index]!.get(group.id))),
  );
  const found = asFilms(sides, id, held, act);
  for (const reachAgain of reaches) reachAgain();
  const index = indexOf(found);
  if (!index) return found;
  const now = byId(sides[index].layers);
  // Where that side has left the edge of a group, it still is there in the other copies.
  for (const { group, start, end } of edges[0]!) {
    const { timing } = now.get(group.id) ?? {};
    if (!timing) continue;
    const [isBegun, isEnded] = [isSameDelta(timing.start, start), isSameDelta(timing.end ?? 0, end)];
    for (const copy of [...edges[0]!, ...edges[3 - index]!]) {
      if (copy.group.id !== group.id) continue;
      growTo(copy.group, isBegun ? copy.start : Infinity, isEnded ? copy.end : -Infinity);
    }
  }
  return found;
}

/** Lets a group begin and end at least there. */
function growTo(group: Layer, start: number, end: number): void {
  const { timing } = group;
  if (timing?.end != null) group.timing = timeRange(Math.min(start, timing.start), Math.max(end, timing.end));
}

function groupsAround(project: Project, id: string): Layer[] {
  const group = byId(project.layers).get(id)!;
  return [group, ...groupAncestors(project, group)];
}

/** Whether a group plays as fast as before in all copies, and nobody has cut it. `families` are all groups with their parts. */
function playsAlike(sides: Sides, id: string, families: Held): boolean {
  const copies = clipsById(sides).map((clips) => clips.get(id));
  if (copies.includes(undefined)) return false;
  const [was, ...times] = copies.map((group, index) => timesIn(group!, sides[index]!));
  // Documents may leave out when its content begins: then nobody knows yet whether all of it has moved.
  const isAlike = (now: (typeof times)[number]) =>
    isSameDelta(contentRate(was!.clip), contentRate(now.clip)) &&
    (now.clip.groupOrigin !== undefined || isSameDelta(timeIn(was!, 0), timeIn(now, 0)));
  const parts = families.map((known) => known.get(familyOf(was!.clip))?.length);
  return times.every(isAlike) && new Set(parts).size === 1;
}

/** The groups into which somebody has put clips or their parts that were there before, or has taken some out. */
function refilledGroups(sides: Sides): Set<string | undefined> {
  const before = byId(sides[0].layers);
  const refilled = new Set<string | undefined>();
  for (const clip of sides.flatMap(({ layers }) => layers)) {
    const old = before.get(clip.id) ?? before.get(familyOf(clip));
    if (old && old.groupId !== clip.groupId) refilled.add(old.groupId).add(clip.groupId);
  }
  return refilled;
}

/** Lets what a group holds be all there is for a while. */
function asFilms<T>(sides: Sides, id: string, held: Held, act: (films: Sides) => T): T {
  const members = held.map((known) => known.get(id) ?? []);
  // Where somebody has moved the group, all that it holds lies as in the base meanwhile.
  const begins = sides.map((side) => timeIn(timesIn(byId(side.layers).get(id)!, side), 0));
  const shiftHeld = (way: 1 | -1) => {
    for (const [index, side] of sides.entries()) {
      const delta = way * (begins[index]! - begins[0]!);
      if (isSameDelta(delta, 0)) continue;
      shiftClips(
        side,
        members[index]!.map((clip) => ({ clip, delta })),
      );
    }
  };
  shiftHeld(-1);
  const films = sides.map((side, index) => ({ ...side, layers: inside(side, id, members[index]!) }));
  // Records that have lost a member are read slowly.
  for (const clip of members.flat()) clip.groupId = undefined;
  try {
    return act(films as unknown as Sides);
  } finally {
    for (const clip of members.flat()) clip.groupId = id;
    shiftHeld(1);
  }
}

/** All that a group holds, with what the groups among its `members` do. */
function inside({ layers }: Project, id: string, members: readonly Layer[]): Layer[] {
  if (!members.some(isGroup)) return [...members];
  const clips = byId(layers);
  const isInside = ({ groupId }: Layer): boolean =>
    groupId !== undefined && (groupId === id || isInside(clips.get(groupId)!));
  return layers.filter(isInside);
}
