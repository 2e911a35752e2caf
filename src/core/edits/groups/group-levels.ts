/** Moving clips and tracks into groups, out of them and between them, while every clip stays where it is seen. */

import { isRecord } from '../../base/checks.ts';
import { clone } from '../../base/clone.ts';
import { MAX_SCALE, MIN_SCALE } from '../../base/limits.ts';
import { inverseAffine, type Matrix, multiply, translate } from '../../base/matrix.ts';
import { canvasConfig } from '../../clips/canvas.ts';
import { clipStart, clipTrackId } from '../../clips/clips.ts';
import { groupFrame } from '../../clips/group-frame.ts';
import { axisScales, layerBounds, turn } from '../../clips/placement.ts';
import { isAudioSource } from '../../clips/playback.ts';
import { trackById } from '../../clips/project-index.ts';
import { clipSpan, nearestFrame, projectSeconds, SAME_TIME, timeRange } from '../../clips/time-span.ts';
import {
  completeTracks,
  groupAncestors,
  groupParent,
  groupProblems,
  isGroup,
  trackParentId,
} from '../../document/group-model.ts';
import { reachesOut, sceneOverflow, sceneOwner } from '../../document/scene-model.ts';
import { moveStateAt } from '../../effects/motion/motion.ts';
import { effectsForLayer } from '../../effects/time-range.ts';
import { MAX_CORNER } from '../../effects/warp/corner-pin.ts';
import type { CornerKey, Corners, Effect, EffectSegment } from '../../records/effects.ts';
import type { Layer, Placement, Project, Size, Track } from '../../records/project.ts';
import { trimVideoClip } from '../clip-cuts.ts';
import { clipRanges } from '../clip-shift.ts';
import { dealEffects, partsInPlace } from '../deal-effects.ts';
import { completePlacement } from '../reframe.ts';
import { splitSounds } from '../split-sound.ts';
import { carryEffect, carryShadow, carryShape, focusEffect, type StageChange } from '../stage-looks.ts';
import { transact } from '../transaction.ts';
import { cutToShown, cutToSpan, dropCutAway } from './cut-away.ts';
import { splitTrack } from './group-edit.ts';

/** Differences of a matrix or a corner below this are rounding errors. */
const ROUNDING = 1e-10;

/** How far each corner lies below the middle of the clip's box, in box heights. */
const CORNERS: Readonly<Record<CornerKey, number>> = { tl: -0.5, tr: -0.5, br: 0.5, bl: 0.5 };

/** From a clip's box at scale 1 to the stage that it is placed on, both measured from their centres. */
function placementMatrix(placement: Placement): Matrix {
  const { cos, sin } = turn(placement);
  const [x, y] = axisScales(placement);
  const sx = placement.scale * x;
  const sy = placement.scale * y;
  return [cos * sx, sin * sx, -sin * sy, cos * sy, placement.x, placement.y];
}

/** From a group's stage to the one above. Documents may leave out how large both are, and where the group stands. */
function stageMatrix(group: Layer, canvas: Size): Matrix {
  const placed = placementMatrix(completePlacement(group, canvas));
  if (group.frame) {
    const { x, y, width, height } = groupFrame(group, canvas);
    return multiply(placed, translate(canvas.width / 2 - x - width / 2, canvas.height / 2 - y - height / 2));
  }
  const { width, height } = group.dimensions ?? canvas;
  const fit = Math.min(canvas.width / width, canvas.height / height);
  return multiply(placed, [(width * fit) / canvas.width, 0, 0, (height * fit) / canvas.height, 0, 0]);
}

/** From the stage inside a group, or the canvas itself without one, to the canvas. */
export function canvasMatrix(project: Project, group: Layer | undefined): Matrix {
  if (!group) return [1, 0, 0, 1, 0, 0];
  return multiply(
    canvasMatrix(project, groupParent(project, group)),
    stageMatrix(group, canvasConfig(project)),
  );
}

