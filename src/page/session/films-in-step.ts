/** Films and their sounds stay in step when one of them gets another speed, start or end, and what follows keeps its distance. */

import { clamp, roundTo } from '#core/base/checks.ts';
import { clipEnd, clipStart, clipTrackId, moveVideoClip, replaceInRow } from '#core/clips/clips.ts';
import { shownVideo, timeAt } from '#core/clips/content.ts';
import { belongsTo, partnersOf } from '#core/clips/own-sounds.ts';
import { isAudioSource, normalizeVideo, passSeconds } from '#core/clips/playback.ts';
import { pickById } from '#core/clips/project-index.ts';
import { groupMembers } from '#core/clips/selection-geometry.ts';
import {
  clipSpan,
  inFrames,
  isCutBy,
  leastOverlap,
  nearestFrame,
  projectSeconds,
  SAME_TIME,
  type Span,
  timeRange,
} from '#core/clips/time-span.ts';
import { groupAncestors, groupWindow, withDescendants } from '#core/document/group-model.ts';
import {
  changeVideo,
  followPartner,
  followSource,
  isRetiming,
  keepsLength,
  type PlayingClip,
  type VideoPatch,
} from '#core/edits/change-video.ts';
import { followSplit } from '#core/edits/follow-split.ts';
import { cutToSpan, playedVideo } from '#core/edits/groups/cut-away.ts';
import { isGroupSpeed, meetNext, setGroupSpeed } from '#core/edits/groups/group-timing.ts';
import { besideSounds, partedClips } from '#core/edits/groups/parted-films.ts';
import { giveRoom } from '#core/edits/move-to-track.ts';
import { cutApart, type Shift, shiftClips } from '#core/edits/ripple.ts';
import { isSameFile } from '#core/media/media-store.ts';
import type { Layer, VideoSettings } from '#core/records/project.ts';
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
  if (!isRetiming(patch)) {
    if (isAudioSource(clip.src) || clip.video!.hasAudio) cutAtFades(clip, patch);
    playOtherwise(id, patch);
    return;
  }
  // Who gives up a value writes the old one again.
  const played = playedVideo(state, clip);
  if (Object.entries(patch).every(([field, value]) => played[field as keyof VideoPatch] === value)) return;
  // A part of what repeats can't repeat in step with it.
  const partners = cutPartners(clip).filter((partner) => !patch.loop || isAsLong(clipById(partner)!, clip));
  // A sound is silenced while its film runs backwards, and shows the start and end of that.
  const film = clip.video!.silenced && partners.find((partner) => clipById(partner)!.video!.reverse);
  if (film) {
    changeLiveVideo(film, patch);
    return;
  }
  const together = [id, ...partners];
  if ('reverse' in patch) cutBeforeTurn(together, clip);
  playInStep(together, patch, played);
}

/** Lets clips play otherwise that play in step with the first one. `played` is what was seen of that. */
function playInStep(together: readonly string[], patch: VideoPatch, played: VideoSettings): void {
  const { state } = session;
  const [id, ...partners] = together as [string, ...string[]];
  const clip = clipById(id)!;
  seeToGroups(clip);
  const old = { ...clip, video: shownVideo(clip, state.fps) };
  const members = groupMembers(state.layers, clip.groupId);
  const isAlone = members.every((member) => together.includes(member.id));
  const group = isAlone ? clipById(clip.groupId) : undefined;
  // A faster group may end between two frames.
  const isFull =
    group &&
    clipStart(clip) < clipStart(group) + SAME_TIME &&
    clipEnd(clip) > clipEnd(group) - leastOverlap(state);
  const rate = isFull && groupRate(group, old.video, patch);
  if (rate) {
    changeLiveGroupSpeed(group.id, rate);
    return;
  }
  const changeTogether = () => {
    const before = state.layers;
    playOtherwise(id, patch);
    const now = clipById(id)!;
    for (const partner of partners.toReversed()) {
      keepLaterScenes(partner, (project) => followPartner(project, partner, { old, before }, now));
      session.effectClipTimes.delete(partner);
    }
    // What its group hides before it keeps its distance.
    const earlier = members.filter(
      (member) => !together.includes(member.id) && clipEnd(member) < clipStart(old) + SAME_TIME,
    );
    moveClips(earlier.map((member) => ({ clip: member, delta: clipStart(now) - clipStart(old) })));
    return now;
  };
  if (keepsLength(patch)) {
    changeTogether();
    return;
  }
  const isCut = clipEnd(clip, projectSeconds(state)) > groupWindow(state, clip).end + SAME_TIME;
  const end = keepInStep(together, () => {
    const now = changeTogether();
    return isCut ? seenEnd(now, { ...played, ...patch }) : clipEnd(now);
  });
  // Where others in its group last longer, that would show what it hid.
  if (isCut && groupWindow(state, clip).end > end + SAME_TIME) cutOff(together, { start: -Infinity, end });
  if (!group) return;
  followSource(state, clipById(group.id)!, group, [played, playedVideo(state, clipById(id)!)]);
  session.effectClipTimes.delete(group.id);
}

