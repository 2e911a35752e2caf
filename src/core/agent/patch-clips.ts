/** Setting, adding, removing and moving clips, tracks and effect ranges by id. */

import { isFiniteNumber, isRecord, microseconds, roundTo } from '../base/checks.ts';
import { clone } from '../base/clone.ts';
import { canvasConfig, DEFAULT_CANVAS } from '../clips/canvas.ts';
import { clipStart, clipTrackId } from '../clips/clips.ts';
import { clipSpan, projectSeconds, SAME_TIME, shiftSpan } from '../clips/time-span.ts';
import { groupDescendants, groupParent, isGroup } from '../document/group-model.ts';
import { framesWithScenes } from '../document/scene-model.ts';
import { followSource } from '../edits/change-video.ts';
import { clipRanges } from '../edits/clip-shift.ts';
import { movedCurves } from '../edits/cut-curves.ts';
import { coverWhole, dealEffects, partsInPlace } from '../edits/deal-effects.ts';
import { dropCutAway } from '../edits/groups/cut-away.ts';
import { sceneAfterMove } from '../edits/groups/group-levels.ts';
import { atOtherRate } from '../edits/other-frame-rate.ts';
import { rectClip } from '../edits/reframe.ts';
import { applyShifts, rippleShifts } from '../edits/ripple.ts';
import type { EffectSegment } from '../records/effects.ts';
import type { Layer, Project, Track, VideoSettings } from '../records/project.ts';
import { completeLasting } from './agent-effects.ts';
import { nameOfWords, takeForm, takeRect, takeSheet, wayOfWords, wholeText } from './patch-drawn.ts';
import { leaveGroups, moveWhole, takeGroupTimes } from './patch-groups.ts';
import {
  assertUnused,
  type Edit,
  fail,
  findClip,
  findRange,
  findTrack,
  freshId,
  insertTrack,
  lanes,
  listedTracks,
  merge,
  newId,
  type Operation,
  shown,
  takeFromLibrary,
  type WrittenRange,
} from './patch-records.ts';
import { onWholeProject } from './stored-documents.ts';

/** Lists of records that have ids of their own. */
const RECORD_LISTS = ['layers', 'tracks', 'assets', 'fonts'];

export const set: Edit = (project, operation) => {
  const { clip, track, effect, value } = operation;
  if (!isRecord(value)) fail('set needs "value": {...}');
  if (operation.project === true) {
    const list = RECORD_LISTS.find((key) => Object.hasOwn(value, key));
    if (list) fail(`edit ${list} with add/remove/set by id`);
    // Until the document has a range of its own, the whole film is exported, and the editor shows that.
    if (isRecord(value.output) && !project.output) {
      project.output = { start: 0, end: onWholeProject(project, () => projectSeconds(project)) };
    }
    const { durationInFrames: frames, fps = DEFAULT_CANVAS.fps } = project;
    merge(project, value);
    // At another rate the film is as long as before, unless it gets another length, too.
    if (frames && isFiniteNumber(value.fps) && value.durationInFrames === undefined) {
      project.durationInFrames = framesWithScenes(project, frames / fps, value.fps);
    }
    if (isFiniteNumber(value.fps) && value.fps !== fps)
      onWholeProject(project, () => Object.assign(project, atOtherRate(project, fps)));
    return 'project';
  }
  if (clip !== undefined) {
    if (Object.hasOwn(value, 'id')) fail('ids do not change');
    const change = () => setClip(project, clip, value);
    if (value.timing === undefined && value.video === undefined && value.groupSpeed === undefined) change();
    else onWholeProject(project, change);
    return `clip ${clip}`;
  }
  if (track !== undefined) {
    if (Object.hasOwn(value, 'id')) fail('ids do not change');
    merge(findTrack(project, track), value);
    return `track ${track}`;
  }
  if (effect !== undefined) {
    setRange(findRange(project, effect).range, value);
    return `effect ${effect}`;
  }
  return fail('set needs "clip", "track", "effect" or "project": true');
};

