/** Other playback settings for a clip that plays a film or a sound. */

import { clamp, roundTo } from '../base/checks.ts';
import { DEFAULT_CANVAS } from '../clips/canvas.ts';
import { clipEnd, clipStart, clipTrackId, replaceInRow, retimeVideoClip } from '../clips/clips.ts';
import { secondAt, shownVideo, timeAt } from '../clips/content.ts';
import { isAudioSource, normalizeVideo, playedStretch } from '../clips/playback.ts';
import {
  clipSpan,
  growProject,
  inFrames,
  leastOverlap,
  projectSeconds,
  SAME_TIME,
  setSpan,
  stretchedMotion,
  timeRange,
} from '../clips/time-span.ts';
import { playedSpan } from '../document/group-model.ts';
import { scaledKeys } from '../effects/motion/moment.ts';
import type { Layer, Project, VideoSettings } from '../records/project.ts';
import { clipRanges } from './clip-shift.ts';
import { movedCurves } from './cut-curves.ts';
import { coverWhole, dealEffects, partsInPlace } from './deal-effects.ts';
import { playedVideo } from './groups/cut-away.ts';
import { removeClips } from './remove-clips.ts';

/** The fields that change which picture is played when. */
const RETIMES: ReadonlySet<string> = new Set<keyof VideoSettings>([
  'start',
  'end',
  'speed',
  'loop',
  'reverse',
]);

/** What of a clip's playback becomes another value; undefined takes a setting away. */
export type VideoPatch = { readonly [Key in keyof VideoSettings]?: VideoSettings[Key] | undefined };

export type PlayingClip = Layer & { video: VideoSettings };

/** Whether a clip can take another time by it, and others with it. */
export function isRetiming(patch: VideoPatch): boolean {
  return Object.keys(patch).some((field) => RETIMES.has(field));
}

/**
 * Changes a clip's playback in the live project. A clip that plays once takes the new length, and the later clips of its
 * track follow; a held frame lasts as long as before. Throws, with nothing changed, when the model refuses.
 */
export function changeVideo(project: Project, id: string, patch: VideoPatch): void {
  const clip = project.layers.find((layer) => layer.id === id);
  if (!clip?.video) return;
  const whole = { ...('fadeIn' in patch && { fadeFrom: 0 }), ...('fadeOut' in patch && { fadeTo: 0 }) };
  const old = isRetiming(patch) ? shownVideo(clip, project.fps) : normalizeVideo(clip.video);
  const video = normalizeVideo({ ...old, ...whole, ...patch });
  const wasLoop = old.loop && video.loop;
  if (isRetiming(patch) && video.freeze === undefined && !wasLoop) {
    const before = { ...clip, video: old };
    const { start, video: played } = aroundSeen(project, clip, video, patch);
    if (keepsLength(patch)) {
      const delta = video.loop ? 0 : start - clipStart(clip);
      const timing =
        clip.timing && timeRange(start, clip.timing.end === null ? null : clip.timing.end + delta);
      project.layers = replaceInRow(project.layers, { ...clip, timing, video: played }, delta, project.fps);
    } else {
      project.layers = retimeVideoClip(project.layers, id, played, project.fps, start);
    }
    followSource(project, project.layers.find((layer) => layer.id === id)!, before);
  } else {
    clip.video = video;
  }
  for (const layer of project.layers) if (layer.timing?.end != null) growProject(project, clipEnd(layer));
}

/** Whether a clip is only turned round, or begins to repeat, and is seen as long as before. */
export function keepsLength(patch: VideoPatch): boolean {
  return (
    patch.loop === true || !Object.keys(patch).some((field) => field !== 'reverse' && RETIMES.has(field))
  );
}

/**
 * Where a clip with another playback begins, and what it plays then: what is seen of it stays in its place and begins with the same
 * picture, and what its groups hide lies around that. What repeats is what was seen.
 */
function aroundSeen(
  project: Project,
  clip: Layer,
  video: VideoSettings,
  patch: VideoPatch,
): { start: number; video: VideoSettings } {
  const { fps } = project;
  const { start, end } = playedVideo(project, clip);
  const seen = normalizeVideo({ ...video, start, end, ...patch });
  const first = playedSpan(project, clip, projectSeconds(project))?.start ?? clipStart(clip);
  if (seen.loop) {
    const { clipFrames } = playedStretch(seen, fps);
    const passes = Math.ceil(inFrames(first - clipStart(clip), fps) / clipFrames);
    return { start: first - (passes * clipFrames) / fps, video: seen };
  }
  const { reverse, speed } = seen;
  const hidden = reverse ? video.end - seen.end : seen.start - video.start;
  // Whole frames of it, so that no picture before the first one is seen.
  const seconds = Math.floor(inFrames(hidden / speed, fps)) / fps;
  const edge = reverse
    ? { end: Math.min(video.duration, seen.end + seconds * speed) }
    : { start: Math.max(0, seen.start - seconds * speed) };
  return { start: first - seconds, video: { ...video, ...edge } };
}

