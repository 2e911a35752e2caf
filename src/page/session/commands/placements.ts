/** Placing the picked clips together: aligned to the canvas, turned and mirrored as one piece. */

import { type Box, normalizePlacement, withinReach } from '#core/clips/placement.ts';
import {
  flipGroup,
  groupBounds,
  moveGroup,
  type Placements,
  rotateGroup,
} from '#core/clips/selection-geometry.ts';
import { textPlacement } from '#core/graphics/text/text-placement.ts';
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

/** Puts a clip into the middle at its own size, which for a text in a box is that of its letters. A group shows all of its stage. */
export function resetPlacement(clip: Layer): void {
  delete clip.frame;
  const { dimensions, text } = clip;
  clip.placement = text?.box
    ? { ...textPlacement(dimensions, session.state), keepAspect: false }
    : { x: 0, y: 0, scale: 1 };
}

/**
 * The placement of a clip that is changed, so that what the change leaves in place is also seen there. A zoom carries a clip by
 * shares of its box, turned and mirrored with it, and enlarges each way that its middle is moved.
 */
export function changedInPlace(clip: Layer, changed: Layer): Placement {
  const { placement } = changed;
  const [seen, after] = [effPlacement(clip), effPlacement(changed)];
  const zoom = seen.scale / clip.placement.scale;
  const along = (axis: 'x' | 'y') =>
    placement[axis] + seen[axis] + zoom * (placement[axis] - clip.placement[axis]) - after[axis];
  return { ...placement, ...withinReach({ x: along('x'), y: along('y') }, session.state) };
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

/**
 * Lines the picked clips, or the selected one, up with the canvas. They keep their places among themselves. Inside a group that
 * is the group's own area, beyond which they would be cut off.
 */
export function alignClips(mode: AlignMode): void {
  const ids = selectedClipIds().filter((id) => clipById(id));
  if (!ids.length) return;
  const { x, y } = alignOffset(seenBounds(ids), mode, session.state);
  placeAsSeen(moveGroup(seenPlacements(ids), x, y, session.state));
  session.guides = [];
  recordEdit();
}
