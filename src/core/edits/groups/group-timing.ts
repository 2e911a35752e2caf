/** What happens to the members of a group when the group moves, changes its rate or is trimmed. */

import { clamp, isNumberIn, roundTo } from '../../base/checks.ts';
import { clone } from '../../base/clone.ts';
import { MAX_SECONDS } from '../../base/limits.ts';
import { clipEnd, clipStart, clipsBehind, clipTrackId } from '../../clips/clips.ts';
import { MAX_FADE, normalizeVideo, passSeconds } from '../../clips/playback.ts';
import { withProjectIndex } from '../../clips/project-index.ts';
import {
  clipSpan,
  growProject,
  inFrames,
  leastOverlap,
  nearestFrame,
  projectSeconds,
  SAME_TIME,
  type Span,
  setSpan,
  timeRange,
} from '../../clips/time-span.ts';
import { descendantsByGroup, groupDepth, groupDescendants, isGroup } from '../../document/group-model.ts';
import { focusSegment } from '../../effects/looks/focus-clip.ts';
import { scaledKeys } from '../../effects/motion/moment.ts';
import type { EffectSegment, MotionWindow } from '../../records/effects.ts';
import type { Layer, Project, VideoSettings } from '../../records/project.ts';
import { movedCurves, movedKey } from '../cut-curves.ts';
import { indexByTime } from '../occupied-time.ts';
import { shiftClips } from '../ripple.ts';
import { transact } from '../transaction.ts';
import { stretchTrimmed } from '../trimmed-effects.ts';

const MIN_RATE = 0.25;
const MAX_RATE = 8;

export const isGroupSpeed = (speed: number): boolean => isNumberIn(speed, MIN_RATE, MAX_RATE);

/** How one group's change carries over to what lies inside it. */
interface Retiming {
  /** New seconds for one old second. */
  factor: number;
  /** The new time of an old one, on a whole frame where the speed changes. */
  map: (time: number) => number;
  /** By how much that is later than the exact one. */
  late: (time: number) => number;
  /** Whether the group's beginning hides what is there. */
  isHidden: (time: number) => boolean;
  fps: number;
}

/**
 * Lets the members of every group that moved or changed its rate since `before` follow it; trimming a group leaves them alone.
 * Changes the project in place and gives the groups and members that have moved or changed, with their effects. When it throws,
 * part of the project may be changed already. When it `keepsRates` it doesn't: what can't get so fast or slow is only moved.
 */
export function retimeGroups(
  project: Project,
  before: Project | null | undefined,
  { keepsRates = false } = {},
): ReadonlySet<Layer> {
  const rewritten = new Set<Layer>();
  if (!before) return rewritten;
  const old = new Map(before.layers.map((clip) => [clip.id, clip]));
  const groups = withProjectIndex(() =>
    project.layers
      .filter(isGroup)
      .map((group) => ({ group, depth: groupDepth(project, group) }))
      .sort((a, b) => a.depth - b.depth),
  );
  const descendants = descendantsByGroup(
    project,
    groups.map(({ group }) => group),
  );
  let lanes: LaneRanges | undefined;
  for (const { group } of groups) {
    const previous = old.get(group.id);
    if (!previous || rewritten.has(group)) continue;
    const retiming = groupChange(group, previous, before);
    if (!retiming) continue;
    group.groupOrigin = retiming.map(previous.groupOrigin ?? previous.timing!.start);
    const seconds = projectSeconds(before);
    const members = descendants.get(group)!;
    const moved = new Map<Layer, Retiming>();
    for (const member of members) {
      const record = old.get(member.id);
      try {
        checkMember(record, retiming, seconds);
      } catch (error) {
        if (!keepsRates) throw error;
        moved.set(member, onlyMoved(clipStart(record!), retiming));
      }
    }
    const cuts = retiming.factor === 1 ? null : findCuts(members.flatMap(({ id }) => old.get(id) ?? []));
    for (const member of members) {
      const record = old.get(member.id);
      if (!record || record.groupId !== member.groupId) continue;
      const own = moved.get(member) ?? retiming;
      retimeMember(member, record, own, seconds);
      stretchTrimmed(member, record, own.factor);
      if (member.video && cuts && !moved.has(member)) keepInStep(member.video, record, cuts, retiming);
      rewritten.add(member);
    }
    retimeOwnRanges(group, previous, retiming);
    lanes ??= laneRangesIn(project, before);
    const ranges = [group, ...members].flatMap(({ id }) => lanes!.get(id) ?? []);
    const passed = new Set<EffectSegment>();
    for (const { range, record } of ranges) {
      if (isPassedOn(record, ranges, retiming)) passed.add(range);
      else retimeRange(range, record, retiming);
    }
    if (passed.size) removeRanges(project, passed);
    rewritten.add(group);
  }
  return rewritten;
}