/** The groups around a clip are as long as they should be once its edit is done. */
function seeToGroups(clip: Layer): void {
  for (const { id } of groupAncestors(session.state, clip)) session.fittedGroups.add(id);
}

function isAsLong(one: Layer, other: Layer): boolean {
  return (
    Math.abs(clipStart(one) - clipStart(other)) + Math.abs(clipEnd(one) - clipEnd(other)) < 2 * SAME_TIME
  );
}

/** The speed of a group with which the film that is all of it gets the one in a patch, where nothing else changes. */
function groupRate({ groupSpeed = 1 }: Layer, video: VideoSettings, patch: VideoPatch): number | undefined {
  const { speed, loop, freeze } = normalizeVideo({ ...video, ...patch });
  const rate = roundTo((groupSpeed * speed) / video.speed, 1e12);
  const isOnlySpeed = Object.keys(patch).join() === 'speed' && !loop && freeze === undefined;
  return isOnlySpeed && isGroupSpeed(rate) ? rate : undefined;
}

/**
 * When a film has shown what is played of it, and its group hides the rest. Whole frames would show more of that with each edit, but one is
 * always seen.
 */
function seenEnd(clip: Layer, { start, end }: VideoPatch): number {
  const { state } = session;
  const { loop, freeze, reverse } = clip.video!;
  const isEndless = loop || freeze !== undefined;
  const window = groupWindow(state, clip);
  const least = Math.max(clipStart(clip), window.start) + 1 / state.fps;
  const last = isEndless ? window.end : Math.max(least, timeAt(clip, reverse ? start! : end!));
  return Math.min(clipEnd(clip), last);
}

/** Cuts what plays in step with a clip at the edges of that. Returns the ids of the parts that play at the same time. */
function cutPartners(clip: Layer, isWanted = (_id: string) => true): string[] {
  const { state } = session;
  const clips = besideSounds(state);
  const seen = clips.find(({ id }) => id === clip.id)!;
  const { start, end } = clipSpan(seen, projectSeconds(state));
  return partnersOf(clips, seen, isSameFile)
    .filter(isWanted)
    .flatMap((id) => {
      const whole = clipById(id)!;
      const cuts = [start, end].filter((time) => isCutBy(time, clipSpan(whole, end)));
      // What can't be cut goes on as it was.
      if (!cuts.every((time) => playsOnAt(id, time))) return [];
      let inside = id;
      // From its end, so that the first part stays the one to cut.
      for (const time of [end, start]) {
        const partner = clipById(id)!;
        if (!isCutBy(time, clipSpan(partner, end))) continue;
        const [, later] = cutLive(partner, time);
        if (time === start) inside = later.id;
      }
      return inside;
    });
}

function cutLive(clip: Layer, time: number): [Layer, Layer] {
  const { state, effectClipTimes } = session;
  const parts = cutApart(state, clip, time, 0, `layer-${crypto.randomUUID()}`) as [Layer, Layer];
  followSplit(state, ...parts);
  for (const part of parts) effectClipTimes.set(part.id, { ...part.timing! });
  return parts;
}

/**
 * Turned round, a film shows first what its group hides behind it, and last what that hides before it. Where the film itself begins or ends
 * within its group, that would be seen: it stays hidden as a clip of its own.
 */
function cutBeforeTurn(ids: readonly string[], clip: Layer): void {
  const { state } = session;
  // What repeats shows no more for that.
  if (clip.video!.loop) return;
  const { start, end } = groupWindow(state, clip);
  const isWithin = {
    start: clipStart(clip) > start + SAME_TIME,
    end: clipEnd(clip, projectSeconds(state)) < end - leastOverlap(state),
  };
  for (const id of ids) {
    if (isWithin.start && clipEnd(clipById(id)!) > end + SAME_TIME) hideEnd(id, end);
    if (isWithin.end && clipStart(clipById(id)!) < start - SAME_TIME) hideStart(id, start);
  }
}

/**
 * A sound fades at its own edges, where nobody would hear it if the group hides them. Cuts it where the group does: the rest is there
 * when that is drawn out again. So is its picture, so that both can still be cut together.
 */
function cutAtFades({ id, video }: Layer, { fadeIn, fadeOut }: VideoPatch): void {
  const clip = () => clipById(id)!;
  const { start, end } = groupWindow(session.state, clip());
  const isEndHidden = fadeOut && clipEnd(clip()) > end + SAME_TIME;
  // What repeats would begin anew there.
  const isStartHidden = fadeIn && !video?.loop && clipStart(clip()) < start - SAME_TIME;
  if (isEndHidden) hideEnd(id, end);
  if (isStartHidden) hideStart(id, start);
  if (isEndHidden || isStartHidden) cutPartners(clip());
}

