/**
 * The ways between the canvas and what lies on it, taken from the scene that the compositor draws: with every effect, and
 * through all groups around a clip.
 */

import { applyMatrix, inverseAffine, type Matrix } from '#core/base/matrix.ts';
import { sceneLayerAt } from '#core/frame/scene-tree.ts';
import type { FrameScene } from '#core/frame/types.ts';
import type { Point } from '#core/records/effects.ts';
import type { Rect, Size } from '#core/records/project.ts';
import { shownScene } from './preview.ts';

export interface Space {
  toCanvas(point: Point): Point;
  /** Where the space is flattened to a line, nothing but its origin can be told. */
  fromCanvas(point: Point): Point;
  /** The same for a distance, which has no origin. */
  deltaFromCanvas(delta: Point): Point;
}

export interface ClipSpace {
  /** The stage that the clip stands on, in pixels from its top left corner: the canvas, or the inside of a group. */
  readonly stage: Space;
  /** The clip's box as it is drawn, in its own pixels before turning and stretching. */
  readonly box: Space & Size;
  /** Where the clip's picture lies on the canvas: its corners, clockwise from the top left one. */
  readonly corners: readonly [Point, Point, Point, Point];
  /** The place of a canvas point on the picture, in shares of its width and height. */
  toPicture(point: Point): Point;
}

/** Null for a clip that isn't drawn in the frame. */
export function clipSpace(clipId: string, scene: FrameScene = shownScene()): ClipSpace | null {
  const node = sceneLayerAt(scene, clipId);
  if (!node) return null;
  const { width, height, matrix, parentMatrix, content } = node;
  const box = { ...spaceOf(matrix), width, height };
  return {
    stage: spaceOf(parentMatrix),
    box,
    corners: cornersOf(content).map(box.toCanvas) as [Point, Point, Point, Point],
    toPicture(point) {
      const { x, y } = box.fromCanvas(point);
      return { x: (x - content.x) / content.width, y: (y - content.y) / content.height };
    },
  };
}

function cornersOf({ x, y, width, height }: Rect): Point[] {
  const [right, bottom] = [x + width, y + height];
  return [
    { x, y },
    { x: right, y },
    { x: right, y: bottom },
    { x, y: bottom },
  ];
}

export function spaceOf(matrix: Matrix): Space {
  const back = inverseAffine(matrix) ?? [0, 0, 0, 0, 0, 0];
  const [a, b, c, d] = back;
  return {
    toCanvas: ({ x, y }) => applyMatrix(matrix, x, y),
    fromCanvas: ({ x, y }) => applyMatrix(back, x, y),
    deltaFromCanvas: ({ x, y }) => applyMatrix([a, b, c, d, 0, 0], x, y),
  };
}
