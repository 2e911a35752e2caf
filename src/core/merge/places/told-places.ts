/** What the documents tell of what one side has done to the places of clips. */
import { clipsByTrack, clipTrackId } from '../../clips/clips.ts';
import { contentRate } from '../../clips/content.ts';
import { isGroup } from '../../document/group-model.ts';
import type { Layer, Project } from '../../records/project.ts';
import { type Cut, cutsSince, familyOf, isHeld, partsSince, wholeOf } from '../cuts/cuts-since.ts';
import { isSameDelta, isUnmoved, slipOf, timesIn } from '../joined-times.ts';
import { byId, clipsById } from '../sides.ts';
import { cut, type Trim } from './content-edits.ts';
import { contentEnd, copyOf, filmOf, type Place, SLACK } from './film-places.ts';
import { redo } from './place-edits.ts';

export interface ToldPlaces {
  /** The film that both have begun with, and that of the side. */
  old: readonly Place[];
  now: readonly Place[];
  cuts: readonly Cut[];
  /** The first one with those. */
  parted: readonly Place[];
  /** Those of the clips that are left, and of the new parts. */
  changes: ReadonlyMap<string, Change>;
  /** The clips that are neither parts of others nor stills, in the order in which they begin. */
  added: readonly Place[];
  /** The clips that were taken out of groups. They lie beside those in both films. */
  released: ReadonlySet<string>;
  /** Those that were cut or made faster since. */
  remade: readonly Place[];
  gone: readonly Place[];
  /** The groups that were there already, for the clips that were put into them. */
  homes: ReadonlyMap<string, string>;
  /** The groups that have got longer or shorter. */
  reshaped: ReadonlySet<string>;
  /** The groups that nobody has trimmed: they are as long as what they hold. */
  untrimmed: ReadonlySet<string>;
  /** Whether there are new groups. */
  hasNewGroups: boolean;
}

/** What one side has done to the times of a clip. */
export interface Change extends Trim {
  /** Seconds. */
  delta: number;
  isFaster: boolean;
  /** Whether it is a group into which others have come. */
  isFilled: boolean;
}

/** `begun` is the film of the base. Nothing if one side has done more than can be told, or hasn't changed anything. */
export function toldPlaces(base: Project, side: Project, begun: readonly Place[]): ToldPlaces | undefined {
  if (isAsBefore(base, side)) return undefined;
  const filled = filledGroups(base, side);
  const all = new Set([...reshapedGroups(base, side)].filter((id) => !filled.has(id)));
  if (!areTold(base, side, all)) return undefined;
  const lengths = endingElsewhere(base, side, all);
  const reshaped = new Set([...all].filter((id) => !lengths.has(id)));
  const released = releasedClips(base, side);
  const first = released.size ? filmOf(base, base, released) : begun;
  const slips = slipsOf(base, side);
  const withLength = (place: Place): Place | [] => {
    if (reshaped.has(place.id)) return [];
    const [length, by] = [lengths.get(place.id), slips.get(place.id)];
    if (by) return { ...place, from: place.from + by, until: place.until && place.until + by };
    return length === undefined ? place : { ...place, end: place.start + length };
  };
  const old = all.size || slips.size ? first.flatMap(withLength) : first;
  const cuts = cutsOf(base, side, old);
  if (!cuts) return undefined;
  const parted = cuts.length ? copyOf(old) : undefined;
  if (parted && !redo([parted, parted], cuts.map(cut))) return undefined;
  const whole = parted?.places ?? old;
  const known = new Set(whole.map(({ id }) => id));
  const stills = new Set(cuts.flatMap(({ still }) => still?.id ?? []));
  const now = filmOf(side, base, new Set([...known, ...stills])).filter(
    ({ id }) => known.has(id) || (!filled.has(id) && !reshaped.has(id)),
  );
  const places = byId(now);
  const changes = new Map<string, Change>();
  for (const was of whole) {
    const is = places.get(was.id);
    if (!is) continue;
    changes.set(was.id, changeOf(was, is, 1 / base.fps, filled.has(was.id)));
  }
  const others = now.filter(({ id }) => !known.has(id) && !stills.has(id));
  const before = byId(base.layers);
  return {
    old,
    now,
    cuts,
    parted: whole,
    changes,
    added: others.filter(({ id }) => !before.has(id)).sort((a, b) => a.start - b.start),
    released,
    remade: others.filter(({ id }) => before.has(id)),
    gone: whole.filter(({ id }) => !changes.has(id)),
    homes: new Map(
      [...filled].flatMap(([group, ids]) => ids.map((id) => [id, known.has(group) ? group : ids[0]!])),
    ),
    reshaped: all,
    untrimmed: new Set(side.layers.flatMap((clip) => (isGroup(clip) && !clip.groupTrimmed ? clip.id : []))),
    hasNewGroups: ![...filled.keys()].every((group) => known.has(group)),
  };
}

/** Most of what people do moves nothing, and long films are looked through quickly then. */
export function isAsBefore(base: Project, side: Project): boolean {
  const before = byId(base.layers);
  return (
    base.layers.length === side.layers.length &&
    side.layers.every((clip) => {
      const old = before.get(clip.id);
      return old && old.groupId === clip.groupId && isUnmoved(old, clip);
    })
  );
}

/** The groups into which one side has put clips that no group held, or parts of them, with those. Stills come last. */
function filledGroups(base: Project, side: Project): Map<string, string[]> {
  const [before, now] = clipsById([base, side]);
  const parts = side.layers.filter((clip) => !before.has(clip.id) && before.has(familyOf(clip)));
  const filled = new Map<string, string[]>();
  for (const clip of [...base.layers, ...parts.sort((a, b) => Number(isHeld(a)) - Number(isHeld(b)))]) {
    const home = before.get(familyOf(clip))?.groupId ? undefined : now.get(clip.id)?.groupId;
    if (home) filled.set(home, [...(filled.get(home) ?? []), clip.id]);
  }
  return filled;
}