/** Makes what a clip plays after a time a clip of its own. */
function hideEnd(id: string, time: number): void {
  if (playsOnAt(id, time)) cutLive(clipById(id)!, time);
  else cutOff([id], { start: -Infinity, end: time });
}

/** The same with what it plays before. */
function hideStart(id: string, time: number): void {
  if (playsOnAt(id, time)) exchangeNames(...cutLive(clipById(id)!, time));
  else cutOff([id], { start: time, end: Infinity });
}

/** What repeats can't be cut in two, nor what is over by then or only begins later. */
function playsOnAt(id: string, time: number): boolean {
  const clip = clipById(id)!;
  const video = normalizeVideo(clip.video);
  const { start, end } = clipSpan(clip, projectSeconds(session.state));
  const last = video.freeze === undefined ? Math.min(end, start + passSeconds(video)) : end;
  return !video.loop && isCutBy(time, { start, end: last });
}

/** The second part of a clip goes on as that clip. */
function exchangeNames(first: Layer, second: Layer): void {
  const { state, effectClipTimes } = session;
  const names = new Map([
    [first.id, second.id],
    [second.id, first.id],
  ]);
  for (const lane of (state.tracks ?? []).flatMap((track) => track.effectTracks ?? [])) {
    lane.effects = lane.effects.map((range) => {
      const clipId = names.get(range.clipId ?? '');
      return clipId ? { ...range, clipId } : range;
    });
  }
  // Undo steps share these records.
  for (const layer of state.layers) {
    const { transitionIn, followContour } = layer;
    const from = names.get(transitionIn?.from ?? '');
    const sourceId = names.get(followContour?.sourceId ?? '');
    if (from) layer.transitionIn = { ...transitionIn!, from };
    if (sourceId) layer.followContour = { ...followContour!, sourceId };
  }
  [first.id, second.id] = [second.id, first.id];
  for (const { id, timing } of [first, second]) effectClipTimes.set(id, { ...timing! });
}

/** Takes from clips what lies outside of a span of time. */
function cutOff(ids: readonly string[], span: Span): void {
  for (const id of ids) {
    const clip = clipById(id);
    if (!clip) continue;
    cutToSpan(session.state, clip, span);
    session.effectClipTimes.set(id, clip.timing && { ...clip.timing });
  }
}

function playOtherwise(id: string, patch: VideoPatch): void {
  keepLaterScenes(id, (project) => changeVideo(project, id, patch));
  session.effectClipTimes.delete(id);
}

/** Lets a live group, with what it holds, play faster or slower. */
export function changeLiveGroupSpeed(id: string, speed: number): void {
  const { state } = session;
  const group = clipById(id)!;
  const seconds = projectSeconds(state);
  const { start, end } = clipSpan(group, seconds);
  const window = groupWindow(state, group);
  const [first, last] = [clamp(window.start, start, end), clamp(window.end, start, end)];
  const factor = (group.groupSpeed ?? 1) / speed;
  seeToGroups(group);
  const outside = cutPartnersOutside(group);
  const before = state.layers;
  keepInStep([id], () => {
    setGroupSpeed(state, id, speed, stayingClips(id, (end - start) * (factor - 1)));
    // Another group may hide its beginning, or all of it: what is seen stays in its place.
    const toFrame = first < end ? Math.floor : Math.round;
    const moved = toFrame(inFrames((first - start) * (1 - factor), state.fps)) / state.fps;
    const row = state.layers.filter((clip) => clipTrackId(clip) === clipTrackId(group));
    if (moved)
      shiftClips(
        state,
        row.map((clip) => ({ clip, delta: moved })),
      );
    for (const { clip, partner } of outside)
      followPartner(state, partner, { old: clip, before }, clipById(clip.id) as PlayingClip);
    // All effects have followed.
    rememberClipTimes();
    return first + (last - first) * factor;
  });
  giveRoom(
    state,
    outside.map(({ partner }) => partner),
  );
}

/** Cuts what plays in step with clips in a group, but lies outside of that, so that it can get faster with them. */
function cutPartnersOutside(group: Layer): { clip: PlayingClip; partner: string }[] {
  const { state } = session;
  const { layers } = state;
  const members = withDescendants(state, [group.id]);
  const isOutside = (id: string) => !members.has(id);
  const parted = besideSounds(state).filter((film, place) => film !== layers[place]);
  const isParted = (clip: Layer) =>
    parted.some((film) => film.id === clip.id || (isOutside(film.id) && belongsTo(clip, film, isSameFile)));
  return pickById(layers, members)
    .filter(isParted)
    .flatMap((clip) =>
      cutPartners(clip, isOutside).map((partner) => ({ clip: clip as PlayingClip, partner })),
    );
}

