/** Single clips on their tracks: what they are, when they end, and moving, copying and retiming them. */

import { clone } from '../base/clone.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import { listsBy } from '../base/lists-by.ts';
import { t } from '../language/i18n.ts';
import type { EffectSegment, TimeRange } from '../records/effects.ts';
import type { Layer, Project, Track, VideoSettings } from '../records/project.ts';
import { derivedName, withName } from './names.ts';
import { isAudioSource, normalizeVideo, videoSample } from './playback.ts';
import {
  clipSpan,
  frameTime,
  inFrames,
  leastOverlap,
  nearestFrame,
  projectSeconds,
  roomBetween,
  SAME_TIME,
  type Span,
  setSpan,
  spansOverlap,
  timeRange,
} from './time-span.ts';

export type ClipKind = 'audio' | 'media';

export function clipKind(clip: Pick<Layer, 'src'>): ClipKind {
  return isAudioSource(clip.src) ? 'audio' : 'media';
}

/** Whether a clip shows a file; the others draw themselves, and their `src` holds a place. */
export function showsMedia(clip: Partial<Layer>): boolean {
  return !clip.group && !clip.text && !clip.shape && !clip.focus && !clip.lamp;
}

/** The track that a clip lies on; without one it is alone on a track that bears its own id. */
export function clipTrackId(clip: Pick<Layer, 'id' | 'trackId'>): string {
  return clip.trackId ?? clip.id;
}

/** The clips of each track in document order, the tracks in the order in which they first come. */
export function clipsByTrack(
  layers: readonly Layer[],
  trackOf: (clip: Layer) => string = clipTrackId,
): Map<string, Layer[]> {
  return listsBy(layers, trackOf);
}

/** A track without a kind of its own has that of its clips. */
export function trackKind(track: Pick<Track, 'id' | 'kind'>, layers: readonly Layer[] = []): ClipKind {
  if (track.kind) return track.kind;
  const clips = layers.filter((clip) => clipTrackId(clip) === track.id);
  return clips.length && clips.every((clip) => clipKind(clip) === 'audio') ? 'audio' : 'media';
}

export function clipStart(clip: Pick<Layer, 'timing'>): number {
  return clip.timing?.start ?? 0;
}

/** An open end is `seconds`, the length of the project for those who know it. */
export function clipEnd(clip: Pick<Layer, 'timing'>, seconds: number = MAX_SECONDS): number {
  return clip.timing?.end ?? seconds;
}

/** Whether no other clip of its track overlaps a clip in time. */
export function isAloneOnTrack(project: Pick<Project, 'layers' | 'fps'>, clip: Layer): boolean {
  const [span, least] = [clipSpan(clip, MAX_SECONDS), leastOverlap(project)];
  return project.layers.every(
    (other) =>
      other === clip ||
      clipTrackId(other) !== clipTrackId(clip) ||
      !spansOverlap(span, clipSpan(other, MAX_SECONDS), least),
  );
}

/** The time that a clip has on its track up to its neighbours, seen from where it lies. */
export function roomOnTrack(project: Project, clip: Layer, span: Span): Span {
  const others = project.layers.filter(
    (other) => other.id !== clip.id && clipTrackId(other) === clipTrackId(clip),
  );
  const seconds = projectSeconds(project);
  return roomBetween(
    span,
    others.map((other) => clipSpan(other, seconds)),
    leastOverlap(project),
  );
}

/**
 * Fits a typed range into the free gap that the clip occupies on its track: it never jumps over a neighbour
 * and keeps its length where the gap allows it. With "end" only the end moves.
 */
