/** Placing the picked clips together: aligned to the canvas, turned and mirrored as one piece. */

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
import { clipById, followedClip, selectionSet } from '../selection-sets.ts';
import { session } from '../session.ts';
import { recordEdit, selectedClipIds } from './commands.ts';

/** Stores a placement. One beyond the reach is stored at its edge; other values out of range throw. */
export function setPlacement(clip: Layer, placement: Placement): void {
  const { state } = session;
  clip.placement = normalizePlacement({ ...placement, ...withinReach(placement, state) }, state);
}

export function applyGroup(placements: Placements): void {
  for (const [id, placement] of placements) {
    const clip = clipById(id);
    if (clip) setPlacement(clip, placement);
  }
}

function placementsOf(ids: readonly string[]): Map<string, Placement> {
  return new Map(ids.map((id) => [id, { ...clipById(id)!.placement }]));
}

/** The placements of the clips picked together, in the order of picking. */
export function groupPlacements(): Map<string, Placement> {
  return placementsOf(selectionSet());
}

/** The canvas box around the clips picked together, of which there must be some. */
export function selectedGroupBounds(): Box {
  return boundsOf(selectionSet());
}

function boundsOf(ids: readonly string[]): Box {
  const clips = ids.map((id) => {
    const clip = clipById(id)!;
    return { ...clip, placement: (followedClip(clip) ?? clip).placement };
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
  const placements = groupPlacements();
  if (placements.size < 2) return;
  const { cx, cy } = selectedGroupBounds();
  applyGroup(change(placements, { x: cx, y: cy }));
  // Each has its own new place already: that of the primary clip must not reach the others.
  session.bulkEdit = null;
  recordEdit();
}

/** How far a box moves to line up with the canvas. */
export function alignOffset(
  box: Pick<Box, 'left' | 'right' | 'top' | 'bottom'>,
  mode: AlignMode,
  canvas: Size,
): Point {
  const offset = { x: 0, y: 0 };
  if (mode === 'left') offset.x = -box.left;
  if (mode === 'right') offset.x = canvas.width - box.right;
  if (mode === 'centerX' || mode === 'center') offset.x = (canvas.width - box.left - box.right) / 2;
  if (mode === 'top') offset.y = -box.top;
  if (mode === 'bottom') offset.y = canvas.height - box.bottom;
  if (mode === 'centerY' || mode === 'center') offset.y = (canvas.height - box.top - box.bottom) / 2;
  return offset;
}

/** Lines the picked clips, or the selected one, up with the canvas. They keep their places among themselves. */
export function alignClips(mode: AlignMode): void {
  const ids = selectedClipIds().filter((id) => clipById(id));
  if (!ids.length) return;
  const { x, y } = alignOffset(boundsOf(ids), mode, session.state);
  applyGroup(moveGroup(placementsOf(ids), x, y, session.state));
  session.guides = [];
  recordEdit();
}
