/** Where a clip's box really is once its zooms and moves apply, so that guides agree with the picture. */
import { axisScales, type Box, layerBounds, selectionBounds, turn } from '../../clips/placement.ts';
import type { MoveState, Point, ZoomState } from '../../records/effects.ts';
import type { Layer, Placement, Project } from '../../records/project.ts';
import { effectsForLayer } from '../time-range.ts';
import { moveStateAt, zoomStateAt } from './motion.ts';

type CanvasPoint = [x: number, y: number];

export interface EffectBox {
  /** Canvas points: top left, top right, bottom right, bottom left of the box. */
  corners: [CanvasPoint, CanvasPoint, CanvasPoint, CanvasPoint];
  scale: number;
  zoom: ZoomState;
  move: MoveState;
  /** The zoom's offset in canvas pixels. */
  shift: Point;
  center: Point;
  /** The box before zooms and moves. */
  bounds: Box;
}

/** A way inside a clip's box as it goes on the canvas, where the clip may be turned, stretched and mirrored. */
export function wayOnCanvas(placement: Placement, x: number, y: number): Point {
  const { cos, sin } = turn(placement);
  const [sx, sy] = axisScales(placement);
  return { x: cos * sx * x - sin * sy * y, y: sin * sx * x + cos * sy * y };
}

/** With `selection`, the box of a clip's visible part in place of its whole picture. */
export function effectBoxAt(
  clip: Layer,
  project: Project,
  frame: number,
  { selection = false }: { selection?: boolean } = {},
): EffectBox {
  const effects = effectsForLayer(clip, project.tracks) ?? [];
  const { durationInFrames, fps } = project;
  const zoom = zoomStateAt(effects, frame, durationInFrames, fps);
  const move = moveStateAt(effects, frame, durationInFrames, fps);
  const whole = layerBounds(clip, clip.placement, project);
  const bounds = selection ? selectionBounds(clip, clip.placement, project) : whole;
  const placed = (x: number, y: number) => wayOnCanvas(clip.placement, x, y);
  const corner = (x: number, y: number): CanvasPoint => {
    const offset = placed(
      zoom.x * whole.width + zoom.scale * (x - whole.cx),
      zoom.y * whole.height + zoom.scale * (y - whole.cy),
    );
    return [whole.cx + move.x + offset.x, whole.cy + move.y + offset.y];
  };
  const { left, top, right, bottom } = bounds;
  const corners: EffectBox['corners'] = [
    corner(left, top),
    corner(right, top),
    corner(right, bottom),
    corner(left, bottom),
  ];
  return {
    corners,
    scale: zoom.scale,
    zoom,
    move,
    shift: placed(zoom.x * whole.width, zoom.y * whole.height),
    center: {
      x: corners.reduce((sum, [x]) => sum + x, 0) / 4,
      y: corners.reduce((sum, [, y]) => sum + y, 0) / 4,
    },
    bounds,
  };
}

/** The CSS transform that keeps an editor's handle upright and unscaled inside an element of this matrix. */
export function fixedHandleTransform([a, b, c, d]: readonly [
  number,
  number,
  number,
  number,
  ...number[],
]): string {
  const det = a * d - b * c;
  if (Math.abs(det) < 1e-10) return '';
  return `matrix(${[d / det, -b / det, -c / det, a / det, 0, 0].join()})`;
}
