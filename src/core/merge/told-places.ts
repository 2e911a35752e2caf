/** What the documents tell of what one side has done to the places of clips. */
import { clipsByTrack, clipTrackId } from '../clips/clips.ts';
import { isGroup } from '../document/group-model.ts';
import { projectEqual } from '../document/project-merge.ts';
import type { Layer, Project } from '../records/project.ts';
import { cut, type Trim } from './content-edits.ts';
import { type Cut, cutsSince, isHeld, wholeOf } from './cuts-since.ts';
import { contentEnd, copyOf, type Film, filmOf, type Place, SLACK } from './film-places.ts';
import { isSameDelta, isUnmoved, timesIn } from './joined-times.ts';
import { redo } from './place-edits.ts';
import { byId, clipsById } from './sides.ts';

export interface ToldPlaces {
  /** The film that both have begun with, and that of the side. */
  old: Film;
  now: Film;
  cuts: readonly Cut[];
  /** Those of the clips that are left, and of the new parts. */
  changes: ReadonlyMap<string, Change>;
  /** The clips that are neither parts of others nor stills, in the order in which they begin. */
  added: readonly Place[];
  gone: Film;
  /** The groups that were there already, for the clips that were put into them. */
  homes: ReadonlyMap<string, string>;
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

/** Nothing if one side has done more than can be told, or hasn't changed anything. */
export function toldPlaces(base: Project, side: Project): ToldPlaces | undefined {
  if (isAsBefore(base, side)) return undefined;
  const filled = filledGroups(base, side);
  const reshaped = new Set([...reshapedGroups(base, side)].filter((id) => !filled.has(id)));
  if (!areTold(base, side, { filled, reshaped })) return undefined;
  const old = filmOf(base, base).filter(({ id }) => !reshaped.has(id));
  const cuts = cutsOf(base, side, old);
  const whole = copyOf(old);
  if (!cuts || !redo([whole, whole], cuts.map(cut))) return undefined;
  const known = new Set(whole.map(({ id }) => id));
  const now = filmOf(side, base, known).filter(
    ({ id }) => known.has(id) || (!filled.has(id) && !reshaped.has(id)),
  );
  const places = byId(now);
  const changes = new Map(
    whole.flatMap((was): [string, Change][] => {
      const is = places.get(was.id);
      return is ? [[was.id, changeOf(was, is, { frame: 1 / base.fps, isFilled: filled.has(was.id) })]] : [];
    }),
  );
  const stills = new Set(cuts.flatMap(({ still }) => still?.id ?? []));
  const isHome = ([group]: [string, string[]]) => known.has(group);
  return {
    old,
    now,
    cuts,
    changes,
    added: now.filter(({ id }) => !known.has(id) && !stills.has(id)).sort((a, b) => a.start - b.start),
    gone: whole.filter(({ id }) => !changes.has(id)),
    homes: new Map([...filled].filter(isHome).flatMap(([group, ids]) => ids.map((id) => [id, group]))),
    hasNewGroups: ![...filled].every(isHome),
  };
}

/** Most of what people do moves nothing, and long films are looked through quickly then. */
function isAsBefore(base: Project, side: Project): boolean {
  const before = byId(base.layers);
  return (
    base.layers.length === side.layers.length &&
    side.layers.every((clip) => {
      const old = before.get(clip.id);
      return old && old.groupId === clip.groupId && isUnmoved(old, clip);
    })
  );
}

/** The groups into which one side has put clips that no group held, with those. */
function filledGroups(base: Project, side: Project): Map<string, string[]> {
  const now = byId(side.layers);
  const filled = new Map<string, string[]>();
  for (const { id, groupId } of base.layers) {
    const home = groupId ? undefined : now.get(id)?.groupId;
    if (home) filled.set(home, [...(filled.get(home) ?? []), id]);
  }
  return filled;
}

/**
 * The groups that have got longer or shorter with what they hold. Alone on their tracks they are in nobody's way, and only go along with
 * the film.
 */
function reshapedGroups(base: Project, side: Project): Set<string> {
  const now = byId(side.layers);
  const tracks = [base, side].map(({ layers }) => clipsByTrack(layers));
  const isReshaped = (clip: Layer) => {
    const next = isGroup(clip) && !clip.groupId ? now.get(clip.id) : undefined;
    if (!next || next.groupId || isUnmoved(clip, next)) return false;
    const [was, is] = [timesIn(clip, base), timesIn(next, side)];
    return (
      !(isSameDelta(was.from, is.from) && isSameDelta(was.to, is.to)) &&
      isSameDelta(was.rate, is.rate) &&
      tracks.every((clips) => clips.get(clipTrackId(clip))?.length === 1)
    );
  };
  return new Set(base.layers.flatMap((clip) => (isReshaped(clip) ? [clip.id] : [])));
}

/**
 * Whether one side has only done to the clips outside of groups what the edits here do. What it has done inside of groups stays there.
 * Those that it has `filled` may have got longer, and the `reshaped` ones are left out.
 */
function areTold(
  base: Project,
  side: Project,
  { filled, reshaped }: { filled: ReadonlyMap<string, unknown>; reshaped: ReadonlySet<string> },
): boolean {
  const [before, now] = clipsById([base, side]);
  const tracks = new Set(base.layers.map(clipTrackId));
  const isKept = (clip: Layer) => {
    const next = now.get(clip.id);
    if (!next) return true;
    if (next.groupId !== clip.groupId && (clip.groupId || !next.groupId)) return false;
    if (clip.groupId || reshaped.has(clip.id)) return true;
    const isHere = next.trackId === clip.trackId && next.transitionIn === clip.transitionIn;
    if (isHere && isUnmoved(clip, next)) return true;
    const [was, is] = [timesIn(clip, base), timesIn(next, side)];
    const isWhole = isSameDelta(was.from, is.from) && isSameDelta(was.to, is.to);
    return (
      // What finds no room gets a track of its own.
      (next.trackId === clip.trackId || !tracks.has(clipTrackId(next))) &&
      projectEqual(next.transitionIn, clip.transitionIn) &&
      (!isGroup(clip) || (isSameDelta(was.rate, is.rate) && (isWhole || filled.has(clip.id)))) &&
      isHeld(clip) === isHeld(next)
    );
  };
  const isOther = (clip: Layer) =>
    !before.has(clip.id) &&
    ((isGroup(clip) && !filled.has(clip.id)) ||
      clip.transitionIn ||
      (clip.groupId && !before.has(clip.groupId)));
  return base.layers.every(isKept) && !side.layers.some(isOther);
}

/** What has become of a clip. At another speed, which ends on whole frames, less than one of them was not trimmed. */
function changeOf(was: Place, is: Place, { frame, isFilled }: { frame: number; isFilled: boolean }): Change {
  const isFaster = !isSameDelta(was.rate, is.rate);
  const trimmed = (by: number, slack = SLACK) => (Math.abs(by) < slack ? 0 : by);
  const start = trimmed((is.from - was.from) / is.rate);
  const most = (frame * Math.max(was.rate, is.rate)) / is.rate;
  const end = trimmed((contentEnd(is) - contentEnd(was)) / is.rate, isFaster ? most + SLACK : SLACK);
  return { delta: is.start - start - was.start, start, end, rate: is.rate, isFaster, isFilled };
}

/** The cuts of one side outside of groups, the last part of a clip first, if all new parts are told by them. */
function cutsOf(base: Project, side: Project, old: Film): Cut[] | undefined {
  const families = new Set(old.map(({ family }) => family));
  const cuts = cutsSince(base, side).filter(({ whole }) => families.has(whole));
  if (cuts.some(({ isGroup, freeze }) => isGroup || freeze !== undefined)) return undefined;
  const ids = new Set(cuts.flatMap(({ part, still }) => [part, still?.id]));
  const before = byId(base.layers);
  const isUntold = (clip: Layer) => {
    const whole = before.has(clip.id) ? undefined : wholeOf(clip);
    return whole !== undefined && families.has(whole) && (clip.groupId || !ids.has(clip.id));
  };
  return side.layers.some(isUntold) ? undefined : cuts.sort((a, b) => b.from - a.from);
}
