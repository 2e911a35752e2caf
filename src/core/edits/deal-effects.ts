/** What becomes of a clip's effects when parts are cut off it: each part looks as the clip did. */
import { clamp, roundTo } from '../base/checks.ts';
import { clone } from '../base/clone.ts';
import { DEFAULT_CANVAS } from '../clips/canvas.ts';
import { clipStart } from '../clips/clips.ts';
import {
  clipSpan,
  covers,
  nearestFrame,
  projectSeconds,
  SAME_TIME,
  type Span,
  setSpan,
} from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import { isAudioPreset, normalizeEffect } from '../effects/effects.ts';
import { isTransition } from '../effects/lane-room.ts';
import { holds } from '../effects/motion/hold.ts';
import { keyframeModeOn } from '../effects/motion/keyframe-mode.ts';
import type { EffectSegment, MotionWindow, PresetId } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';
import { dealMotion, trimMotion } from './clip-motion.ts';
import { clipRanges } from './clip-shift.ts';
import { dropIdleHolds } from './idle-holds.ts';
import { partName } from './part-names.ts';
import { keepTrimmed, shareTrimmed, showTrimmed } from './trimmed-effects.ts';

/** A part of a clip, as it is now, and the time that it had in the clip. One without length shows that moment as a still. */
export interface ClipPart extends Span {
  clip: Layer;
}

/** Parts that lie where they were in the clip. */
export function partsInPlace(project: Project, ...clips: readonly Layer[]): ClipPart[] {
  return clips.map((clip) => ({ clip, ...clipSpan(clip, projectSeconds(project)) }));
}

/**
 * Effects that lay over a whole clip are to do so at every length, or its picture would jump back near its end. Keys stay with
 * the pictures of the film or the group for which they were set. A shorter effect, of which a trim has hidden a part, gets only
 * that back, and one that a trim has only touched nothing.
 */
export function coverWhole(project: Project, clip: Layer, was: Span): void {
  const { start, end } = clipSpan(clip, projectSeconds(project));
  const isPlaying = clip.video !== undefined || isGroup(clip);
  for (const range of clipRanges(project, [clip])) {
    const effect = normalizeEffect(range.effect);
    const isKept = isTransition(effect.preset) || (isPlaying && keyframeModeOn(effect));
    if (!covers(range, was) || isKept || range.open === false) continue;
    // One that was drawn out with its clip is as short as that again: cut, it would show only a part of its way.
    if (range.open && !range.motion) {
      setSpan(range, start, end);
      continue;
    }
    // What stands still has no way to go on.
    const { before, after } = range.motion?.until === undefined ? (range.motion ?? WHOLE) : WHOLE;
    if (before + after < SAME_TIME) range.open = true;
    // Of a part, the edge that no cut has made goes along outwards.
    else if (before < SAME_TIME && !range.open) range.start = Math.min(range.start, start);
    else if (after < SAME_TIME && !range.open) range.end = Math.max(range.end!, end);
  }
}

export interface Dealing {
  /** Names the pieces of the second and later parts; `others` lie in the same list. */
  nameOf?: (range: EffectSegment, part: Layer, others: readonly EffectSegment[]) => string;
  /** The former time of a clip that is only trimmed. What an earlier trim has hidden of its motions may show again. */
  was?: Span;
}

/**
 * Deals the effect ranges of a clip, in its own list and on lanes, to its parts in the order of time. The parts must already
 * have their time. An entrance moves along with a trimmed start of the clip, and an exit with its end.
 */