/** How a group moved or stretched, or null when it did neither. A trimmed group is marked as such. */
function groupChange(group: Layer, previous: Layer, before: Project): Retiming | null {
  const { start, end } = group.timing ?? {};
  const { start: oldStart, end: oldEnd } = previous.timing ?? {};
  const { fps } = before;
  if (start === undefined || oldStart === undefined || end == null || oldEnd == null) return null;
  // Taken for a move, a rounding error would undo what the same edit did to the members.
  if (Math.abs(start - oldStart) < SAME_TIME && Math.abs(end - oldEnd) < SAME_TIME) return null;

  const moved = Math.abs(end - start - (oldEnd - oldStart)) < leastOverlap(before);
  // A group from before groups had rates is stretched by its length.
  let factor = moved ? 1 : (end - start) / (oldEnd - oldStart);
  if (group.groupSpeed !== undefined || previous.groupSpeed !== undefined) {
    factor = (previous.groupSpeed ?? 1) / (group.groupSpeed ?? 1);
    if (factor === 1 && !moved) {
      group.groupTrimmed = true;
      return null;
    }
  }
  // An end that only came to another part of its frame moves nothing: members keep what the same edit has made of them.
  if (factor === 1 && Math.abs(start - oldStart) < SAME_TIME) return null;
  const times = factor === 1 ? null : contentTimes(before, previous);
  const exact = (time: number) => start + ((times?.get(nearestFrame(time, fps)) ?? time) - oldStart) * factor;
  const isHidden = (time: number) => factor !== 1 && time < oldStart - SAME_TIME;
  const map = (time: number) => {
    const frames = inFrames(exact(time), fps);
    // What only moves stays in step with the rest, also where another frame rate has left it between two frames.
    if (factor === 1) return frames / fps;
    // What is hidden comes no earlier than it should: a film would show what was cut off of it.
    return (isHidden(time) ? Math.ceil(frames) : nearestFrame(exact(time), fps)) / fps;
  };
  return { factor, map, late: (time) => map(time) - exact(time), isHidden, fps };
}

/** For a clip that begins at `start` and lasts as long as before. */
function onlyMoved(start: number, { map, fps }: Retiming): Retiming {
  const delta = map(start) - start;
  return { factor: 1, map: (time) => time + delta, late: () => 0, isHidden: () => false, fps };
}

function checkMember(record: Layer | undefined, { factor, map }: Retiming, seconds: number): void {
  if (record?.timing) {
    const { start, end } = clipSpan(record, seconds);
    if (map(start) < -MAX_SECONDS || map(end) > MAX_SECONDS || map(end) <= map(start)) {
      throw new Error('Group duration would make a member shorter than one frame');
    }
  }
  if (record?.video) changedRate(record.video.speed, factor);
  if (record?.group) changedRate(record.groupSpeed, factor);
}

function changedRate(rate = 1, factor: number): number {
  // People read it: 0.9 must not become 0.8999999999999999.
  const changed = roundTo(rate / factor, 1e12);
  const fitting = Math.max(MIN_RATE, Math.min(MAX_RATE, changed));
  // More than a rounding error beyond the limits.
  if (Math.abs(fitting - changed) > 1e-9) {
    throw new Error('Group duration would exceed video speed limits (0.25–8×)');
  }
  return fitting;
}

