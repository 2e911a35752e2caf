/** Where a clip sits on the canvas: its placement record, the boxes it is measured by, and snapping. */

import { clamp, isNumberIn, isRecord } from '../base/checks.ts';
import { MAX_SCALE, MIN_SCALE, PLACEMENT_REACH } from '../base/limits.ts';
import { t } from '../language/i18n.ts';
import { projectError } from '../records/diagnostics.ts';
import type { Layer, Placement, Size } from '../records/project.ts';
import { cachedAlpha, paddedAlphaBounds } from './alpha-geometry.ts';
import { DEFAULT_CANVAS } from './canvas.ts';

/** The part of the canvas that a picture fills at scale 1. */
const PICTURE_FIT = 0.8;

/** A box on the canvas, in canvas pixels from its top left corner. */
export interface Box extends Size {
  left: number;
  right: number;
  top: number;
  bottom: number;
  /** The centre. */
  cx: number;
  cy: number;
}

/** What of a clip decides its box. */
export type PlacedLayer = Pick<Layer, 'placement' | 'src'> &
  Partial<Pick<Layer, 'id' | 'dimensions' | 'group' | 'frame' | 'alphaSelection' | 'shape' | 'visible'>>;

export type Axis = 'x' | 'y';
type Edge = 'left' | 'right' | 'top' | 'bottom';
export type ResizeHandle = 'n' | 's' | 'e' | 'w' | 'ne' | 'nw' | 'se' | 'sw';

export interface SnapGuide {
  axis: Axis;
  /** The canvas coordinate of the line that was snapped to. */
  value: number;
}

export function placementReach(): number {
  return PLACEMENT_REACH;
}

/** The nearest place for a clip's centre that a placement may have. */
export function withinReach({ x, y }: Pick<Placement, 'x' | 'y'>, canvas: Size): Pick<Placement, 'x' | 'y'> {
  const limitX = (canvas.width * placementReach()) / 2;
  const limitY = (canvas.height * placementReach()) / 2;
  return { x: clamp(x, -limitX, limitX), y: clamp(y, -limitY, limitY) };
}

/** The placement at another scale. What a clip's scale can't hold, its stretching along both axes does. */
export function atScale<P extends Partial<Placement>>(placement: P, wanted: number): P & { scale: number } {
  const scale = clampScale(wanted);
  if (scale === wanted) return { ...placement, scale };
  const stretched = (stretch = 1) => clampScale((stretch * wanted) / scale);
  return {
    ...placement,
    scale,
    scaleX: stretched(placement.scaleX),
    scaleY: stretched(placement.scaleY),
  };
}

export function normalizePlacement(
  value: unknown = {},
  canvas: Size = DEFAULT_CANVAS,
  reach: number = placementReach(),
): Placement {
  if (!isRecord(value)) throw new Error(t('이미지 배치 설정 오류'));
  const placement: Placement = {
    x: inRange(value.x ?? 0, 'x', (-canvas.width * reach) / 2, (canvas.width * reach) / 2),
    y: inRange(value.y ?? 0, 'y', (-canvas.height * reach) / 2, (canvas.height * reach) / 2),
    scale: inRange(value.scale ?? 1, 'scale', MIN_SCALE, MAX_SCALE),
  };
  for (const key of ['scaleX', 'scaleY'] as const) {
    if (value[key] !== undefined) placement[key] = inRange(value[key], key, MIN_SCALE, MAX_SCALE);
  }
  if (value.rotation !== undefined) placement.rotation = inRange(value.rotation, 'rotation', -360, 360);
  for (const key of ['flipX', 'flipY', 'keepAspect'] as const) {
    const flag = value[key];
    if (flag === undefined) continue;
    if (typeof flag !== 'boolean') throw new Error(t('반전 설정 오류'));
    placement[key] = flag;
  }
  return placement;
}

function inRange(value: unknown, key: keyof Placement, min: number, max: number): number {
  if (isNumberIn(value, min, max)) return value;
  throw projectError(t('이미지 배치 범위 오류: ') + key, {
    field: `placement.${key}`,
    value,
    allowed: { min, max },
  });
}

/** The stretch along the clip's own axes, negative where it is mirrored. */
export function axisScales(placement: Partial<Placement>): [x: number, y: number] {
  return [
    (placement.scaleX ?? 1) * (placement.flipX ? -1 : 1),
    (placement.scaleY ?? 1) * (placement.flipY ? -1 : 1),
  ];
}

/** Turning, stretching and mirroring about the centre of the clip's box, as transform text. */
export function placementTransform(placement: Partial<Placement> = {}): string {
  const [x, y] = axisScales(placement);
  return `rotate(${placement.rotation ?? 0}deg) scale(${x}, ${y})`;
}

/** The clip's box before it is turned, mirrored and stretched along one axis. */
export function layerBounds(
  layer: PlacedLayer,
  placement: Placement = layer.placement,
  canvas: Size = DEFAULT_CANVAS,
): Box {
  const { width, height } = fittedSize(layer, canvas);
  return boxAround(
    canvas.width / 2 + placement.x,
    canvas.height / 2 + placement.y,
    width * placement.scale,
    height * placement.scale,
  );
}