/**
 * Runs an edit that lets a clip, and what plays in step with it, end earlier or later, and tells when what was seen of it ends now. Its
 * groups end with it, and films that move take their sounds along.
 */
function keepInStep(together: readonly string[], edit: () => number): number {
  const { state } = session;
  const before = state.layers;
  const clip = clipById(together[0])!;
  const end = Math.min(clipEnd(clip), groupWindow(state, clip).end);
  const seen = keepGroupsFilled(together, edit);
  const now = new Map(state.layers.map((layer) => [layer.id, layer]));
  // What takes over from a film begins before that ends.
  const isJoined = ({ id, transitionIn }: Layer) => transitionIn !== undefined && !together.includes(id);
  const moved = before
    .toSorted((a, b) => clipStart(a) - clipStart(b))
    .flatMap((layer): Shift[] => {
      const delta = clipStart(now.get(layer.id) ?? layer) - clipStart(layer);
      const isLater = clipStart(layer) > end - leastOverlap(state) || isJoined(layer);
      return isLater && Math.abs(delta) > SAME_TIME ? [{ clip: layer, delta }] : [];
    });
  const { behind, ahead } = partedClips({ ...state, layers: before }, moved);
  // Where only sounds have moved, what follows those of films stays with them.
  const isLater = (clip: Layer) => ahead[0] && clipStart(clip) > clipStart(ahead[0]) - SAME_TIME;
  const isOnlySounds = moved.every(({ clip }) => isAudioSource(clip.src));
  const staying = moved.filter(({ clip }) => (isOnlySounds ? isLater(clip) : ahead.includes(clip)));
  moveClips([...behind, ...staying.map(({ clip, delta }) => ({ clip, delta: -delta }))]);
  const joined = moved.flatMap(({ clip: { id, transitionIn } }) => (transitionIn ? [id] : []));
  giveRoom(state, [...together.filter((id) => isAudioSource(clipById(id)?.src ?? '')), ...joined]);
  return seen;
}

/**
 * Runs such an edit. The groups around the clip go on ending with what they show, and the later clips of their tracks keep their
 * distance. What lies behind their ends stays there.
 */
function keepGroupsFilled(together: readonly string[], edit: () => number): number {
  const { state } = session;
  const clip = clipById(together[0])!;
  const seconds = projectSeconds(state);
  const spans = new Map(state.layers.map((layer) => [layer.id, clipSpan(layer, seconds)]));
  const before = (layer: Layer) => spans.get(layer.id)!;
  const groups = groupAncestors(state, clip).map(({ id }) => id);
  const edited = [...together, ...groups];
  const seen = edit();
  for (const id of groups) {
    const { start, end } = spans.get(id)!;
    const members = groupMembers(state.layers, id);
    const isShown = (member: Layer) => before(member).start < end - SAME_TIME;
    const shown = members.filter(isShown);
    const last = Math.max(...shown.map((member) => Math.min(before(member).end, end)));
    const ends = shown.map((member) => {
      const hidden = Math.max(0, before(member).end - end);
      const isCut = hidden > SAME_TIME && before(clip).end > end + SAME_TIME;
      // As much of the others stays hidden.
      return isCut && edited.includes(member.id) ? seen : clipEnd(member, seconds) - hidden;
    });
    const next = last > end - leastOverlap(state) ? end + Math.max(...ends) - last : Math.max(end, ...ends);
    const delta = (nearestFrame(next, state.fps) - nearestFrame(end, state.fps)) / state.fps;
    const isMoved = (member: Layer) => Math.abs(clipStart(member) - before(member).start) > SAME_TIME;
    const behind = members.filter((member) => !isShown(member) && !isMoved(member));
    moveClips(behind.map((member) => ({ clip: member, delta })));
    if (Math.abs(next - end) < SAME_TIME) continue;
    const group = clipById(id)!;
    // Without a rate of its own it would be stretched.
    const { groupSpeed = 1, groupOrigin = start } = group;
    const filled = { ...group, groupSpeed, groupOrigin, timing: timeRange(start, next) };
    keepLaterScenes(id, (project) => {
      project.layers = replaceInRow(project.layers, filled, delta, project.fps);
      meetNext(project, filled);
    });
  }
  return seen;
}

/** Moves live clips, whose effects still have to follow. */
function moveClips(shifts: readonly Shift[]): void {
  const { state } = session;
  const deltas = new Map(shifts.map(({ clip, delta }) => [clip.id, delta]));
  state.layers = state.layers.map((clip) => {
    const delta = deltas.get(clip.id);
    return delta ? moveVideoClip(clip, clipStart(clip) + delta) : clip;
  });
}
