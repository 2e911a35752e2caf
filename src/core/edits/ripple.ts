/** Edits of time that slide the later clips of a track: ripple delete, closing gaps and frame holds. */

import { isFiniteNumber, microseconds } from '../base/checks.ts';
import { clone } from '../base/clone.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import { DEFAULT_CANVAS } from '../clips/canvas.ts';
import { clipEnd, clipStart, clipTrackId } from '../clips/clips.ts';
import { picturesOf } from '../clips/own-sounds.ts';
import { isAudioSource, normalizeVideo, pictureTime } from '../clips/playback.ts';
import { withProjectIndex } from '../clips/project-index.ts';
import {
  besideOthers,
  clipSpan,
  framesInto,
  growProject,
  isCutBy,
  leastOverlap,
  SAME_TIME,
  type Span,
  shiftSpan,
  timeRange,
} from '../clips/time-span.ts';
import { isGroup, withDescendants } from '../document/group-model.ts';
import { separateOverlappingEffects } from '../effects/effect-tracks.ts';
import type { TimeRange } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';
import { cutClip, frameToCut } from './clip-cuts.ts';
import { dealEffects, partsInPlace } from './deal-effects.ts';
import { followSplit } from './follow-split.ts';
import { besideSounds, partedClips } from './groups/parted-films.ts';
import { countBelow, occupiedTime, overlapEnd } from './occupied-time.ts';
import { transact } from './transaction.ts';

export interface Shift {
  clip: Layer;
  /** Seconds; negative to the left. */
  delta: number;
}

/** Moves a clip, the members of a group and all their effect ranges, in place. Nothing is limited. */
export function shiftClip(project: Project, clip: Layer, delta: number): void {
  shiftClips(project, [{ clip, delta }]);
}

export function shiftClips(project: Project, shifts: readonly Shift[], round = microseconds): void {
  const deltas = new Map<string, number>();
  withProjectIndex(() => {
    for (const { clip, delta } of shifts) {
      const ids = isGroup(clip) ? withDescendants(project, [clip.id]) : [clip.id];
      for (const id of ids) deltas.set(id, delta);
    }
  });
  for (const clip of project.layers) {
    const delta = deltas.get(clip.id);
    if (delta === undefined) continue;
    clip.timing ??= { start: 0, end: null };
    // Documents that agents write may leave out a start at 0.
    clip.timing.start ??= 0;
    shiftRange(clip.timing, delta, round);
    if (isGroup(clip) && isFiniteNumber(clip.groupOrigin)) {
      clip.groupOrigin = round(clip.groupOrigin + delta);
    }
    for (const range of clip.effects ?? []) shiftRange(range, delta, round);
  }
  for (const { effects } of lanes(project)) {
    for (const range of effects) {
      const delta = range.clipId && deltas.get(range.clipId);
      if (delta) shiftRange(range, delta, round);
    }
  }
}

function lanes(project: Project) {
  return (project.tracks ?? []).flatMap((track) => track.effectTracks ?? []);
}

function shiftRange(range: TimeRange, delta: number, round: typeof microseconds): void {
  if (isFiniteNumber(range.start)) shiftSpan(range, delta, round);
}

