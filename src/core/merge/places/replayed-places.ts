/**
 * Often all that one side has done to the places of clips is told by the documents: it has put clips into the film, or taken some out,
 * closed gaps, and moved or grouped clips. Then that is done again in the other side's film, whatever has become of it there, and in
 * the one that both have begun with. What is left to be merged is what the other side has done.
 */
import { clipEnd, clipStart, clipsByTrack, clipTrackId } from '../../clips/clips.ts';
import { contentRate, contentStart } from '../../clips/content.ts';
import { clipsByGroup, groupDepth, isGroup } from '../../document/group-model.ts';
import { nameBefore } from '../../edits/part-names.ts';
import { shiftClips } from '../../edits/ripple.ts';
import type { Layer, Project } from '../../records/project.ts';
import { familyOf } from '../cuts/cuts-since.ts';
import { movedTo } from '../given-times.ts';
import { keepReach } from '../groups/group-reaches.ts';
import { deltaOf, isSameDelta, isUnmoved, timesIn } from '../joined-times.ts';
import { byId, clipsById, type Sides } from '../sides.ts';
import { pairsIn } from '../sounds-in-step.ts';
import { copyOf, Film, filmOf, type Place, SLACK, shiftPlace, timeAt } from './film-places.ts';
import { contentEdges } from './followed-ends.ts';
import { type Films, redoMost } from './place-edits.ts';
import { type Plan, plansOf } from './place-plans.ts';
import { isAsBefore } from './told-places.ts';

export interface Replayed {
  /** The side whose places all copies have. */
  index: 1 | 2;
  /** Where the clips lie in the base since, and with what the other side has done. */
  films: readonly [earlier: readonly Place[], now: readonly Place[]];
  /** The clips that were cut or play faster since, with all their parts. */
  families: ReadonlySet<string>;
  /** The clips that both sides want elsewhere. */
  disputed: ReadonlySet<string>;
}

/** How many new clips may lie for another reason. Where others have moved besides, a film may have been put before another one's sound. */
const unsureOf = ({ plain, sounds, moved }: Plan) => plain.length + (moved.size ? sounds : 0);

/**
 * A few edits tell what has happened. Where it takes many more, each clip may only have been moved to where it is by then. Of all limits, four and five
 * get most merges right.
 */
const bySureness = (a: Plan, b: Plan) => (Math.abs(a.cost - b.cost) < 5 ? 0 : a.cost - b.cost);

type Known = Plan & Pick<Replayed, 'index'>;

/** Clips may have been trimmed before or after something that nobody has done: then there are two such plans. */
const haveSameEdits = (a: Known, b: Known) =>
  a.index === b.index &&
  a.edits.length === b.edits.length &&
  a.edits.every((edit, place) => edit === b.edits[place]);