/** What keeps a clip where it is on the canvas when the stage under it changes from one to another. */
export function reparentPlacement(
  clip: Layer,
  from: Matrix,
  to: Matrix,
  canvas: Size,
): Pick<Layer, 'placement' | 'corners'> | null {
  if (from.every((value, index) => Math.abs(value - to[index]!) < ROUNDING)) return null;
  const { placement: own, corners: bent, followContour } = clip;
  // An outline lies around the clip that it follows: its own place, where it was made, needn't fit.
  if (followContour) return { placement: own, ...(bent && { corners: bent }) };
  const back = inverseAffine(to);
  if (!back) throw new Error('Moving this clip would exceed placement limits');
  const [a, b, c, d, x, y] = multiply(multiply(back, from), placementMatrix(clip.placement));
  const sx = Math.hypot(a, b);
  const sy = (a * d - b * c) / sx;
  const shear = (a * c + b * d) / sx;
  const isSane = (size: number) => size >= MIN_SCALE && size <= 100;
  const offStage = Math.abs(x) > canvas.width / 2 + 1e-6 || Math.abs(y) > canvas.height / 2 + 1e-6;
  if (offStage || !isSane(sx) || !isSane(Math.abs(sy))) {
    throw new Error('Moving this clip would exceed placement limits');
  }
  const scale = Math.min(MAX_SCALE, sx);
  const placement: Placement = {
    x,
    y,
    scale,
    scaleX: sx / scale,
    scaleY: Math.abs(sy) / scale,
    rotation: (Math.atan2(b, a) * 180) / Math.PI,
    ...(sy < 0 && { flipY: true }),
  };
  if ([placement.scaleX!, placement.scaleY!].some((size) => size < MIN_SCALE || size > MAX_SCALE)) {
    throw new Error('Moving this clip would exceed scale limits');
  }
  const corners = shearedCorners(clip, shear / sx, canvas);
  return { placement, ...(corners && { corners }) };
}

/** A placement cannot slant a picture, so its corners do. */
function shearedCorners(clip: Layer, shear: number, canvas: Size): Corners | undefined {
  const { width, height } = layerBounds(clip, { x: 0, y: 0, scale: 1 }, canvas);
  const corners: Partial<Corners> = {};
  let moved = false;
  for (const [key, below] of Object.entries(CORNERS) as [CornerKey, number][]) {
    const [offsetX, offsetY] = clip.corners?.[key] ?? [0, 0];
    const dx = offsetX + (shear * (below + offsetY) * height) / width;
    if (Math.abs(dx) > MAX_CORNER || Math.abs(offsetY) > MAX_CORNER) {
      throw new Error('Moving this clip would exceed corner limits');
    }
    corners[key] = [dx, offsetY];
    moved ||= Math.abs(dx) > ROUNDING || Math.abs(offsetY) > ROUNDING;
  }
  return moved ? (corners as Corners) : undefined;
}

export interface MoveOptions {
  /** The ids name tracks, which move with all their clips. */
  wholeTracks?: boolean;
  uid?: () => string;
}

/** Moves clips into a group, or to the top level for null. Returns their ids in document order. */
export function moveGroupMembers(
  project: Project,
  ids: readonly string[],
  groupId: string | null,
  { wholeTracks = false, uid = () => crypto.randomUUID() }: MoveOptions = {},
): string[] {
  return transact(project, (copy) => {
    const tracks = completeTracks(copy);
    const target = groupId ? copy.layers.find((layer) => isGroup(layer) && layer.id === groupId) : undefined;
    if (groupId && !target) throw new Error('Unknown group');
    const members = copy.layers.filter((clip) => ids.includes(wholeTracks ? clipTrackId(clip) : clip.id));
    const above = new Set(target && [target, ...groupAncestors(copy, target)]);
    if (members.some((clip) => above.has(clip))) throw new Error('A group cannot contain itself');
    for (const clip of [...members]) {
      // Refused below, a loop stays whole.
      const isEarly = !target && clipStart(clip) < 0;
      let parts = [clip];
      for (const left of groupAncestors(copy, clip).filter((group) => !above.has(group))) {
        const shown = clipSpan(left, projectSeconds(copy));
        if (isEarly) cutToSpan(copy, clip, shown);
        else parts = parts.flatMap((part) => cutToShown(copy, part, shown));
      }
      members.push(...parts.slice(1));
    }

    const stagesOf = (clip: Layer) =>
      [canvasMatrix(copy, groupParent(copy, clip)), canvasMatrix(copy, target)] as const;
    // Everything that depends on the old groups comes before any of them changes.
    const changes = members.map((clip) => ({
      clip,
      place: isAudioSource(clip.src) ? null : reparentPlacement(clip, ...stagesOf(clip), copy),
      stages: stagesOf(clip),
      scene: sceneAfterMove(copy, clip, target),
    }));

    const moved = wholeTracks
      ? tracks.filter((track) => ids.includes(track.id))
      : tracksOfTheirOwn(copy, members, uid);
    for (const track of moved) {
      if (target) track.groupId = target.id;
      else delete track.groupId;
    }
    for (const { clip, place, stages, scene } of changes) {
      delete clip.sceneId;
      delete clip.sceneOverflow;
      Object.assign(clip, scene);
      if (place) changeStage(copy, clip, place, stages);
      if (target) clip.groupId = target.id;
      else leaveGroups(copy, clip);
    }
    const [problem] = groupProblems(copy);
    if (problem) throw new Error(problem);
    return members.map(({ id }) => id);
  });
}

