/** Masks that show only a part of a clip's picture: a shape with a soft edge, or painted strokes. */
import { isNumberIn, isRecord } from '../../base/checks.ts';
import { t } from '../../language/i18n.ts';
import type { BrushMask, BrushStroke, Mask, PicturePoint, PolygonMask } from '../../records/looks.ts';
import type { Rect } from '../../records/project.ts';

export const MASK_SHAPES = ['rectangle', 'ellipse', 'polygon'] as const;
/** In units of the picture's shorter side. */
export const MASK_LIMITS: Readonly<Record<'feather' | 'expand', readonly [min: number, max: number]>> = {
  feather: [0, 0.5],
  expand: [-0.5, 0.5],
};
export const MIN_MASK_POINTS = 3;
export const MAX_MASK_POINTS = 32;
export const MAX_BRUSH_STROKES = 64;
export const MAX_BRUSH_POINTS = 8192;
export const MAX_STROKE_POINTS = 2048;

function fault(): Error {
  return new Error(t('마스크 설정 오류'));
}

function normalizePoints(value: unknown, min: number, max: number): PicturePoint[] {
  if (!Array.isArray(value) || value.length < min || value.length > max) throw fault();
  return value.map((point: unknown) => {
    if (!Array.isArray(point) || point.length !== 2) throw fault();
    const [u, v]: unknown[] = point;
    // Points may lie up to one picture size outside the picture on either side.
    if (!isNumberIn(u, -1, 2) || !isNumberIn(v, -1, 2)) throw fault();
    return [u, v];
  });
}

export function normalizeMask(value: unknown): Mask | undefined {
  if (value === undefined || value === null) return undefined;
  if (!isRecord(value)) throw fault();
  const shape = MASK_SHAPES.find((name) => name === value.shape);
  if (!shape) throw fault();
  const mask = shape === 'polygon' ? polygon(value.points) : box(shape, value);
  for (const key of ['feather', 'expand'] as const) {
    const size = value[key] ?? 0;
    if (!isNumberIn(size, ...MASK_LIMITS[key])) throw fault();
    // A size of 0 is left out, so a mask with its defaults written out is stored like one without
    // them.
    if (size !== 0) mask[key] = size;
  }
  if (value.invert !== undefined && typeof value.invert !== 'boolean') throw fault();
  if (value.invert) mask.invert = true;
  return mask;
}

function polygon(points: unknown): Mask {
  return { shape: 'polygon', points: normalizePoints(points, MIN_MASK_POINTS, MAX_MASK_POINTS) };
}

function box(shape: 'rectangle' | 'ellipse', { x, y, width, height }: Record<string, unknown>): Mask {
  if (!isNumberIn(x, -1, 2) || !isNumberIn(y, -1, 2)) throw fault();
  // The lower bound keeps both halves above 0, as `signedDistance` divides by them for an ellipse.
  if (!isNumberIn(width, 0.001, 3) || !isNumberIn(height, 0.001, 3)) throw fault();
  return { shape, x, y, width, height };
}

export function normalizeBrushMask(value: unknown): BrushMask | undefined {
  if (value === undefined || value === null) return undefined;
  if (!isRecord(value) || (value.base !== 'full' && value.base !== 'empty')) throw fault();
  if (!Array.isArray(value.strokes) || value.strokes.length > MAX_BRUSH_STROKES) throw fault();
  let room = MAX_BRUSH_POINTS;
  const strokes = value.strokes.map((stroke: unknown): BrushStroke => {
    if (!isRecord(stroke) || (stroke.mode !== 'paint' && stroke.mode !== 'erase')) throw fault();
    const { mode, size, opacity = 1 } = stroke;
    if (!isNumberIn(size, 0.001, 1) || !isNumberIn(opacity, 0, 1)) throw fault();
    // Strokes are read in order and draw on the same `room`. Once it is 0, the maximum falls below
    // the minimum of 1 and a further stroke is refused.
    const points = normalizePoints(stroke.points, 1, Math.min(MAX_STROKE_POINTS, room));
    room -= points.length;
    return { mode, size, ...(opacity !== 1 && { opacity }), points };
  });
  return { base: value.base, strokes };
}

/** The box of a mask's shape in fractions of the picture. */
export function maskBounds(mask: Mask): Rect {
  if (mask.shape !== 'polygon') return { x: mask.x, y: mask.y, width: mask.width, height: mask.height };
  const us = mask.points.map(([u]) => u);
  const vs = mask.points.map(([, v]) => v);
  const x = Math.min(...us);
  const y = Math.min(...vs);
  return { x, y, width: Math.max(...us) - x, height: Math.max(...vs) - y };
}

/** The same mask moved and stretched to fill a box. */
export function fitMask<M extends Mask>(mask: M, rect: Rect): M {
  if (mask.shape !== 'polygon') {
    // Feather and expand stay as they are, being measured against the picture and not the box.
    return { ...mask, x: rect.x, y: rect.y, width: rect.width, height: rect.height };
  }
  const from = maskBounds(mask);
  const points = mask.points.map(
    ([u, v]): PicturePoint => [
      stretch(u, from.x, from.width, rect.x, rect.width),
      stretch(v, from.y, from.height, rect.y, rect.height),
    ],
  );
  return { ...mask, points };
}

function stretch(value: number, from: number, size: number, to: number, newSize: number): number {
  // A shape without extent would divide by 0, so it goes to the middle. Otherwise 0.5 in a range
  // from 0 to 1 becomes 0.25 in one from 0 to 0.5.
  return size > 0 ? to + ((value - from) / size) * newSize : to + newSize / 2;
}