function retimeMember(member: Layer, record: Layer, retiming: Retiming, seconds: number): void {
  const { factor, map, fps } = retiming;
  const { start, end } = clipSpan(record, seconds);
  member.timing = timeRange(map(start), map(end));
  retimeOwnRanges(member, record, retiming);
  if (isGroup(member)) {
    member.groupOrigin = map(record.groupOrigin ?? start);
    member.groupSpeed = changedRate(record.groupSpeed, factor);
  }
  if (member.focus && factor !== 1)
    member.focus = scaledKeys({ ...focusSegment(record, seconds)!, effect: member.focus }, fps);
  if (record.motion) member.motion = retimedMotion(record.motion, { start, end }, retiming);
  // A picture or text has as many seconds as it is shown.
  if (record.partOf && !record.video && !isGroup(record))
    member.partOf = { ...record.partOf, from: record.partOf.from * factor };
  const { video } = member;
  if (!video || !record.video) return;
  const { speed, fadeIn, fadeOut, volumeKeys, pitchKeys } = record.video;
  video.speed = changedRate(speed, factor);
  if (fadeIn !== undefined) video.fadeIn = Math.min(MAX_FADE, fadeIn * factor);
  if (fadeOut !== undefined) video.fadeOut = Math.min(MAX_FADE, fadeOut * factor);
  if (volumeKeys) video.volumeKeys = volumeKeys.map((key) => movedKey(key, 0, factor));
  if (pitchKeys) video.pitchKeys = pitchKeys.map((key) => movedKey(key, 0, factor));
}

/** Of clips that were cut, the first part of each part, and which parts another one follows. */
interface Cuts {
  first: Map<Layer, Layer>;
  followed: Set<Layer>;
}

function findCuts(clips: readonly Layer[]): Cuts {
  const cuts: Cuts = { first: new Map(), followed: new Set() };
  const isPlaying = ({ video }: Layer) => video && video.freeze === undefined;
  const films = clips.filter(isPlaying).sort((a, b) => clipStart(a) - clipStart(b));
  const endingAt = indexByTime(films, (clip) => clipEnd(clip));
  for (const clip of films) {
    const before = endingAt(clipStart(clip), 2 * SAME_TIME).find((other) => playsOn(other, clip));
    cuts.first.set(clip, (before && cuts.first.get(before)) ?? clip);
    if (before) cuts.followed.add(before);
  }
  return cuts;
}

/**
 * The parts of a cut film or sound now meet on a whole frame, which lies a little beside the place of the cut. They are cut
 * there instead, so that all of them play on as the uncut one does. So is one whose beginning the group hides, which goes on beginning with
 * the same picture there.
 */
function keepInStep(
  video: VideoSettings,
  record: Layer,
  { first, followed }: Cuts,
  retiming: Retiming,
): void {
  const begin = first.get(record);
  const { factor, late, isHidden, fps } = retiming;
  const isCut = begin && isHidden(clipStart(begin));
  if (!begin || (begin === record && !isCut && !followed.has(record))) return;
  const begun = isCut ? 0 : late(clipStart(begin));
  const atStart = late(clipStart(record)) - begun;
  const atEnd = followed.has(record) ? late(clipEnd(record)) - begun : 0;
  const [from, to] = video.reverse ? [-atEnd, -atStart] : [atStart, atEnd];
  /** From the old record, since this may run again on its own result. What the same edit has cut elsewhere stays. */
  const moved = (now: number, old: number, by: number) =>
    Math.abs(now - old) > video.speed / fps ? now : clamp(old + by * video.speed, 0, video.duration);
  const start = moved(video.start, record.video!.start, from);
  const end = moved(video.end, record.video!.end, to);
  // The last frame of a film may play less than that.
  if (start < end) Object.assign(video, { start, end });
  const { volumeKeys, pitchKeys } = movedCurves(record.video!, atStart, factor);
  if (volumeKeys) video.volumeKeys = volumeKeys;
  if (pitchKeys) video.pitchKeys = pitchKeys;
}