export function fitClipRange(
  next: Pick<TimeRange, 'start' | 'end'>,
  clip: Pick<Layer, 'timing'>,
  others: readonly Pick<Layer, 'timing'>[],
  seconds: number,
  fps: number,
  mode: 'move' | 'end' = 'move',
): TimeRange {
  const frame = (time: number) => nearestFrame(time, fps);
  const start = frame(clipStart(clip));
  const end = frame(clipEnd(clip, seconds));
  const room: Span = { start: 0, end: MAX_SECONDS };
  for (const other of others) {
    const span = clipSpan(other, seconds);
    if (frame(span.end) <= start) room.start = Math.max(room.start, span.end);
    if (frame(span.start) >= end) room.end = Math.min(room.end, span.start);
  }
  const [before, after] = [frame(room.start), frame(room.end)];
  // Neighbours, and the clip itself, may begin and end between two frames.
  const timeOf = (at: number) => (at === before ? room.start : at === after ? room.end : at / fps);
  // A slower frame rate can leave a clip between neighbours that are less than a frame apart.
  if (after <= (mode === 'end' ? start : before)) return timeRange(clipStart(clip), clip.timing?.end ?? null);
  const wanted = frame(next.start);
  if (mode === 'end') {
    const last = Math.min(after, Math.max(start + 1, frame(next.end ?? seconds)));
    return timeRange(clipStart(clip), timeOf(last));
  }
  if (next.end === null) return timeRange(timeOf(Math.max(before, Math.min(after - 1, wanted))), null);
  const span = Math.max(1, Math.min(after - before, frame(next.end) - wanted));
  const from = Math.max(before, Math.min(after - span, wanted));
  // Its length, too, may be no whole number of frames.
  const exact = timeOf(from) + next.end - next.start;
  const last = frame(exact);
  const isFree = from < last && last < after;
  return timeRange(
    timeOf(from),
    isFree ? inFrames(exact, fps) / fps : timeOf(last < after ? from + 1 : after),
  );
}

/** Lets a clip last one pass of its source. At another frame rate that is no whole number of frames: then it may last so already. */
export function fitVideoClip(clip: Layer, fps: number): Layer {
  const start = clipStart(clip);
  const { clipFrames } = videoSample(0, fps, clip.video);
  const end = Math.min(MAX_SECONDS, start + clipFrames / fps);
  const isFit = Math.abs(clipEnd(clip) - end) < 1 / fps - SAME_TIME;
  return { ...clip, timing: timeRange(start, isFit ? clipEnd(clip) : end) };
}

/** Moves a clip and its own effect ranges. An open end becomes the last time there is. */
export function moveVideoClip(clip: Layer, start: number): Layer {
  const delta = start - clipStart(clip);
  const end = clip.timing?.end == null ? Math.min(MAX_SECONDS, MAX_SECONDS + delta) : clip.timing.end + delta;
  return { ...clip, timing: timeRange(start, end), effects: shiftedEffects(clip.effects, delta, start) };
}

/** Only ranges of a clip that itself starts before 0 may do so. */
function shiftedEffects(
  effects: readonly EffectSegment[] = [],
  delta: number,
  clipStart: number,
): EffectSegment[] {
  const first = Math.min(0, clipStart);
  return effects.flatMap((range) => {
    const start = range.start + delta;
    const end = range.end === null ? null : range.end + delta;
    if (start >= MAX_SECONDS || (end !== null && end <= first)) return [];
    const moved = clone(range);
    setSpan(moved, Math.max(first, start), end === null ? null : Math.min(MAX_SECONDS, end));
    return [moved];
  });
}

/** A copy of a clip at another time. Its video plays once, however long the clip lasts. */
export function duplicateVideoClip(clip: Layer, at: number, fps: number, id: string): Layer {
  if (at >= MAX_SECONDS) throw new Error(t('클립을 놓을 시간 범위를 초과했습니다.'));
  const { partOf: _, ...alone } = clone(clip);
  const copy = withName({ ...alone, id }, derivedName(clip, 'copy'));
  if (copy.video) copy.video = { ...normalizeVideo(copy.video), loop: false, oneShot: true };
  const moved = moveVideoClip(copy, frameTime(at, fps));
  const { start, end } = moved.timing!;
  moved.timing = timeRange(start, Math.min(MAX_SECONDS, end!));
  if (moved.timing.end! <= start) throw new Error(t('클립을 놓을 공간이 없습니다.'));
  return moved;
}

/** Gives a clip another speed or part of its source, and maybe another start; the later clips of its track keep their distance. */
export function retimeVideoClip(
  layers: readonly Layer[],
  id: string,
  video: Partial<VideoSettings>,
  fps: number,
  start?: number,
): Layer[] {
  const clip = layers.find((layer) => layer.id === id)!;
  const timing = timeRange(start ?? clipStart(clip), null);
  const next = fitVideoClip({ ...clip, timing, video: normalizeVideo(video) }, fps);
  return replaceInRow(layers, next, clipEnd(next) - clipEnd(clip), fps);
}

/**
 * What keeps its distance to the end of a clip: the later clips of its track, and on other tracks those that take over from it or from
 * one of these by a transition, with what follows them there.
 */
