/** For tests: every kind of edit that people and agents can make, each with random arguments. */

import { clone } from '../base/clone.ts';
import {
  clipEnd,
  clipStart,
  clipsByTrack,
  clipTrackId,
  duplicateVideoClip,
  fitClipRange,
  moveVideoClip,
  retimeVideoClip,
} from '../clips/clips.ts';
import { resizeGroupFrame, restoreGroupFrame, sizeGroupFrame } from '../clips/group-frame.ts';
import { setCustomName } from '../clips/names.ts';
import { flipGroup, moveGroup, rotateGroup, scaleGroup } from '../clips/selection-geometry.ts';
import { clipSpan, growProject, projectSeconds, SAME_TIME, timeRange } from '../clips/time-span.ts';
import { createGroupTrack, isGroup } from '../document/group-model.ts';
import { addMarker, removeMarker } from '../document/markers.ts';
import { type RandomSource, testClip, WAV } from '../document/testing.ts';
import { reorderTrackDefinitions } from '../document/track-order.ts';
import { presetEffect } from '../effects/effect-defaults.ts';
import { bindEffectTracks } from '../effects/effect-tracks.ts';
import { presets } from '../effects/effects.ts';
import { TRANSITIONS } from '../effects/transition.ts';
import { isSceneAsset } from '../library/asset-facts.ts';
import type { PresetId } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';
import { sliceClip, splitVideoClip, trimVideoClip } from './clip-cuts.ts';
import { copyClips, pasteClips } from './clipboard.ts';
import { dealEffects, partsInPlace } from './deal-effects.ts';
import { clipEffects, copyEffect, pasteEffect, placeEffect } from './effect-placement.ts';
import { followSplit } from './follow-split.ts';
import { createGroup, splitGroup } from './groups/group-edit.ts';
import { dissolveGroup, moveGroupMembers } from './groups/group-levels.ts';
import { retimeGroups, setGroupSpeed } from './groups/group-timing.ts';
import { moveClipToTrack } from './move-to-track.ts';
import { reframeProject } from './reframe.ts';
import { removeClips } from './remove-clips.ts';
import { reframeProject as changeCanvas } from './resize-canvas.ts';
import { applyShifts, gapShifts, insertHold, rippleShifts } from './ripple.ts';
import { registerSceneArea, transformScene } from './scenes/scene-area.ts';
import {
  addScene,
  editScene,
  newSceneRange,
  removeScene,
  sceneLimits,
  setSceneMembership,
} from './scenes/scene-edit.ts';
import { extractScene, importSceneAsset } from './scenes/scene-library.ts';
import { moveSceneWithOverflow } from './scenes/scene-move.ts';
import { placeSceneAsset } from './scenes/scene-place.ts';
import { contentEdits } from './testing-contents.ts';
import { anyClip, anyLength, anyTime, type Edit, need, rectangle, someIds } from './testing-picks.ts';
import { clearTransition, setTransition } from './transition-edit.ts';

/**
 * The seven entries are functions, so the one picked is the one that builds a clip. The source
 * range above them is drawn beforehand even for kinds that do not use it, which keeps that part of
 * the random sequence the same for all kinds.
 */
function newClip(random: RandomSource, id: string): Layer {
  // The start is drawn from up to 20 and the end from 30 up, so the range can never be empty or
  // turned round.
  const timed = { loop: random.chance(0.2), start: random.integer(20), end: 30 + random.integer(30) };
  return random.pick([
    () => testClip(id),
    () => testClip(id, { video: timed }),
    () => testClip(id, { video: { ...timed, reverse: true } }),
    () => ({ ...testClip(id, { video: timed }), src: WAV }),
    () => testClip(id, { text: { content: 'Text' } as never }),
    () => testClip(id, { lamp: {} as never }),
    () => testClip(id, { focus: {} as never }),
  ])();
}

