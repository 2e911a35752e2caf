/**
 * Each half of a cut group holds its members whole, and a trimmed group more of them than it shows. What it has cut away is
 * neither seen nor heard, and must not come back when a member leaves the group, is copied, or when the group grows.
 */
import { clone } from '../../base/clone.ts';
import { newId } from '../../base/ids.ts';
import { beginLater, shownVideo } from '../../clips/content.ts';
import { partnersOf } from '../../clips/own-sounds.ts';
import { normalizeVideo, playedStretch } from '../../clips/playback.ts';
import {
  clipSpan,
  covers,
  isCutBy,
  nearestFrame,
  projectSeconds,
  SAME_TIME,
  type Span,
  timeRange,
} from '../../clips/time-span.ts';
import { groupWindow, isGroup } from '../../document/group-model.ts';
import { isSameFile } from '../../media/media-store.ts';
import type { Layer, Project, VideoSettings } from '../../records/project.ts';
import { sliceSound, sliceVideo } from '../clip-cuts.ts';
import { dealEffects, partsInPlace } from '../deal-effects.ts';
import { endPastTransition, followSplit } from '../follow-split.ts';
import { removeClips } from '../remove-clips.ts';

/** The clip as it is between two times. Its effects on lanes are not part of it. */
function partOf(clip: Layer, whole: Span, part: Span, fps: number): Layer {
  const { start, end } = whole;
  const cut: Layer = { ...clip, timing: timeRange(part.start, part.end) };
  if (isGroup(clip)) {
    Object.assign(cut, { groupSpeed: clip.groupSpeed ?? 1, groupOrigin: clip.groupOrigin ?? start });
    cut.groupTrimmed = true;
  } else if (clip.video) {
    const [from, to] = [part.start - start, part.end - start];
    if (!isLoop(clip)) cut.video = sliceVideo(clip.video, from, to, end - start, fps);
    else if (isLoopPart(clip.video, from, to, fps)) {
      cut.video = sliceLoop(clip.video, from, to, end - start, fps);
    }
  }
  beginLater(cut, part.start - start);
  return cut;
}

/** The passes of a loop, in frames: how long one is, and where in a pass a part of the clip begins. */
function passesOf(video: VideoSettings, from: number, fps: number) {
  const stretch = playedStretch(normalizeVideo(video), fps);
  return { ...stretch, passed: nearestFrame(from, fps) % stretch.clipFrames };
}

/** Whether one clip can show such a part of a loop: it begins with a pass, or is a part of one. */
function isLoopPart(video: VideoSettings, from: number, to: number, fps: number): boolean {
  const { passed, clipFrames } = passesOf(video, from, fps);
  return !passed || passed + nearestFrame(to - from, fps) <= clipFrames;
}

function sliceLoop(
  video: VideoSettings,
  from: number,
  to: number,
  length: number,
  fps: number,
): VideoSettings {
  const { startFrame, endFrame, clipFrames, passed } = passesOf(video, from, fps);
  const sound = sliceSound(video, from, to, length);
  if (!passed) return sound;
  const pass = { ...video, loop: false, start: startFrame / fps, end: endFrame / fps };
  const { start, end } = sliceVideo(pass, passed / fps, passed / fps + to - from, clipFrames / fps, fps);
  return { ...sound, loop: false, start, end };
}

const isLoop = ({ video }: Layer): boolean => Boolean(video?.loop && video.freeze === undefined);

/** Cuts a looping clip where its first pass after a time begins. Returns the second part, if there is one. */
function cutAtNextPass(project: Project, clip: Layer, time: number): Layer | undefined {
  const { fps } = project;
  const whole = clipSpan(clip, projectSeconds(project));
  const { passed, clipFrames } = passesOf(clip.video!, time - whole.start, fps);
  const cut = time + (clipFrames - passed) / fps;
  if (!passed || !isCutBy(cut, whole)) return undefined;
  const rest = partOf(clone(clip), whole, { start: cut, end: whole.end }, fps);
  const right = { ...rest, id: newId('layer') };
  Object.assign(clip, partOf(clip, whole, { start: whole.start, end: cut }, fps));
  dealEffects(project, clip, partsInPlace(project, clip, right));
  project.layers.splice(project.layers.indexOf(clip) + 1, 0, right);
  followSplit(project, clip, right);
  return right;
}

/** What a clip shares with a span of time, or null when it has no frame in it. */
function sharedSpan(project: Project, clip: Layer, shown: Span): Span | null {
  const { start, end } = clipSpan(clip, projectSeconds(project));
  const shared = { start: Math.max(start, shown.start), end: Math.min(end, shown.end) };
  const { fps } = project;
  return nearestFrame(shared.start, fps) < nearestFrame(shared.end, fps) ? shared : null;
}

