/**
 * Each half of a cut group holds its members whole, and a trimmed group more of them than it shows. What it has cut away is
 * neither seen nor heard, and must not come back when a member leaves the group, is copied, or when the group grows.
 */
import { clipSpan, projectSeconds, SAME_TIME, type Span, timeRange } from '../../clips/time-span.ts';
import { groupWindow, isGroup } from '../../document/group-model.ts';
import type { Layer, Project } from '../../records/project.ts';
import { sliceVideo } from '../clip-cuts.ts';
import { dealEffects } from '../deal-effects.ts';
import { removeClips } from '../remove-clips.ts';

/** The clip as it is between two times. Its effects on lanes are not part of it. */
function partOf(clip: Layer, whole: Span, part: Span, fps: number): Layer {
  const { start, end } = whole;
  const cut: Layer = { ...clip, timing: timeRange(part.start, part.end) };
  if (isGroup(clip)) {
    Object.assign(cut, { groupSpeed: clip.groupSpeed ?? 1, groupOrigin: clip.groupOrigin ?? start });
    cut.groupTrimmed = true;
  } else if (clip.video && !clip.video.loop) {
    cut.video = sliceVideo(clip.video, part.start - start, part.end - start, end - start, fps);
  }
  return cut;
}

/** What a clip shares with a span of time, or null when it has no frame in it. */
function sharedSpan(project: Project, clip: Layer, shown: Span): Span | null {
  const { start, end } = clipSpan(clip, projectSeconds(project));
  const shared = { start: Math.max(start, shown.start), end: Math.min(end, shown.end) };
  return shared.end - shared.start < 1 / project.fps - SAME_TIME ? null : shared;
}

/** The clip as far as it is seen and heard, for whoever listens to it or reads what it plays. */
export function playedPart(project: Project, clip: Layer): Layer {
  const shared = sharedSpan(project, clip, groupWindow(project, clip));
  const whole = clipSpan(clip, projectSeconds(project));
  const isWhole = !shared || (shared.start === whole.start && shared.end === whole.end);
  return isWhole ? clip : partOf(clip, whole, shared, project.fps);
}

/** Cuts a clip, with its effects, to a span of time. One that has no frame in it stays as it is. Changes the project. */
export function cutToSpan(project: Project, clip: Layer, shown: Span): void {
  const shared = sharedSpan(project, clip, shown);
  if (!shared) return;
  const { start, end } = clipSpan(clip, projectSeconds(project));
  // A loop that begins elsewhere would be another loop.
  const from = clip.video?.loop && clip.video.freeze === undefined ? start : shared.start;
  const to = shared.end;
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
  if (from > start + SAME_TIME) delete clip.transitionIn;
}

/**
 * Takes from members of a group what it has cut away of them. `shown` is what it leaves; those that have no frame in it go.
 * Changes the project.
 */
export function dropCutAway(project: Project, members: readonly Layer[], shown: Span): void {
  const gone = members.filter((clip) => !sharedSpan(project, clip, shown)).map(({ id }) => id);
  for (const clip of members) cutToSpan(project, clip, shown);
  if (gone.length) removeClips(project, gone);
}
