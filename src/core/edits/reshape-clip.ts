/** What changes in a clip with its shape. */
import { placementForText } from '../graphics/text/text-placement.ts';
import type { ShapeRecord } from '../records/graphics.ts';
import type { Layer, Size } from '../records/project.ts';

/**
 * The shape's pixels stay as large on the canvas as they were. A regular shape is stretched as a whole; one that no longer is
 * can be stretched freely.
 */
export function reshaped(
  clip: Layer,
  shape: ShapeRecord,
  canvas: Size,
): Pick<Layer, 'dimensions' | 'placement'> & { shape: ShapeRecord } {
  const dimensions = { width: shape.width, height: shape.height };
  const placement = { ...placementForText(dimensions, canvas, { position: 'keep', layer: clip }) };
  if (shape.regular) Object.assign(placement, { scaleY: placement.scaleX ?? 1, keepAspect: true });
  else if (clip.shape?.regular) placement.keepAspect = false;
  return { shape, dimensions, placement };
}
