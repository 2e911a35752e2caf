/**
 * Where one clip is drawn in any frame, as the compositor would draw it there. Clips that have no say in its place are
 * left out of the scene, so that a guide costs the same among hundreds of them.
 */

import { applyMatrix, type Matrix } from '#core/base/matrix.ts';
import { clipTrackId } from '#core/clips/clips.ts';
import { layerBounds, selectionBounds } from '#core/clips/placement.ts';
import { timeRange } from '#core/clips/time-span.ts';
import { groupAncestors, groupParent } from '#core/document/group-model.ts';
import { wholeRange } from '#core/effects/motion/moment.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import { findNode } from '#core/frame/scene-tree.ts';
import type { EffectSegment, Point } from '#core/records/effects.ts';
import type { Layer, Project, Size } from '#core/records/project.ts';

/** What stands in the place of an effect range; nothing takes it away. */
export type RangeEdit = (range: EffectSegment) => EffectSegment | null;

/**
 * A project with only some of its clips and their tracks. Past copies of clips are left out too, and motions of which a cut
 * has left a part are whole.
 */
export function partOf(
  project: Project,
  clips: readonly Layer[],
  edit: RangeEdit = (range) => range,
): Project {
  const edited = (ranges: readonly EffectSegment[]) =>
    ranges.flatMap((range) => (range.effect.preset === 'trail' ? [] : (edit(wholeRange(range)) ?? [])));
  const trackIds = new Set(clips.map(clipTrackId));
  return {
    ...project,
    layers: clips.map((clip) => (clip.effects ? { ...clip, effects: edited(clip.effects) } : clip)),
    tracks: project.tracks
      ?.filter(({ id }) => trackIds.has(id))
      .map((track) => ({
        ...track,
        ...(track.effectTracks && {
          effectTracks: track.effectTracks.map((lane) => ({ ...lane, effects: edited(lane.effects) })),
        }),
      })),
  };
}

/** The clip with those that decide where it is drawn: the groups around it, and what transitions join to any of them. */
export function placingClips(project: Project, clip: Layer): Layer[] {
  const line = [clip, ...groupAncestors(project, clip)];
  const isJoined = (other: Layer) =>
    line.some(({ id, transitionIn }) => transitionIn?.from === other.id || other.transitionIn?.from === id);
  return project.layers.filter((other) => line.includes(other) || isJoined(other));
}

/** A clip's box in a frame, before turning and stretching, and the way from it to the stage that the clip stands on. */
export interface DrawnBox extends Size {
  matrix: Matrix;
}

export function drawnBox(
  project: Project,
  clip: Layer,
  frame: number,
  edit?: RangeEdit,
): DrawnBox | undefined {
  const clips = placingClips(project, clip).map((other) =>
    other === clip ? lasting(clip, frame, project.fps) : other,
  );
  const scene = sceneFrame(partOf(project, clips, edit), frame, groupParent(project, clip)?.id);
  return findNode(scene, clip.id);
}

/**
 * A range may reach beyond its clip, and the motion of one that was cut before the project: there the clip is measured as if it were
 * still on screen.
 */
function lasting({ video: _, ...clip }: Layer, frame: number, fps: number): Layer {
  const { start = 0, end = null } = clip.timing ?? {};
  const last = end === null ? null : Math.max(end, (frame + 1) / fps);
  return { ...clip, timing: timeRange(Math.min(start, frame / fps), last) };
}

/** The point of a box that lies at a share of its width and height from its centre. */
export function pointOf({ matrix, width, height }: DrawnBox, { x, y }: Point): Point {
  return applyMatrix(matrix, (x + 0.5) * width, (y + 0.5) * height);
}

/** The corners of the clip's visible part, from its top left one clockwise as the picture lies. */
export function outlineOf(project: Project, clip: Layer, { matrix }: DrawnBox): Point[] {
  const whole = layerBounds(clip, clip.placement, project);
  const { left, right, top, bottom } = selectionBounds(clip, clip.placement, project);
  const corner = (x: number, y: number) => applyMatrix(matrix, x - whole.left, y - whole.top);
  return [corner(left, top), corner(right, top), corner(right, bottom), corner(left, bottom)];
}

export function centreOf(points: readonly Point[]): Point {
  const mean = (axis: 'x' | 'y') => points.reduce((sum, point) => sum + point[axis], 0) / points.length;
  return { x: mean('x'), y: mean('y') };
}

export function distance(a: Point, b: Point): number {
  return Math.hypot(a.x - b.x, a.y - b.y);
}
