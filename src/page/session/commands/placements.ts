/** Placing the picked clips together: aligned to the canvas, turned and mirrored as one piece. */

import { identity, type Matrix } from '#core/base/matrix.ts';
import { groupFrame } from '#core/clips/group-frame.ts';
import { type Box, normalizePlacement, withinReach } from '#core/clips/placement.ts';
import {
  flipGroup,
  groupBounds,
  moveGroup,
  type Placements,
  rotateGroup,
} from '#core/clips/selection-geometry.ts';
import { groupParent } from '#core/document/group-model.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import type { FrameScene } from '#core/frame/types.ts';
import { textPlacement } from '#core/graphics/text/text-placement.ts';
import type { Point } from '#core/records/effects.ts';
import type { Layer, Placement, Project } from '#core/records/project.ts';
import { shownFrame } from '../clock.ts';
import type { AlignMode } from '../editor-handles.ts';
import { basePlacement, effPlacement } from '../live-clips.ts';
import { clipById, selectionSet } from '../selection-sets.ts';
import { session } from '../session.ts';
import { recordEdit, selectedClipIds } from './commands.ts';
import { keepFraming } from './group-frame.ts';
import { boundsAcross, byStage, stageMatrix } from './stages.ts';

/** Stores a placement. One beyond the reach is stored at its edge; other values out of range throw. */
export function setPlacement(clip: Layer, placement: Placement): void {
  const { state } = session;
  clip.placement = normalizePlacement({ ...placement, ...withinReach(placement, state) }, state);
}

/** Puts a clip into the middle at its own size, which for a text in a box is that of its letters. A group shows all of its stage. */
export function resetPlacement(clip: Layer): void {
  keepFraming(clip)(clip, null);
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

/** The box around some clips, of which there must be one, as they are seen on the stage that they share. */
export function seenBounds(ids: readonly string[], scene?: FrameScene | null): Box {
  const { state } = session;
  const stages = byStage(ids, scene);
  const seen = (id: string) => {
    const clip = clipById(id)!;
    return { ...clip, placement: effPlacement(clip) };
  };
  return stages.length < 2 ? groupBounds(ids.map(seen), state) : boundsAcross(stages, seen);
}

/** Turns the picked clips about their common middle, clockwise on the screen. */
export function turnPicked(degrees: number): void {
  changePicked((placements, middle, { isMirrored }) =>
    rotateGroup(placements, isMirrored ? -degrees : degrees, middle, session.state),
  );
}

export function mirrorPicked(axis: 'x' | 'y'): void {
  changePicked((placements, middle, { turn, isMirrored }) => {
    const flipped = flipGroup(placements, axis, middle, session.state);
    // On a turned stage the canvas's axis is another one.
    return turn ? rotateGroup(flipped, isMirrored ? 2 * turn : -2 * turn, middle, session.state) : flipped;
  });
}

/** How a clip's stage lies on the canvas. */
interface StageTurn {
  /** Degrees. */
  turn: number;
  isMirrored: boolean;
}

function turnOf([a, b, c, d]: Matrix): StageTurn {
  return { turn: (Math.atan2(b, a) * 180) / Math.PI, isMirrored: a * d - b * c < 0 };
}

function changePicked(change: (placements: Placements, middle: Point, stage: StageTurn) => Placements): void {
  const ids = selectionSet();
  if (!ids.length) return;
  const scene = sceneFrame(session.state, shownFrame());
  const { cx, cy } = seenBounds(ids, scene);
  for (const { ids: members, group, own } of byStage(ids, scene)) {
    const turn = turnOf(group ? stageMatrix(group, scene) : identity());
    placeAsSeen(change(seenPlacements(members), own({ x: cx, y: cy }), turn));
  }
  // Each has its own new place already: that of the primary clip must not reach the others.
  session.bulkEdit = null;
  recordEdit();
}

/** The sides of a stage, clockwise. */
const SIDES: readonly AlignMode[] = ['right', 'bottom', 'left', 'top'];

/** What a mode of the canvas means on the stage inside a group, which may be turned and mirrored. */
function modeInside(group: Layer, mode: AlignMode, project: Project): AlignMode {
  const { turn, isMirrored } = turnOf(stageMatrix(group, sceneFrame(project, shownFrame())));
  const quarters = Math.round(turn / 90);
  if (mode === 'centerX' || mode === 'centerY') {
    return (mode === 'centerX') === (quarters % 2 === 0) ? 'centerX' : 'centerY';
  }
  if (mode === 'center') return mode;
  const side = SIDES.indexOf(mode) - quarters;
  return SIDES.at((isMirrored ? -side : side) % 4)!;
}

/**
 * How far the box around some clips moves to line up with the canvas, or with what their group shows of its stage: beyond that
 * they would be cut off.
 */
export function alignOffset(
  box: Pick<Box, 'left' | 'right' | 'top' | 'bottom'>,
  mode: AlignMode,
  clips: readonly Layer[],
  project: Project,
): Point {
  const [parent, ...others] = new Set(clips.map((clip) => groupParent(project, clip)));
  const group = others.length ? undefined : parent;
  const { x, y, width, height } = groupFrame(group ?? {}, project);
  const offset = { x: 0, y: 0 };
  const to = group ? modeInside(group, mode, project) : mode;
  if (to === 'left') offset.x = x - box.left;
  if (to === 'right') offset.x = x + width - box.right;
  if (to === 'centerX' || to === 'center') offset.x = x + (width - box.left - box.right) / 2;
  if (to === 'top') offset.y = y - box.top;
  if (to === 'bottom') offset.y = y + height - box.bottom;
  if (to === 'centerY' || to === 'center') offset.y = y + (height - box.top - box.bottom) / 2;
  return offset;
}

/** Lines the picked clips, or the selected one, up with the canvas or their group. They keep their places among themselves. */
export function alignClips(mode: AlignMode): void {
  const clips = selectedClipIds().flatMap((id) => clipById(id) ?? []);
  if (!clips.length) return;
  const ids = clips.map(({ id }) => id);
  const { x, y } = alignOffset(seenBounds(ids), mode, clips, session.state);
  for (const { ids: members, own } of byStage(ids)) {
    const [from, to] = [own({ x: 0, y: 0 }), own({ x, y })];
    placeAsSeen(moveGroup(seenPlacements(members), to.x - from.x, to.y - from.y, session.state));
  }
  session.guides = [];
  recordEdit();
}