export function dealEffects(
  project: Project,
  clip: Layer,
  parts: readonly ClipPart[],
  { nameOf = nameInPart, was }: Dealing = {},
): void {
  const fps = project.fps ?? DEFAULT_CANVAS.fps;
  if (was) trimMotion(clip, was);
  else dealMotion(project, clip, parts);
  const former = was ? showTrimmed(project, clip, was) : [];
  if (!was) shareTrimmed(clip, parts);
  const deal = (ranges: readonly EffectSegment[], part: ClipPart, others: readonly EffectSegment[]) => {
    const isFirst = part === parts[0];
    const shift = clipStart(part.clip) - part.start;
    const moving = ranges.map((range) => movingRange(project, range, parts, was));
    return piecesFor(part, moving, fps).map((range): EffectSegment => {
      const { motion, preset: _, open, ...piece } = range;
      setSpan(piece, range.start + shift, range.end + shift);
      const id = isFirst ? range.id : nameOf(range, part.clip, others);
      const effect = isFirst ? range.effect : clone(range.effect);
      return {
        ...{ ...piece, id, effect },
        ...(!isWhole(range) && { motion: tidy(motion) }),
        ...((open || staysShort(range, part)) && { open }),
      };
    });
  };

  const own = clip.effects;
  if (own) for (const part of parts) part.clip.effects = own.length ? deal(own, part, own) : [];
  for (const lane of (project.tracks ?? []).flatMap((track) => track.effectTracks ?? [])) {
    const { effects } = lane;
    const place = effects.findIndex(({ clipId }) => clipId === clip.id);
    if (place < 0) continue;
    const ranges = effects.filter(({ clipId }) => clipId === clip.id);
    const pieces = parts.flatMap((part) =>
      deal(ranges, part, effects).map((piece) => ({ ...piece, clipId: part.clip.id })),
    );
    lane.effects = effects.filter(({ clipId }) => clipId !== clip.id).toSpliced(place, 0, ...pieces);
  }
  for (const part of parts) dropIdleHolds(project, part.clip, fps);
  if (was) keepTrimmed(project, clip, former, was);
}

const nameInPart: NonNullable<Dealing['nameOf']> = (range, part, others) =>
  partName(part.id, range.id, (name) => others.some((other) => other.id === name));

/** A range with the times that it has in the whole clip. */
type Moving = EffectSegment & Span & { motion: MotionWindow; preset: PresetId };

const WHOLE: MotionWindow = { before: 0, after: 0 };

/** Whether a piece looks as if it lasted as long as its clip at every length. What stands still does. */
function staysShort({ open, start, end, motion }: Moving, part: Span): boolean {
  return open === false && motion.until === undefined && covers({ start, end }, part);
}

function isWhole({ motion: { before, after, until } }: Moving): boolean {
  return before < SAME_TIME && after < SAME_TIME && until === undefined;
}

/** Without the rounding errors of sums. */
function tidy({ before, after, until }: MotionWindow): MotionWindow {
  const round = (seconds: number) => roundTo(seconds, 1e9);
  return { before: round(before), after: round(after), ...(until !== undefined && { until: round(until) }) };
}

function movingRange(
  project: Project,
  range: EffectSegment,
  parts: readonly ClipPart[],
  was: Span | undefined,
): Moving {
  const [first, last] = [parts[0]!, parts.at(-1)!];
  // Documents that agents write may leave out both times: then they are the clip's.
  const { start = first.start } = range;
  const end = range.end ?? was?.end ?? Math.max(last.end, projectSeconds(project) || 0);
  const { preset } = normalizeEffect(range.effect);
  const moving: Moving = { ...range, start, end, motion: range.motion ?? WHOLE, preset };
  if (!isTransition(preset)) {
    if (range.end == null) moving.open = true;
    else if (!range.open && !covers(range, was ?? { start: first.start, end: last.end })) moving.open = false;
  }
  return anchored(was ? regrown(moving, first, was) : moving, first, last);
}

/** Whether a range only keeps what its motion had made of the clip before. */
function isPast({ motion: { until = 1 } }: Moving): boolean {
  return until <= 0;
}

/**
 * The part of a motion that a trim has hidden shows again as far as the clip's edge is drawn out. A range without an end of
 * its own goes all the way, also to an earlier start of the clip if it begins with that.
 */
