/** Keeps the live document in the form that the timeline and the stage rely on. */

import {
  clipEnd,
  clipStart,
  clipTrackId,
  moveVideoClip,
  playsInStep,
  replaceInRow,
} from '#core/clips/clips.ts';
import { shownVideo } from '#core/clips/content.ts';
import { filmWithSound, soundsLeftBehind } from '#core/clips/own-sounds.ts';
import { normalizeVideo } from '#core/clips/playback.ts';
import { groupMembers } from '#core/clips/selection-geometry.ts';
import {
  clipSpan,
  covers,
  isCutBy,
  leastOverlap,
  nearestFrame,
  projectSeconds,
  SAME_TIME,
  type Span,
  timeRange,
} from '#core/clips/time-span.ts';
import { groupAncestors, groupWindow } from '#core/document/group-model.ts';
import {
  changeVideo,
  followSource,
  isRetiming,
  sharedPatch,
  type VideoPatch,
} from '#core/edits/change-video.ts';
import { coverWhole, dealEffects, partsInPlace } from '#core/edits/deal-effects.ts';
import { completeTimeline } from '#core/edits/editor-form.ts';
import { followSplit } from '#core/edits/follow-split.ts';
import { cutToSpan, playedVideo } from '#core/edits/groups/cut-away.ts';
import { isGroupSpeed, setGroupSpeed } from '#core/edits/groups/group-timing.ts';
import { cutApart } from '#core/edits/ripple.ts';
import { bindEffectTracks } from '#core/effects/effect-tracks.ts';
import { LAMP_PLACEHOLDER } from '#core/effects/looks/lamp.ts';
import { isSameFile } from '#core/media/media-store.ts';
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

/**
 * Lets a live film or sound play otherwise. Its effects follow that, and no trim. A film and its sound stay in step, and a group that
 * holds nothing else gets another speed as a whole.
 */
export function changeLiveVideo(id: string, patch: VideoPatch): void {
  const { state } = session;
  const clip = clipById(id)!;
  if (!isRetiming(patch) && !('reverse' in patch)) {
    playOtherwise(id, patch);
    return;
  }
  // Who gives up a value writes the old one again.
  const played = playedVideo(state, clip);
  if (Object.entries(patch).every(([field, value]) => played[field as keyof VideoPatch] === value)) return;
  cutSoundsAlong(clip);
  const members = groupMembers(state.layers, clip.groupId);
  const together = filmWithSound(state.layers, clip, isSameFile);
  const isFilm = members.every((member) => together.includes(member) || isPartWith(clip, member));
  const group = isFilm ? clipById(clip.groupId) : undefined;
  const rate = group && groupRate(group, clip, patch);
  if (rate) {
    changeLiveGroupSpeed(group.id, rate);
    return;
  }
  dropHidden(members);
  const old = shownVideo(clip, state.fps);
  keepInStep(clip, () => {
    for (const one of together) playOtherwise(one.id, one === clip ? patch : sharedPatch(patch, one));
  });
  if (!group) return;
  followSource(state, clipById(group.id)!, group, [old, clipById(id)!.video!]);
  session.effectClipTimes.delete(group.id);
}

/** Whether a clip plays in step with a longer one that was not cut with it: a film with a part of its sound, or the other way round. */
function isPartWith(whole: Layer, part: Layer): boolean {
  const isInStep = playsInStep(whole, part, isSameFile) || playsInStep(part, whole, isSameFile);
  return isInStep && covers(whole.timing!, clipSpan(part, projectSeconds(session.state)));
}

/** Where a film was cut and its sound wasn't, that is cut at the edges of the part which is to play otherwise. */
function cutSoundsAlong(film: Layer): void {
  const { state, effectClipTimes } = session;
  const span = clipSpan(film, projectSeconds(state));
  const isWhole = (sound: Layer) =>
    !sound.video?.loop && playsInStep(sound, film, isSameFile) && covers(sound.timing!, span);
  for (const { id } of state.layers.filter(isWhole)) {
    // From its end, so that the first part stays the one to cut.
    for (const time of [span.end, span.start]) {
      const sound = clipById(id)!;
      if (!isCutBy(time, clipSpan(sound, span.end))) continue;
      const parts = cutApart(state, sound, time, 0, `layer-${crypto.randomUUID()}`) as [Layer, Layer];
      followSplit(state, ...parts);
      for (const part of parts) effectClipTimes.set(part.id, { ...part.timing! });
    }
  }
}

