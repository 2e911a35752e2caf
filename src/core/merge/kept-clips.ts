/** What one side has deleted while the other one worked on it, as somebody can still choose it, and how it comes back or goes. */
import { isRecord } from '../base/checks.ts';
import { clone } from '../base/clone.ts';
import { TIMES } from '../clips/clip-times.ts';
import { clipEnd, clipStart, clipsByTrack, clipTrackId } from '../clips/clips.ts';
import { isAudioSource } from '../clips/playback.ts';
import { clipSpan, projectSeconds, SAME_TIME } from '../clips/time-span.ts';
import { groupAncestors, groupDepth, groupDescendants, isGroup } from '../document/group-model.ts';
import { projectEqual, valueAt } from '../document/project-merge.ts';
import { inTrackOrder } from '../document/track-order.ts';
import { moveGroupMembers } from '../edits/groups/group-levels.ts';
import { removeClips } from '../edits/remove-clips.ts';
import type { Conflict, Layer, Project, Scene, Track, VideoSettings } from '../records/project.ts';
import { isWholeEffect } from './effect-paths.ts';
import { giveTimes, movedTo } from './given-times.ts';
import { beginInFilm, growOverContent } from './groups/group-reaches.ts';
import { isSameDelta } from './joined-times.ts';
import { byId, type Sides, wholeCopy } from './sides.ts';

/** How the gap was closed that a clip has left which was deleted or trimmed. */
export interface ClosedGap {
  /** What has followed the clip, and was drawn along: the first clip of its track, and then of others. */
  drawn?: string[];
  /** How many seconds after it the first of those began. */
  gap?: number;
}

/** What somebody can choose in the place of a clip that the other side has deleted. */
interface Deletion extends ClosedGap {
  /** What the person has put into the group, and the other side has not deleted with that. */
  left?: string[];
}

/** A clip with all that went with it. */
export interface KeptClip extends Layer, ClosedGap {
  /** What a group holds. */
  layers?: Layer[];
  /** The tracks behind its own, which may have gone with it. */
  behind?: string[];
}

/** A scene that only the other side has, with the clips that belong to it there. */
export interface KeptScene extends Scene {
  holds?: string[];
}

/** Goes through the clips of a merged project, and those that somebody can choose. Of some only other times can be chosen, with a `video`. */
export function forEachClip(
  { layers }: Project,
  conflicts: readonly Conflict[],
  change: (clip: Layer | undefined, video?: VideoSettings) => void,
): void {
  const now = byId(layers);
  for (const clip of layers) change(clip);
  for (const { path, base, local, remote } of conflicts) {
    for (const value of [base, local, remote] as (KeptClip | undefined)[]) {
      if (path[0] !== 'layers' || !value) continue;
      if (path[2] === TIMES) change(now.get(path[1]!), value.video);
      else if (!path[2]) for (const clip of [value, ...(value.layers ?? [])]) change(clip);
    }
  }
}

export function keptClip(project: Project, id: string): KeptClip {
  const clip = clone(project.layers.find((other) => other.id === id)!);
  const members = clone(inTrackOrder(groupDescendants(project, id), project.tracks));
  if (isGroup(clip)) {
    const held = { ...project, layers: [clip, ...members], tracks: [] };
    beginInFilm(held, clip);
    // Each group has to reach over those in it.
    const depthOf = (group: Layer) => groupDepth(held, group);
    const groups = held.layers.filter(isGroup).sort((a, b) => depthOf(b) - depthOf(a));
    for (const group of groups) growOverContent(held, group);
  }
  const behind = tracksBehind(project, clipTrackId(clip));
  return {
    ...clip,
    ...(members.length && { layers: members }),
    ...(behind.length && { behind }),
  };
}

