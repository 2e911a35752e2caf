/** Where the picture of a text stands on the canvas, so that its glyphs keep their size whatever the picture's. */

import { clamp } from '../../base/checks.ts';
import { MAX_SCALE, MIN_SCALE, PLACEMENT_REACH } from '../../base/limits.ts';
import { atScale, fitFactor } from '../../clips/placement.ts';
import type { TextBox } from '../../records/graphics.ts';
import type { Layer, Placement, Size } from '../../records/project.ts';

/** How far below the middle of the canvas subtitles end, as a share of its height. */
const LOWEST = 0.45;

/** One pixel of the picture on one of the canvas: in the middle, or near the bottom for a subtitle. */
export function textPlacement(dimensions: Size, canvas: Size, { subtitle = false } = {}): Placement {
  const lowest = LOWEST * canvas.height - dimensions.height / 2;
  return {
    x: 0,
    y: subtitle ? Math.max(-canvas.height / 2, lowest) : 0,
    scale: clamp(1 / fitFactor(dimensions, canvas), MIN_SCALE, MAX_SCALE),
  };
}

export interface TextPlacementOptions {
  position?: 'center' | 'bottom' | 'keep';
  layer?: Pick<Layer, 'placement' | 'dimensions'> | null;
  subtitle?: boolean;
}

/** The place of a new text, or of one drawn again: "keep" leaves the clip where and as large as it was. */
export function placementForText(
  dimensions: Size,
  canvas: Size,
  { position = 'center', layer = null, subtitle = false }: TextPlacementOptions = {},
): Placement {
  if (layer && position === 'keep') {
    return resized(layer.placement, layer.dimensions, dimensions, canvas);
  }
  return textPlacement(dimensions, canvas, { subtitle: position === 'bottom' || (!layer && subtitle) });
}

/** The placement of a picture that has another size now, with pixels as large as they were. */
function resized<P extends Partial<Placement> & { scale: number }>(
  placement: P,
  from: Size,
  to: Size,
  canvas: Size,
): P {
  const change = fitFactor(from, canvas) / fitFactor(to, canvas);
  return change === 1 ? placement : atScale(placement, placement.scale * change);
}

/**
 * The place of a subtitle once its canvas has another size. The letters of all of them grow as the canvas gets wider, since their lines
 * were broken by its width, and what stood in the picture stays there: only many lines get smaller, on a canvas too low for them.
 */
export function subtitleOnCanvas(
  { placement, dimensions }: Pick<Layer, 'placement' | 'dimensions'>,
  old: Size,
  next: Size,
): Placement {
  const [wider, higher] = [next.width / old.width, next.height / old.height];
  const height = dimensions.height * fitFactor(dimensions, old) * placement.scale * (placement.scaleY ?? 1);
  const growth = Math.min(wider, Math.max(higher, (2 * LOWEST * next.height) / height));
  const room = (canvas: Size, size: number) => Math.max(0, LOWEST * canvas.height - size / 2);
  const [before, after] = [room(old, height), room(next, height * growth)];
  const inside = clamp(placement.y, -before, before);
  const y = (before && (inside * after) / before) + (placement.y - inside) * higher;
  const change = (growth * fitFactor(dimensions, old)) / fitFactor(dimensions, next);
  return { ...atScale(placement, placement.scale * change), x: placement.x * wider, y };
}

/** The target's placement with glyphs as large, turned and mirrored as the source's. */
export function matchPlacementScale(
  source: Pick<Layer, 'placement' | 'dimensions'>,
  target: Pick<Layer, 'placement'>,
  dimensions: Size,
  canvas: Size,
): Placement {
  const { scaleX: _x, scaleY: _y, rotation: _r, flipX: _fx, flipY: _fy, ...placement } = target.placement;
  const { scaleX, scaleY, rotation, flipX, flipY, scale = 1 } = source.placement;
  const looks = {
    ...placement,
    scale,
    ...(scaleX !== undefined && { scaleX }),
    ...(scaleY !== undefined && { scaleY }),
    ...(rotation !== undefined && { rotation }),
    ...(flipX !== undefined && { flipX }),
    ...(flipY !== undefined && { flipY }),
  };
  return resized(looks, source.dimensions, dimensions, canvas);
}

/** Canvas pixels for each pixel of a text's picture. */
export function visualScale(layer: Pick<Layer, 'placement' | 'dimensions'>, canvas: Size): number {
  const { scale = 1, scaleX = 1 } = layer.placement;
  return fitFactor(layer.dimensions, canvas) * scale * scaleX;
}

export type BoxEdge = 'n' | 's' | 'e' | 'w' | 'ne' | 'nw' | 'se' | 'sw';

function side(edge: string, low: string, high: string): -1 | 0 | 1 {
  if (edge.includes(low)) return -1;
  return edge.includes(high) ? 1 : 0;
}

/** Drags a handle of a text's box by canvas pixels: the opposite edge stays, and the glyphs keep their size. */
export function resizeTextBox<L extends Pick<Layer, 'placement' | 'dimensions' | 'text'>>(
  layer: L,
  edge: BoxEdge,
  dx: number,
  dy: number,
  canvas: Size,
): L {
  const { text, placement, dimensions } = layer;
  if (!text?.box) return layer;
  const unit = fitFactor(dimensions, canvas) * placement.scale;
  const angle = ((placement.rotation ?? 0) * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const unitX = unit * (placement.scaleX ?? 1) * (placement.flipX ? -1 : 1);
  const unitY = unit * (placement.scaleY ?? 1) * (placement.flipY ? -1 : 1);
  const sideX = side(edge, 'w', 'e');
  const sideY = side(edge, 'n', 's');
  const old = text.box;
  const width = clamp(Math.round(old.width + (sideX * (cos * dx + sin * dy)) / unitX), 64, 4096);
  const height = clamp(Math.round(old.height + (sideY * (cos * dy - sin * dx)) / unitY), 64, 4096);
  const box: TextBox = {
    width,
    height,
    padding: Math.min(old.padding, Math.floor((Math.min(width, height) - 1) / 2)),
    verticalAlign: old.verticalAlign,
  };
  const moveX = (sideX * (width - old.width) * unitX) / 2;
  const moveY = (sideY * (height - old.height) * unitY) / 2;
  const reachX = (canvas.width * PLACEMENT_REACH) / 2;
  const reachY = (canvas.height * PLACEMENT_REACH) / 2;
  const size = { width, height };
  return {
    ...layer,
    text: { ...text, box },
    dimensions: size,
    placement: {
      ...resized(placement, dimensions, size, canvas),
      x: clamp(placement.x + cos * moveX - sin * moveY, -reachX, reachX),
      y: clamp(placement.y + sin * moveX + cos * moveY, -reachY, reachY),
    },
  };
}

/**
 * The placement of a stored text whose picture came out in another size than the clip tells, as when an agent has changed
 * its words. A scale belongs to the size it was stored with, so it follows, and the letters stay as large as they were.
 */
export function redrawnPlacement<Written extends Partial<Placement> | undefined>(
  { placement, dimensions }: { placement?: Written; dimensions?: Size | undefined },
  drawn: Size,
  canvas: Size,
): Written | undefined {
  const scale = placement?.scale;
  if (!scale || !dimensions || !(dimensions.width > 0 && dimensions.height > 0)) return placement;
  return resized({ ...placement, scale }, dimensions, drawn, canvas);
}