/** Puts a clip's new records in the place of the old one. Its effects follow a move, and are dealt to what is left of the clip. */
function replaceClip(project: Project, clip: Layer, ...next: [Layer, ...Layer[]]): void {
  // The old span has to be read before the splice and before the project grows: a clip without an
  // end of its own lasts as long as the film, so a later reading could give another length.
  const was = clipSpan(clip, projectSeconds(project));
  // The clip is found by identity, so it must be the very record in the project. For a copy,
  // indexOf gives -1 and the splice would take out the last layer instead.
  project.layers.splice(project.layers.indexOf(clip), 1, ...next);
  for (const layer of next) if (layer.timing?.end) growProject(project, layer.timing.end);
  // The length is read again because the loop above may have made the film longer, and open-ended
  // clips reach to its end.
  const seconds = projectSeconds(project);
  const now = clipSpan(next[0], seconds);
  // One record of the same length counts as a move. A clip from 2 to 5 that now lies at 4 to 7 has
  // moved; one that now lies at 4 to 6 is a second shorter, so its effects are dealt anew.
  const isMoved = next.length === 1 && Math.abs(now.end - now.start - (was.end - was.start)) < SAME_TIME;
  // Several parts share out the effects of the old clip. A single part of another length passes
  // the old span along, as the new record no longer shows it. A plain move deals nothing here and
  // is left to the binding below.
  if (next.length > 1) dealEffects(project, clip, partsInPlace(project, ...next));
  else if (!isMoved) dealEffects(project, next[0], partsInPlace(project, next[0]), { was });
  // Filled for a move alone, with the span the clip had before, under its old id. In the other
  // cases the map stays empty, but the tracks are still bound.
  const moved = new Map(isMoved ? [[clip.id, was]] : []);
  bindEffectTracks(project.tracks ?? [], project.layers, seconds, project.fps, moved);
}

/**
 * Each edit changes the project it is given in place and draws its arguments from the random
 * source. The order of the draws is part of the result, so a draw added or moved gives other edits
 * for the same random sequence.
 */