function regrown(range: Moving, { start, end }: Span, was: Span): Moving {
  const { open, motion } = range;
  const { before, after, until } = motion;
  const isAt = (time: number, edge: number) => Math.abs(time - edge) < SAME_TIME;
  const earlier = isAt(range.start, was.start) ? Math.max(0, was.start - start) : 0;
  const later = isAt(range.end, was.end) ? Math.max(0, end - was.end) : 0;
  const grown = (first: number, last: number) => ({
    ...range,
    start: range.start - first,
    end: range.end + last,
  });
  if (until === undefined) {
    const left = { before: Math.max(0, before - earlier), after: Math.max(0, after - later) };
    // It is as it was before the trim, and the next one may cut it again.
    const isBack = before + after > SAME_TIME && left.before + left.after < SAME_TIME;
    const isLonger = earlier > before + SAME_TIME || later > after + SAME_TIME;
    return {
      ...grown(open ? earlier : Math.min(earlier, before), open ? later : Math.min(later, after)),
      ...(open && isBack && !isLonger && { open: undefined }),
      motion: left,
    };
  }
  // What stands still has no way to go on.
  if (!isPast(range)) return open ? grown(earlier, later) : range;
  const [begin, stop] = [range.start - before, range.start + until];
  if (start > stop - SAME_TIME) return range;
  const from = Math.max(begin, start);
  return { ...range, start: from, end: stop, motion: { before: from - begin, after } };
}

/** Entrances and exits stay at the edges of a clip that loses its beginning or its end. */
function anchored(range: Moving, first: ClipPart, last: ClipPart): Moving {
  const { preset } = range;
  const isTrimmed = first === last;
  const moved = (delta: number) => ({ ...range, start: range.start + delta, end: range.end + delta });
  if (preset === 'enter' && (isTrimmed || range.start < first.start)) return moved(first.start - range.start);
  if (preset === 'exit' && (isTrimmed || range.end > last.end)) return moved(last.end - range.end);
  return range;
}

/** What a part of the clip shows of some ranges, and then what earlier ones have left behind. */
function piecesFor(part: ClipPart, ranges: readonly Moving[], fps: number): Moving[] {
  const frameOf = (time: number) => nearestFrame(time, fps);
  const frame = 1 / fps;
  const isStill = part.end === part.start;
  const moment = frameOf(part.start);
  // Also less than a frame counts: at another frame rate it may be one.
  const isShown = (range: Moving) =>
    !isPast(range) &&
    (isStill
      ? frameOf(range.start) <= moment && moment < frameOf(range.end)
      : Math.min(range.end, part.end) - Math.max(range.start, part.start) > SAME_TIME);
  const isLeft = (range: Moving) =>
    (isPast(range) || (range.start < part.start && !isShown(range))) && holds(range.effect);

  const shown = ranges.filter(isShown).flatMap((range) => {
    if (!isStill) return [cutRange(range, part)];
    return isVisual(range) ? [stoppedRange(range, part, frame)] : [];
  });
  const { start, end } = clipSpan(part.clip, Number.POSITIVE_INFINITY);
  const length = Math.min(frame, end - start);
  const left = ranges.filter(isLeft).map(({ open: _, ...range }, place) => {
    const { before, after, until = range.end - range.start } = range.motion;
    // One frame each, beside one another: where they lie changes nothing.
    const at = Math.max(range.start + until, part.start + clamp(place * frame, 0, end - start - length));
    const passed = at - range.start;
    const motion = { before: before + passed, after, until: until - passed };
    return { ...range, start: at, end: at + length, motion };
  });
  return [...shown, ...left];
}

/** The stretch of a range that lies in a part of the clip. */
function cutRange(range: Moving, part: Span): Moving {
  const { before, after, until } = range.motion;
  const start = Math.max(range.start, part.start);
  const end = Math.min(range.end, part.end);
  // What stands still does so everywhere.
  if (until !== undefined) return { ...range, start, end };
  return {
    ...range,
    start,
    end,
    motion: { before: before + start - range.start, after: after + range.end - end },
  };
}

/** A range that stands as it was at the moment of a still. */
function stoppedRange(range: Moving, { clip, start: moment }: ClipPart, frame: number): Moving {
  const { before, after, until } = range.motion;
  const { start, end } = clipSpan(clip, moment);
  const time = { start: moment, end: moment + end - start };
  if (until !== undefined) return { ...range, ...time };
  // Off the frames, an effect may begin just after the moment whose frame it covers.
  const passed = Math.max(0, moment - range.start);
  const rest = range.end - moment - frame;
  return {
    ...range,
    ...time,
    motion: { before: before + passed, after: Math.max(0, after + rest), until: frame },
  };
}

/** A still is silent, and leaves no echoes. */
function isVisual({ preset }: Moving): boolean {
  return !isAudioPreset(preset) && preset !== 'trail';
}