/** The shifts that close the spans of clips about to be removed. Changes nothing. */
export function rippleShifts(
  project: Project,
  ids: Iterable<string>,
  alsoTracks: readonly string[] | 'all' = [],
): Shift[] {
  const wanted = new Set(ids);
  const removed = project.layers.filter((clip) => wanted.has(clip.id));
  if (removed.length !== wanted.size) throw new Error('Unknown clip to ripple-delete');
  const spans = removed.map((clip) => {
    if (clip.groupId) throw new Error(`Clips inside a group cannot be ripple-deleted: ${clip.id}`);
    const start = clipStart(clip);
    const end = clip.timing?.end ?? null;
    if (end === null) throw new Error(`A clip with no end cannot be ripple-deleted: ${clip.id}`);
    return { start, end };
  });
  const own = new Set(removed.map(clipTrackId));
  const extra = alsoTracks === 'all' ? null : new Set(alsoTracks);
  const shifts: Shift[] = [];
  const staying = project.layers.filter((clip) => !clip.groupId && !wanted.has(clip.id));
  const following = staying.filter((clip) => {
    const track = clipTrackId(clip);
    return own.has(track) || !extra || extra.has(track);
  });
  const least = leastOverlap(project);
  const others = following.map((clip) => clipSpan(clip, MAX_SECONDS));
  const gone = spans.map((span) => besideOthers(span, others, least));
  const taken = occupiedTime(gone);
  const secondsBefore = coveredSeconds(gone, least);
  for (const clip of following) {
    const start = clipStart(clip);
    const crosses = overlapEnd(taken, { start, end: clipEnd(clip) }) !== null;
    if (crosses && !own.has(clipTrackId(clip))) throw crossing(clip);
    const seconds = secondsBefore(start + SAME_TIME);
    if (seconds) shifts.push({ clip, delta: -seconds });
  }
  assertNoCollision(staying, shifts, least);
  return shifts;
}

function crossing(clip: Layer): Error {
  return new Error(`Clip ${clip.id} spans a removed range; ripple only tracks it does not cross`);
}

/**
 * Tells how long all spans that end before a time are together. Where they overlap, as a video and its sound
 * do, time counts once. What lies between two of them counts, too, if it is shorter than `slack`.
 */
function coveredSeconds(spans: readonly Span[], slack: number): (time: number) => number {
  const sorted = spans.toSorted((a, b) => a.end - b.end);
  /** What the spans so far cover, in pieces that don't touch. */
  const pieces: Span[] = [];
  let seconds = 0;
  const totals = sorted.map(({ start, end }) => {
    let first = start;
    while (pieces.length && pieces.at(-1)!.end > start - slack) {
      const piece = pieces.pop()!;
      seconds -= piece.end - piece.start;
      first = Math.min(first, piece.start);
    }
    pieces.push({ start: first, end });
    seconds += end - first;
    return seconds;
  });
  const ends = sorted.map((span) => span.end);
  return (time) => totals[countBelow(ends, time) - 1] ?? 0;
}

/** A clip that crosses a span on another track stays behind, and later clips must not slide onto it. */
function assertNoCollision(clips: readonly Layer[], shifts: readonly Shift[], least: number): void {
  const deltas = new Map(shifts.map(({ clip, delta }) => [clip, delta]));
  const last = new Map<string, Layer>();
  for (const clip of clips.toSorted((a, b) => clipStart(a) - clipStart(b))) {
    const before = last.get(clipTrackId(clip));
    const moved = (other: Layer) => deltas.get(other) ?? 0;
    if (
      before &&
      clipStart(clip) > clipEnd(before) - least &&
      clipStart(clip) + moved(clip) < clipEnd(before) + moved(before) - least
    ) {
      throw crossing(before);
    }
    if (!before || clipEnd(clip) > clipEnd(before)) last.set(clipTrackId(clip), clip);
  }
}

/** The shifts that close every gap between the clips of a track, or the one gap at a time. Changes nothing. */
export function gapShifts(project: Project, trackId: string, at?: number): Shift[] {
  const onTrack = project.layers.filter((clip) => clipTrackId(clip) === trackId);
  if (onTrack.some((clip) => clip.groupId)) {
    throw new Error(`Gaps inside a group track are not closed: ${trackId}`);
  }
  if (!onTrack.length) throw new Error(`No clips on track ${trackId}`);
  const clips = onTrack.sort((a, b) => clipStart(a) - clipStart(b));
  const least = leastOverlap(project);
  return at === undefined ? allGaps(clips, trackId, least) : gapAt(clips, trackId, at, least);
}