function setClip(project: Project, id: unknown, value: Readonly<Record<string, unknown>>): void {
  const written = isGroup(findClip(project, id)) ? takeGroupTimes(project, id as string, value) : value;
  leaveGroups(project, id as string, value);
  const target = findClip(project, id);
  const before = { ...target, timing: clone(target.timing), video: clone(target.video) } as Layer;
  const trackId = clipTrackId(target);
  if (value.sprite !== undefined && value.dimensions === undefined) takeSheet(target, value.sprite);
  merge(target, {
    ...(isRecord(value.text) && { ...nameOfWords(target, value.text), ...wayOfWords(target, value.text) }),
    ...takeRect(project, target, written),
    // Lists are replaced, and the editor has put the old effects onto lanes.
    ...(value.effects !== undefined && { effects: newRanges(project, target, value.effects ?? []) }),
    ...(isRecord(value.text) && { text: wholeText(target.text, value.text) }),
    ...(isRecord(value.shape) && { shape: takeForm(project, target, value.shape) }),
  });
  if (value.timing !== undefined) markPreRoll(target);
  if (value.effects === undefined) {
    const { video } = target;
    const hasOtherSpeed = isFaster(target, before);
    if (hasOtherSpeed || beginsElsewhere(target, before)) {
      completeLasting(target);
      followSource(project, target, before);
      // Which curves follow depends on what is written.
      if (!hasOtherSpeed) target.video = video!;
    } else if (value.timing !== undefined) bringEffects(project, target, before);
  }
  if (isRecord(value.video) && target.video) {
    wholeFades(target.video, value.video);
    if (!isFaster(target, before)) keepCurves(target.video, before.video, value.video);
  }
  carryEffects(project, target, trackId);
}

/** Only what a group holds may begin before the timeline. Its time says so. */
function markPreRoll({ timing, groupId }: Layer): void {
  if (!timing) return;
  if (timing.start < 0 && groupId) timing.preRoll = true;
  else delete timing.preRoll;
}

/** A fade that is written anew begins or ends in silence, also where a cut had gone through the old one. */
function wholeFades(video: VideoSettings, written: Readonly<Record<string, unknown>>): void {
  if (written.fadeIn !== undefined && written.fadeFrom === undefined) delete video.fadeFrom;
  if (written.fadeOut !== undefined && written.fadeTo === undefined) delete video.fadeTo;
}

/** Curves of volume and pitch stay with the sounds for which they were made, unless they are written anew. */
function keepCurves(
  video: VideoSettings,
  { start: before = 0 }: Partial<VideoSettings> = {},
  written: Readonly<Record<string, unknown>>,
): void {
  const { start = 0, speed = 1, reverse, loop } = video;
  if (start === before || reverse || loop) return;
  const { volumeKeys, pitchKeys } = movedCurves(video, (start - before) / speed);
  if (volumeKeys && written.volumeKeys === undefined) video.volumeKeys = volumeKeys;
  if (pitchKeys && written.pitchKeys === undefined) video.pitchKeys = pitchKeys;
}

/** Whether a clip plays its film or sound once, as before. In one that repeats, effects have no pictures of their own. */
function playsOnce({ video }: Layer, { video: old }: Layer): boolean {
  return Boolean(video && old) && !video!.loop && video!.freeze === undefined && old!.freeze === undefined;
}

/** Whether a clip plays its film or sound at another speed than before. */
function isFaster(clip: Layer, old: Layer): boolean {
  return playsOnce(clip, old) && (clip.video!.speed ?? 1) !== (old.video!.speed ?? 1);
}

/** Whether a clip begins with another picture of the part that it played: effects stay with theirs, as when a person trims it. */
function beginsElsewhere(clip: Layer, before: Layer): boolean {
  const [video, old] = [clip.video!, before.video!];
  if (!playsOnce(clip, before) || video.reverse !== old.reverse) return false;
  const edge = video.reverse ? 'end' : 'start';
  return video[edge] !== old[edge] && video.start < old.end && video.end > old.start;
}

/**
 * The effects of a clip go along to its new time. Those of one that is only cut or drawn out stay where they are, or go on
 * covering all of it.
 */
function bringEffects(project: Project, clip: Layer, old: Layer): void {
  const before = clipSpan(old, projectSeconds(project));
  const now = clipSpan(clip, projectSeconds(project));
  const ranges = clipRanges(project, [clip]);
  const delta = now.start - before.start;
  const endDelta = now.end - before.end;
  const moves = delta * endDelta > 0;
  if (moves) {
    for (const range of ranges) shiftSpan(range, delta, microseconds);
  }
  const isSameLength = Math.abs(endDelta - delta) <= SAME_TIME;
  if (isSameLength) return;
  const was = moves ? { start: before.start + delta, end: before.end + delta } : before;
  completeLasting(clip);
  coverWhole(project, clip, was);
  dealEffects(project, clip, partsInPlace(project, clip), { was });
}

