/** A clip that takes over from another one begins where that is about to end, also when the other side has made it end elsewhere. */
import { clone } from '../base/clone.ts';
import { TIMES, timesOf } from '../clips/clip-times.ts';
import { clipEnd, clipStart, clipTrackId, isAloneOnTrack } from '../clips/clips.ts';
import { clipContent, contentStart } from '../clips/content.ts';
import { projectSeconds, SAME_TIME } from '../clips/time-span.ts';
import { conflictAt } from '../document/project-merge.ts';
import { nameBefore } from '../edits/part-names.ts';
import { shiftClips } from '../edits/ripple.ts';
import { joinedSpan } from '../effects/transition.ts';
import { fileSource } from '../media/media-store.ts';
import type { TransitionIn } from '../records/effects.ts';
import type { Conflict, Layer, Project } from '../records/project.ts';
import { familyOf, isHeld } from './cuts/cuts-since.ts';
import { giveTimes, movedTo } from './given-times.ts';
import { fitToContent, type Reaches, reachesIn } from './groups/group-reaches.ts';
import { cutFrom } from './groups/new-groups.ts';
import { deltaOf, isSameDelta, timesIn } from './joined-times.ts';
import { byId, type Sides, wholeCopy } from './sides.ts';

interface Takeover {
  id: string;
  /** Its sound, if that has moved along. */
  sound?: string | undefined;
  /** The clip from which it takes over, and what that was before it was cut. */
  from: string;
  whole: string;
  /** What that has become, by now also in several parts. */
  isEarlier(part: Layer): boolean;
  /** How long the two clips overlap, in seconds. */
  overlap: number;
  /** How much further than the earlier one the clip has moved for this, with what the other side has cut off it since. */
  delta: number;
  /** How far it has moved for all that take over before it, too. */
  drawn: number;
  /** Whether the clip lies in front of the earlier one. */
  isInFront: boolean;
  /** Whether one of them was put into a group since, and the other side has moved the clip or doesn't know that group. */
  isApart: boolean;
  parts: ReadonlySet<string>;
}

/** For how many seconds clips outside of groups play beside those from which they take over. */
export function overlapsOf(project: Project): ReadonlyMap<string, number> {
  const clips = byId(project.layers);
  const overlaps = project.layers.flatMap((clip): [string, number][] => {
    const from = clip.transitionIn && !clip.groupId ? clips.get(clip.transitionIn.from) : undefined;
    return from && !from.groupId ? [[clip.id, clipEnd(from, projectSeconds(project)) - clipStart(clip)]] : [];
  });
  return new Map(overlaps);
}

/**
 * Those that one side has set. Where the `other` one has deleted the earlier clip, the later one lies where it was put, unless that side
 * has moved it too. `overlaps` are those from before clips got the speeds of the other side's groups.
 */
