/** Where a clip has to stand so that it is drawn where it was, after it has been put into another group as a document may write it. */
import { canvasConfig } from '../../clips/canvas.ts';
import { groupParent, isGroup } from '../../document/group-model.ts';
import type { Layer, Project } from '../../records/project.ts';
import { completePlacement } from '../reframe.ts';
import { canvasMatrix, reparentPlacement } from './group-levels.ts';

/** With what groups need to lead from their stage to the canvas, and documents may leave out. */
export function withStages(project: Project): Project {
  const { width, height } = canvasConfig(project);
  const layers = project.layers.map((clip) => {
    const placement = completePlacement(clip, { width, height });
    return isGroup(clip) ? { ...clip, placement, dimensions: clip.dimensions ?? { width, height } } : clip;
  });
  return { ...project, width, height, layers };
}

export type KeptPlace = Pick<Layer, 'placement' | 'corners'>;

/**
 * For `placed`, which stands on the stage of `old` in `before`, its place on the stage of `clip` in `after`: null where both
 * stages lie alike, undefined where it can't stand. Both projects come from `withStages`.
 */
export function keptPlace(
  [before, after]: readonly [Project, Project],
  [old, clip]: readonly [Layer, Layer],
  placed: Layer = old,
): KeptPlace | null | undefined {
  try {
    const from = canvasMatrix(before, groupParent(before, old));
    const to = canvasMatrix(after, groupParent(after, clip));
    const placement = completePlacement(placed, after);
    return reparentPlacement({ ...placed, placement }, from, to, after);
  } catch {
    return undefined;
  }
}