function setRange(range: WrittenRange, value: Readonly<Record<string, unknown>>): void {
  const { effect, at, duration, ...rest } = value;
  if (Object.hasOwn(rest, 'id') || Object.hasOwn(rest, 'clipId')) fail('ids do not change');
  if (effect !== undefined) {
    const old: unknown = range.effect;
    const target = typeof old === 'string' ? { preset: old } : isRecord(old) ? old : {};
    if (isRecord(effect)) merge(target, effect);
    Object.assign(range, { effect: isRecord(effect) ? target : effect });
  }
  if (at !== undefined || duration !== undefined) {
    delete range.start;
    delete range.end;
    Object.assign(range, { ...(at !== undefined && { at }), ...(duration !== undefined && { duration }) });
  }
  merge(range, rest);
}

export const replaceEffects: Edit = (project, { clip: id, effects }) => {
  const clip = findClip(project, id);
  return `effects of clip ${clip.id} (${newRanges(project, clip, effects).length})`;
};

/** Puts effects as they are written in the place of all that a clip has. */
function newRanges(project: Project, clip: Layer, written: unknown): EffectSegment[] {
  if (!Array.isArray(written)) fail('effects needs "effects": [...]');
  dropRanges(project, new Set([clip.id]));
  const ranges: EffectSegment[] = [];
  clip.effects = ranges;
  for (const entry of written as unknown[]) {
    if (!isRecord(entry)) fail('each effect range is an object');
    // Each new id must differ from those made before it.
    ranges.push(writtenRange(project, clip, entry));
  }
  return ranges;
}

function writtenRange(project: Project, clip: Layer, entry: Record<string, unknown>): EffectSegment {
  const range: WrittenRange = clone(entry);
  range.id ??= freshId(project, `${clip.id}-fx`);
  return range as EffectSegment;
}

/** Takes the ranges of some clips off all lanes. */
function dropRanges(project: Project, clips: ReadonlySet<string | undefined>): void {
  for (const lane of lanes(project)) lane.effects = lane.effects.filter((range) => !clips.has(range.clipId));
}

export const add: Edit = (project, operation) => {
  const { clip, track, effect } = operation;
  if (isRecord(clip)) return `added clip ${addClip(project, clip, operation)}`;
  if (isRecord(track)) return `added track ${addTrack(project, track, operation)}`;
  if (!isRecord(effect)) fail('add needs "clip": {...}, "track": {...} or "effect": {...} with "to"');
  if (operation.to === undefined) fail('add of an effect needs "to": the id of its clip');
  const owner = findClip(project, operation.to);
  const range = writtenRange(project, owner, effect);
  assertUnused(project, range.id);
  owner.effects = [...(owner.effects ?? []), range];
  return `added effect ${range.id} to clip ${owner.id}`;
};

function addClip(project: Project, written: Record<string, unknown>, place: Operation): string {
  const { rect, ...fields } = clone(written);
  const clip = fields as Partial<Layer>;
  if (rect !== undefined) {
    clip.name ??= 'Rectangle';
    Object.assign(clip, rectClip(canvasConfig(project), rect as Parameters<typeof rectClip>[1]));
    Object.assign(clip, { effect: clip.effect ?? { preset: 'none' }, effects: clip.effects ?? [] });
  }
  const id = newId(
    project,
    clip.id,
    clip.name || (clip.text ? 'text' : clip.group ? 'group' : 'clip'),
    'clip',
  );
  takeFromLibrary(project, clip);
  const { groupId } = clip;
  const trackId = clip.trackId ?? id;
  if (!listedTracks(project).some((track) => track.id === trackId)) {
    insertTrack(project, { id: trackId, ...(groupId && { groupId }) } as Track, place);
  }
  project.layers.push({ ...clip, id, trackId } as Layer);
  return id;
}

function addTrack(project: Project, written: Record<string, unknown>, place: Operation): string {
  const track = clone(written) as Partial<Track>;
  const id = newId(project, track.id, track.name || 'track', 'track');
  insertTrack(project, { ...track, id } as Track, place);
  return id;
}

export const remove: Edit = (project, { clip, track, effect, cascade, ripple }) => {
  if (effect !== undefined) {
    const { range, list } = findRange(project, effect);
    list.splice(list.indexOf(range), 1);
    return `removed effect ${effect}`;
  }
  if (clip !== undefined) return removeClip(project, clip, cascade === true, ripple);
  if (track === undefined) fail('remove needs "clip", "track" or "effect"');
  const { id } = findTrack(project, track);
  const clips = project.layers.filter((layer) => clipTrackId(layer) === id);
  if (clips.length && cascade !== true) {
    fail(`track ${id} has ${clips.length} clips; pass "cascade": true to remove them too`);
  }
  for (const group of clips.filter(isGroup)) releaseMembers(project, group);
  const gone = new Set<string | undefined>(clips.map((layer) => layer.id));
  project.layers = project.layers.filter((layer) => !gone.has(layer.id));
  project.tracks = project.tracks?.filter((other) => other.id !== id);
  return `removed track ${id}${clips.length ? ` and ${clips.length} clips` : ''}`;
};