const clipEdits: Record<string, Edit> = {
  addClip(project, random) {
    const start = anyTime(project, random);
    const id = random.id('layer');
    // The clip's id serves as its track id too, so the new clip gets a track to itself; the
    // matching track is added at the end.
    const clip = { ...newClip(random, id), trackId: id, timing: timeRange(start, start + anyLength(random)) };
    growProject(project, clip.timing.end!);
    project.layers.push(clip);
    project.tracks = [...(project.tracks ?? []), { id, name: id }];
  },
  removeClip: (project, random) => removeClips(project, [anyClip(project, random).id]),
  moveClip(project, random) {
    const clip = anyClip(project, random);
    // A clip without an end is measured up to the end of the film, which is why the project's
    // length is passed along.
    const length = clipEnd(clip, projectSeconds(project)) - clipStart(clip);
    const start = anyTime(project, random);
    // The range is held to the limits of the clip's scene before the move. What is used of the
    // answer is its start, so the length drawn here serves to find the limits and is not written
    // to the clip.
    const range = sceneLimits(project, clip, 'move', timeRange(start, start + length));
    replaceClip(project, clip, moveVideoClip(clip, range.start));
  },
  moveToTrack(project, random) {
    // Three times in ten the target is null rather than a track. With no tracks to pick from it is
    // undefined.
    const track = random.chance(0.3) ? null : random.pick(project.tracks ?? [])?.id;
    moveClipToTrack(project, anyClip(project, random).id, track, { at: anyTime(project, random) });
  },
  resizeClip(project, random) {
    const clip = anyClip(project, random, (other) => !other.video);
    // The other clips on the same track, which the fitting needs to know as neighbours; the clip
    // itself must not count as one of them.
    const others = project.layers.filter(
      (other) => other !== clip && clipTrackId(other) === clipTrackId(clip),
    );
    // Start and end come from separate draws, so the wanted range may be turned round, such as a
    // start of 6 with an end of 2 + 1 = 3. Fitting has to come before the scene limits, which
    // receive its result.
    const wanted = { start: anyTime(project, random), end: anyTime(project, random) + anyLength(random) };
    const mode = random.pick(['move', 'end'] as const);
    const range = fitClipRange(wanted, clip, others, projectSeconds(project), project.fps, mode);
    const timing = sceneLimits(project, clip, mode, range);
    replaceClip(project, clip, { ...clip, timing });
  },
  trimClip(project, random) {
    const clip = anyClip(project, random, (other) => other.video && other.timing);
    const edge = random.pick(['start', 'end'] as const);
    // The time comes from anywhere in the film and may lie outside the clip, so this also tries
    // trims that have no sensible place to cut.
    replaceClip(project, clip, trimVideoClip(clip, edge, anyTime(project, random), project.fps));
  },
  splitClip(project, random) {
    const clip = anyClip(project, random, (other) => !isGroup(other));
    // The middle of the clip, so that both halves have some length: a clip from 2 to 6 is cut at
    // 4. Groups are left out here because they have a split of their own among the group edits.
    const time = (clipStart(clip) + clipEnd(clip, projectSeconds(project))) / 2;
    const [left, right] = splitVideoClip(clip, time, project.fps, random.id('layer'));
    replaceClip(project, clip, left, right);
    // Has to come after the replacement, when both halves are in the project.
    followSplit(project, left, right);
  },
  sliceClip(project, random) {
    const clip = anyClip(project, random, (other) => other.video && other.timing);
    // The clip is asked for a timing above, so its end is read without the film's length to fall
    // back on. With a length of 8 s the two values passed to the slice are 2 and 4.
    const length = clipEnd(clip) - clipStart(clip);
    replaceClip(project, clip, sliceClip(clip, length / 4, length / 2, clipStart(clip), project.fps));
  },
  retimeClip(project, random) {
    const clip = anyClip(project, random, (other) => other.video);
    // Speeds run from 0.25 up to about 4.25, so the clip may become much longer or shorter.
    // Looping is switched off along with it.
    const video = { ...clip.video!, speed: 0.25 + random.next() * 4, loop: false };
    // This gives back a list of layers, so the project must take it over. A slower clip can end
    // later, so the film then grows to the end of each layer; the 0 keeps layers without an end
    // from adding anything.
    project.layers = retimeVideoClip(project.layers, clip.id, video, project.fps);
    for (const layer of project.layers) growProject(project, clipEnd(layer, 0));
  },
  duplicateClip(project, random) {
    const clip = anyClip(project, random, (other) => !isGroup(other) && other.timing);
    const copy = duplicateVideoClip(clip, anyTime(project, random), project.fps, random.id('layer'));
    growProject(project, clipEnd(copy));
    // The copy leaves the group of its original and takes its own id as track id, so it does not
    // land on the track of the original.
    project.layers.push({ ...copy, trackId: copy.id, groupId: undefined });
    if (!clip.groupId) return;
    delete project.layers.at(-1)!.groupId;
  },
  nameClip: (project, random) => void setCustomName(anyClip(project, random), random.id('Name')),
  orderTracks(project, random) {
    // A function, so that the two calls below draw separately. Both may give the same track, which
    // tries a reorder of a track against itself.
    const id = () => need(random.pick(project.tracks ?? [])).id;
    project.tracks = reorderTrackDefinitions(project.tracks ?? [], id(), id(), random.chance(0.5));
  },
  pasteClips(project, random) {
    const target = random.chance(0.3) ? random.pick(project.tracks ?? [])?.id : undefined;
    const options = { sameTrack: random.chance(0.5), target, offset: { x: 10, y: 10 } };
    pasteClips(project, copyClips(project, someIds(project, random)), anyTime(project, random), options);
  },
  rippleDelete(project, random) {
    // Both picks may be the same clip; the set of ids then holds one, and the edit removes a
    // single clip.
    const clips = [anyClip(project, random), anyClip(project, random)];
    const ids = new Set(clips.map((clip) => clip.id));
    // The shifts are worked out while the clips to be deleted are still in the project, as their
    // spans are what the others close up. Removing them first would leave nothing to measure.
    const shifts = rippleShifts(project, ids, random.chance(0.5) ? 'all' : []);
    applyShifts(project, shifts);
    removeClips(project, ids);
  },
  closeGaps(project, random) {
    const tracks = [...clipsByTrack(project.layers.filter((clip) => !clip.groupId))];
    // A gap to close needs two clips on one track, so tracks with a single clip are passed over.
    // Members of groups were left out before the clips were sorted by track.
    const [trackId] = need(random.pick(tracks.filter(([, clips]) => clips.length > 1)));
    applyShifts(project, gapShifts(project, trackId));
  },
  holdFrame(project, random) {
    const clip = anyClip(project, random, (other) => other.video);
    // The middle of the clip, so that there is picture on both sides of the hold. Two new ids are
    // needed, one for the held frame and one for the part to its right.
    const time = (clipStart(clip) + clipEnd(clip, projectSeconds(project))) / 2;
    const ids = { holdId: random.id('layer'), rightId: random.id('layer') };
    insertHold(project, clip.id, time, anyLength(random), ids);
  },
};