export function takeoversSince(
  [base, side, other]: readonly [Project, Project, Project],
  overlaps: ReadonlyMap<string, number>,
): Takeover[] {
  const [before, clips] = [byId(base.layers), byId(side.layers)];
  const now = overlapsOf(side);
  /**
   * How far a new clip has moved what takes over from it: as far as the rest of the film, or by its length if it begins that where something
   * else was.
   */
  const roomFor = (clip: Layer, next: string, deltaIn: (project: Project, id: string) => number) => {
    const length = clipEnd(clip, projectSeconds(side)) - clipStart(clip);
    const film = base.layers.filter((other) => other.id !== next && !other.groupId);
    // An intro may have come before both.
    const [most = 0, ...rest] = film.map(({ id }) => deltaIn(side, id));
    if (most > SAME_TIME && rest.every((delta) => isSameDelta(delta, most))) return most;
    const others = film.filter((other) => clipStart(other) >= clipStart(clip));
    const isTaken = before.has(next) && clipStart(before.get(next)!) < length - SAME_TIME;
    if (!others.length) return clipStart(clip) < SAME_TIME && isTaken ? length : 0;
    const deltas = others.map(({ id }) => deltaIn(side, id)).filter((delta) => delta > length - SAME_TIME);
    return deltas.length ? Math.min(...deltas) : 0;
  };
  /** Those that the other side has moved, and has parted from the earlier clip by a group: they can't take over since. */
  const parted = new Set<string>();
  const theirs = byId(other.layers);
  const later = side.layers.filter(({ transitionIn }) => transitionIn && clips.has(transitionIn.from));
  const takeovers = later.flatMap((clip): Takeover[] => {
    const { id, transitionIn } = clip;
    const from = clips.get(transitionIn!.from)!;
    // Who cuts a group has its clips in both halves.
    const old = before.get(id) ?? before.get(nameBefore(id));
    const whole = familyOf(from);
    const last = before.get(old?.transitionIn?.from ?? '');
    // Whatever was cut off the earlier clip since, it is the same transition.
    if (last && nameBefore(familyOf(last)) === nameBefore(whole)) return [];
    const shown = clipContent(from, projectSeconds(side));
    const isEarlier = (part: Layer) => {
      const start = contentStart(part);
      const isShown = start > shown.start - SAME_TIME && start < shown.end - SAME_TIME;
      // Behind a still the film goes on with the same moment, and may stand still again.
      const isSame = !isHeld(from) || part.video?.freeze === from.video!.freeze;
      const isPart = familyOf(part) === whole && isShown && isSame;
      return part.id === from.id || (part.id !== id && isPart);
    };
    const deltaIn = (project: Project, moved = id) => {
      const [was, now] = [before.get(moved), project.layers.find((layer) => layer.id === moved)];
      return was && now ? deltaOf(timesIn(was, base), timesIn(now, project)) : 0;
    };
    const isOrphan = before.has(whole) && !partsOf(other, isEarlier).length;
    if (isOrphan && !deltaIn(other)) return [];
    const delta = deltaIn(side) - (before.has(whole) ? deltaIn(side, whole) : roomFor(from, id, deltaIn));
    const earlier = joinedSpan(side, from, isEarlier);
    const [early, late] = [overlaps.get(id), now.get(id)];
    const longer = early === undefined || late === undefined ? 0 : late - early;
    const overlap = earlier.end - clipStart(clip) - longer;
    // Where it has been moved away since, it has left that. A save that comes again has met the other side's.
    const isTwin = other.layers.some((twin) => twin.id === id && twin.transitionIn?.from === from.id);
    // The side may have trimmed the earlier clip since.
    const begun = before.get(from.id);
    const end = begun && !deltaIn(side, from.id) ? clipEnd(begun, projectSeconds(base)) : earlier.end;
    const isPast = overlap < -SAME_TIME && clipStart(clip) > end + SAME_TIME;
    const hasLeft = isPast || clipStart(clip) < earlier.start + SAME_TIME;
    if (hasLeft && !isTwin) return [];
    const isInFront = placeOf(side, clip) > placeOf(side, from);
    const heard = soundOf(side, clip);
    const sound = heard && isSameDelta(deltaIn(side, heard), deltaIn(side)) ? heard : undefined;
    const hasMoved = deltaIn(other) !== 0;
    /** Which groups part the two clips, if any do: those that were there, or new ones. */
    const [own, others] = [clips, theirs].map((all) => {
      const homes = [id, from.id].map((one) => all.get(one)?.groupId);
      if (homes[0] === homes[1]) return undefined;
      return homes.some((home) => before.has(home!)) ? 'old' : 'new';
    });
    const isApart = own === 'new' || (own === 'old' && hasMoved);
    // Who draws a new group to the beginning wants it there.
    const isLeft = () => others === 'old' || (others && clipStart(theirs.get(id)!) < SAME_TIME);
    if (!own && (hasMoved || !isSameDelta(longer, 0)) && isLeft()) parted.add(id);
    const parts = new Set<string>();
    return [
      { id, sound, from: from.id, whole, isEarlier, overlap, delta, drawn: delta, isInFront, isApart, parts },
    ];
  });
  const known = byId(takeovers);
  /** How far a clip has moved because those before it take over, too. */
  const drawnBy = (id: string, passed: readonly string[] = []): number => {
    // Each of two may take over from the other one.
    const takeover = passed.includes(id) ? undefined : known.get(id);
    if (!takeover) return 0;
    return takeover.delta + drawnBy(earlierOf(takeover, known)?.id ?? '', [...passed, id]);
  };
  return takeovers.map((takeover) => {
    const clip = clips.get(takeover.id)!;
    // Without the transition, too, it would not begin before the film.
    const most = clip.groupId ? Infinity : clipStart(clip);
    const drawn = Math.min(drawnBy(takeover.id), most);
    return { ...takeover, drawn, delta: parted.has(takeover.id) ? 0 : takeover.delta };
  });
}

/** The clip that plays the sound of a film, and begins with that. */
function soundOf({ layers }: Project, film: Layer): string | undefined {
  const isHeard = (clip: Layer) =>
    clip.src !== film.src &&
    fileSource(clip.src) === film.src &&
    isSameDelta(clipStart(clip), clipStart(film));
  return film.video && layers.find(isHeard)?.id;
}