/** Whether a clip plays the same file on where another one was cut off. */
function playsOn({ src, groupId, timing, video }: Layer, next: Layer): boolean {
  const then = next.video;
  if (!video || !then || src !== next.src || groupId !== next.groupId || video.loop || then.loop)
    return false;
  const isSame = (a: number, b: number) => Math.abs(a - b) < 2 * SAME_TIME;
  const { reverse, speed } = video;
  return (
    isSame(timing?.end ?? Infinity, clipStart(next)) &&
    speed === then.speed &&
    reverse === then.reverse &&
    (reverse ? isSame(video.start, then.end) : isSame(video.end, then.start))
  );
}

/** Ranges in a clip's own list, which documents of other programs may use in place of lanes. */
function retimeOwnRanges(clip: Layer, record: Layer, retiming: Retiming): void {
  for (const range of clip.effects ?? []) {
    const old = record.effects?.find(({ id }) => id === range.id);
    if (old) retimeRange(range, old, retiming);
  }
}

/** Parts that were cut go on together: what lies outside of each gets to the frames on which the others begin and end. */
function retimedMotion(motion: MotionWindow, { start, end }: Span, { map, fps }: Retiming): MotionWindow {
  const { before, after, until } = motion;
  const between = (from: number, to: number) => roundTo(map(to) - map(from), 1e9);
  if (until === undefined) {
    return { before: between(start - before, start), after: between(end, end + after) };
  }
  // A still stays the moment that it is.
  if (until > 0) return motion;
  const stop = start + until;
  const passed = between(stop, start);
  return {
    before: passed + Math.max(1 / fps, between(start - before, stop)),
    after: between(stop, stop + after),
    until: 0 - passed,
  };
}

/** Even a range that is squeezed very much keeps one frame. One without an end of its own goes on ending with its clip. */
function retimeRange(range: EffectSegment, record: EffectSegment, retiming: Retiming): void {
  const { start: first, end, motion } = record;
  const { factor, map, fps } = retiming;
  if (factor !== 1) range.effect = scaledKeys({ ...record, effect: range.effect }, fps);
  const start = map(first);
  setSpan(range, start, end == null ? null : Math.max(start + 1 / fps, map(end)));
  if (motion) range.motion = retimedMotion(motion, { start: first, end: end ?? first }, retiming);
}

/** A range on a lane, with what it was before. */
interface LaneRange {
  range: EffectSegment;
  record: EffectSegment;
}

/** By the ids of their clips. */
type LaneRanges = ReadonlyMap<string, readonly LaneRange[]>;

/** Whether an effect that a cut goes through has no frame before that any more: it begins with its next part. */
function isPassedOn(
  { start, end, motion, effect }: EffectSegment,
  ranges: readonly LaneRange[],
  { map }: Retiming,
): boolean {
  if (!motion?.after || end === null || map(start) < map(end)) return false;
  const passed = motion.before + end - start;
  return ranges.some(
    ({ record: next }) =>
      Math.abs(next.start - end) < SAME_TIME &&
      Math.abs((next.motion?.before ?? 0) - passed) < 2 * SAME_TIME &&
      next.effect.preset === effect.preset,
  );
}

function removeRanges({ tracks = [] }: Project, ranges: ReadonlySet<EffectSegment>): void {
  for (const lane of tracks.flatMap((track) => track.effectTracks ?? [])) {
    lane.effects = lane.effects.filter((range) => !ranges.has(range));
  }
}

function laneRangesIn(project: Project, before: Project): LaneRanges {
  // Ids of ranges are unique only within their lane, so the clip and the lane help to tell them apart.
  const old = new Map<string, EffectSegment>();
  for (const { lane, range } of laneRanges(before)) {
    const key = `${range.id} ${range.clipId}`;
    if (!old.has(key)) old.set(key, range);
    old.set(`${key} ${lane}`, range);
  }
  const found = new Map<string, LaneRange[]>();
  for (const { lane, range } of laneRanges(project)) {
    const key = `${range.id} ${range.clipId}`;
    const record = old.get(`${key} ${lane}`) ?? old.get(key);
    if (!range.clipId || !record) continue;
    const ranges = found.get(range.clipId);
    if (ranges) ranges.push({ range, record });
    else found.set(range.clipId, [{ range, record }]);
  }
  return found;
}

