/** The stages that clips stand on: the canvas, and the inside of each group. */
import { listsBy } from '#core/base/lists-by.ts';
import { applyMatrix, identity, inverseAffine, type Matrix } from '#core/base/matrix.ts';
import { type Box, layerBounds, selectionBounds } from '#core/clips/placement.ts';
import { withProjectIndex } from '#core/clips/project-index.ts';
import { groupParent } from '#core/document/group-model.ts';
import { wayOnCanvas } from '#core/effects/motion/effect-geometry.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import { childSceneMatrix, sceneLayerAt } from '#core/frame/scene-tree.ts';
import type { FrameScene } from '#core/frame/types.ts';
import type { Point } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { shownFrame } from '../clock.ts';
import { clipById } from '../selection-sets.ts';
import { session } from '../session.ts';

/** Some of the clips that are changed together. */
export interface StagedClips {
  ids: string[];
  /** The group inside which they stand. */
  group: Layer | undefined;
  /** From their stage to the one that all of them share. */
  matrix: Matrix;
  /** The place of a shared point on their own stage. */
  own(point: Point): Point;
}

/** From the stage inside a group to the canvas. */
export function stageMatrix(
  group: Layer,
  scene: FrameScene = sceneFrame(session.state, shownFrame()),
): Matrix {
  const node = sceneLayerAt(scene, group.id);
  return node?.children ? childSceneMatrix(node) : identity();
}

/**
 * Sorts clips by their stages. Those of one group share that group's: nothing leads out of it. Those of different groups share the
 * canvas.
 */
export function byStage(ids: readonly string[], scene?: FrameScene | null): StagedClips[] {
  const { state } = session;
  const groups = withProjectIndex(() => listsBy(ids, (id) => groupParent(state, clipById(id)!)));
  const shown = groups.size > 1 ? (scene ?? sceneFrame(state, shownFrame())) : null;
  return Array.from(groups, ([group, members]) => {
    const matrix = shown && group ? stageMatrix(group, shown) : identity();
    const back = inverseAffine(matrix) ?? identity();
    return { ids: members, group, matrix, own: ({ x, y }) => applyMatrix(back, x, y) };
  });
}

/** The box around clips of several stages, each given as it is seen, on the one that they share. */
export function boundsAcross(stages: readonly StagedClips[], seen: (id: string) => Layer): Box {
  const corners = stages.flatMap(({ ids, matrix }) =>
    ids.flatMap((id) => visibleCorners(seen(id)).map(({ x, y }) => applyMatrix(matrix, x, y))),
  );
  const [xs, ys] = [corners.map(({ x }) => x), corners.map(({ y }) => y)];
  const [left, right, top, bottom] = [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)];
  return {
    ...{ left, right, top, bottom, width: right - left, height: bottom - top },
    ...{ cx: (left + right) / 2, cy: (top + bottom) / 2 },
  };
}

function visibleCorners(clip: Layer): Point[] {
  const { placement } = clip;
  const { cx, cy } = layerBounds(clip, placement, session.state);
  const { left, right, top, bottom } = selectionBounds(clip, placement, session.state);
  return [left, right].flatMap((x) =>
    [top, bottom].map((y) => {
      const way = wayOnCanvas(placement, x - cx, y - cy);
      return { x: cx + way.x, y: cy + way.y };
    }),
  );
}