/** Takes back that clips have moved for this: they will do so again. Returns how far the groups around them reached over what they hold. */
export function dropTakeovers(side: Project, takeovers: readonly Takeover[]): ReadonlyMap<string, Reaches> {
  const clips = byId(side.layers);
  const shifts = takeovers.flatMap(({ id, sound, drawn }) =>
    [id, sound].flatMap((moved) => {
      const clip = clips.get(moved ?? '');
      return clip && Math.abs(drawn) > SAME_TIME ? { clip, delta: -drawn } : [];
    }),
  );
  const around = new Set(shifts.flatMap(({ clip }) => clips.get(clip.groupId!) ?? []));
  const reaches = reachesIn(side, [...around]);
  shiftClips(side, shifts);
  for (const group of around) if (reaches.get(group.id)!.every((far) => !far)) fitToContent(side, group);
  return reaches;
}

/**
 * Clips that lie in front of those from which they take over lie on the tracks of the base, where they go along with what the other side does there.
 * Returns what puts them back.
 */
export function layBehind([base, ...sides]: Sides, takeovers: readonly (readonly Takeover[])[]): () => void {
  const before = byId(base.layers);
  const laid = sides.flatMap((side, index) => {
    const clips = byId(side.layers);
    return takeovers[index + 1]!.flatMap(({ id }) => {
      const [old, clip] = [before.get(id), clips.get(id)];
      if (!old || !clip || old.groupId !== clip.groupId) return [];
      const { trackId } = clip;
      clip.trackId = old.trackId;
      return { side, id, trackId };
    });
  });
  return () => {
    for (const { side, id, trackId } of laid) byId(side.layers).get(id)!.trackId = trackId;
  };
}

/**
 * With what the other side has cut off the clips, and the same clips in the other half of a group that it has cut. `own` are those that the
 * side had before cuts were shared.
 */
export function withParts(
  side: Project,
  takeovers: readonly Takeover[],
  own: ReadonlyMap<string, string>,
): Takeover[] {
  if (!takeovers.length) return [];
  const wholes = side.layers.map((clip) => {
    if (own.has(clip.id)) return clip.id;
    return clip.partOf ? cutFrom(clip, side.layers, own) : nameBefore(clip.id);
  });
  return takeovers.map((takeover) => {
    const isPart = (_: Layer, place: number) => [takeover.id, takeover.sound].includes(wholes[place]);
    const parts = new Set(side.layers.filter(isPart).map(({ id }) => id));
    return { ...takeover, parts };
  });
}

/** Changes the merged project, in which clips hold their effects. Of two for the same clip the later one counts. */
export function keepTakeovers(project: Project, takeovers: readonly Takeover[]): void {
  if (!takeovers.length) return;
  const [clips, known] = [byId(project.layers), byId(takeovers)];
  const settled = new Set<string>();
  for (const takeover of inTurn(known)) {
    const { id, isEarlier, overlap, delta, isInFront, isApart, parts } = takeover;
    // Each of two may take over from the other one, since one side has let them change places.
    const earlier = earlierOf(takeover, known);
    const isRing = earlier !== undefined && !settled.has(earlier.id);
    settled.add(id);
    const clip = clips.get(id);
    const last = clip && (lastOf(partsOf(project, isEarlier)) ?? clips.get(clip.transitionIn?.from ?? ''));
    if (!last) continue;
    const start = clipStart(clip);
    const next = joinedSpan(project, last, isEarlier).end - overlap;
    // At another speed an earlier part may play by then.
    const isBegun = (part: Layer) => clipStart(part) < next - SAME_TIME;
    const from = isBegun(last) ? last : (partsOf(project, isEarlier).findLast(isBegun) ?? last);
    if (clip.transitionIn) {
      clip.transitionIn = { ...clip.transitionIn, from: from.id };
      if (overlap > SAME_TIME && isInFront) raiseTrack(project, clip, from);
    }
    const isBeside = isApart || from.groupId === clip.groupId;
    // Nothing takes over from a rest that is too short for that, unless another speed has made it so, or it plays behind a still.
    const { start: first, end } = clipContent(last, projectSeconds(project));
    const isLongEnough = isBegun(last) || end - first > overlap || partsOf(project, isEarlier).some(isHeld);
    const isPossible = !isRing && isBeside && isLongEnough && next > clipStart(from) + SAME_TIME;
    // Otherwise it stays where it was put.
    const back = Math.max(delta, -start);
    // The other side may already have it in the other half of a group, and taking over there.
    const along = new Set([...parts].filter((part) => part === id || !known.has(part)));
    move(project, along, isPossible ? next - start : back);
  }
}