/** The clip as far as it is seen and heard, for whoever listens to it or reads what it plays. */
export function playedPart(project: Project, clip: Layer): Layer {
  const shared = sharedSpan(project, clip, groupWindow(project, clip));
  const whole = clipSpan(clip, projectSeconds(project));
  const isWhole = !shared || (shared.start === whole.start && shared.end === whole.end);
  return isWhole ? clip : partOf(clip, whole, shared, project.fps);
}

/** What is played of the film for which a sound is silent, since that runs backwards. */
function silencingFilm(project: Project, sound: Layer): Layer | undefined {
  if (!sound.video?.silenced) return undefined;
  const [partners, seconds] = [partnersOf(project.layers, sound, isSameFile), projectSeconds(project)];
  const span = clipSpan(sound, seconds);
  const film = project.layers.find(
    (clip) => partners.includes(clip.id) && clip.video?.reverse && covers(clip.timing ?? {}, span),
  );
  return film && !isLoop(film) ? partOf(film, clipSpan(film, seconds), span, project.fps) : film;
}

/** How a film or sound plays its source: only what is seen or heard of that, where its group was cut. */
export function playedVideo(project: Project, clip: Layer): VideoSettings {
  const video = shownVideo(clip, project.fps);
  const film = silencingFilm(project, clip);
  if (!film && (video.loop || video.freeze !== undefined)) return video;
  const { start, end } = film
    ? playedVideo(project, film)
    : shownVideo(playedPart(project, clip), project.fps);
  return { ...video, start, end };
}

/**
 * Cuts a clip, with its effects, to a span of time. One that has no frame in it stays as it is, and a loop keeps its beginning
 * unless `cutsLoops`. Changes the project.
 */
export function cutToSpan(project: Project, clip: Layer, shown: Span, cutsLoops = false): void {
  const shared = sharedSpan(project, clip, shown);
  if (!shared) return;
  const { start, end } = clipSpan(clip, projectSeconds(project));
  const to = shared.end;
  const isCut =
    !isLoop(clip) || (cutsLoops && isLoopPart(clip.video!, shared.start - start, to - start, project.fps));
  const from = isCut ? shared.start : start;
  if (from <= start + SAME_TIME && to >= end - SAME_TIME) return;
  const cut = partOf(clip, { start, end }, { start: from, end: to }, project.fps);
  const rest = { ...clip, id: `${clip.id}-rest` };
  const parts = [
    ...(from > start + SAME_TIME ? [{ clip: rest, start, end: from }] : []),
    { clip: cut, start: from, end: to },
    ...(to < end - SAME_TIME ? [{ clip: { ...rest }, start: to, end }] : []),
  ];
  dealEffects(project, clip, parts, { nameOf: ({ id }) => id });
  for (const lane of (project.tracks ?? []).flatMap((track) => track.effectTracks ?? [])) {
    lane.effects = lane.effects.filter((range) => range.clipId !== rest.id);
  }
  Object.assign(clip, cut);
  if (from > start + SAME_TIME) endPastTransition(project, clip);
}

/**
 * Cuts a clip to a span of time, as far as it has a frame in it. What repeats may need two clips for that. Changes the project, and returns
 * the clips.
 */
export function cutToShown(project: Project, clip: Layer, shown: Span): Layer[] {
  const shared = isLoop(clip) && sharedSpan(project, clip, shown);
  const rest = shared && cutAtNextPass(project, clip, shared.start);
  const parts = rest ? [clip, rest] : [clip];
  for (const part of parts) cutToSpan(project, part, shown, true);
  return parts;
}

/**
 * Takes from members of a group what it has cut away of them. `shown` is what it leaves; those that have no frame in it go.
 * Changes the project.
 */
export function dropCutAway(project: Project, members: readonly Layer[], shown: Span): void {
  const gone = members.filter((clip) => !sharedSpan(project, clip, shown)).map(({ id }) => id);
  for (const clip of members) cutToShown(project, clip, shown);
  if (gone.length) removeClips(project, gone);
}

/**
 * To be called before a file gives way to one that is so long. Halves of cut films hold their film whole: where one shows what
 * lies behind the end of the new file, it keeps only what it shows, which then gives way to what lies before it. Changes the
 * project, and tells whether there was such a half.
 */
export function keepShownParts(
  project: Project,
  plays: (source: string) => boolean,
  duration: number,
): boolean {
  const outside = project.layers.filter((clip) => {
    const { src, groupId, video } = clip;
    const isCut = groupId && plays(src) && video?.end !== undefined && !video.loop;
    return isCut && playedPart(project, clip).video!.end > duration;
  });
  for (const clip of outside) cutToSpan(project, clip, groupWindow(project, clip));
  return outside.length > 0;
}
