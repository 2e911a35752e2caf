/**
 * Merges two edited copies of a project by what belongs together in it. `mergeProject` knows only values; here a clip's
 * times are won or lost as one, a clip that one side deleted and the other still works on keeps its effects and its place,
 * and lists that both sides began are joined.
 */
import { isRecord } from '../base/checks.ts';
import { clone } from '../base/clone.ts';
import { TIMES, timesOf } from '../clips/clip-times.ts';
import { fontUsers } from '../graphics/text/text-fonts.ts';
import type { EffectSegment, EffectTrack } from '../records/effects.ts';
import type { Conflict, Layer, ProjectFont, Track } from '../records/project.ts';
import { followCuts } from './follow-cuts.ts';
import { type Entity, entities, mergeProject, projectEqual, withValueAt } from './project-merge.ts';

/** What is looked at here of a document that nobody may have checked. */
interface Film {
  layers: Layer[];
  tracks?: Track[];
  fonts?: ProjectFont[];
}

const isFilm = (value: unknown): value is Film =>
  isRecord(value) &&
  entities(value.layers) !== null &&
  (value.tracks === undefined || entities(value.tracks) !== null) &&
  (value.fonts === undefined || entities(value.fonts) !== null) &&
  lanesOf(value as unknown as Film).every((lane) => isRecord(lane) && entities(lane.effects) !== null);

/** Local is the person's side: it wins where both changed one thing, and the other value is named. */
export function mergeDocuments<T>(base: T, local: T, remote: T): { project: T; conflicts: Conflict[] } {
  const own: Conflict[] = [];
  let [mine, theirs] = [local, remote];
  if (isFilm(base) && isFilm(local) && isFilm(remote)) {
    const [changed, others] = followCuts(base, local, remote);
    const copy = clone(others);
    keepClips(base, local, copy, own);
    keepTimes(base, local, copy, own);
    keepMotions(base, local, copy);
    [mine, theirs] = [changed, copy];
  }
  const { project, conflicts } = mergeProject(withBegunLists(base, mine, theirs) as T, mine, theirs);
  return { project: withUsedFonts(project, [base, local, remote]), conflicts: [...own, ...conflicts] };
}

/** Gives back the fonts that one side let go of while the other gave them to a text. */
function withUsedFonts<T>(merged: T, sides: readonly T[]): T {
  if (!isFilm(merged)) return merged;
  const fonts = [...(merged.fonts ?? [])];
  for (const font of sides.flatMap((side) => (isFilm(side) && side.fonts) || [])) {
    const isThere = fonts.some(({ id }) => id === font.id);
    if (!isThere && fontUsers(merged.layers, font.id).length) fonts.push(font);
  }
  return fonts.length > (merged.fonts?.length ?? 0) ? { ...merged, fonts } : merged;
}

const byId = <Item extends Entity>(list: readonly Item[] = []) =>
  new Map(list.map((item) => [item.id, item]));

const lanesOf = ({ tracks = [] }: Film): EffectTrack[] => tracks.flatMap((track) => track.effectTracks ?? []);

/** The effects of each clip that lie on lanes. */
function rangesByClip(film: Film): Map<string, EffectSegment[]> {
  const ranges = new Map<string, EffectSegment[]>();
  for (const range of lanesOf(film).flatMap((lane) => lane.effects)) {
    const { clipId } = range;
    if (clipId !== undefined) ranges.set(clipId, [...(ranges.get(clipId) ?? []), range]);
  }
  return ranges;
}

/** The clips that the other side deleted while the person worked on them, or on what lies in the same group. */
function survivorsOf(base: Film, local: Film, remote: Film): Set<string> {
  const [before, after, theirs] = [base, local, remote].map(({ layers }) => byId(layers)) as [
    Map<string, Layer>,
    Map<string, Layer>,
    Map<string, Layer>,
  ];
  const isDeleted = (id: string | undefined): id is string =>
    id !== undefined && before.has(id) && after.has(id) && !theirs.has(id);
  const [old, now] = [rangesByClip(base), rangesByClip(local)];
  const found = new Set<string>();
  const keep = (id: string | undefined) => {
    if (!isDeleted(id) || found.has(id)) return;
    found.add(id);
    keep(after.get(id)!.groupId);
    for (const member of local.layers) if (member.groupId === id) keep(member.id);
  };
  for (const clip of local.layers) {
    const { id, groupId } = clip;
    const isEdited = !projectEqual(before.get(id), clip) || !projectEqual(old.get(id), now.get(id));
    if (!isEdited) continue;
    keep(id);
    keep(groupId);
  }
  return found;
}