const effectEdits: Record<string, Edit> = {
  addEffect(project, random) {
    const preset = random.pick(Object.keys(presets) as PresetId[]);
    const effect = presetEffect(preset);
    // The source of the light is drawn apart from the clip that gets the effect, so a clip may be
    // lit by itself.
    if (preset === 'light') effect.lightSource = anyClip(project, random).id;
    // Time and length are drawn without a look at the clip, so the effect may be asked for where
    // the clip does not play.
    placeEffect(project, anyClip(project, random), effect, {
      at: anyTime(project, random),
      span: anyLength(random),
    });
  },
  pasteEffect(project, random) {
    // The source is a clip's first effect, and a clip without one ends the edit at need. The
    // target is drawn separately and may be the same clip.
    const [first] = clipEffects(project, anyClip(project, random).id);
    const payload = copyEffect(project, need(first).segment);
    pasteEffect(project, payload, anyClip(project, random), anyTime(project, random));
  },
  addTransition(project, random) {
    const isPicture = (clip: Layer) => !clip.group && !clip.focus && clip.src !== WAV;
    const from = anyClip(project, random, isPicture);
    // Both clips must have the same parent; two clips outside all groups match as well, since both
    // ids are undefined. Nothing demands that they touch or differ, so unsuitable pairs reach the
    // transition code too.
    const to = anyClip(project, random, (clip) => isPicture(clip) && clip.groupId === from.groupId);
    const duration = random.chance(0.9) ? anyLength(random) / 2 : undefined;
    setTransition(project, { from: from.id, to: to.id, type: random.pick(TRANSITIONS), duration });
  },
  removeTransition: (project, random) =>
    clearTransition(project, anyClip(project, random, (clip) => clip.transitionIn).id),
  addMarker: (project, random) => void addMarker(project, { time: anyTime(project, random) }),
  removeMarker: (project, random) => removeMarker(project, need(random.pick(project.markers ?? [])).id),
};

const groupEdits: Record<string, Edit> = {
  group: (project, random) =>
    void createGroup(project, someIds(project, random), { start: anyTime(project, random) }),
  groupPair(project, random) {
    const clip = anyClip(project, random);
    // The partner must be another clip with the same parent, where two undefined parents count as
    // the same. So the pair can lie inside a group, which gives nested groups.
    const other = anyClip(project, random, (peer) => peer.groupId === clip.groupId && peer !== clip);
    createGroup(project, [clip.id, other.id]);
  },
  addGroupTrack: (project, random) =>
    void createGroupTrack(project, anyClip(project, random, isGroup).id, { id: random.id('track') }),
  ungroup: (project, random) => void dissolveGroup(project, anyClip(project, random, isGroup).id),
  splitGroup: (project, random) =>
    void splitGroup(project, anyClip(project, random, isGroup).id, anyTime(project, random)),
  moveIntoGroup: (project, random) =>
    void moveGroupMembers(project, someIds(project, random), anyClip(project, random, isGroup).id),
  moveOutOfGroup: (project, random) =>
    void moveGroupMembers(project, [anyClip(project, random, (clip) => clip.groupId).id], null),
  moveTrackIntoGroup(project, random) {
    const track = need(random.pick(project.tracks ?? [])).id;
    // What is passed is the id of a track and not of a clip; the option says that ids are to be
    // read so.
    moveGroupMembers(project, [track], anyClip(project, random, isGroup).id, { wholeTracks: true });
  },
  groupSpeed: (project, random) =>
    void setGroupSpeed(project, anyClip(project, random, isGroup).id, random.pick([0.5, 0.75, 1, 1.5, 3])),
  /** A drag of a group or of one of its edges, which its members follow when the edit is recorded. */
  dragGroup(project, random) {
    // Clips are changed in place, so the state before the drag has to be a copy. It is taken
    // before the group changes, because the members are retimed by comparing the two.
    const before = clone(project);
    const group = anyClip(project, random, isGroup);
    const { start, end } = need(group.timing);
    // Later at both edges, earlier at the start, or later at the end. For a group from 2 to 5 and
    // draws of 1 these are 3 to 11, 1 to 5 and 2 to 6. An earlier start stops at 0, unless the
    // group already began before that.
    const [from, to] = random.pick([
      [start + anyLength(random), end! + 5 + anyLength(random)],
      [Math.max(Math.min(0, start), start - anyLength(random)), end!],
      [start, end! + anyLength(random)],
    ]);
    const length = end! - start;
    // Six times in ten the length is kept and just the new start counts, so 3 to 11 becomes 3 to
    // 6. With the third pair, whose start is unchanged, that leaves the group where it was.
    const timing = random.chance(0.6) ? timeRange(from!, from! + length) : timeRange(from!, to!);
    group.timing = sceneLimits(project, group, 'move', timing);
    growProject(project, group.timing.end!);
    retimeGroups(project, before);
  },
  cropGroup(project, random) {
    const group = anyClip(project, random, isGroup);
    const start = { placement: group.placement, frame: group.frame ?? null };
    const cropped = random.pick([
      () =>
        resizeGroupFrame(
          start,
          random.pick(['n', 's', 'e', 'w'] as const),
          300 * random.next(),
          99 * random.next(),
          project,
        ),
      () => sizeGroupFrame(start, 1500 * random.next(), 700 * random.next(), project),
      () => restoreGroupFrame(start, project),
    ])();
    group.placement = cropped.placement;
    // A result without a frame means an uncropped group, so the key is removed and not left behind
    // as undefined.
    if (cropped.frame) group.frame = cropped.frame;
    else delete group.frame;
  },
  placeClips(project, random) {
    const clips = project.layers.filter(() => random.chance(0.3));
    // The geometry works on placements by clip id and answers with a map of the same kind, which
    // is written back below. With no clip drawn the map is empty and nothing changes.
    const placements = new Map(clips.map((clip) => [clip.id, clip.placement]));
    // The point is drawn from 1280 by 720 whatever the canvas measures, so on a small canvas it
    // may lie outside.
    const point = { x: random.integer(1280), y: random.integer(720) };
    const placed = random.pick([
      () => moveGroup(placements, random.integer(900) - 450, random.integer(500) - 250, project),
      () => scaleGroup(placements, 0.3 + 2 * random.next(), point, project),
      () => rotateGroup(placements, random.integer(720) - 360, point, project),
      () => flipGroup(placements, random.pick(['x', 'y'] as const), point, project),
    ])();
    for (const clip of clips) clip.placement = placed.get(clip.id)!;
  },
};