/** Tells which side's places all copies have then, but for what the other side has done. */
export function replayPlaces(sides: Sides): Replayed | undefined {
  const [base, ...others] = sides;
  if (others.some((side) => isAsBefore(base, side)) && others.every((side) => hasAll(base, side)))
    return undefined;
  const old = byId(base.layers);
  const begun = filmOf(base, base);
  const known = ([2, 1] as const).map((index) =>
    plansOf(base, sides[index], { begun, other: sides[3 - index]!, isFirst: index === 1 }).map((plan) => ({
      index,
      ...plan,
    })),
  );
  const isFinishing = others.map((side) => hasOnlyFinished(base, side));
  const isLast = (plan: Known, other: Known) => isFinishing[plan.index - 1]! && !other.moved.size;
  // Where one side has moved nothing, its clips go along with the rest. The fewer new ones there are, the surer it is. What was put before a
  // clip finds that wherever it lies by now. Of two sides that have done so, the one without sounds has rather put in an intro.
  const plans = known
    .filter((some) => some.length)
    .sort(
      ([a], [b]) =>
        Number(isLast(a!, b!)) - Number(isLast(b!, a!)) ||
        Number(a!.isIdle) - Number(b!.isIdle) ||
        bySureness(a!, b!) ||
        unsureOf(a!) - unsureOf(b!) ||
        a!.doubts - b!.doubts ||
        Number(b!.rooms > 0) - Number(a!.rooms > 0) ||
        a!.sounds - b!.sounds ||
        b!.rooms - a!.rooms ||
        a!.cost - b!.cost,
    )
    .flat();
  const met = plans.filter(({ isMet }) => isMet).sort((a, b) => a.cost - b.cost);
  const tried: Try[] = [];
  const isNew = (plan: Known, place: number) =>
    !plans.slice(0, place).some((other) => haveSameEdits(plan, other));
  for (const plan of met.length ? met.slice(0, 1) : plans.filter(isNew)) {
    const others = plans.find(({ index }) => index !== plan.index);
    // Many moves don't tell what has only gone along with others.
    const moved = others && plan.cost < others.cost ? others.movedAlone : others?.moved;
    const one = tryPlan(sides, begun, plan, moved);
    if (one) tried.push(one);
    if (one && !one.left) break;
  }
  const found = tried.sort((a, b) => a.left - b.left || b.done - a.done)[0];
  if (!found) return undefined;
  const { index, films } = found;
  const other = sides[3 - index]!;
  const held = found.families.size ? other.layers.filter(({ groupId }) => groupId) : [];
  const grouped = new Set(held.map(familyOf));
  const families = new Set([...found.families].filter((id) => !grouped.has(id)));
  const [before, now] = films.map(byId<Place>) as [ReadonlyMap<string, Place>, ReadonlyMap<string, Place>];
  const wanted = byId(sides[index].layers);
  const isElsewhere = ({ id, start }: Place) =>
    wanted.has(id) && !isSameDelta(clipStart(wanted.get(id)!), start);
  const disputed = new Set(films[0].flatMap((place) => (isElsewhere(place) ? place.id : [])));
  // What the other side has put into a group is only moved: its parts follow it once they are there.
  const moved = new Set(held.map(({ id }) => id));
  const isOutside = (clip: Layer) => {
    const family = familyOf(clip);
    return !found.families.has(family) || moved.has(family);
  };
  const placeReleased = [base, other].map((project, film) =>
    placesAfter(project, found.released, films[film]!),
  );
  const gone = deltasOfGone(base, wanted, before!);
  moveClips(base, (clip) => (isOutside(clip) ? (before!.get(clip.id)?.delta ?? gone.get(clip.id)) : 0));
  // What lies in a group that was cut, or has got faster, moves with that once all copies have its parts.
  const isAlong = ({ groupId }: Layer) => groupId !== undefined && found.families.has(groupId);
  moveWithGroups(other, base, (clip) =>
    isOutside(clip) && !isAlong(clip)
      ? (now!.get(clip.id)?.delta ?? gone.get(old.has(clip.id) ? clip.id : familyOf(clip)))
      : 0,
  );
  moveClips(sides[index], (clip) => {
    const { id } = clip;
    const isPart = found.families.has(familyOf(clip));
    const [was, is] = old.has(id) || isPart ? [] : [before!.get(id), now!.get(id)];
    return was && is && is.start - was.start;
  });
  for (const place of placeReleased) place();
  takeOut([base, other], found.released);
  return { index, films, families, disputed };
}

/**
 * How far what one side has deleted would have moved: as far as the clip before it on its track, or as the one behind it where that side has moved
 * the first of them over the other. Somebody may choose to have it back. `left` is what that side has, and `places` where its clips lie.
 */
function deltasOfGone(
  { layers }: Project,
  left: ReadonlyMap<string, Layer>,
  places: ReadonlyMap<string, Place>,
): ReadonlyMap<string, number> {
  const deltas = new Map<string, number>();
  if (layers.every(({ id }) => left.has(id))) return deltas;
  for (const row of clipsByTrack(layers).values()) {
    let next: Place | undefined;
    let gone: Layer[] = [];
    for (const clip of row.toSorted((a, b) => clipStart(b) - clipStart(a))) {
      const last = places.get(clip.id);
      if (!last) {
        if (!left.has(clip.id)) gone.push(clip);
        continue;
      }
      const { delta } = next && next.start < last.start ? next : last;
      for (const { id } of gone) deltas.set(id, delta);
      [next, gone] = [last, []];
    }
  }
  return deltas;
}

