/** Putting a transition between two clips and taking it away, for the editor and for agents alike. */

import { isFiniteNumber, isId } from '../base/checks.ts';
import { clone } from '../base/clone.ts';
import { clipTrackId, isAloneOnTrack } from '../clips/clips.ts';
import { nameFields } from '../clips/names.ts';
import { isAudioSource } from '../clips/playback.ts';
import { growProject, SAME_TIME } from '../clips/time-span.ts';
import { MAX_SEGMENTS } from '../effects/time-range.ts';
import { TRANSITIONS, transitionSpan } from '../effects/transition.ts';
import { isOneOf } from '../graphics/value-forms.ts';
import type { EffectSegment, EffectTrack } from '../records/effects.ts';
import type { Layer, Project, Track } from '../records/project.ts';
import { shiftClip } from './ripple.ts';
import { movedSettings } from './track-room.ts';

export interface NewTransition {
  /** The earlier clip. */
  from: string;
  /** The clip that takes over. */
  to: string;
  type: string;
  /** Seconds for which the clips shall overlap; the later clip is moved so that they do. */
  duration?: number;
  /** The id of the track that is made when the later clip needs one in front. */
  trackId?: string;
}

/**
 * Lets the later clip take over from the earlier one. The project changes only when everything succeeds;
 * `check` may refuse the result by throwing.
 */
export function setTransition(
  project: Project,
  { from, to, type, duration, trackId }: NewTransition,
  check: (project: Project) => void = () => {},
): void {
  const copy = clone(project);
  const a = copy.layers.find((clip) => clip.id === from);
  const b = copy.layers.find((clip) => clip.id === to);
  if (!a || !b || a === b) throw new Error('A transition needs two different clips');
  if (!isOneOf(TRANSITIONS, type)) throw new Error(`Transition types: ${TRANSITIONS.join(', ')}`);
  const unfit = [a, b].find((clip) => !isPicture(clip));
  if (unfit) {
    throw new Error(`Transitions work between picture clips (not groups, audio or focus clips): ${unfit.id}`);
  }
  if ((a.groupId ?? '') !== (b.groupId ?? '')) throw new Error('Both clips must be in the same group');
  const end = a.timing?.end ?? null;
  if (end === null) throw new Error('The earlier clip needs an end time');
  const moved = duration !== undefined && overlapFor(copy, b, end, duration);
  if (!transitionSpan(copy, b, a)) {
    throw new Error(`${to} must start inside ${from} and end after ${from}'s start; pass "duration"`);
  }
  const tracks = listTracks(copy);
  const place = (clip: Layer) => tracks.findIndex((track) => track.id === clipTrackId(clip));
  if (place(b) <= place(a) || (moved && !isAloneOnTrack(copy, b))) {
    moveToFront(copy, b, Math.max(place(a), place(b)) + 1, trackId);
  }
  b.transitionIn = { from, type };
  const seconds = Math.max(...copy.layers.map((clip) => clip.timing?.end ?? 0));
  growProject(copy, seconds);
  check(copy);
  Object.assign(project, copy);
}

export function clearTransition(project: Project, id: string): void {
  const clip = project.layers.find((layer) => layer.id === id);
  if (!clip?.transitionIn) throw new Error(`No transition on clip ${id}`);
  delete clip.transitionIn;
}

function isPicture(clip: Layer): boolean {
  return !clip.group && !clip.focus && !isAudioSource(clip.src);
}

/** Moves a clip so that it overlaps the one that ends at `end` for that long; tells whether it had to move. */
function overlapFor(project: Project, clip: Layer, end: number, duration: number): boolean {
  if (!isFiniteNumber(duration) || duration <= 0) throw new Error('duration is seconds > 0');
  const delta = end - duration - (clip.timing?.start ?? 0);
  if (Math.abs(delta) <= SAME_TIME) return false;
  shiftClip(project, clip, delta);
  return true;
}

/** The project's tracks, with an entry for every clip that so far formed a track of its own. */
function listTracks(project: Project): Track[] {
  project.tracks ??= [];
  const { tracks } = project;
  const listed = new Set(tracks.map((track) => track.id));
  for (const clip of project.layers) {
    const id = clipTrackId(clip);
    if (listed.has(id)) continue;
    listed.add(id);
    tracks.push(trackFor(clip, id));
  }
  return tracks;
}

/** A track for a clip. An agent's clip may lack a name: the editor names both when it opens the document. */
const trackFor = (clip: Layer, id: string) =>
  ({
    id,
    ...(clip.name !== undefined && nameFields(clip)),
    ...(clip.groupId && { groupId: clip.groupId }),
  }) as Track;

/** Gives a clip a track of its own at a place in the stack, and takes its effect ranges along. */
function moveToFront(project: Project, clip: Layer, place: number, wantedId: string | undefined): void {
  const tracks = project.tracks!;
  const old = tracks.find((track) => track.id === clipTrackId(clip))!;
  const front: Track = {
    ...trackFor(clip, frontId(project, old.id, wantedId)),
    ...movedSettings(old),
  };
  if (old.effectTracks) front.effectTracks = carryRanges(old.effectTracks, clip);
  tracks.splice(place, 0, front);
  clip.trackId = front.id;
  const order = new Map(tracks.map((track, index) => [track.id, index]));
  project.layers.sort((one, other) => order.get(clipTrackId(one))! - order.get(clipTrackId(other))!);
}

function frontId(project: Project, old: string, wanted: string | undefined): string {
  const derived = `${old}-front`;
  const id = wanted ?? (isId(derived) ? derived : `track-${crypto.randomUUID()}`);
  if ([...project.tracks!, ...project.layers].some((other) => other.id === id)) {
    throw new Error(`Track id already used: ${id}`);
  }
  return id;
}

/**
 * Takes a clip's ranges off the lanes of its old track and into the clip's own list. The lanes for the new
 * track stay empty unless that list can't hold the ranges, or would show those of a hidden lane.
 */
function carryRanges(lanes: EffectTrack[], clip: Layer): EffectTrack[] {
  const taken = lanes.map((lane): EffectTrack => {
    const own = lane.effects.filter((range) => range.clipId === clip.id);
    lane.effects = lane.effects.filter((range) => range.clipId !== clip.id);
    return { ...lane, id: `fxtrack-${crypto.randomUUID()}`, effects: own };
  });
  const carried = taken.filter((lane) => lane.effects.length);
  const ranges = carried.flatMap((lane) => lane.effects);
  const list: EffectSegment[] = [...(clip.effects ?? []), ...ranges.map(({ clipId: _, ...range }) => range)];
  const distinct = new Set(list.map((range) => range.id)).size === list.length;
  // On a lane any clip may have pins, which do nothing but for a still picture; its own list refuses them.
  const bound = ranges.some((range) => range.effect.preset === 'pin');
  if (!distinct || bound || list.length > MAX_SEGMENTS || carried.some((lane) => lane.visible === false)) {
    return carried;
  }
  // A clip with an empty list is drawn without its older single effect, as it was on a track with lanes.
  if (lanes.length) clip.effects = list;
  return [];
}
