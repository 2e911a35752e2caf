/** A painted mask while it is edited, with its own undo and redo. */
import { clamp } from '#core/base/checks.ts';
import { neededPoints } from '#core/base/simplify-line.ts';
import { MAX_BRUSH_POINTS, MAX_BRUSH_STROKES, MAX_STROKE_POINTS } from '#core/effects/looks/mask.ts';
import type { BrushMask, BrushStroke, PicturePoint } from '#core/records/effects.ts';
import type { Size } from '#core/records/project.ts';

const MAX_STEPS = 64;
/** How far a stroke may move from where it was painted, in pixels of the picture that is painted on. */
const UNSEEN = 0.75;

export interface Painting {
  readonly mask: BrushMask;
  readonly canUndo: boolean;
  readonly canRedo: boolean;
  /** False when the mask takes no further stroke. */
  begin(stroke: Omit<BrushStroke, 'points'>, point: PicturePoint): boolean;
  /** Adds a point to the stroke that was begun last. False when it takes no further one. */
  extend(point: PicturePoint): boolean;
  /** Leaves out what nobody sees of the stroke that was begun last. False when it needs all its points. */
  thin(picture: Size): boolean;
  /** Gives up the stroke that was begun last. */
  drop(): void;
  /** Replaces everything by a mask without strokes. */
  reset(base: BrushMask['base']): void;
  undo(): void;
  redo(): void;
}

/** `join` gives the strokes with one fewer that look the same, where there are such. */
export function createPainting(
  initial: BrushMask = { base: 'full', strokes: [] },
  join: (strokes: readonly BrushStroke[]) => BrushStroke[] | null = () => null,
): Painting {
  let mask = initial;
  let undone: BrushMask[] = [];
  let steps: BrushMask[] = [];

  function replace(next: BrushMask): void {
    steps = [...steps, mask].slice(-MAX_STEPS);
    undone = [];
    mask = next;
  }
  const isFull = () => mask.strokes.reduce((sum, { points }) => sum + points.length, 0) >= MAX_BRUSH_POINTS;

  return {
    get mask() {
      return mask;
    },
    get canUndo() {
      return steps.length > 0;
    },
    get canRedo() {
      return undone.length > 0;
    },
    begin(stroke, point) {
      const { strokes } = mask;
      const others = strokes.length < MAX_BRUSH_STROKES ? strokes : join(strokes);
      if (!others || isFull()) return false;
      replace({ ...mask, strokes: [...others, { ...stroke, points: [point] }] });
      return true;
    },
    extend(point) {
      const { points } = mask.strokes.at(-1)!;
      if (points.length >= MAX_STROKE_POINTS || isFull()) return false;
      // Only this mask has the stroke by now.
      points.push(point);
      return true;
    },
    thin({ width, height }) {
      const { points } = mask.strokes.at(-1)!;
      const { length } = points;
      const needed = neededPoints(
        points.map(([u, v]) => [u * width, v * height] as const),
        UNSEEN,
      );
      points.splice(0, length, ...points.filter((_, index) => needed[index]));
      return points.length < length;
    },
    drop() {
      mask = steps.pop()!;
    },
    reset: (base) => replace({ base, strokes: [] }),
    undo() {
      const before = steps.pop();
      if (!before) return;
      undone.push(mask);
      mask = before;
    },
    redo() {
      const after = undone.pop();
      if (!after) return;
      steps.push(mask);
      mask = after;
    },
  };
}

/** A stroke may leave the picture by as much as the picture is large. */
export function inReach([u, v]: PicturePoint): PicturePoint {
  return [clamp(u, -1, 2), clamp(v, -1, 2)];
}