/**
 * Whether one side has only done to sounds what both have done to their films, or to films what both have done to their sounds: what else the other
 * side has done comes after that, and finds them in step.
 */
function hasOnlyFinished(base: Project, side: Project): boolean {
  const before = byId(base.layers);
  const playsOtherwise = (clip: Layer) => {
    const old = before.get(clip.id);
    if (!old || isUnmoved(old, clip)) return !old;
    const [was, is] = [old, clip].map((one) => [contentRate(one), ...contentEdges(one)]);
    return was!.some((value, index) => !isSameDelta(value, is![index]!));
  };
  const changed = new Set(side.layers.filter(playsOtherwise));
  if (!changed.size) return false;
  const finished = pairsIn(side).flatMap(({ film, sound }) =>
    changed.has(film) === changed.has(sound) ? [] : [film, sound],
  );
  const known = new Set(finished.filter(({ id }) => before.has(id)));
  return [...changed].every((clip) => known.has(clip));
}

/** Whether one side has deleted nothing. Where the other one has moved nothing, that has to do nothing again. */
function hasAll(base: Project, side: Project): boolean {
  const now = byId(side.layers);
  return base.layers.every(({ id }) => now.has(id));
}

/** What one side has taken out of a group moves no more with that, where the other one has only pushed both. */
function takeOut([base, other]: readonly [Project, Project], released: ReadonlySet<string>): void {
  if (!released.size) return;
  const [before, now] = clipsById([base, other]);
  const isElsewhere = (id: string | undefined) => {
    const [was, is] = [before.get(id!), now.get(id!)];
    return was !== undefined && is !== undefined && deltaOf(timesIn(was, base), timesIn(is, other)) !== 0;
  };
  const moved = [...released].filter((id) => isElsewhere(before.get(id)?.groupId));
  for (const clip of moved.flatMap((id) => [before.get(id)!, now.get(id) ?? []].flat())) delete clip.groupId;
}

/** Returns what puts clips that one side has taken out of groups where a film has them, whatever their groups have done since. */
function placesAfter(project: Project, released: ReadonlySet<string>, film: readonly Place[]): () => void {
  if (!released.size) return () => {};
  const clips = byId(project.layers);
  const moved = film.filter(({ family }) => released.has(family));
  const starts = new Map(moved.map(({ id, delta }) => [id, clipStart(clips.get(id)!) + delta]));
  return () => moveClips(project, (clip) => (starts.get(clip.id) ?? clipStart(clip)) - clipStart(clip));
}

interface Try extends Omit<Replayed, 'disputed'> {
  released: ReadonlySet<string>;
  /** How many edits can't be done in the other side's film: what comes of them is joined clip by clip. */
  left: number;
  done: number;
}