function allGaps(clips: readonly Layer[], trackId: string, least: number): Shift[] {
  const shifts: Shift[] = [];
  let reached: number | null = null;
  let delta = 0;
  for (const clip of clips) {
    const start = clipStart(clip);
    if (reached !== null && start + delta > reached + least) delta = reached - start;
    if (delta) shifts.push({ clip, delta });
    const end = clip.timing?.end ?? null;
    if (end === null) break;
    // Where clips overlap, the next one comes after all of them.
    reached = Math.max(reached ?? 0, end + delta);
  }
  if (!shifts.length) throw new Error(`No gap on track ${trackId}`);
  return shifts;
}

function gapAt(clips: readonly Layer[], trackId: string, at: number, least: number): Shift[] {
  const inside = clips.find(
    (clip) => clipStart(clip) < at - least && (clip.timing?.end ?? Infinity) > at + least,
  );
  if (inside) throw new Error(`${at}s is inside clip ${inside.id}, not a gap`);
  const ends = clips.map((clip) => clip.timing?.end ?? Infinity).filter((end) => end <= at + least);
  const from = Math.max(0, ...ends);
  const next = clips.find((clip) => clipStart(clip) >= at - least);
  if (!next || clipStart(next) - from <= least) throw new Error(`No gap at ${at}s on track ${trackId}`);
  const delta = from - clipStart(next);
  return clips
    .filter((clip) => clipStart(clip) >= clipStart(next) - SAME_TIME)
    .map((clip) => ({ clip, delta }));
}

/** Applies shifts as a whole: the project changes only when the result keeps the rules of scenes. */
export function applyShifts(project: Project, shifts: readonly Shift[]): void {
  transact(project, (copy) => {
    const clips = new Map(copy.layers.map((clip) => [clip.id, clip]));
    shiftClips(
      copy,
      shifts.map(({ clip, delta }) => ({ clip: clips.get(clip.id)!, delta })),
    );
  });
}

export interface HoldOptions {
  holdId: string;
  /** For the part of the clip after the hold. */
  rightId: string;
  /** Later clips that don't move on. */
  staying?: ReadonlySet<string>;
}

/** Finds the sounds that play in step with the pictures, which then pause and move on with them. */
export interface HoldSounds {
  sameFile: (picture: string, sound: string) => boolean;
  /** The id for the part of a sound after the hold. */
  restId: (sound: Layer) => string;
}

export interface Hold {
  hold: string;
  right: string;
  /** The sounds that were cut, each with its part after the hold. */
  paused: { id: string; rest: string }[];
  /** The ids of those that moved on as they were. */
  moved: string[];
}

/**
 * Cuts a video clip and shows the picture at the cut as a still for `duration` seconds; the rest of the track
 * moves on. The project changes only when everything succeeds.
 */