/** A copy of a clip, with all its effects in its own list, that is seen on another stage where the clip is. */
export function copyOnStage(project: Project, clip: Layer, group: Layer | undefined): Layer {
  const stages = [canvasMatrix(project, groupParent(project, clip)), canvasMatrix(project, group)] as const;
  // Without the clip's id the effects on its lanes stay as they are.
  const copy = clone({ ...clip, id: '', effects: [...(effectsForLayer(clip, project.tracks) ?? [])] });
  const place = reparentPlacement(copy, ...stages, project);
  if (place) changeStage(project, copy, place, stages);
  return copy;
}

function changeStage(
  project: Project,
  clip: Layer,
  place: Pick<Layer, 'placement' | 'corners'>,
  stages: readonly [from: Matrix, to: Matrix],
): void {
  delete clip.corners;
  Object.assign(clip, place);
  carryLooks(project, clip, ...stages);
}

/** Lets moves, blurs, shadows and lights of a clip that changes from one stage to another look as they did. */
function carryLooks(project: Project, clip: Layer, from: Matrix, to: Matrix): void {
  const map = multiply(inverseAffine(to)!, from);
  const canvas = canvasConfig(project);
  const change: StageChange = { map, stages: [canvas, canvas], owner: clip.id, notes: [] };
  const ranges = clipRanges(project, [clip]);
  if (isAlwaysHeading(project, clip, ranges)) {
    // Its own rotation is added to where its moves lead, which is another direction on the new stage.
    const turned = (Math.atan2(map[1], map[0]) * 180) / Math.PI;
    clip.placement.rotation = ((clip.placement.rotation ?? 0) - turned) % 360;
  }
  const effects = [...ranges, ...(clip.trimmedEffects ?? [])].map(({ effect }) => effect);
  // Documents that agents write may leave out the first.
  for (const effect of [clip.effect, focusEffect(clip), ...effects].filter(isRecord) as Effect[]) {
    carryEffect(effect, change);
  }
  carryShadow(clip.shadow, change);
  carryShape(clip, change);
}

/** Whether a clip is turned into the direction of its moves for as long as it is shown. */
function isAlwaysHeading(project: Project, clip: Layer, ranges: readonly EffectSegment[]): boolean {
  const { durationInFrames, fps } = project;
  const first = nearestFrame(clipStart(clip), fps);
  const moves = ranges.filter(({ effect, enabled }) => effect.preset === 'move' && enabled !== false);
  const goOn = moves.every(({ effect }) => effect.moveOrient && effect.moveHold !== false);
  return goOn && moveStateAt(moves, first, durationInFrames, fps).angle !== undefined;
}

/** The place in a scene that a clip takes to another level. */
export function sceneAfterMove(
  project: Project,
  clip: Layer,
  target: Layer | undefined,
): Pick<Layer, 'sceneId' | 'sceneOverflow'> {
  const owner = sceneOwner(project, clip);
  const next = sceneOwner(project, target);
  if (owner && next && owner.sceneId !== next.sceneId) {
    throw new Error('Cannot move members between different scenes');
  }
  const overflow = sceneOverflow(project, clip);
  if (!owner) return next ? { sceneOverflow: overflow } : {};
  const scene = project.scenes.find(({ id }) => id === owner.sceneId);
  // A clip that already reaches out of its scene, be it unseen in its group, must stay allowed to.
  const isOut = scene !== undefined && reachesOut(project, clipSpan(clip, projectSeconds(project)), scene);
  if (next) return { sceneOverflow: overflow || isOut };
  return { sceneId: owner.sceneId, sceneOverflow: owner.sceneOverflow === true || isOut };
}

/** The tracks of the clips; where a track holds others too, the clips move onto a copy of it. */
function tracksOfTheirOwn(project: Project, members: readonly Layer[], uid: () => string): Track[] {
  const tracks = project.tracks!;
  const moving = new Set(members);
  const movingIds = new Set(members.map(({ id }) => id));
  return [...new Set(members.map(clipTrackId))].map((trackId) => {
    const track = tracks.find(({ id }) => id === trackId)!;
    if (project.layers.every((clip) => clipTrackId(clip) !== trackId || moving.has(clip))) return track;
    const copy = splitTrack(track, `track-${uid()}`, () => `fxtrack-${uid()}`, movingIds);
    tracks.push(copy);
    for (const clip of members) if (clip.trackId === trackId) clip.trackId = copy.id;
    return copy;
  });
}