/** Gives such clips back to the other side, as they were, with their effects and tracks. */
function keepClips(base: Film, local: Film, remote: Film, conflicts: Conflict[]): void {
  const survivors = survivorsOf(base, local, remote);
  const before = byId(base.layers);
  const mine = byId(local.layers);
  for (const id of survivors) {
    putBack(remote.layers, base.layers, before.get(id)!);
    const path = ['layers', id];
    const sides = { base: before.get(id), local: mine.get(id), remote: undefined };
    conflicts.push({ key: JSON.stringify(path), path, ...sides });
  }

  const isNeeded = ({ id, trackId }: Layer) => survivors.has(id) || before.get(id)?.trackId !== trackId;
  const tracks = new Set(local.layers.filter(isNeeded).map(({ trackId }) => trackId));
  const there = new Set(lanesOf(remote).flatMap((lane) => lane.effects.map(({ id }) => id)));
  for (const track of base.tracks ?? []) {
    const lanes = (track.effectTracks ?? []).flatMap((lane) => {
      const effects = lane.effects.filter(({ id, clipId }) => survivors.has(clipId ?? '') && !there.has(id));
      return effects.length ? [{ ...lane, effects }] : [];
    });
    if (!lanes.length && !tracks.has(track.id)) continue;
    let target = remote.tracks?.find(({ id }) => id === track.id);
    if (!target) {
      remote.tracks ??= [];
      const empty = track.effectTracks ? { ...track, effectTracks: [] } : track;
      target = putBack(remote.tracks, base.tracks!, empty);
    }
    if (lanes.length) giveBack(target, track, lanes);
  }
}

function giveBack(target: Track, before: Track, lanes: readonly EffectTrack[]): void {
  target.effectTracks ??= [];
  for (const lane of lanes) {
    const known = target.effectTracks.find(({ id }) => id === lane.id);
    if (!known) putBack(target.effectTracks, before.effectTracks!, lane);
    else {
      const order = before.effectTracks!.find(({ id }) => id === lane.id)!.effects;
      for (const range of lane.effects) putBack(known.effects, order, range);
    }
  }
}

/** Puts a copy behind the record that it followed before. */
function putBack<Item extends Entity>(list: Item[], before: readonly Item[], item: Item): Item {
  const places = new Map(list.map(({ id }, place) => [id, place]));
  const earlier = before.slice(
    0,
    before.findIndex(({ id }) => id === item.id),
  );
  const place = earlier.findLast(({ id }) => places.has(id));
  const copy = clone(item);
  list.splice(place ? places.get(place.id)! + 1 : 0, 0, copy);
  return copy;
}

/** A clip that both sides moved, trimmed or sped up has the times of one of them. */
function keepTimes(base: Film, local: Film, remote: Film, conflicts: Conflict[]): void {
  const before = byId(base.layers);
  const mine = byId(local.layers);
  remote.layers = remote.layers.map((clip) => {
    const own = mine.get(clip.id);
    if (!own || !before.has(clip.id)) return clip;
    const [b, l, r] = [before.get(clip.id), own, clip].map(timesOf);
    if (projectEqual(l, r) || projectEqual(b, l) || projectEqual(b, r)) return clip;
    const path = ['layers', clip.id, TIMES];
    conflicts.push({ key: JSON.stringify(path), path, base: b, local: l, remote: r });
    return withValueAt(clip, [TIMES], l);
  });
}

/**
 * A part of a motion belongs to the time in which its range shows it. A range that both sides have cut has both from the
 * person, as its clip has its times.
 */
function keepMotions(base: Film, local: Film, remote: Film): void {
  const times = ({ start, end, preRoll, motion }: EffectSegment) => ({ start, end, preRoll, motion });
  const [before, mine] = [base, local].map((film) => byId(lanesOf(film).flatMap((lane) => lane.effects)));
  for (const range of lanesOf(remote).flatMap((lane) => lane.effects)) {
    const [old, own] = [before!.get(range.id), mine!.get(range.id)];
    if (!old || !own || !(own.motion || range.motion)) continue;
    const [b, l, r] = [old, own, range].map(times);
    if (projectEqual(b, l) || projectEqual(b, r)) continue;
    for (const [field, value] of Object.entries(l!)) {
      if (value === undefined) Reflect.deleteProperty(range, field);
      else Reflect.set(range, field, clone(value));
    }
  }
}

/** The base with an empty list wherever both sides began one, so that they are joined. */
function withBegunLists(base: unknown, local: unknown, remote: unknown): unknown {
  if (projectEqual(local, remote)) return base;
  if (isRecord(base) && isRecord(local) && isRecord(remote)) {
    const copy = { ...base };
    for (const key of Object.keys(local)) {
      if (!Object.hasOwn(remote, key)) continue;
      const before = Object.hasOwn(base, key) ? base[key] : undefined;
      const list = before === undefined && entities(local[key]) && entities(remote[key]);
      const value = list ? [] : withBegunLists(before, local[key], remote[key]);
      if (value !== before) Object.defineProperty(copy, key, { ...PLAIN, value });
    }
    return copy;
  }
  const [b, l, r] = [base, local, remote].map(entities);
  if (!b || !l || !r) return base;
  return [...b].map(([id, item]) =>
    l.has(id) && r.has(id) ? withBegunLists(item, l.get(id), r.get(id)) : item,
  );
}

const PLAIN = { configurable: true, enumerable: true, writable: true };

/** A document with another value in a conflict's place. What lies on a clip goes with it. */
export function withChoice<T>(document: T, path: readonly string[], value: unknown): T {
  const chosen = withValueAt(document, path, value);
  const [list, id] = path;
  if (list !== 'layers' || path.length !== 2 || value !== undefined || !isFilm(chosen)) return chosen;
  for (const lane of lanesOf(chosen)) lane.effects = lane.effects.filter(({ clipId }) => clipId !== id);
  return chosen;
}
