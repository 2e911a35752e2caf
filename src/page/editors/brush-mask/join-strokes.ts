/** Makes one stroke of two that look the same as one: the way between them lies where the brush has been already. */
import { MAX_STROKE_POINTS } from '#core/effects/looks/mask.ts';
import type { BrushStroke, PicturePoint } from '#core/records/effects.ts';
import type { Size } from '#core/records/project.ts';
import { drawCanvasBrushMask } from '../../draw/brush-mask.ts';
import { blankCanvas, contextOf } from '../../draw/canvas.ts';

/** Alpha values from which a pixel counts as painted. */
const PAINTED = 250;

/** The strokes with one fewer; null where each has to stay by itself. `picture` is the size at which they are looked at. */
export function joinedStrokes(strokes: readonly BrushStroke[], picture: Size): BrushStroke[] | null {
  for (const run of likeRuns(strokes)) {
    const isPainted = paintedWays(run, picture);
    for (const [place, first] of run.entries()) {
      for (const second of run.slice(place + 1)) {
        const joined = joinedPair(first, second, isPainted);
        if (joined) return strokes.flatMap((one) => (one === first ? joined : one === second ? [] : one));
      }
    }
  }
  return null;
}

/** Strokes in a row whose order doesn't matter: all hide, or all show, and none only a little. */
function likeRuns(strokes: readonly BrushStroke[]): BrushStroke[][] {
  const runs: BrushStroke[][] = [[]];
  for (const stroke of strokes) {
    const run = runs.at(-1)!;
    if (stroke.opacity !== undefined) runs.push([]);
    else if (!run.length || run[0]!.mode === stroke.mode) run.push(stroke);
    else runs.push([stroke]);
  }
  return runs.filter(({ length }) => length > 1);
}

/** Whether a brush of a size would change nothing on a straight way. */
type IsPainted = (from: PicturePoint, to: PicturePoint, size: number) => boolean;

function joinedPair(first: BrushStroke, second: BrushStroke, isPainted: IsPainted): BrushStroke | null {
  const { size, points } = first;
  if (second.size !== size || points.length + second.points.length > MAX_STROKE_POINTS) return null;
  for (const before of [points, points.toReversed()]) {
    for (const after of [second.points, second.points.toReversed()]) {
      if (isPainted(before.at(-1)!, after[0]!, size)) return { ...first, points: [...before, ...after] };
    }
  }
  return null;
}

function paintedWays(run: readonly BrushStroke[], { width, height }: Size): IsPainted {
  const strokes = run.map((stroke) => ({ ...stroke, mode: 'paint' as const }));
  const canvas = drawCanvasBrushMask(blankCanvas(width, height), { base: 'empty', strokes });
  const { data } = contextOf(canvas).getImageData(0, 0, width, height);
  const isInk = (x: number, y: number) => {
    const [column, row] = [Math.floor(x), Math.floor(y)];
    const isSeen = column >= 0 && row >= 0 && column < width && row < height;
    return !isSeen || data[4 * (row * width + column) + 3]! >= PAINTED;
  };
  return ([u, v], [toU, toV], size) => {
    const [x, y, across, down] = [u * width, v * height, (toU - u) * width, (toV - v) * height];
    const length = Math.hypot(across, down) || 1;
    // The soft pixels at its edge count as painted where they are the edge of something painted.
    const reach = (size * Math.min(width, height)) / 2 - 1;
    for (let beside = 0; beside <= reach; beside++) {
      for (let along = 0; along <= length; along++) {
        const [onX, onY] = [x + (across * along) / length, y + (down * along) / length];
        const [sideX, sideY] = [(-down * beside) / length, (across * beside) / length];
        if (!isInk(onX + sideX, onY + sideY) || !isInk(onX - sideX, onY - sideY)) return false;
      }
    }
    return true;
  };
}