function anyScene(project: Project, random: RandomSource) {
  return need(random.pick(project.scenes));
}

const sceneEdits: Record<string, Edit> = {
  addScene(project, random) {
    const id = random.id('scene');
    addScene(project, { id, name: id, ...newSceneRange(project, anyTime(project, random)) });
  },
  removeScene: (project, random) => removeScene(project, anyScene(project, random).id),
  moveScene: (project, random) =>
    void editScene(
      project,
      anyScene(project, random).id,
      { start: anyTime(project, random) },
      { move: true, clamp: random.chance(0.7) },
    ),
  resizeScene(project, random) {
    const start = anyTime(project, random);
    const value = { start, end: start + anyLength(random) };
    editScene(project, anyScene(project, random).id, value, { clamp: random.chance(0.7) });
  },
  moveSceneWithOverflow: (project, random) =>
    moveSceneWithOverflow(
      project,
      anyScene(project, random).id,
      anyTime(project, random),
      random.pick(['inside', 'trim']),
    ),
  joinScene: (project, random) =>
    setSceneMembership(
      project,
      someIds(project, random),
      random.chance(0.8) ? anyScene(project, random).id : null,
      random.chance(0.8),
    ),
  registerScene: (project, random) =>
    void registerSceneArea(project, anyScene(project, random).id, { includeCrossing: random.chance(0.5) }),
  transformScene: (project, random) =>
    transformScene(project, anyScene(project, random).id, rectangle(random)),
  saveScene(project, random) {
    // The check comes before saving, so a project with three saved scenes still gets a fourth, and
    // with four the edit gives up. Without it, scenes saved from scenes could make the project
    // grow without end.
    if ((project.assets?.filter(isSceneAsset).length ?? 0) > 3) throw new Error('Enough saved');
    const scene = anyScene(project, random);
    importSceneAsset(
      project,
      extractScene(project, scene.id, { cropCanvas: random.chance(0.3) }),
      scene.name,
    );
  },
  removeAsset(project, random) {
    const gone = need(random.pick(project.assets ?? []));
    // Any kind of asset can go, and nothing else in the project is touched. Scenes placed from it
    // earlier have to manage without it.
    project.assets = project.assets!.filter((asset) => asset !== gone);
  },
  placeScene(project, random) {
    const asset = need(random.pick((project.assets ?? []).filter(isSceneAsset)));
    placeSceneAsset(project, asset.id, anyTime(project, random));
  },
};

const canvasEdits: Record<string, Edit> = {
  changeCanvas(project, random) {
    const width = 64 + random.integer(2000);
    const height = 64 + random.integer(2000);
    // This is the function from resize-canvas.ts, imported under another name because reframe.ts
    // exports one of the same name. It returns a project, whose fields are copied over the given
    // one, as callers hold on to that object.
    const { project: changed } = changeCanvas(project, { width, height, fps: random.pick([24, 25, 30, 60]) });
    Object.assign(project, changed);
  },
  reframe(project, random) {
    const size = { width: 64 + random.integer(2000), height: 64 + random.integer(2000) };
    reframeProject(
      project,
      random.chance(0.5) ? size : { ...size, from: rectangle(random), to: rectangle(random) },
    );
  },
};

/**
 * The tables are merged by name and a later one would silently replace an equal name from an
 * earlier one, so a new edit needs a name that none of the tables has.
 */
export const edits: Readonly<Record<string, Edit>> = {
  ...clipEdits,
  ...contentEdits,
  ...effectEdits,
  ...groupEdits,
  ...sceneEdits,
  ...canvasEdits,
};