/**
 * What a group holds lies on other tracks and stays when the group goes: it moves up one level, without what the group had cut
 * away, and stays in its scene.
 */
function releaseMembers(project: Project, group: Layer): void {
  const { id, groupId, timing } = group;
  const membersOf = () => project.layers.filter((layer) => layer.groupId === id);
  if (timing && group.groupTrimmed)
    dropCutAway(project, membersOf(), clipSpan(group, projectSeconds(project)));
  const above = groupParent(project, group);
  for (const member of membersOf()) {
    const place = sceneAfterMove(project, member, above);
    delete member.sceneId;
    delete member.sceneOverflow;
    Object.assign(member, place);
  }
  for (const member of [...membersOf(), ...(project.tracks ?? []).filter((track) => track.groupId === id)]) {
    if (groupId) member.groupId = groupId;
    else delete member.groupId;
  }
}

function removeClip(project: Project, wanted: unknown, cascade: boolean, ripple: unknown): string {
  const clip = findClip(project, wanted);
  const { id, trackId } = clip;
  const members = isGroup(clip) ? groupDescendants(project, id) : [];
  if (members.length && !cascade) {
    fail(`group ${id} has ${members.length} member clips; pass "cascade": true to remove them too`);
  }
  if (ripple) {
    const also = isRecord(ripple) ? ripple.tracks : [];
    const tracks = also === 'all' ? also : Array.isArray(also) ? (also as string[]) : [];
    applyShifts(project, rippleShifts(project, [id], tracks));
  }
  const gone = new Set<string | undefined>([id, ...members.map((member) => member.id)]);
  project.layers = project.layers.filter((layer) => !gone.has(layer.id));
  dropRanges(project, gone);
  if (isGroup(clip)) {
    // A track that the group shared with others still holds their effects.
    const inUse = new Set(project.layers.map(clipTrackId));
    project.tracks = project.tracks?.filter(
      (track) => inUse.has(track.id) || (track.id !== trackId && !gone.has(track.groupId)),
    );
  }
  return `removed clip ${id}${members.length ? ` and ${members.length} members` : ''}`;
}

export const move: Edit = (project, { clip: id, by, to, track }) => {
  if (id === undefined && track !== undefined) {
    const next =
      'tracks keep their order: add one where you want it ({"op":"add","track":{"id":"front"},"after":TRACK}), and move the clips there ({"op":"move","clip":ID,"track":"front"})';
    fail('this operation needs "clip": the id of a clip', { next });
  }
  const clip = findClip(project, id);
  if (by === undefined && to === undefined && track === undefined) fail('move needs "by", "to" or "track"');
  if ([by, to].some((time) => time !== undefined && !isFiniteNumber(time))) fail('by/to are seconds');
  const wanted = isFiniteNumber(to) ? to - clipStart(clip) : isFiniteNumber(by) ? by : 0;
  const shift = roundTo(wanted, 1e6);
  if (shift) {
    moveWhole(project, clip, shift);
    markPreRoll(clip);
  }
  const line = `moved clip ${clip.id}${shift ? ` by ${shown(shift)}s` : ''}`;
  if (track === undefined) return line;
  moveToTrack(project, clip, findTrack(project, track));
  return `${line} to track ${track}`;
};

export function moveToTrack(project: Project, clip: Layer, track: Track): void {
  const old = clipTrackId(clip);
  clip.trackId = track.id;
  carryEffects(project, clip, old);
}

/** The clip's effects leave the lanes of its old track; the editor finds them room on the new one. */
function carryEffects(project: Project, clip: Layer, oldTrackId: string): void {
  if (clipTrackId(clip) === oldTrackId) return;
  const old = project.tracks?.find((track) => track.id === oldTrackId);
  for (const lane of old?.effectTracks ?? []) {
    const own = lane.effects.filter((range) => range.clipId === clip.id);
    if (!own.length) continue;
    lane.effects = lane.effects.filter((range) => range.clipId !== clip.id);
    const carried = own.map(({ clipId: _, ...range }) =>
      // What a hidden lane kept from showing must not show now.
      lane.visible === false ? { ...range, enabled: false } : range,
    );
    clip.effects = [...(clip.effects ?? []), ...carried];
  }
}