/** Takes a clip to the top level, where nothing starts before 0. */
function leaveGroups(project: Project, clip: Layer): void {
  delete clip.groupId;
  if (!clip.timing) return;
  const { start, end } = clipSpan(clip, projectSeconds(project));
  if (start < 0) {
    if (end <= SAME_TIME) throw new Error('This clip is entirely before the main timeline');
    if (clip.video) {
      const { loop, freeze } = clip.video;
      if (loop !== false && freeze === undefined)
        throw new Error('Turn off looping before moving preroll out');
      const { video } = trimVideoClip(clip, 'start', 0, project.fps);
      // The source ended before the timeline begins.
      if (video!.start >= video!.end) throw new Error('This clip is entirely before the main timeline');
      clip.video = video;
    }
    if (isGroup(clip)) {
      // Cut off, not moved: its members stay where they are.
      clip.groupSpeed ??= 1;
      clip.groupOrigin ??= start;
      clip.groupTrimmed = true;
    }
  }
  clip.timing = timeRange(Math.max(0, start), clip.timing.end);
  if (start < 0) dealEffects(project, clip, partsInPlace(project, clip));
}

/**
 * Members of a muted or hidden group stay silent or unseen when they are on their own, by the switches that people have for
 * them: a clip's sound, and the eye of a track.
 */
function switchOffMembers(project: Project, group: Layer, members: readonly Layer[]): void {
  if (group.audioMuted) {
    for (const clip of members) {
      if (isGroup(clip)) clip.audioMuted = true;
      else if (clip.video) clip.video = { ...clip.video, muted: true };
    }
  }
  const isTrackHidden = trackById(project.tracks, clipTrackId(group))?.visible === false;
  if (group.visible !== false && !isTrackHidden) return;
  // A hidden group is still heard, a hidden track isn't.
  splitSounds(project, members);
  const pictures = new Set(members.filter(({ src }) => !isAudioSource(src)).map(clipTrackId));
  for (const track of project.tracks!) if (pictures.has(track.id)) track.visible = false;
}

/** Tracks of a group that lie in front of its own, as those of a cut one's second half do, would cover what covers the group. */
function bringBehind(project: Project, owned: readonly Track[], groupTrack: string): void {
  const tracks = project.tracks!;
  const place = tracks.findIndex(({ id }) => id === groupTrack);
  const isInFront = (track: Track, index: number) => index > place && owned.includes(track);
  const inFront = tracks.filter(isInFront);
  project.tracks = tracks.filter((track, index) => !isInFront(track, index)).toSpliced(place, 0, ...inFront);
}

/** Moves what a group holds up one level and removes the group. Returns the ids of its direct members. */
export function dissolveGroup(project: Project, id: string): string[] {
  if (!project.layers.some((layer) => isGroup(layer) && layer.id === id)) return [];
  return transact(project, (copy) => {
    completeTracks(copy);
    const dissolved = copy.layers.find((layer) => isGroup(layer) && layer.id === id)!;
    const membersOf = () => copy.layers.filter((clip) => clip.groupId === id);
    if (dissolved.groupTrimmed) dropCutAway(copy, membersOf(), clipSpan(dissolved, projectSeconds(copy)));
    switchOffMembers(copy, dissolved, membersOf());
    const children = membersOf().map((clip) => clip.id);
    const parent = groupParent(copy, dissolved);
    const owned = copy.tracks!.filter((track) => trackParentId(copy, track) === id);
    bringBehind(copy, owned, clipTrackId(dissolved));
    const ids = owned.map((track) => track.id);
    moveGroupMembers(copy, ids, parent?.id ?? null, { wholeTracks: true });

    const group = copy.layers.find((layer) => isGroup(layer) && layer.id === id)!;
    copy.layers = copy.layers.filter((layer) => layer !== group);
    const trackInUse = copy.layers.some((clip) => clipTrackId(clip) === group.trackId);
    copy.tracks = copy.tracks!.filter((track) => trackInUse || track.id !== group.trackId);
    for (const lane of copy.tracks.flatMap((track) => track.effectTracks ?? [])) {
      lane.effects = lane.effects.filter((range) => range.clipId !== id);
    }
    return children;
  });
}