/** Takes from members of a cut group what that hides of them: it would else be seen, or take the place of what is. */
function dropHidden(members: readonly Layer[]): void {
  const { state, effectClipTimes } = session;
  for (const clip of members) {
    cutToSpan(state, clip, groupWindow(state, clip));
    effectClipTimes.set(clip.id, clip.timing && { ...clip.timing });
  }
}

function playOtherwise(id: string, patch: VideoPatch): void {
  keepLaterScenes(id, (project) => changeVideo(project, id, patch));
  session.effectClipTimes.delete(id);
}

/** The speed of its group with which a clip gets the one in a patch, where nothing else changes. */
function groupRate({ groupSpeed = 1 }: Layer, { video }: Layer, patch: VideoPatch): number | undefined {
  const [old, next] = [normalizeVideo(video), normalizeVideo({ ...video, ...patch })];
  const rate = (groupSpeed * next.speed) / old.speed;
  return !old.loop && Object.keys(patch).join() === 'speed' && isGroupSpeed(rate) ? rate : undefined;
}

/** Lets a live group, with what it holds, play faster or slower. */
export function changeLiveGroupSpeed(id: string, speed: number): void {
  const group = clipById(id)!;
  const { start, end } = clipSpan(group, projectSeconds(session.state));
  const longer = (end - start) * ((group.groupSpeed ?? 1) / speed - 1);
  keepInStep(group, () => {
    setGroupSpeed(session.state, id, speed, stayingClips(id, longer));
    // All effects have followed.
    rememberClipTimes();
  });
}

/** Runs an edit that lets a clip end earlier or later. Its groups end with it, and films that move take their sounds along. */
function keepInStep(clip: Layer, edit: () => void): void {
  const { state } = session;
  const before = state.layers;
  keepGroupsFilled(clip, edit);
  const now = new Map(state.layers.map((layer) => [layer.id, layer]));
  const moved = before.flatMap((layer): [Layer, number][] => {
    const delta = clipStart(now.get(layer.id) ?? layer) - clipStart(layer);
    return Math.abs(delta) < SAME_TIME ? [] : [[layer, delta]];
  });
  const sounds = soundsLeftBehind(before, new Map(moved), isSameFile);
  const deltas = new Map(sounds.map(({ clip: sound, delta }) => [sound.id, delta]));
  state.layers = state.layers.map((layer) => {
    const delta = deltas.get(layer.id);
    return delta ? moveVideoClip(layer, clipStart(layer) + delta) : layer;
  });
}

/**
 * Runs an edit that lets a clip end earlier or later. The groups around it go on ending with what they show, and the later clips of
 * their tracks keep their distance.
 */
function keepGroupsFilled(clip: Layer, edit: () => void): void {
  const { state } = session;
  const seconds = projectSeconds(state);
  const around = groupAncestors(state, clip).map((group) => {
    const { start, end } = clipSpan(group, seconds);
    const shown = groupMembers(state.layers, group.id).filter(
      (member) => clipStart(member) < end - SAME_TIME,
    );
    const hidden = new Map(shown.map((member) => [member.id, Math.max(0, clipEnd(member, seconds) - end)]));
    const contentEnd = () =>
      Math.max(...[...hidden].map(([id, rest]) => clipEnd(clipById(id)!, seconds) - rest));
    return { id: group.id, start, end, was: contentEnd(), contentEnd };
  });
  edit();
  for (const { id, start, end, was, contentEnd } of around) {
    const now = contentEnd();
    const next = was > end - leastOverlap(state) ? end + now - was : Math.max(end, now);
    if (Math.abs(next - end) < SAME_TIME) continue;
    const group = clipById(id)!;
    // Without a rate of its own it would be stretched.
    const { groupSpeed = 1, groupOrigin = start } = group;
    const filled = { ...group, groupSpeed, groupOrigin, timing: timeRange(start, next) };
    const frames = nearestFrame(next, state.fps) - nearestFrame(end, state.fps);
    keepLaterScenes(id, (project) => {
      project.layers = replaceInRow(project.layers, filled, frames / project.fps, project.fps);
    });
  }
}

/** Gives a clip another length, with which the later clips of its track move, apart from those behind the one scene that is shown. */
function keepLaterScenes(id: string, edit: (project: Project) => void): void {
  const { state } = session;
  const behind = clipsBehindScene([id]);
  const staying = state.layers.filter((clip) => behind.has(clip.id));
  edit(state);
  if (!staying.length || !canStay(staying, clipTrackId(clipById(id)!))) return;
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
  return clips.every((clip) => !isOnTrack(clip) || clipStart(clip) >= end - SAME_TIME);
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