export function clipsBehind(layers: readonly Layer[], clip: Layer, fps: number): Set<Layer> {
  const least = leastOverlap({ fps });
  const behind = new Set<Layer>();
  const follow = (leader: Layer) => {
    for (const layer of layers) {
      const isLater =
        clipTrackId(layer) === clipTrackId(leader) && clipStart(layer) >= clipEnd(leader) - least;
      if (isLater && layer !== clip) behind.add(layer);
    }
  };
  follow(clip);
  const joined = layers.filter(({ transitionIn }) => transitionIn);
  const leaders = new Map(joined.length ? layers.map((layer) => [layer.id, layer]) : []);
  for (const layer of joined.sort((a, b) => clipStart(a) - clipStart(b))) {
    const from = leaders.get(layer.transitionIn!.from);
    const isLed = from && (from === clip || behind.has(from)) && !behind.has(layer) && layer !== clip;
    if (!isLed || clipStart(layer) < clipStart(from) || clipStart(layer) > clipEnd(from)) continue;
    behind.add(layer);
    follow(layer);
  }
  return behind;
}

/** Puts a clip with another end in the place of the one with its id. What is behind it moves by `delta` seconds. */
export function replaceInRow(layers: readonly Layer[], next: Layer, delta: number, fps: number): Layer[] {
  const clip = layers.find((layer) => layer.id === next.id)!;
  const behind = clipsBehind(layers, clip, fps);
  return layers.map((layer) => {
    let changed = next;
    if (layer !== clip) {
      if (!behind.has(layer)) return layer;
      changed = moveVideoClip(layer, clipStart(layer) + delta);
    }
    // Members of a group may start before the timeline does.
    const early = clipStart(changed) < 0 && !changed.groupId;
    if (early || clipEnd(changed) > MAX_SECONDS + SAME_TIME) {
      throw new Error(t('배속·자르기를 적용하면 트랙이 지원하는 시간 범위를 넘습니다.'));
    }
    return changed;
  });
}

/**
 * The picture clips that a sound clip was split off from: the same file, group, time and part of the source.
 * `sameFile` compares the files behind two sources.
 */
export function pictureFor(
  layers: readonly Layer[],
  sound: Layer,
  sameFile: (picture: string, sound: string) => boolean,
): Layer[] {
  const near = (a: number, b: number) => a === b || Math.abs(a - b) < 1e-3;
  return layers.filter((layer) => {
    // Almost every clip is told apart by its times, which cost least to look at.
    if (!near(clipStart(layer), clipStart(sound)) || !near(clipEnd(layer), clipEnd(sound))) return false;
    if (layer === sound || !layer.video || layer.group || layer.text || isAudioSource(layer.src))
      return false;
    if (layer.groupId !== sound.groupId || !sameFile(layer.src, sound.src)) return false;
    const [seen, heard] = [playedPart(layer.video), playedPart(sound.video)];
    return near(seen.start, heard.start) && near(seen.end, heard.end) && near(seen.speed, heard.speed);
  });
}

/**
 * Whether a sound clip plays the sound of a picture clip just when that shows it, for as long as both last. Either may have been
 * cut by itself.
 */
export function playsInStep(
  sound: Layer,
  picture: Layer,
  sameFile: (picture: string, sound: string) => boolean,
): boolean {
  // Almost every clip is told apart by its times, which cost least to look at.
  if (clipStart(sound) >= clipEnd(picture) || clipStart(picture) >= clipEnd(sound)) return false;
  const [heard, seen] = [sound.video, picture.video];
  if (!heard || !seen || !isAudioSource(sound.src) || isAudioSource(picture.src)) return false;
  if (seen.reverse || seen.freeze !== undefined || sound.groupId !== picture.groupId) return false;
  const [a, b] = [playedPart(heard), playedPart(seen)];
  if (a.speed !== b.speed || !sameFile(picture.src, sound.src)) return false;
  const begins = (clip: Layer, { start, speed }: typeof a) => clipStart(clip) - start / speed;
  return Math.abs(begins(sound, a) - begins(picture, b)) < 1e-3;
}

/** Documents that agents write may leave out what is usual. */
function playedPart({ start = 0, end, speed = 1, duration = Infinity }: Partial<VideoSettings> = {}) {
  return { start, end: end ?? duration, speed };
}
