/**
 * Brings a document into the form that the editor works on and saves: every clip on a listed track, every effect on a lane of
 * that track and bound to its clip, clips in the order of their tracks, and a timeline that reaches past them.
 */
import { clone } from '../base/clone.ts';
import { derivedId } from '../base/ids.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import { clipEnd, clipKind, clipsByTrack, clipTrackId } from '../clips/clips.ts';
import { automaticName, localizeProjectNames, nameFields } from '../clips/names.ts';
import { withProjectIndex } from '../clips/project-index.ts';
import { inFrames, projectSeconds, timelineSeconds } from '../clips/time-span.ts';
import { groupWindow, isGroup, pruneEmptyGroups } from '../document/group-model.ts';
import { normalizeProject } from '../document/project.ts';
import { scenesEnd } from '../document/scene-model.ts';
import { editableEffect, presetEffect } from '../effects/effect-defaults.ts';
import { bindEffectTracks, legacyTransitionSegments, MAX_LANES } from '../effects/effect-tracks.ts';
import { normalizeEffect, presets } from '../effects/effects.ts';
import { normalizeLight } from '../effects/looks/light.ts';
import { MAX_SEGMENTS } from '../effects/time-range.ts';
import { t } from '../language/i18n.ts';
import type { EffectSegment, EffectTrack } from '../records/effects.ts';
import type { NameFields } from '../records/names.ts';
import type { Layer, Project, Track } from '../records/project.ts';
import { placeEffect } from './effect-placement.ts';
import { createGroup } from './groups/group-edit.ts';

/** What the editor makes of a document that was written by hand or by an older one. */
export function editorForm(expanded: { layers: readonly unknown[] }): Project {
  const project = localizeProjectNames(normalizeProject(expanded));
  for (const clip of project.layers) {
    const { id, effect, effects, timing, alphaSelection } = clip;
    // What only brings the clip in becomes its entrance, and would else move it twice.
    if (!effects?.length && editableEffect(effect).preset !== 'none') {
      clip.effects = [
        {
          // One that every opening gives anew would be a change each time.
          id: derivedId(`effect-legacy-${id}`),
          start: timing?.start ?? 0,
          end: timing?.end ?? null,
          effect: clone(effect),
          ...(alphaSelection && { alphaSelection: { ...alphaSelection } }),
          enabled: true,
        },
      ];
    }
    prepareLayer(clip);
  }
  completeTimeline(project);
  return project;
}

/**
 * Completes a clip in place: it has a time, a track and a list of effects. An older single effect becomes the first of
 * that list, and `effect` keeps only the entry and exit settings, which `completeTimeline` turns into ranges.
 */
export function prepareLayer(clip: Layer): void {
  clip.effect = editableEffect(clip.effect);
  if (!clip.effects) {
    const effect = {
      ...clone(clip.effect),
      startAnimation: 'none',
      endAnimation: 'none',
      fadeMode: 'none',
    } as const;
    clip.effects =
      effect.preset === 'none'
        ? []
        : [{ id: `effect-${crypto.randomUUID()}`, start: 0, end: null, effect, enabled: true }];
  }
  clip.effect.preset = 'none';
  clip.timing ??= { start: 0, end: null };
  clip.trackId ??= clip.id;
}

/**
 * Changes the document in place; a second pass over it changes nothing more. Throws when a track has too few lanes
 * for the effects that older clips carry, with those effects still on their clips. `bind` brings the effects on lanes to
 * their clips.
 */
export function completeTimeline(project: Project, bind: (project: Project) => void = bindInPlace): void {
  pruneEmptyGroups(project);
  completeGroups(project);
  const tracks = completeTracks(project);
  moveEffectsToLanes(project, tracks);
  project.tracks = tracks;
  moveLightsToLanes(project);
  bind(project);
  fitTimeline(project);
  sortLayers(project);
}

function bindInPlace(project: Project): void {
  bindEffectTracks(project.tracks ?? [], project.layers, projectSeconds(project), project.fps);
}