/** The clips that one side has taken out of groups, and has neither cut nor made faster. */
function releasedClips(base: Project, side: Project): Set<string> {
  const now = byId(side.layers);
  const isReleased = (clip: Layer) => {
    const next = clip.groupId && !isGroup(clip) ? now.get(clip.id) : undefined;
    return next && !next.groupId && contentRate(next) === contentRate(clip);
  };
  const released = base.layers.filter(isReleased);
  if (!released.length) return new Set();
  const cut = new Set([...base.layers, ...side.layers].flatMap(({ partOf }) => partOf?.clip ?? []));
  return new Set(released.flatMap((clip) => (cut.has(familyOf(clip)) ? [] : clip.id)));
}

/**
 * The groups that have got longer or shorter with what they hold. Alone on their tracks they are in nobody's way, and only go along with
 * the film.
 */
function reshapedGroups(base: Project, side: Project): Set<string> {
  const now = byId(side.layers);
  const isReshaped = (clip: Layer) => {
    const next = isGroup(clip) && !clip.groupId ? now.get(clip.id) : undefined;
    if (!next || next.groupId || isUnmoved(clip, next)) return false;
    const [was, is] = [timesIn(clip, base), timesIn(next, side)];
    return !(isSameDelta(was.from, is.from) && isSameDelta(was.to, is.to));
  };
  const reshaped = base.layers.filter(isReshaped);
  const tracks = reshaped.length ? [base, side].map(({ layers }) => clipsByTrack(layers)) : [];
  const isAlone = (clip: Layer) => tracks.every((clips) => clips.get(clipTrackId(clip))?.length === 1);
  return new Set(reshaped.filter(isAlone).map(({ id }) => id));
}

/** How long those of the groups are that only end elsewhere: they may as well have done so before. */
function endingElsewhere(base: Project, side: Project, ids: ReadonlySet<string>): Map<string, number> {
  if (!ids.size) return new Map();
  const [before, now] = clipsById([base, side]);
  return new Map(
    [...ids].flatMap((id): [string, number][] => {
      const [was, is] = [timesIn(before.get(id)!, base), timesIn(now.get(id)!, side)];
      const isSame = isSameDelta(was.from, is.from) && isSameDelta(was.rate, is.rate);
      return isSame ? [[id, is.span.end - is.span.start]] : [];
    }),
  );
}

/** The films that play another part of their files, and how much later that begins: this moves nothing. */
function slipsOf(base: Project, side: Project): Map<string, number> {
  const now = byId(side.layers);
  return new Map(
    base.layers.flatMap((clip): [string, number][] => {
      const next = now.get(clip.id);
      if (!next || isUnmoved(clip, next) || isHeld(clip) || isHeld(next)) return [];
      const by = slipOf(timesIn(clip, base), timesIn(next, side));
      return by ? [[clip.id, by]] : [];
    }),
  );
}

/**
 * Whether one side has only done to the clips outside of groups what the edits here do. What it has done inside of groups stays there, and
 * the `reshaped` ones are left out.
 */
function areTold(base: Project, side: Project, reshaped: ReadonlySet<string>): boolean {
  const now = byId(side.layers);
  const isKept = (clip: Layer) => {
    const next = now.get(clip.id);
    if (!next || clip.groupId || reshaped.has(clip.id)) return true;
    const isHere = next.trackId === clip.trackId;
    if (isHere && isUnmoved(clip, next)) return true;
    if (!isGroup(clip)) return isHeld(clip) === isHeld(next);
    const [was, is] = [timesIn(clip, base), timesIn(next, side)];
    const isWhole = isSameDelta(was.from, is.from) && isSameDelta(was.to, is.to);
    return isSameDelta(was.rate, is.rate) && (!next.groupId || isWhole);
  };
  return base.layers.every(isKept);
}

/** What has become of a clip. At another speed, which ends on whole frames, less than one of them was not trimmed. */
function changeOf(was: Place, is: Place, frame: number, isFilled: boolean): Change {
  const isFaster = !isSameDelta(was.rate, is.rate);
  const trimmed = (by: number, slack = SLACK) => (Math.abs(by) < slack ? 0 : by);
  const start = trimmed((is.from - was.from) / is.rate);
  const most = (frame * Math.max(was.rate, is.rate)) / is.rate;
  const end = trimmed(
    ((is.until ?? contentEnd(is)) - (was.until ?? contentEnd(was))) / is.rate,
    isFaster ? most + SLACK : SLACK,
  );
  return { delta: is.start - start - was.start, start, end, rate: is.rate, isFaster, isFilled };
}

/** The cuts of one side outside of groups, the last part of a clip first, if all new parts are told by them. */
function cutsOf(base: Project, side: Project, old: readonly Place[]): Cut[] | undefined {
  const parts = partsSince(base, side);
  if (!parts.length) return [];
  const families = new Set(old.map(({ family }) => family));
  const cuts = cutsSince(base, side).filter(({ whole }) => families.has(whole));
  if (cuts.some(({ freeze }) => freeze !== undefined)) return undefined;
  const ids = new Set(cuts.flatMap(({ part, still }) => [part, still?.id]));
  const isUntold = (clip: Layer) => families.has(wholeOf(clip)!) && !ids.has(clip.id);
  return parts.some(isUntold) ? undefined : cuts.sort((a, b) => b.from - a.from);
}