/** `moved` are the clips that the other side has moved for their own sake, if that is known. */
function tryPlan(
  sides: Sides,
  begun: readonly Place[],
  { index, edits, families, paced, released, isMet, moved: own, slipped }: Plan & Pick<Replayed, 'index'>,
  moved: ReadonlySet<string> | undefined,
): Try | undefined {
  const [base, other] = [sides[0], sides[3 - index]!];
  const first = released.size ? new Film(filmOf(base, base, released)) : copyOf(begun);
  const parts = other.layers.flatMap((clip) => (released.has(familyOf(clip)) ? clip.id : []));
  const films = [first, new Film(openFilm(other, base, parts, own))] as const;
  const old = byId(base.layers);
  // What the other side has put into a group lies where that does, and lasts as long.
  if (paced.size && other.layers.some(({ id, groupId }) => groupId && paced.has(id))) return undefined;
  // Each half of a new group holds its clips.
  if (other.layers.some((clip) => isGroup(clip) && clip.partOf && !old.has(familyOf(clip)))) return undefined;
  // The person's work comes first: what they have put into a group goes along with that, and what the other side has taken out of one did.
  const now = byId(other.layers);
  const homeOf = (id: string) => (index === 1 ? old.get(id)?.groupId : undefined) ?? now.get(id)?.groupId;
  const homes = new Set([...old.keys(), ...now.keys()].flatMap((id) => homeOf(id) ?? []));
  const there = new Set(films[1].places.flatMap(({ id }) => (homes.has(id) ? id : [])));
  for (const place of there.size ? films[1].places : []) {
    const home = homeOf(place.id);
    if (!home || !there.has(home)) continue;
    const isAlone = [released, own, slipped].some((ids) => ids.has(place.part));
    if (!isAlone) Object.assign(place, { home, hasLeft: !place.isGrouped });
  }
  for (const place of moved ? films[1].places : []) place.isPushed = !moved!.has(place.part);
  const followEnd = lastClips(films);
  const { left, isDisputed } = redoMost(isMet ? [films[0], films[0]] : films, edits);
  followEnd();
  if (families.size && !isDisputed) return undefined;
  const disputed = new Set(films[1].places.flatMap(({ family, isDisputed }) => (isDisputed ? family : [])));
  return {
    index,
    families: new Set([...families].filter((id) => !disputed.has(id))),
    released,
    films: [first.places, films[1].places],
    left,
    done: edits.length - left,
  };
}

/**
 * Returns what moves the clips that the other side has put right behind the whole film, on tracks of their own, as far as the end of that has
 * moved by then, if anything is left of it.
 */
function lastClips([before, film]: Films): () => void {
  const known = new Set(before.places.map(({ family }) => family));
  if (film.places.every(({ family }) => known.has(family))) return () => {};
  const tracks = new Set(before.places.map(({ track }) => track));
  const endOfFilm = () => Math.max(0, ...film.places.map(({ family, end }) => (known.has(family) ? end : 0)));
  const end = endOfFilm();
  // Of subtitles only the last ones may lie there.
  const isLast = ({ family, track, start }: Place) =>
    !known.has(family) &&
    !tracks.has(track) &&
    start > end - SLACK &&
    film.places.every((place) => place.track !== track || place.start > end - SLACK);
  const last = film.places.filter(isLast).map((place) => ({ place, start: place.start }));
  // What goes on with the film on a track of that stays, and so does what was put before or over it.
  const goesOn = film.places.some(
    ({ family, track, start }) => !known.has(family) && tracks.has(track) && start > end - SLACK,
  );
  if (goesOn || !last.some(({ start }) => isSameDelta(start, end))) return () => {};
  return () => {
    const now = endOfFilm();
    for (const { place, start } of now ? last : []) shiftPlace(place, start + now - end - place.start);
  };
}

/** The `joined` clips don't move with their groups. */
function moveClips(
  project: Project,
  deltaOf: (clip: Layer) => number | undefined,
  joined: readonly Layer[] = [],
): void {
  const shifts = project.layers.flatMap((clip) => {
    const delta = deltaOf(clip);
    return delta ? [{ clip, delta }] : [];
  });
  shiftClips(project, [...shifts, ...joined.map((clip) => ({ clip, delta: deltaOf(clip) ?? 0 }))]);
}

/**
 * The groups into which one side has put clips, the innermost first, with those: they go on being moved each by itself. All that lies in a
 * new one was put there.
 */