function completeGroups(project: Project): void {
  const groups = new Set<string>();
  const members = new Map<string, string[]>();
  for (const clip of project.layers) {
    if (isGroup(clip)) {
      groups.add(clip.id);
      clip.groupSpeed ??= 1;
      clip.groupOrigin ??= clip.timing?.start ?? 0;
    }
    if (clip.groupId) members.set(clip.groupId, [...(members.get(clip.groupId) ?? []), clip.id]);
  }
  for (const [id, ids] of members) {
    if (groups.has(id) || ids.length < 2) continue;
    try {
      const trackFields = automaticName('track', (project.tracks?.length ?? 0) + 1);
      createGroup(project, ids, { id, name: t('그룹'), trackFields });
    } catch {
      // They stay clips that are picked together.
    }
  }
}

/** The document's tracks and one for every clip that names none of them. */
function completeTracks(project: Project): Track[] {
  const tracks = [...(project.tracks ?? [])];
  const known = new Set(tracks.map((track) => track.id));
  for (const clip of project.layers) {
    clip.trackId ??= clip.id;
    if (known.has(clip.trackId)) continue;
    known.add(clip.trackId);
    const name = clip.video ? automaticName('track', tracks.length + 1) : nameFields(clip);
    tracks.push({ id: clip.trackId, ...name });
  }
  const clips = clipsByTrack(project.layers);
  for (const track of tracks) {
    const own = clips.get(track.id);
    if (!track.kind && own?.every((clip) => clipKind(clip) === 'audio')) track.kind = 'audio';
    track.effectTracks ??= [];
  }
  return tracks;
}

/** Older documents keep effects on the clip. Nothing is written before every one of them has found a lane. */
function moveEffectsToLanes(project: Project, tracks: readonly Track[]): void {
  const clips = clipsByTrack(project.layers);
  const plan = new Map<Track, EffectTrack[]>();
  for (const track of tracks) {
    for (const clip of clips.get(track.id) ?? []) {
      const transitions = legacyTransitionSegments(clip, project.fps, projectSeconds(project));
      if (!transitions.length && !clip.effects?.length) continue;
      const lanes =
        plan.get(track) ?? track.effectTracks!.map((lane) => ({ ...lane, effects: [...lane.effects] }));
      plan.set(track, lanes);
      if (transitions.length) {
        const ranges = transitions.map(({ effect, ...range }, index) => ({
          id: legacyId('effect', clip.id, index),
          clipId: clip.id,
          ...range,
          effect: normalizeEffect(effect),
          enabled: true,
        }));
        const lane = transitionLane(track.id, lanes, ranges.length);
        for (const range of ranges) addRange(lane, range);
      }
      clip.effects?.forEach((range, index) => {
        const moved = clippedRange(clip, range, index);
        if (moved) addRange(laneFor(track.id, lanes, index), moved);
      });
    }
  }
  for (const [track, lanes] of plan) track.effectTracks = lanes;
  for (const clip of project.layers) {
    const { effect } = clip;
    effect.startAnimation = 'none';
    effect.endAnimation = 'none';
    effect.startFade = false;
    effect.endFade = false;
    if (clip.effects?.length !== 0) clip.effects = [];
  }
}

function legacyId(kind: 'effect' | 'fxtrack', owner: string, index: number): string {
  return derivedId(`${kind}-legacy-${owner}`, `-${index}`);
}

/** The effects of several clips meet on a lane, and each clip may have given its own the same ids. */
function addRange({ effects }: EffectTrack, range: EffectSegment): void {
  let { id } = range;
  for (let index = 0; effects.some((other) => other.id === id); index++) {
    id = legacyId('effect', range.clipId!, index);
  }
  effects.push({ ...range, id });
}

/** The range inside its clip, or null when it lies outside. */
function clippedRange(clip: Layer, range: EffectSegment, index: number): EffectSegment | null {
  const start = Math.max(clip.timing?.start ?? 0, range.start);
  const end = Math.min(clip.timing?.end ?? MAX_SECONDS, range.end ?? MAX_SECONDS);
  if (end <= start) return null;
  const id = range.id || legacyId('effect', clip.id, index);
  const open = range.end === null && { open: true as const };
  return { ...range, id, clipId: clip.id, start, end, effect: clone(range.effect), ...open };
}