function laneRanges({ tracks = [] }: Project): { lane: string; range: EffectSegment }[] {
  return tracks.flatMap((track) =>
    (track.effectTracks ?? []).flatMap((lane) =>
      lane.effects.map((range) => ({ lane: `${track.id} ${lane.id}`, range })),
    ),
  );
}

/**
 * When what a group holds really ends, by the frame: a film does within the last frame of its clip, and the part that follows begins there.
 * A faster group may end between two frames itself. Were those rounded times taken for the real ones, parts would get longer than their film.
 */
function contentTimes(project: Project, group: Layer): ReadonlyMap<number, number> {
  const { fps } = project;
  const frameOf = (time: number) => nearestFrame(time, fps);
  const times = new Map<number, number>();
  const films = groupDescendants(project, group.id).filter(
    ({ video }) => video && !video.loop && video.freeze === undefined,
  );
  for (const film of films.sort((a, b) => clipStart(a) - clipStart(b))) {
    const video = normalizeVideo(film.video);
    const begun = times.get(frameOf(clipStart(film))) ?? clipStart(film);
    const length = clipEnd(film) - clipStart(film);
    // The last frame of a film may play less than that.
    const seconds = Math.max(passSeconds(video), Math.min(length, 1 / fps));
    const frame = frameOf(clipEnd(film));
    const isFull = Math.abs(seconds - length) < 1 / fps + SAME_TIME;
    if (isFull && !times.has(frame)) times.set(frame, begun + seconds);
  }
  const end = clipEnd(group);
  return times.has(frameOf(end)) ? times : times.set(frameOf(end), end);
}

/**
 * Plays a group's content faster or slower; the group keeps its start and its members follow. With `staying` the later clips of its
 * track keep their distance, as behind a film, apart from those ids.
 */
export function setGroupSpeed(
  project: Project,
  id: string,
  speed: number,
  staying?: ReadonlySet<string>,
): Layer {
  return transact(project, (copy) => {
    const group = copy.layers.find((layer) => isGroup(layer) && layer.id === id);
    if (!group || !isGroupSpeed(speed)) throw new Error('Group speed must be 0.25–8×');
    const { start, end } = clipSpan(group, projectSeconds(copy));
    group.timing = timeRange(start, end);
    const factor = (group.groupSpeed ?? 1) / speed;
    const last = factor === 1 ? end : contentTimes(copy, group).get(nearestFrame(end, copy.fps))!;
    const before = clone(copy);
    const behind = staying ? [...clipsBehind(copy.layers, group, copy.fps)] : [];
    const later = behind.filter((clip) => !staying!.has(clip.id));
    Object.assign(group, { groupSpeed: speed, timing: timeRange(start, start + (last - start) * factor) });
    retimeGroups(copy, before);
    // The group may end between two frames, so that it can get its length back. What follows it stays on whole ones.
    const frames = nearestFrame(clipEnd(group), copy.fps) - nearestFrame(end, copy.fps);
    const delta = frames / copy.fps;
    if (frames)
      shiftClips(
        copy,
        later.map((clip) => ({ clip, delta })),
        (time) => time,
      );
    meetNext(copy, group);
    const length = Math.max(...[group, ...later].map((clip) => clip.timing?.end ?? 0));
    if (length > MAX_SECONDS) throw new Error('Group exceeds timeline limit');
    growProject(copy, length);
    return group;
  });
}

/**
 * At another frame rate a group that has got another end may miss the next clip of its track by almost a frame, though both edges are on the
 * same one. It ends where that begins.
 */
export function meetNext({ layers, fps }: Project, group: Layer): void {
  const { start, end } = clipSpan(group, MAX_SECONDS);
  const next = layers.find(
    (clip) =>
      clipTrackId(clip) === clipTrackId(group) &&
      clipStart(clip) > start &&
      Math.abs(clipStart(clip) - end) > leastOverlap({ fps }) &&
      nearestFrame(clipStart(clip), fps) === nearestFrame(end, fps),
  );
  if (next) group.timing = timeRange(start, clipStart(next));
}