/**
 * Lets a clip that plays all of what another one plays, or a part of that, go on in step with it. `old` is the other clip as it was, among
 * the clips `before`. What follows on the track moves as it does behind the other one, and so the last part has to come first; in
 * another group it stays. A part that this no longer plays goes.
 */
export function followPartner(
  project: Project,
  id: string,
  { old, before }: { old: PlayingClip; before: readonly Layer[] },
  clip: Layer,
): void {
  const { fps, layers } = project;
  const part = layers.find((layer) => layer.id === id)!;
  const { start, end, speed, loop, reverse } = clip.video!;
  const [from, to] = [clipStart(clip), clipEnd(clip)];
  const isTurned = Boolean(reverse) !== Boolean(old.video.reverse);
  const edges = [clipStart(part) < clipStart(old) + SAME_TIME, clipEnd(part) > clipEnd(old) - SAME_TIME];
  const [isFirst, isLast] = isTurned ? edges.toReversed() : edges;
  const timeOf = (time: number) =>
    clamp(from + roundTo(timeAt(clip, secondAt(old, time)) - from, fps), from, to);
  const times = [timeOf(clipStart(part)), timeOf(clipEnd(part))];
  const [first, last] = [isFirst ? from : Math.min(...times), isLast ? to : Math.max(...times)];
  const lastSecond = reverse ? start : end;
  const seconds = [secondAt(clip, first), isLast ? lastSecond : secondAt(clip, last)];
  const own = shownVideo(part, fps);
  const next: PlayingClip = {
    ...part,
    timing: timeRange(first, last),
    video: { ...own, ...{ speed, loop }, start: Math.min(...seconds), end: Math.max(...seconds) },
  };
  // A reversed film has no sound.
  if (isTurned) {
    if (!isAudioSource(part.src)) next.video = normalizeVideo({ ...next.video, reverse });
    else if (reverse ? !own.muted : own.silenced) {
      next.video = normalizeVideo({ ...next.video, muted: Boolean(reverse), silenced: reverse });
    }
  }
  const isBehind = (other: Layer) =>
    clipTrackId(other) === clipTrackId(part) &&
    clipStart(other) >= clipEnd(part) - SAME_TIME &&
    clipStart(other) < clipEnd(old) - SAME_TIME;
  const isGone = last - first < leastOverlap(project);
  const isBeside = part.groupId === old.groupId;
  const delta = !isBeside || before.some(isBehind) ? 0 : to - clipEnd(old);
  project.layers = replaceInRow(layers, isGone ? part : next, delta, fps);
  if (isGone) removeClips(project, [id]);
  else followSource(project, next, { ...part, video: own });
}

/**
 * Effects and sound curves of a clip that plays another part of its source, or at another speed, stay with the pictures and sounds
 * for which they were made; fades stay at the edges. `old` is the clip as it was. A group that holds only one film follows that, `played`
 * before and now.
 */
export function followSource(
  project: Project,
  clip: Layer,
  old: Layer,
  [before, video]: readonly [VideoSettings, VideoSettings] = [old.video!, clip.video!],
): void {
  const { speed = 1 } = video;
  const factor = (before.speed ?? 1) / speed;
  const isTurned = before.reverse !== video.reverse;
  // What begins to repeat has no pictures of its own.
  const isLoop = video.loop && !before.loop;
  const cut = video.reverse ? (before.end ?? 0) - (video.end ?? 0) : (video.start ?? 0) - (before.start ?? 0);
  const was = clipSpan(old, projectSeconds(project));
  if (isLoop) {
    if (clip.video) clip.video = movedCurves(video, clipStart(clip) - clipStart(old), 1);
  } else if (!isTurned && (factor !== 1 || cut !== 0)) {
    if (clip.video) clip.video = movedCurves(video, cut / speed, factor);
    const { fps = DEFAULT_CANVAS.fps } = project;
    // Else a start that is half a frame later for a while would leave the effects a frame late.
    const rounding = Math.sign(cut) * SAME_TIME;
    const moved = (time: number) =>
      roundTo(clipStart(clip) + (time - clipStart(old)) * factor - cut / speed + rounding, fps);
    setSpan(was, moved(was.start), moved(was.end));
    for (const range of clipRanges(project, [clip])) {
      const { preset } = range.effect;
      if (preset === 'enter' || preset === 'exit' || range.end == null) continue;
      const first = moved(range.start);
      if (factor !== 1) range.effect = scaledKeys(range, fps);
      // What had stopped before the clip's first frame lasts one, however fast that plays.
      if (range.motion?.until !== undefined) range.motion = stretchedMotion(range.motion, factor);
      setSpan(range, first, Math.max(first + 1 / fps, moved(range.end)));
    }
  }
  coverWhole(project, clip, was);
  dealEffects(project, clip, partsInPlace(project, clip), { was });
}
