/**
 * Effects lie on the lanes of a clip's track, and name the clip. For a merge each clip holds its own, so that they stay with it
 * whatever the other side does to the clip, to its track and to the lanes.
 */
import { clone } from '../base/clone.ts';
import { clipTrackId } from '../clips/clips.ts';
import { nearestFrame, SAME_TIME } from '../clips/time-span.ts';
import { projectEqual } from '../document/project-merge.ts';
import { dealEffects, partsInPlace } from '../edits/deal-effects.ts';
import { nameBefore } from '../edits/part-names.ts';
import { MAX_LANES, separateOverlappingEffects } from '../effects/effect-tracks.ts';
import type { EffectSegment, EffectTrack } from '../records/effects.ts';
import type { Layer, Project, Track } from '../records/project.ts';
import { familyOf, wholeOf } from './cuts/cuts-since.ts';
import { isSameDelta } from './joined-times.ts';
import { byId, clipsById, lanesOf, rangesIn, type Sides } from './sides.ts';

/** An effect in the list of its clip. */
export interface HeldRange extends EffectSegment {
  /** The lane that it lies on; none when the clip's own list had it. */
  lane?: string;
  /** Its id on that lane, where a clip has two of that id. */
  own?: string;
}

/**
 * The editor names an effect after its clip while another effect has its id. Where one copy has that name for it, all get it: an agent's
 * document may lack the other effect, or be the first to need the name.
 */
export function keepRangeIds(sides: Sides): void {
  const copies = sides.map(rangesIn);
  if (!copies.flat().some(({ owner, range }) => range.id.startsWith(`${owner}-`))) return;
  const known = copies.map((ranges) => new Set(ranges.map(({ owner, range }) => `${owner} ${range.id}`)));
  for (const [index, ranges] of copies.entries()) {
    for (const { owner, range } of ranges) {
      const [own, named] = [`${owner} ${range.id}`, `${owner} ${owner}-${range.id}`];
      const isNamed = known.some((ids) => ids.has(named) && !ids.has(own));
      if (isNamed && !known[index]!.has(named)) range.id = `${owner}-${range.id}`;
    }
  }
}

/** Takes the effects off their lanes. */
export function holdRanges(projects: readonly Project[]): void {
  for (const project of projects) {
    const clips = byId(project.layers);
    for (const lane of lanesOf(project)) {
      lane.effects = lane.effects.filter((range) => {
        const clip = clips.get(range.clipId!);
        if (!clip) return true;
        clip.effects ??= [];
        clip.effects.push(Object.assign(range, { lane: lane.id, clipId: undefined }));
        return false;
      });
    }
  }
  nameTwins(projects);
}

/**
 * An effect that one side has moved over a cut lies on both parts of its clip there, and on one of them in the other copies. All that is new
 * of it looks as the other side wants it.
 */
export function shareLooks([base, ...others]: Sides): void {
  const cut = new Set(base.layers.flatMap((clip) => wholeOf(clip) ?? []));
  if (!cut.size) return;
  const looksIn = ({ layers }: Project) =>
    layers
      .filter((clip) => clip.effects?.length && cut.has(familyOf(clip)))
      .flatMap((clip) =>
        clip.effects!.map((range) => ({
          range,
          id: `${clip.id} ${range.id}`,
          name: `${familyOf(clip)} ${nameBefore(range.id)}`,
        })),
      );
  const before = looksIn(base);
  const known = byId(before);
  const sides = others.map(looksIn);
  for (const [index, side] of sides.entries()) {
    for (const { range, id, name } of side) {
      if (known.has(id)) continue;
      const old = before.find((one) => one.name === name && projectEqual(one.range.effect, range.effect));
      const now = old && sides[1 - index]!.find((one) => one.id === old.id);
      if (now) range.effect = clone(now.range.effect);
    }
  }
}

/**
 * What an effect has left of a clip behind a cut takes one of the first frames there. Nobody has chosen which: it is that of the base. Where the
 * clip is shorter than a frame, it is no longer than that.
 */