/** The clip's size on the canvas at scale 1. */
function fittedSize(layer: PlacedLayer, canvas: Size): Size {
  if (layer.group && layer.frame) return layer.frame;
  const { width, height } = pictureSize(layer);
  const fit = fitFactor({ width, height }, canvas, layer.group);
  return { width: width * fit, height: height * fit };
}

/** The canvas pixels that one pixel of a clip covers at scale 1. */
export function fitFactor(picture: Size, canvas: Size, isGroup = false): number {
  const share = isGroup ? 1 : PICTURE_FIT;
  return Math.min((canvas.width * share) / picture.width, (canvas.height * share) / picture.height);
}

function pictureSize(layer: PlacedLayer): Size {
  return layer.dimensions ?? { width: 1024, height: 576 };
}

function boxAround(cx: number, cy: number, width: number, height: number): Box {
  return {
    left: cx - width / 2,
    right: cx + width / 2,
    top: cy - height / 2,
    bottom: cy + height / 2,
    cx,
    cy,
    width,
    height,
  };
}

/** The box of the picture's opaque part where that is known, else the whole box; not turned. */
export function selectionBounds(
  layer: PlacedLayer,
  placement: Placement = layer.placement,
  canvas: Size = DEFAULT_CANVAS,
): Box {
  const whole = layerBounds(layer, placement, canvas);
  const opaque = cachedAlpha(layer)?.bounds;
  if (!opaque) return whole;
  const picture = pictureSize(layer);
  const part = paddedAlphaBounds(opaque, picture.width, picture.height, layer.alphaSelection?.padding ?? 0);
  const sx = whole.width / picture.width;
  const sy = whole.height / picture.height;
  return {
    left: whole.left + part.x * sx,
    top: whole.top + part.y * sy,
    right: whole.left + (part.x + part.width) * sx,
    bottom: whole.top + (part.y + part.height) * sy,
    cx: whole.left + (part.x + part.width / 2) * sx,
    cy: whole.top + (part.y + part.height / 2) * sy,
    width: part.width * sx,
    height: part.height * sy,
  };
}

/** The upright box around the visible part as it is drawn: turned, stretched and mirrored. */
export function visualBounds(
  layer: PlacedLayer,
  placement: Placement = layer.placement,
  canvas: Size = DEFAULT_CANVAS,
): Box {
  const base = layerBounds(layer, placement, canvas);
  const visible = selectionBounds(layer, placement, canvas);
  const { cos, sin } = turn(placement);
  const [sx, sy] = axisScales(placement);
  const dx = (visible.cx - base.cx) * sx;
  const dy = (visible.cy - base.cy) * sy;
  const width = visible.width * Math.abs(sx);
  const height = visible.height * Math.abs(sy);
  return boxAround(
    base.cx + cos * dx - sin * dy,
    base.cy + sin * dx + cos * dy,
    Math.abs(cos) * width + Math.abs(sin) * height,
    Math.abs(sin) * width + Math.abs(cos) * height,
  );
}

/** A placement's rotation, clockwise on the screen. */
export function turn(placement: Placement): { cos: number; sin: number } {
  const radians = ((placement.rotation ?? 0) * Math.PI) / 180;
  return { cos: Math.cos(radians), sin: Math.sin(radians) };
}

/** Moves `next` so that the centre of the visible part stays where it was at `start`. */
export function preserveSelectionCenter(
  layer: PlacedLayer,
  start: Placement,
  next: Placement,
  canvas: Size = DEFAULT_CANVAS,
): Placement {
  if (!cachedAlpha(layer)?.bounds) return next;
  const before = visualBounds(layer, start, canvas);
  const after = visualBounds(layer, next, canvas);
  return { ...next, x: next.x + (before.cx - after.cx), y: next.y + (before.cy - after.cy) };
}

/** Turns the aspect lock on, which gives the media its own proportions back at the current width. */
export function lockAspect(placement: Placement): Placement {
  const { scaleY: _, ...locked } = placement;
  locked.keepAspect = true;
  return locked.scaleX === undefined ? locked : { ...locked, scaleY: locked.scaleX };
}

const ANCHORS = { x: ['left', 'cx', 'right'], y: ['top', 'cy', 'bottom'] } as const;

/** Moves a clip onto the nearest lines of the canvas and of the other visible clips. */
export function snapPlacement(
  layer: PlacedLayer,
  proposed: Placement,
  others: readonly PlacedLayer[] = [],
  options: { threshold?: number; enabled?: boolean; canvas?: Size } = {},
): { placement: Placement; guides: SnapGuide[] } {
  const { threshold = 10, enabled = true, canvas = DEFAULT_CANVAS } = options;
  const placement = normalizePlacement(proposed, canvas);
  const guides: SnapGuide[] = [];
  if (!enabled) return { placement, guides };
  const bounds = visualBounds(layer, placement, canvas);
  const boxes = others
    .filter((other) => other !== layer && other.id !== layer.id && other.visible !== false)
    .map((other) => visualBounds(other, other.placement, canvas));
  for (const axis of ['x', 'y'] as const) {
    const length = axis === 'x' ? canvas.width : canvas.height;
    const limit = (length * placementReach()) / 2;
    const lines = [0, length / 2, length, ...boxes.flatMap((box) => ANCHORS[axis].map((key) => box[key]))];
    const best = nearestLine(
      ANCHORS[axis].map((key) => bounds[key]),
      lines,
      threshold,
      (delta) => Math.abs(placement[axis] + delta) <= limit,
    );
    if (!best) continue;
    placement[axis] += best.delta;
    guides.push({ axis, value: best.line });
  }
  return { placement, guides };
}

