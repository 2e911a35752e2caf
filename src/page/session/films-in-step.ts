/** Films and their sounds stay in step when one of them gets another speed, start or end, and what follows keeps its distance. */

import { clipEnd, clipStart, moveVideoClip, replaceInRow } from '#core/clips/clips.ts';
import { shownVideo } from '#core/clips/content.ts';
import { partnersOf, soundsLeftBehind } from '#core/clips/own-sounds.ts';
import { groupMembers } from '#core/clips/selection-geometry.ts';
import {
  clipSpan,
  isCutBy,
  leastOverlap,
  nearestFrame,
  projectSeconds,
  SAME_TIME,
  timeRange,
} from '#core/clips/time-span.ts';
import { groupAncestors, groupWindow } from '#core/document/group-model.ts';
import {
  changeVideo,
  followPartner,
  followSource,
  isRetiming,
  type VideoPatch,
} from '#core/edits/change-video.ts';
import { followSplit } from '#core/edits/follow-split.ts';
import { cutToSpan, playedVideo } from '#core/edits/groups/cut-away.ts';
import { setGroupSpeed } from '#core/edits/groups/group-timing.ts';
import { cutApart } from '#core/edits/ripple.ts';
import { isSameFile } from '#core/media/media-store.ts';
import type { Layer } from '#core/records/project.ts';
import { clipById } from './selection-sets.ts';
import { session } from './session.ts';
import { keepLaterScenes, rememberClipTimes, stayingClips } from './track-upkeep.ts';

/**
 * Lets a live film or sound play otherwise. Its effects follow that, and no trim. What plays in step with it meanwhile goes on doing
 * so, and a group that holds nothing else follows, too.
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
  dropHidden(groupMembers(state.layers, clip.groupId));
  const old = { ...clip, video: shownVideo(clip, state.fps) };
  const partners = cutPartners(clip);
  const isAlone = groupMembers(state.layers, clip.groupId).every(
    (member) => member.id === id || partners.includes(member.id),
  );
  const group = isAlone ? clipById(clip.groupId) : undefined;
  keepInStep(clip, () => {
    playOtherwise(id, patch);
    for (const partner of partners) {
      keepLaterScenes(partner, (project) => followPartner(project, partner, old, clipById(id)!));
      session.effectClipTimes.delete(partner);
    }
  });
  if (!group) return;
  followSource(state, clipById(group.id)!, group, [old.video, clipById(id)!.video!]);
  session.effectClipTimes.delete(group.id);
}

/** Cuts what plays in step with a clip at the edges of that. Returns the ids of the parts that play at the same time. */
function cutPartners(clip: Layer): string[] {
  const { state, effectClipTimes } = session;
  const { start, end } = clipSpan(clip, projectSeconds(state));
  return partnersOf(state.layers, clip, isSameFile).flatMap((id) => {
    const whole = clipById(id)!;
    const isCut = [start, end].some((time) => isCutBy(time, clipSpan(whole, end)));
    // What repeats can't be cut, and goes on as it was.
    if (isCut && whole.video!.loop) return [];
    let inside = id;
    // From its end, so that the first part stays the one to cut.
    for (const time of [end, start]) {
      const partner = clipById(id)!;
      if (!isCutBy(time, clipSpan(partner, end))) continue;
      const parts = cutApart(state, partner, time, 0, `layer-${crypto.randomUUID()}`) as [Layer, Layer];
      followSplit(state, ...parts);
      for (const part of parts) effectClipTimes.set(part.id, { ...part.timing! });
      if (time === start) inside = parts[1].id;
    }
    return inside;
  });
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
  const end = clipEnd(clip);
  keepGroupsFilled(clip, edit);
  const now = new Map(state.layers.map((layer) => [layer.id, layer]));
  const moved = before.flatMap((layer): [Layer, number][] => {
    const delta = clipStart(now.get(layer.id) ?? layer) - clipStart(layer);
    const isLater = clipStart(layer) > end - SAME_TIME;
    return isLater && Math.abs(delta) > SAME_TIME ? [[layer, delta]] : [];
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
      Math.max(
        ...state.layers.flatMap((member) => {
          const rest = hidden.get(member.id);
          return rest === undefined ? [] : clipEnd(member, seconds) - rest;
        }),
      );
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