function transitionLane(trackId: string, lanes: EffectTrack[], count: number): EffectTrack {
  const name = automaticName('transitions');
  const room = lanes.find((lane) => lane.name === name.name && lane.effects.length + count <= MAX_SEGMENTS);
  return room ?? addLane(trackId, lanes, name, t('등장·퇴장을 옮길 효과 트랙 공간이 부족합니다.'));
}

/** The lane of a clip's n-th range: the track's n-th, as long as it has room. */
function laneFor(trackId: string, lanes: EffectTrack[], index: number): EffectTrack {
  const hasRoom = (lane: EffectTrack) => lane.effects.length < MAX_SEGMENTS;
  const own = lanes[index];
  const lane = own && (hasRoom(own) ? own : lanes.find(hasRoom));
  if (lane) return lane;
  const refusal = t('기존 효과가 너무 많아 효과 트랙으로 변환할 수 없습니다.');
  return addLane(trackId, lanes, automaticName('effects', lanes.length + 1), refusal);
}

function addLane(trackId: string, lanes: EffectTrack[], name: NameFields, refusal: string): EffectTrack {
  if (lanes.length >= MAX_LANES) throw new Error(refusal);
  const lane: EffectTrack = { id: legacyId('fxtrack', trackId, lanes.length), ...name, effects: [] };
  lanes.push(lane);
  return lane;
}

/** Lights were once part of the clip. */
function moveLightsToLanes(project: Project): void {
  for (const clip of project.layers) {
    if (!clip.light) continue;
    const light = normalizeLight(clip.light);
    delete clip.light;
    const start = clip.timing?.start ?? 0;
    const span = (clip.timing?.end ?? projectSeconds(project)) - start;
    try {
      placeEffect(
        project,
        clip,
        { ...presetEffect('light'), ...(light && { light }), lightFade: 0 },
        { at: start, span, laneName: presets.light, laneNameFields: automaticName('preset.light') },
      );
    } catch {
      // The clip's lanes are full: its effects matter more than the old light.
    }
  }
}

/** Clips come in the order of their tracks, back to front; those of one track keep theirs. */
function sortLayers(project: Project): void {
  const place = new Map(project.tracks?.map((track, index) => [track.id, index]));
  const placeOf = (clip: Layer) => place.get(clipTrackId(clip)) ?? 0;
  const inOrder = project.layers.every(
    (clip, index, layers) => !index || placeOf(layers[index - 1]!) <= placeOf(clip),
  );
  if (!inOrder) project.layers = project.layers.toSorted((a, b) => placeOf(a) - placeOf(b));
}

/** Gives every clip and effect range an end of its own, and the timeline the length that the content needs. */
function fitTimeline(project: Project): void {
  const { fps } = project;
  project.output ??= { start: 0, end: project.durationInFrames / fps };
  const outputEnd = project.output.end;
  // Scenes can lie behind all clips, where the next ones are to go.
  let contentEnd = Math.max(outputEnd, scenesEnd(project));
  const ends = new Map<string, number>();
  for (const clip of project.layers) {
    clip.timing ??= { start: 0, end: null };
    clip.timing.end ??= Math.max(clip.timing.start + 1 / fps, outputEnd);
    ends.set(clip.id, clipEnd(clip));
  }
  // What a trimmed group has cut off of its members is not seen.
  const seen = withProjectIndex(
    () => new Map(project.layers.map((clip) => [clip.id, groupWindow(project, clip).end])),
  );
  for (const [id, end] of ends) contentEnd = Math.max(contentEnd, Math.min(end, seen.get(id)!));
  for (const track of project.tracks ?? []) {
    for (const lane of track.effectTracks ?? []) {
      for (const range of lane.effects) {
        range.end ??= (range.clipId && ends.get(range.clipId)) || outputEnd;
        contentEnd = Math.max(contentEnd, Math.min(range.end, seen.get(range.clipId ?? '') ?? range.end));
      }
    }
  }
  project.durationInFrames = Math.max(1, Math.ceil(inFrames(timelineSeconds(contentEnd), fps)));
}
