/** How a shape's border is stroked: its dashes, and the settings and vector form of an open line with arrowheads. */

import { t } from '../../language/i18n.ts';
import type { Arrow, Point, ShapeRecord } from '../../records/graphics.ts';
import type { Rect, Size } from '../../records/project.ts';
import { type ArrowVector, canvasArrowBounds, canvasArrowVector, type OpenLines } from './arrows.ts';
import { scaledPaths, shapeRenderGeometry, strokeScale } from './shape-geometry.ts';
import { LARGEST_SHAPE, normalizeShape } from './shapes.ts';

/** Dash and gap lengths at a layout size, whose stroke is `strokeWidth` wide; empty for a solid stroke. */
export function dashPattern(shape: ShapeRecord, layout: Size, strokeWidth: number): number[] {
  switch (shape.strokeStyle) {
    case 'dash':
      return [4 * strokeWidth, 2 * strokeWidth];
    case 'dot':
      // A dash of almost no length with round caps is a dot. Without any caps nothing would be left of it.
      return isOpenPath(shape) && shape.strokeCap === 'butt'
        ? [strokeWidth, 2 * strokeWidth]
        : [0.01, 3 * strokeWidth];
    case 'custom': {
      const scale = strokeScale(shape, layout);
      return (shape.strokeDashArray ?? []).map((length) => length * scale);
    }
    default:
      return [];
  }
}

function isArrow(arrow: Arrow | undefined): boolean {
  return arrow !== undefined && arrow !== 'none';
}

/** An arrow shape: a line with a head on at least one end. */
export function hasArrow(shape: Pick<ShapeRecord, 'startArrow' | 'endArrow'>): boolean {
  return isArrow(shape.startArrow) || isArrow(shape.endArrow);
}

export function hasRelief({ surface }: Pick<ShapeRecord, 'surface'>): boolean {
  return surface !== undefined && (surface.bevelSize !== 0 || surface.innerShadow !== null);
}

export function hasVisibleStroke(shape: ShapeRecord): boolean {
  return shape.strokeEnabled && shape.strokeWidth > 0 && shape.strokeOpacity > 0;
}

/** An open path's lines at a layout size. */
export function openLines(shape: ShapeRecord, layout: Size): OpenLines {
  const geometry = shapeRenderGeometry(shape, layout.width, layout.height);
  return {
    paths: scaledPaths(shape, layout),
    strokeWidth: shape.strokeEnabled ? geometry.strokeWidth : 0,
    strokeCap: shape.strokeCap ?? 'round',
    strokeJoin: shape.strokeJoin ?? 'round',
    miterLimit: shape.strokeMiterLimit ?? 4,
    startArrow: shape.startArrow ?? 'none',
    endArrow: shape.endArrow ?? 'none',
  };
}

/** What an open path covers at a layout size, from the corner of its box: the box, the stroke and its heads. */
export function openLineBounds(shape: ShapeRecord, layout: Size): Rect {
  const { width, height } = layout;
  if (!hasVisibleStroke(shape)) return { x: 0, y: 0, width, height };
  return canvasArrowBounds({ ...openLines(shape, layout), width, height });
}

/** An open line in a box that holds its whole stroke, and where that box's corner is in the old one. */
export function withStrokeRoom(shape: ShapeRecord): { shape: ShapeRecord; corner: Point } {
  const { x, y, width, height } = openLineBounds(shape, shape);
  const roomy = {
    ...shape,
    width: Math.min(LARGEST_SHAPE, width),
    height: Math.min(LARGEST_SHAPE, height),
    paths: shape.paths?.map((line) => line.map(([px, py]) => [px - x, py - y])),
  };
  return { shape: normalizeShape(roomy), corner: { x, y } };
}

export function isOpenPath(shape: Pick<ShapeRecord, 'type' | 'closed'>): boolean {
  return shape.type === 'path' && shape.closed === false;
}

/** An open line with its heads as SVG path data, at the shape's own size. */
export function vectorArrowShape(value: unknown): ArrowVector & { bounds: Rect } {
  const shape = normalizeShape(value);
  if (!isOpenPath(shape) || !hasVisibleStroke(shape) || hasRelief(shape)) {
    throw new Error(t('도형 설정 오류'));
  }
  return { bounds: openLineBounds(shape, shape), ...canvasArrowVector(openLines(shape, shape)) };
}