/** Both may have let one clip take over from another, but not for as long. Then the other side's times can be chosen. */
export function disputeOverlaps(
  project: Project,
  [, local, remote]: readonly Takeover[][],
  conflicts: Conflict[],
): void {
  if (!remote!.length) return;
  const [clips, mine] = [byId(project.layers), byId(local)];
  const disputed = new Set(conflicts.map(({ key }) => key));
  // Where the earlier clip has got too short, the later one only lies where it was put.
  for (const { id, whole, overlap } of remote!.filter((one) => one.overlap > SAME_TIME)) {
    const [clip, own] = [clips.get(id), mine.get(id)];
    if (!clip || own?.whole !== whole || isSameDelta(own.overlap, overlap)) continue;
    const [now, other] = [clip, movedTo(clip, clipStart(clip) + own.overlap - overlap)].map(timesOf);
    const conflict = conflictAt(['layers', id, TIMES], { base: undefined, local: now, remote: other });
    if (!disputed.has(conflict.key)) conflicts.push(conflict);
  }
}

/** A clip of the `side` that can be chosen takes over as it did there. */
export function withTakeover(conflict: Conflict, side: Project, takeovers: readonly Takeover[]): Conflict {
  const { path, remote } = conflict;
  const [list, id] = path;
  const takeover = takeovers.find((one) => one.id === id);
  if (!takeover || !remote || list !== 'layers' || path.length > 2) return conflict;
  const copy = { ...wholeCopy(side), layers: [clone(remote) as Layer], tracks: [] };
  move(copy, takeover.parts, takeover.delta);
  return { ...conflict, remote: copy.layers[0] };
}

/** Seconds in which a clip takes over that has not done so before. */
const USUAL_OVERLAP = 0.5;

/** Lets a clip take over from another one than before, for as long. Changes the project, in which clips hold their effects. */
export function takeOver(project: Project, clip: Layer, transition: TransitionIn): void {
  const clips = byId(project.layers);
  const overlaps = [clip.transitionIn, transition].flatMap((one) => {
    const from = clips.get(one?.from ?? '');
    return from ? clipEnd(from, projectSeconds(project)) - clipStart(clip) : [];
  });
  clip.transitionIn = transition;
  const takeover = {
    ...{ id: clip.id, from: transition.from, whole: transition.from },
    isEarlier: ({ id }: Layer) => id === transition.from,
    ...{ overlap: overlaps.find((overlap) => overlap > SAME_TIME) ?? USUAL_OVERLAP, delta: 0, drawn: 0 },
    ...{ isInFront: true, isApart: false, parts: new Set([clip.id, soundOf(project, clip) ?? clip.id]) },
  };
  keepTakeovers(project, [takeover]);
}

/** The one that moves the clip from which another one takes over. */
const earlierOf = ({ from, whole }: Takeover, takeovers: ReadonlyMap<string, Takeover>) =>
  takeovers.get(from) ?? takeovers.get(whole);

/** Each may move the clip from which another one takes over. */
function inTurn(takeovers: ReadonlyMap<string, Takeover>): ReadonlySet<Takeover> {
  const done = new Set<Takeover>();
  const waiting = new Set(takeovers.values());
  const put = (takeover: Takeover | undefined) => {
    if (!takeover || !waiting.delete(takeover)) return;
    put(earlierOf(takeover, takeovers));
    done.add(takeover);
  };
  for (const takeover of takeovers.values()) put(takeover);
  return done;
}

/** Puts a clip in front of the one from which it takes over, where the other side has put that further to the front. */
function raiseTrack(project: Project, clip: Layer, from: Layer): void {
  const [place, other] = [placeOf(project, clip), placeOf(project, from)];
  if (place < 0 || place >= other || !isAloneOnTrack(project, clip)) return;
  project.tracks!.splice(other, 0, ...project.tracks!.splice(place, 1));
}

const placeOf = ({ tracks = [] }: Project, clip: Layer) =>
  tracks.findIndex(({ id }) => id === clipTrackId(clip));

/** The parts of a clip in the order of time. */
function partsOf({ layers }: Project, isPart: (clip: Layer) => boolean): Layer[] {
  return layers.filter(isPart).sort((a, b) => clipStart(a) - clipStart(b));
}

/** The part with the end of the clip, wherever the other side has put it. */
function lastOf(parts: readonly Layer[]): Layer | undefined {
  // A still shows what goes on behind it.
  const isEarlier = (a: Layer, b: Layer) =>
    contentStart(a) - contentStart(b) || Number(isHeld(b)) - Number(isHeld(a));
  return parts.toSorted(isEarlier).at(-1);
}

function move(project: Project, ids: ReadonlySet<string>, delta: number): void {
  if (Math.abs(delta) <= SAME_TIME) return;
  const moved = project.layers.flatMap((clip): [string, Layer][] => {
    return ids.has(clip.id) && clip.timing ? [[clip.id, movedTo(clip, clipStart(clip) + delta)]] : [];
  });
  giveTimes(project, new Map(moved));
}