/** A polygon with equal sides, its first corner at the top, stretched to fill a box. */
export function regularMask(
  sides: number,
  rect: Rect = { x: 0.25, y: 0.25, width: 0.5, height: 0.5 },
): PolygonMask {
  const points = Array.from({ length: sides }, (_, index): PicturePoint => {
    // v grows downwards, so starting a quarter turn back puts the first corner at the top.
    const angle = (index / sides) * 2 * Math.PI - Math.PI / 2;
    return [Math.cos(angle), Math.sin(angle)];
  });
  // The corners' own bounds are stretched, not the circle around them: three sides in the default
  // box give (0.5, 0.25), (0.75, 0.75) and (0.25, 0.75).
  return fitMask({ shape: 'polygon', points }, rect);
}

/** A mask in corrected space, where one unit is the picture's height along both axes. */
export interface MaskShape {
  /** 1 rectangle, 2 ellipse, 3 polygon. */
  type: 1 | 2 | 3;
  invert: 0 | 1;
  /**
   * Full width of the soft edge, half of it on either side of the expanded outline.
   */
  feather: number;
  expand: number;
  center: [x: number, y: number];
  half: [x: number, y: number];
  points: [x: number, y: number][];
}

export function maskShape(mask: Mask, aspect: number): MaskShape {
  // The shorter side in picture heights: 1 for a wide picture, the aspect for a tall one. At
  // aspect 0.5 a feather of 0.2 becomes 0.1.
  const shorter = Math.min(aspect, 1);
  const shape: MaskShape = {
    type: 3,
    invert: mask.invert ? 1 : 0,
    feather: (mask.feather ?? 0) * shorter,
    expand: (mask.expand ?? 0) * shorter,
    center: [0, 0],
    half: [0, 0],
    points: [],
  };
  if (mask.shape === 'polygon') {
    shape.points = mask.points.map(([u, v]) => [u * aspect, v]);
  } else {
    shape.type = mask.shape === 'rectangle' ? 1 : 2;
    shape.center = [(mask.x + mask.width / 2) * aspect, mask.y + mask.height / 2];
    shape.half = [(mask.width / 2) * aspect, mask.height / 2];
  }
  return shape;
}

/** Distance of a point of corrected space from the outline, negative inside. */
export function signedDistance(shape: MaskShape, [x, y]: readonly [x: number, y: number]): number {
  if (shape.type === 3) return polygonDistance(shape.points, x, y);
  const [halfX, halfY] = shape.half;
  const dx = x - shape.center[0];
  const dy = y - shape.center[1];
  // Exact for circles, near enough for ellipses.
  if (shape.type === 2) return (Math.hypot(dx / halfX, dy / halfY) - 1) * Math.min(halfX, halfY);
  const qx = Math.abs(dx) - halfX;
  const qy = Math.abs(dy) - halfY;
  // Outside, the first term is the distance to the nearest edge or corner and the second is 0.
  // Inside, the first is 0 and the second is negative: -0.25 at the centre of a box with halves of
  // 0.25.
  return Math.hypot(Math.max(qx, 0), Math.max(qy, 0)) + Math.min(Math.max(qx, qy), 0);
}

function polygonDistance(points: MaskShape['points'], x: number, y: number): number {
  let squared = Infinity;
  let sign = 1;
  // Starting from the last corner brings the closing edge into the loop. There must be at least
  // one point.
  let [beforeX, beforeY] = points.at(-1)!;
  for (const [cornerX, cornerY] of points) {
    const edgeX = beforeX - cornerX;
    const edgeY = beforeY - cornerY;
    const wayX = x - cornerX;
    const wayY = y - cornerY;
    // Where along the edge the nearest point lies, 0 at this corner and 1 at the one before. The
    // floor avoids 0 / 0 when the two coincide.
    const along = (wayX * edgeX + wayY * edgeY) / Math.max(edgeX * edgeX + edgeY * edgeY, 1e-12);
    const near = Math.max(0, Math.min(1, along));
    squared = Math.min(squared, (wayX - edgeX * near) ** 2 + (wayY - edgeY * near) ** 2);
    const below = y >= cornerY;
    const above = y < beforeY;
    const left = edgeX * wayY > edgeY * wayX;
    // `below` equals `above` when the edge spans the height y, and `left` agrees when it does so
    // to the right of the point. An odd number of such crossings leaves the sign negative, which
    // means inside. Pairing `>=` with `<` keeps an outline that passes through a corner at height
    // y from being counted twice there.
    if (below === above && above === left) sign = -sign;
    beforeX = cornerX;
    beforeY = cornerY;
  }
  return sign * Math.sqrt(squared);
}

/**
 * How visible a mask leaves one point of the picture: what the compositor must draw. `pixel` is the height
 * of a source pixel as a fraction of the picture's; no edge is sharper than one and a half of them.
 */
export function maskAlpha(mask: Mask, u: number, v: number, aspect: number, pixel = 0): number {
  const shape = maskShape(mask, aspect);
  const distance = signedDistance(shape, [u * aspect, v]) - shape.expand;
  // The floor of 1e-6 keeps the division defined when there is neither feather nor pixel size.
  const width = Math.max(shape.feather, 1.5 * pixel, 1e-6);
  const step = Math.max(0, Math.min(1, distance / width + 0.5));
  // A smoothstep turned round, from 1 inside to 0 outside. With a width of 0.2, a distance of 0.05
  // gives a step of 0.75 and a visibility of about 0.16.
  const inside = 1 - step * step * (3 - 2 * step);
  return shape.invert ? 1 - inside : inside;
}
