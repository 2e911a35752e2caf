/** Keeps the live document in the form that the timeline and the stage rely on. */

import { clipEnd, clipStart, clipTrackId } from '#core/clips/clips.ts';
import { clipSpan, leastOverlap, projectSeconds, SAME_TIME, type Span } from '#core/clips/time-span.ts';
import { coverWhole, dealEffects, partsInPlace } from '#core/edits/deal-effects.ts';
import { completeTimeline } from '#core/edits/editor-form.ts';
import { bindEffectTracks } from '#core/effects/effect-tracks.ts';
import { LAMP_PLACEHOLDER } from '#core/effects/looks/lamp.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { rasterLamp } from '../draw/lamp-picture.ts';
import { clipById, clipsBehindScene } from './selection-sets.ts';
import { active, session } from './session.ts';

/** See `completeTimeline`. The effects of the live document follow its clips. */
export function ensureTracks(project: Project = session.state): void {
  drawLamps(project);
  if (project !== session.state) {
    completeTimeline(project);
    return;
  }
  completeTimeline(project, reconcileEffects);
  session.frame = Math.min(session.frame, project.durationInFrames - 1);
  const clip = active();
  if (!clip) return;
  session.selectedTrackId = clipTrackId(clip);
  // Its row stays tall on another track.
  if (session.rowSelLayerId === clip.id) session.rowSelTrackId = session.selectedTrackId;
}

/** Lamps may be stored without their picture. */
export function drawLamps({ layers }: Project): void {
  for (const clip of layers) {
    if (clip.lamp && clip.src === LAMP_PLACEHOLDER) clip.src = rasterLamp(clip.lamp).src;
  }
}

/**
 * Binds the live document's effect ranges to their clips. A clip that has moved since the last time takes its ranges
 * along. One whose length has changed was trimmed: its ranges stay where they are, as far as it shows them. Whoever
 * sees to a clip's ranges itself removes its entry from `session.effectClipTimes`.
 */
export function reconcileEffects(): void {
  const { state, effectClipTimes } = session;
  const seconds = projectSeconds(state);
  const moved = new Map<string, { start: number }>();
  for (const clip of state.layers) {
    const timing = effectClipTimes.get(clip.id);
    if (!timing) continue;
    const was = clipSpan({ timing }, seconds);
    if (isSameLength(clipSpan(clip, seconds), was)) moved.set(clip.id, timing);
    else {
      coverWhole(state, clip, was);
      dealEffects(state, clip, partsInPlace(state, clip), { was });
    }
  }
  bindEffectTracks(state.tracks ?? [], state.layers, seconds, state.fps, moved);
  rememberClipTimes();
}

/** Gives a clip another length, with which the later clips of its track move, apart from those behind the one scene that is shown. */
export function keepLaterScenes(id: string, edit: (project: Project) => void): void {
  const { state } = session;
  const behind = clipsBehindScene([id]);
  const staying = state.layers.filter((clip) => behind.has(clip.id));
  const trackId = clipTrackId(clipById(id)!);
  edit(state);
  if (!staying.length || !canStay(staying, trackId)) return;
  const old = new Map(staying.map((clip) => [clip.id, clip]));
  state.layers = state.layers.map((clip) => old.get(clip.id) ?? clip);
}

/**
 * The ids of the later clips that keep their places while one on their track gets longer by some seconds: those behind the one scene that
 * the timeline shows, where they have room.
 */
export function stayingClips(id: string, seconds: number): ReadonlySet<string> {
  const behind = clipsBehindScene([id]);
  const hidden = session.state.layers.filter((clip) => behind.has(clip.id));
  return canStay(hidden, clipTrackId(clipById(id)!), seconds) ? behind : new Set();
}

/** Whether clips keep their places on a track when all before them there gets longer by some seconds. */
function canStay(clips: readonly Layer[], trackId: string, seconds = 0): boolean {
  const { state } = session;
  const ids = new Set(clips.map(({ id }) => id));
  const isOnTrack = (clip: Layer) => clipTrackId(clip) === trackId;
  const others = state.layers.filter((clip) => isOnTrack(clip) && !ids.has(clip.id));
  const end = seconds + Math.max(...others.map((clip) => clipEnd(clip, projectSeconds(state))));
  return clips.every((clip) => !isOnTrack(clip) || clipStart(clip) > end - leastOverlap(state));
}

function isSameLength(a: Span, b: Span): boolean {
  return Math.abs(a.end - a.start - (b.end - b.start)) < SAME_TIME;
}

/** Takes every clip's timing as the one that its effect ranges fit. */
export function rememberClipTimes(): void {
  session.effectClipTimes = new Map(
    session.state.layers.map((clip) => [clip.id, clip.timing && { ...clip.timing }]),
  );
}