export function insertHold(
  project: Project,
  id: string,
  time: number,
  duration: number,
  { holdId, rightId, staying }: HoldOptions,
  sounds?: HoldSounds,
): Hold {
  if (!(duration > 0 && duration <= MAX_SECONDS)) throw new Error('Hold duration is seconds > 0');
  return transact(project, (copy) => {
    // Documents that agents write may leave both out.
    copy.fps ??= DEFAULT_CANVAS.fps;
    copy.durationInFrames ??= 0;
    const { fps } = copy;
    const clip = copy.layers.find((layer) => layer.id === id);
    const isPlain = clip?.video && !clip.group && !clip.groupId && !isAudioSource(clip.src);
    if (!isPlain || clip.video?.freeze !== undefined) {
      throw new Error(
        'A frame hold needs a plain video clip (not audio, a group member or an existing hold)',
      );
    }
    const oldEnd = clip.timing?.end ?? null;
    if (oldEnd === null) throw new Error('A clip with no end cannot be split into a hold');

    const cut = frameToCut(clip, time, fps);
    const later = copy.layers.filter(
      (other) =>
        other !== clip &&
        !other.groupId &&
        !staying?.has(other.id) &&
        clipTrackId(other) === clipTrackId(clip) &&
        clipStart(other) > oldEnd - leastOverlap(copy),
    );
    const moving = withDescendants(
      copy,
      [clip, ...later].map((one) => one.id),
    );
    const clips = sounds ? besideSounds(copy) : [];
    const heard = clips.filter(
      (sound) =>
        !moving.has(sound.id) &&
        picturesOf(clips, sound, sounds!.sameFile).some((picture) => moving.has(picture.id)),
    );
    const shifts = later.map((other) => ({ clip: other, delta: duration }));
    const films = sounds
      ? partedClips(copy, shifts).behind.filter(({ clip: { src } }) => !isAudioSource(src))
      : [];
    const [left, hold, right] = cutWithStill(copy, clip, cut, duration, { holdId, rightId });
    shiftClips(copy, [...shifts, ...films]);
    for (const contour of copy.layers) {
      // A shape that followed the film to its end goes on doing so.
      const isWhole =
        contour.followContour?.sourceId === id && Math.abs(clipEnd(contour) - oldEnd) < SAME_TIME;
      if (isWhole) contour.timing = timeRange(clipStart(contour), oldEnd + duration);
    }
    followSplit(copy, left, hold);
    followSplit(copy, hold, right);
    const crossing = heard.filter((sound) => isCutBy(cut, clipSpan(sound, oldEnd)));
    const paused = crossing.map((sound) => {
      const rest = sounds!.restId(sound);
      cutApart(copy, sound, cut, duration, rest);
      return { id: sound.id, rest };
    });
    const behind = heard.filter((sound) => clipStart(sound) >= cut - SAME_TIME);
    shiftClips(
      copy,
      behind.map((sound) => ({ clip: sound, delta: duration })),
    );

    const end = Math.max(...copy.layers.map((layer) => layer.timing?.end ?? 0));
    if (end > MAX_SECONDS) throw new Error('The hold moves a clip past the supported time range');
    growProject(copy, end);
    // A lane that the cut pieces make too full hands some on to another one.
    separateOverlappingEffects(copy.tracks ?? [], copy);
    return { hold: holdId, right: rightId, paused, moved: behind.map((sound) => sound.id) };
  });
}

/**
 * Puts the two parts of a clip in its place, the second one `duration` later than it was, with their effects. `still` makes
 * what shows in between.
 */
export function cutApart(
  project: Project,
  clip: Layer,
  cut: number,
  duration: number,
  rightId: string,
  still?: (right: Layer) => Layer,
): Layer[] {
  const end = clipEnd(clip);
  const [left, right] = cutClip(clip, cut, rightId);
  const parts = partsInPlace(project, left, right);
  if (still) parts.splice(1, 0, { clip: still(right), start: cut, end: cut });
  right.timing = timeRange(cut + duration, end + duration);
  dealEffects(project, clip, parts);
  const clips = parts.map((part) => part.clip);
  project.layers.splice(project.layers.indexOf(clip), 1, ...clips);
  return clips;
}

/** Cuts a clip with a still between its two parts. Nothing else follows. Changes the project. */
export function cutWithStill(
  project: Project,
  clip: Layer,
  cut: number,
  duration: number,
  { holdId, rightId }: HoldOptions,
): [Layer, Layer, Layer] {
  const still = (right: Layer) => heldFrame(clip, right, cut, duration, project.fps, holdId);
  return cutApart(project, clip, cut, duration, rightId, still) as [Layer, Layer, Layer];
}

/** The still of the frame that a video clip shows at `cut`. `right` is the part of the clip after it. */
function heldFrame(clip: Layer, right: Layer, cut: number, duration: number, fps: number, id: string): Layer {
  const { oneShot: _, reverse: __, ...video } = normalizeVideo(clip.video);
  const time = pictureTime(framesInto(clip, cut * fps, fps), fps, clip.video);
  const end = Math.max(Math.min(video.duration, time + 1 / video.fps), time + 0.001);
  return {
    ...clone(right),
    id,
    timing: timeRange(cut, cut + duration),
    effects: [],
    effect: { ...right.effect, endAnimation: 'none', endFade: false },
    video: { ...video, start: time, end, freeze: time, loop: true, muted: true },
  };
}