function filledGroupsIn(side: Project, base: Project): Map<string, Layer[]> {
  const [before, clips] = clipsById([base, side]);
  const isNew = (clip: Layer): boolean =>
    isGroup(clip) &&
    !clip.partOf &&
    !before.has(clip.id) &&
    (!clip.groupId || isNew(clips.get(clip.groupId)!));
  const isOpen = (clip: Layer) => isNew(clip) || (isGroup(clip) && !clip.partOf && !clip.groupId);
  const groups = side.layers.filter(isOpen).sort((a, b) => groupDepth(side, b) - groupDepth(side, a));
  if (!groups.length) return new Map();
  const held = new Map(groups.map(({ id }): [string, Layer[]] => [id, []]));
  const wasOutside = (clip: Layer) => {
    const old = before.get(clip.id) ?? before.get(familyOf(clip));
    return old && !old.groupId;
  };
  for (const clip of side.layers)
    if (!before.has(clip.groupId!) || wasOutside(clip)) held.get(clip.groupId!)?.push(clip);
  // A group of nothing but new clips is one of those.
  const isOld = (clip: Layer) => before.has(familyOf(clip)) || held.has(clip.id);
  for (const [id, members] of held) if (!members.some(isOld)) held.delete(id);
  return held;
}

/**
 * The film of one side with what it has put into groups, as if it had put nothing into any yet, and with what the other one has `released`. A group
 * is only as long as it was where the other side has `moved` what was put into it.
 */
function openFilm(
  side: Project,
  base: Project,
  released: readonly string[],
  moved: ReadonlySet<string>,
): Place[] {
  const groups = filledGroupsIn(side, base);
  if (!groups.size) return filmOf(side, base, new Set(released));
  const before = byId(base.layers);
  const held = new Set([...groups.values()].flatMap((members) => members.map(({ id }) => id)));
  const film = filmOf(side, base, new Set([...held, ...released])).filter(
    ({ id }) => before.has(id) || !groups.has(id),
  );
  const places = byId(film);
  for (const id of held) {
    const place = places.get(id);
    const whole = place && before.get(place.family);
    if (whole) place.track = clipTrackId(whole);
  }
  for (const [id, members] of groups) {
    const [place, old] = [places.get(id), before.get(id)];
    if (!place || !old || !members.some((clip) => moved.has(familyOf(clip)))) continue;
    const from = contentStart(old);
    const start = timeAt(place, from);
    const end = start + clipEnd(old) - clipStart(old);
    Object.assign(place, { track: clipTrackId(old), start, end, from });
  }
  return film;
}

/** New groups go along as far as all that they hold. All reach as far over that as before. */
function moveWithGroups(project: Project, base: Project, deltaOf: (clip: Layer) => number | undefined): void {
  const groups = filledGroupsIn(project, base);
  if (!groups.size) {
    moveClips(project, deltaOf);
    return;
  }
  const [before, clips] = clipsById([base, project]);
  const held = clipsByGroup(project.layers);
  const reaches = [...groups.keys()].map((id): [string, () => void] => [
    id,
    keepReach(clips.get(id)!, held.get(id)),
  ]);
  const deltas = new Map(project.layers.map((clip) => [clip.id, deltaOf(clip) ?? 0]));
  for (const [id, members] of groups) {
    const all = members.map((clip) => deltas.get(clip.id)!);
    const shared = all.length ? Math.max(0, Math.min(...all)) + Math.min(0, Math.max(...all)) : 0;
    const delta = before.has(id) ? deltas.get(id)! : shared;
    deltas.set(id, delta);
  }
  const joined = [...groups].flatMap(([id, members]) => (before.has(id) ? members : []));
  // Where such a group was cut since, they are in both halves.
  const ids = new Set(joined.map(({ id }) => id));
  const isHalf = ({ id, groupId }: Layer) =>
    groupId && !before.has(id) && !ids.has(id) && ids.has(nameBefore(id));
  const halves = ids.size ? project.layers.filter(isHalf) : [];
  for (const { id } of halves) deltas.set(id, deltas.get(nameBefore(id))!);
  const isNew = (id: string) => groups.has(id) && !before.has(id);
  moveClips(project, (clip) => (isNew(clip.id) ? 0 : deltas.get(clip.id)), [...joined, ...halves]);
  for (const [id, reachAgain] of reaches) {
    const [group, delta] = [clips.get(id)!, deltas.get(id)!];
    if (delta && isNew(id)) Object.assign(group, movedTo(group, clipStart(group) + delta));
    reachAgain();
  }
}