export function shareLeftovers([base, ...others]: Sides): void {
  const isLeftover = ({ motion }: EffectSegment) => (motion?.until ?? 1) <= 0;
  const copies = clipsById(others);
  for (const { id, effects = [] } of base.layers) {
    for (const range of effects.filter(isLeftover)) {
      const { before, until } = range.motion!;
      const isSame = ({ id, start, motion }: EffectSegment) =>
        id === range.id &&
        motion !== undefined &&
        isSameDelta(start - motion.before, range.start - before) &&
        isSameDelta(start + (motion.until ?? 0), range.start + until!);
      const same = copies.flatMap((clips) => clips.get(id)?.effects?.find(isSame) ?? []);
      const length = Math.min(...same.map(({ start, end }) => end! - start));
      if (length < range.end! - range.start - SAME_TIME) range.end = range.start + length;
      for (const other of same)
        Object.assign(other, { start: range.start, end: range.end, motion: clone(range.motion) });
    }
  }
}

/** Where a clip has two effects of one id, those on lanes are named after these too. */
function nameTwins(projects: readonly Project[]): void {
  const twins = new Set<string>();
  for (const { layers } of projects) {
    for (const { id, effects } of layers) {
      effects?.forEach((range, place) => {
        const isTwin = place > 0 && effects.findIndex((other) => other.id === range.id) < place;
        if (isTwin) twins.add(`${id} ${range.id}`);
      });
    }
  }
  if (!twins.size) return;
  for (const clip of projects.flatMap(({ layers }) => layers)) {
    for (const range of (clip.effects ?? []) as HeldRange[]) {
      if (range.lane === undefined || !twins.has(`${clip.id} ${range.id}`)) continue;
      range.own = range.id;
      range.id = `${range.id} ${range.lane}`;
    }
  }
}

/**
 * A group may have got shorter than its effects, since what it held is in no group any more. Other clips may end on an earlier frame at
 * another of the frame `rates`.
 */
export function trimRanges(project: Project, rates: readonly number[]): void {
  const alone = { ...project, tracks: [] };
  for (const clip of project.layers) {
    const { start: first = 0, end: last } = clip.timing ?? {};
    // Without an end of its own a clip lasts as long as the film, and so do its effects.
    if (!clip.effects?.length || last == null) continue;
    const start = Math.min(first, ...clip.effects.map((range) => range.start));
    const end = Math.max(last, ...clip.effects.map((range) => range.end ?? 0));
    const isSameFrame = (a: number, b: number) =>
      rates.every((fps) => nearestFrame(a, fps) === nearestFrame(b, fps));
    if (!isSameFrame(start, first) || !isSameFrame(end, last))
      dealEffects(alone, clip, partsInPlace(project, clip), { was: { start, end } });
  }
}

/** Puts the effects back on lanes. `others` are copies in which a lane may still lie that is gone here. */
export function layRanges(project: Project, others: readonly Project[] = []): void {
  const tracks = new Map(byId(project.tracks));
  const changed = new Set<Track>();
  for (const clip of project.layers) {
    if (!clip.effects?.length) continue;
    const held = clip.effects as HeldRange[];
    clip.effects = held.filter(({ lane }) => lane === undefined);
    for (const range of held) {
      if (range.lane === undefined) continue;
      const track = tracks.get(clipTrackId(clip)) ?? addTrack(project, clip, tracks);
      const lane = laneFor(track, range.lane, others);
      lane.effects.push(laidRange(clip, range));
      changed.add(track);
    }
  }
  for (const lane of [...changed].flatMap((track) => track.effectTracks ?? [])) {
    lane.effects.sort((a, b) => a.start - b.start);
  }
  separateOverlappingEffects([...changed], project);
}

export function laidRange({ id }: Pick<Layer, 'id'>, { lane: _, own, ...range }: HeldRange): EffectSegment {
  return { ...range, id: own ?? range.id, clipId: id };
}

function addTrack(project: Project, clip: Layer, tracks: Map<string, Track>): Track {
  const track: Track = {
    id: clipTrackId(clip),
    name: clip.name,
    ...(clip.groupId && { groupId: clip.groupId }),
  };
  project.tracks = [...(project.tracks ?? []), track];
  tracks.set(track.id, track);
  return track;
}

function laneFor(track: Track, id: string, others: readonly Project[]): EffectTrack {
  track.effectTracks ??= [];
  const lanes = track.effectTracks;
  const known = lanes.find((lane) => lane.id === id);
  if (known) return known;
  if (lanes.length >= MAX_LANES) return lanes[0]!;
  const old = others.flatMap(lanesOf).find((lane) => lane.id === id);
  const lane: EffectTrack = { ...(old ?? { id, name: 'Effects' }), effects: [] };
  lanes.push(lane);
  return lane;
}