/** The smallest step within reach that brings one of the anchors onto a line; the first found among equals. */
export function nearestLine(
  anchors: readonly number[],
  lines: readonly number[],
  reach: number,
  allowed: (delta: number) => boolean = () => true,
): { delta: number; line: number } | null {
  let best: { delta: number; line: number } | null = null;
  for (const anchor of anchors) {
    for (const line of lines) {
      const delta = line - anchor;
      if (Math.abs(delta) > reach || (best && Math.abs(delta) >= Math.abs(best.delta))) continue;
      if (allowed(delta)) best = { delta, line };
    }
  }
  return best;
}

/**
 * Drags a resize handle by (dx, dy) canvas pixels from the placement `start`. The opposite corner or edge
 * stays where it is, or the centre with `fromCenter`.
 */
export function resizePlacement(
  layer: PlacedLayer,
  start: Placement,
  handle: ResizeHandle,
  dx: number,
  dy: number,
  canvas: Size = DEFAULT_CANVAS,
  options: { preserveAspect?: boolean; fromCenter?: boolean } = {},
): Placement {
  const { preserveAspect = false, fromCenter = false } = options;
  const box = selectionBounds(layer, start, canvas);
  const sideX = handle.includes('e') ? 1 : handle.includes('w') ? -1 : 0;
  const sideY = handle.includes('s') ? 1 : handle.includes('n') ? -1 : 0;
  const { cos, sin } = turn(start);
  const [ax, ay] = axisScales(start);
  const reach = fromCenter ? 2 : 1;
  // The drag along the clip's own axes.
  const localX = (reach * (cos * dx + sin * dy)) / ax;
  const localY = (reach * (cos * dy - sin * dx)) / ay;

  /** Applies the new sizes, which have grown by the given ratios, and moves the centre along. */
  const place = (changed: Partial<Placement>, growX: number, growY: number): Placement => {
    const next = preserveSelectionCenter(layer, start, { ...start, ...changed }, canvas);
    const mx = fromCenter ? 0 : ((sideX * box.width * (growX - 1)) / 2) * ax;
    const my = fromCenter ? 0 : ((sideY * box.height * (growY - 1)) / 2) * ay;
    const centre = { x: next.x + (cos * mx - sin * my), y: next.y + (sin * mx + cos * my) };
    return normalizePlacement({ ...next, ...withinReach(centre, canvas) }, canvas);
  };

  if (start.keepAspect === false && !preserveAspect && !layer.shape?.regular) {
    const stretch: Partial<Placement> = {};
    const { scaleX = 1, scaleY = 1 } = start;
    if (sideX) stretch.scaleX = clampScale(scaleX * (1 + (sideX * localX) / box.width));
    if (sideY) stretch.scaleY = clampScale(scaleY * (1 + (sideY * localY) / box.height));
    return place(stretch, (stretch.scaleX ?? scaleX) / scaleX, (stretch.scaleY ?? scaleY) / scaleY);
  }
  const along = sideX * localX * box.width + sideY * localY * box.height;
  const length = (sideX ? box.width ** 2 : 0) + (sideY ? box.height ** 2 : 0);
  const scale = clampScale(start.scale * (1 + along / length));
  return place({ scale }, scale / start.scale, scale / start.scale);
}

function clampScale(value: number): number {
  return clamp(value, MIN_SCALE, MAX_SCALE);
}

export interface DragEdge {
  axis: Axis;
  key: Edge;
}

/**
 * How much further to drag along one axis so that a moving edge lands on a line. `edgeAt` tells where an
 * edge lies when the drag is that much longer; edges move linearly with it, also with the aspect locked.
 */
export function snapDragEdge(
  targets: readonly DragEdge[],
  lines: Record<Axis, readonly number[]>,
  reach: number,
  edgeAt: (axis: Axis, key: Edge, delta: number) => number,
): { axis: Axis; target: number; delta: number } | null {
  let best: (DragEdge & { line: number; at: number }) | null = null;
  for (const { axis, key } of targets) {
    const at = edgeAt(axis, key, 0);
    const nearest = nearestLine([at], lines[axis], reach);
    if (nearest && (!best || Math.abs(nearest.delta) < Math.abs(best.line - best.at))) {
      best = { axis, key, line: nearest.line, at };
    }
  }
  if (!best) return null;
  const slope = edgeAt(best.axis, best.key, 1) - best.at;
  if (!Number.isFinite(slope) || Math.abs(slope) < 1e-6) return null;
  return { axis: best.axis, target: best.line, delta: (best.line - best.at) / slope };
}
