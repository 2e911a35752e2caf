/** Placing the picked clips together: aligned to the canvas, turned and mirrored as one piece. */

import { applyMatrix, identity, inverseAffine, type Matrix } from '#core/base/matrix.ts';
import { type Box, normalizePlacement, withinReach } from '#core/clips/placement.ts';
import {
  flipGroup,
  groupBounds,
  moveGroup,
  type Placements,
  rotateGroup,
} from '#core/clips/selection-geometry.ts';
import type { Point } from '#core/records/effects.ts';
import type { Layer, Placement, Size } from '#core/records/project.ts';
import type { AlignMode } from '../editor-handles.ts';
import { basePlacement, effPlacement } from '../live-clips.ts';
import { clipById, selectionSet } from '../selection-sets.ts';
import { session } from '../session.ts';
import { recordEdit, selectedClipIds } from './commands.ts';

/** Stores a placement. One beyond the reach is stored at its edge; other values out of range throw. */
export function setPlacement(clip: Layer, placement: Placement): void {
  const { state } = session;
  clip.placement = normalizePlacement({ ...placement, ...withinReach(placement, state) }, state);
}

/** The clips' placements as they are seen, but scaled as stored: a zoom must not eat up the scale's limits. */
export function seenPlacements(ids: readonly string[]): Map<string, Placement> {
  return new Map(
    ids.map((id) => {
      const clip = clipById(id)!;
      return [id, { ...effPlacement(clip), scale: clip.placement.scale }];
    }),
  );
}

/** Stores what was made of `seenPlacements`. */
export function placeAsSeen(placements: Placements): void {
  for (const [id, placement] of placements) {
    const clip = clipById(id);
    if (!clip) continue;
    const zoom = effPlacement(clip).scale / clip.placement.scale;
    clip.placement = basePlacement(clip, { ...placement, scale: placement.scale * zoom });
  }
}

/** The canvas box around some clips, of which there must be one, as they are seen. */
export function seenBounds(ids: readonly string[]): Box {
  const clips = ids.map((id) => {
    const clip = clipById(id)!;
    return { ...clip, placement: effPlacement(clip) };
  });
  return groupBounds(clips, session.state);
}

/** Turns the picked clips about their common middle, clockwise on the screen. */
export function turnPicked(degrees: number): void {
  changePicked((placements, middle) => rotateGroup(placements, degrees, middle, session.state));
}

export function mirrorPicked(axis: 'x' | 'y'): void {
  changePicked((placements, middle) => flipGroup(placements, axis, middle, session.state));
}

function changePicked(change: (placements: Placements, middle: Point) => Placements): void {
  const ids = selectionSet();
  if (!ids.length) return;
  const { cx, cy } = seenBounds(ids);
  placeAsSeen(change(seenPlacements(ids), { x: cx, y: cy }));
  // Each has its own new place already: that of the primary clip must not reach the others.
  session.bulkEdit = null;
  recordEdit();
}

type Edges = Pick<Box, 'left' | 'right' | 'top' | 'bottom'>;

function boxThrough(matrix: Matrix, { left, right, top, bottom }: Edges): Edges {
  const corners = [left, right].flatMap((x) => [top, bottom].map((y) => applyMatrix(matrix, x, y)));
  const [xs, ys] = [corners.map(({ x }) => x), corners.map(({ y }) => y)];
  return { left: Math.min(...xs), right: Math.max(...xs), top: Math.min(...ys), bottom: Math.max(...ys) };
}

/** How far a box moves on the stage that it stands on to line up with the canvas, to which `toCanvas` leads from there. */
export function alignOffset(box: Edges, mode: AlignMode, canvas: Size, toCanvas: Matrix = identity()): Point {
  const { left, right, top, bottom } = boxThrough(toCanvas, box);
  const offset = { x: 0, y: 0 };
  if (mode === 'left') offset.x = -left;
  if (mode === 'right') offset.x = canvas.width - right;
  if (mode === 'centerX' || mode === 'center') offset.x = (canvas.width - left - right) / 2;
  if (mode === 'top') offset.y = -top;
  if (mode === 'bottom') offset.y = canvas.height - bottom;
  if (mode === 'centerY' || mode === 'center') offset.y = (canvas.height - top - bottom) / 2;
  const [a, b, c, d] = toCanvas;
  const toStage = inverseAffine([a, b, c, d, 0, 0]);
  return toStage ? applyMatrix(toStage, offset.x, offset.y) : { x: 0, y: 0 };
}

/** Lines the picked clips, or the selected one, up with the canvas. They keep their places among themselves. */
export function alignClips(mode: AlignMode, toCanvas?: Matrix): void {
  const ids = selectedClipIds().filter((id) => clipById(id));
  if (!ids.length) return;
  const { x, y } = alignOffset(seenBounds(ids), mode, session.state, toCanvas);
  placeAsSeen(moveGroup(seenPlacements(ids), x, y, session.state));
  session.guides = [];
  recordEdit();
}