/** Notes what else changes once somebody chooses a clip that one side has deleted, or its deletion. */
export function withNotes(conflict: Conflict, [base, mine, theirs]: Sides): Conflict {
  const { path, local, remote } = conflict;
  const [list, id] = path;
  if (path.length > 2 || (local && remote)) return conflict;
  if (list === 'scenes' && remote) {
    const holds = theirs.layers.filter((clip) => clip.sceneId === id).map((clip) => clip.id);
    return { ...conflict, remote: { ...(remote as Scene), holds } };
  }
  if (list !== 'layers') return conflict;
  const left = local ? leftMembers(mine, theirs, id!) : [];
  const notes = { ...closedGap(base, local ? theirs : mine, id!), ...(left.length && { left }) };
  const isNoted = Object.keys(notes).length > 0;
  return isNoted ? { ...conflict, remote: { ...(remote as KeptClip), ...notes } } : conflict;
}

/** `side` has deleted the clip. */
function closedGap(base: Project, side: Project, id: string): ClosedGap {
  const [before, after] = [base, side].map(wholeCopy) as [Project, Project];
  const [clip, now] = [before.layers.find((one) => one.id === id), byId(after.layers)];
  if (!clip || clip.groupId) return {};
  const length = clipEnd(clip, projectSeconds(before)) - clipStart(clip);
  const isDrawn = (other: Layer) => isSameDelta(clipStart(other) - clipStart(now.get(other.id)!), length);
  return drawnAfter(clip, { ...before, layers: before.layers.filter(({ id }) => now.has(id)) }, isDrawn);
}

/** `project` has the clips where they were before that. */
export function drawnAfter(clip: Layer, project: Project, isDrawn: (other: Layer) => boolean): ClosedGap {
  const end = clipEnd(clip, projectSeconds(project));
  const later = project.layers
    .filter((other) => !other.groupId && clipStart(other) > end - SAME_TIME)
    .sort((a, b) => clipStart(a) - clipStart(b));
  const first = [...clipsByTrack(later)].flatMap(([track, [next]]) =>
    isDrawn(next!) ? [{ id: next!.id, isBehind: track === clipTrackId(clip) }] : [],
  );
  const drawn = first.sort((a, b) => Number(b.isBehind) - Number(a.isBehind));
  if (!drawn[0]?.isBehind) return {};
  const gap = clipStart(later.find((other) => other.id === drawn[0]!.id)!) - end;
  return { drawn: drawn.map((next) => next.id), gap };
}

/** What one side has in a group and the other one elsewhere, without what other clips among that hold. */
function leftMembers(mine: Project, theirs: Project, id: string): string[] {
  const there = byId(theirs.layers);
  const left = byId(groupDescendants(mine, id).filter((clip) => there.has(clip.id)));
  return [...left.values()].flatMap((clip) => (left.has(clip.groupId!) ? [] : clip.id));
}

/** A value that somebody can choose, as the document has it then: nothing where a clip is deleted. */
export function chosenValue(path: readonly string[], value: unknown): unknown {
  const [list, , field] = path;
  const isNoted = list === 'layers' ? path.length === 2 || field === TIMES : list === 'scenes' && !field;
  if (!isNoted || !isRecord(value)) return value;
  const { behind: _, drawn: __, gap: ___, left: ____, holds: _____, ...own } = value;
  return Object.keys(own).length ? own : undefined;
}

/** Whether a document has the value that somebody could choose. */
export function isChosen(document: unknown, path: readonly string[], value: unknown): boolean {
  const [chosen, present] = [chosenValue(path, value), valueAt(document, path)];
  if (!isWholeEffect(path) || !isRecord(chosen) || !isRecord(present)) return projectEqual(chosen, present);
  // An effect may end with its clip, or at that time.
  const clip = valueAt(document, ['layers', `${present.clipId ?? path[1]}`]) as Layer | undefined;
  const last = clip?.timing?.end ?? null;
  const written = ({ open, end, ...range }: Record<string, unknown>) => ({
    ...range,
    end: open ? last : (end ?? last),
  });
  return projectEqual(written(chosen), written(present));
}

function tracksBehind({ tracks, layers }: Project, id: string): string[] {
  const ids = [...new Set(tracks?.map((track) => track.id) ?? layers.map(clipTrackId))];
  return ids.slice(0, Math.max(0, ids.indexOf(id)));
}

/** Puts a clip back with all that was deleted with it. Changes the project. */
export function restoreClip(project: Project, kept: KeptClip): void {
  const { layers = [], behind = [], drawn: _, gap: __, ...clip } = kept;
  makeRoom(project, kept);
  const isBehind = (id: string) => behind.includes(id);
  const listed = byId(project.tracks);
  const own = clipTrackId(clip);
  const tracks = [...clipsByTrack([clip, ...layers] as Layer[])].flatMap(([id, clips]) => {
    const { name, src, groupId } = clips[0]!;
    const kind = isAudioSource(src) && { kind: 'audio' };
    return listed.has(id)
      ? []
      : ({ id, name, ...(groupId && { groupId }), ...kind, effectTracks: [] } as Track);
  });
  const place = project.tracks?.findLastIndex(({ id }) => id === own || isBehind(id)) ?? -1;
  project.tracks?.splice(place + 1, 0, ...tracks);
  const restored = byId(clone([clip, ...layers] as Layer[]));
  const known = byId(project.layers);
  project.layers = project.layers.map((other) => restored.get(other.id) ?? other);
  const next = project.layers.findLastIndex((other) => isBehind(clipTrackId(other))) + 1;
  const gone = [...restored.values()].filter(({ id }) => !known.has(id));
  project.layers.splice(next, 0, ...gone);
  // Its group may have been dissolved since.
  const left = byId(project.layers);
  for (const back of project.layers) if (back.groupId && !left.has(back.groupId)) delete back.groupId;
  for (const group of groupAncestors(project, left.get(clip.id)!)) growOverContent(project, group);
}

function makeRoom(project: Project, kept: KeptClip): void {
  const end = clipEnd(kept, projectSeconds(project));
  moveDrawn(project, kept, (start, gap) => Math.max(0, end + gap - start));
}

/** Deletes a clip, and closes its gap where the other side has done so. Changes the project. */
export function dropClip(project: Project, id: string, { left = [], ...closed }: Deletion = {}): void {
  const clip = project.layers.find((one) => one.id === id);
  if (clip) {
    const { start, end } = clipSpan(clip, projectSeconds(project));
    // Somebody may have moved it since.
    moveDrawn(project, closed, (next, gap) => (isSameDelta(next, end + gap) ? start - end : 0));
    const held = new Set(groupDescendants(project, id).map((member) => member.id));
    const leaving = left.filter((member) => held.has(member));
    if (leaving.length) takeOut(project, leaving, clip);
  }
  removeClips(project, [id]);
}

/** Takes clips out of a group that goes, to where they are seen, or, if one is too small or too far out for that, as if the group filled the canvas. */
function takeOut(project: Project, ids: readonly string[], group: Layer): void {
  const home = group.groupId ?? null;
  try {
    moveGroupMembers(project, ids, home);
  } catch {
    Object.assign(group, { placement: { x: 0, y: 0, scale: 1 }, frame: undefined, dimensions: undefined });
    moveGroupMembers(project, ids, home);
  }
}

/** Moves what follows a clip to its new end, unless somebody has moved that since. Changes the project. */
export function drawAlong(
  project: Project,
  closed: ClosedGap,
  [was, is]: readonly [end: number, now: number],
): void {
  moveDrawn(project, closed, (next, gap) => (isSameDelta(next, was + gap) ? is - was : 0));
}

/** Moves what was drawn into a clip's place, with all behind that, by the seconds that are told for the start of the first one. */
function moveDrawn(
  project: Project,
  { drawn = [], gap = 0 }: ClosedGap,
  deltaFor: (start: number, gap: number) => number,
): void {
  const clips = byId(project.layers);
  const first = drawn.flatMap((id) => clips.get(id) ?? []);
  const [next] = first;
  const by = next && next.id === drawn[0] ? deltaFor(clipStart(next), gap) : 0;
  const isLater = (other: Layer) =>
    first.some((one) => clipTrackId(one) === clipTrackId(other) && clipStart(other) >= clipStart(one));
  const moved = by ? project.layers.filter(isLater) : [];
  giveTimes(project, new Map(moved.map((other) => [other.id, movedTo(other, clipStart(other) + by)])));
}
