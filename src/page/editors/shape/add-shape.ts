/** How shape clips come into the project: from the gallery, from a drawn stroke and from SVG files. */
import { atScale, fitFactor } from '#core/clips/placement.ts';
import { defaultEffect } from '#core/effects/effect-defaults.ts';
import { shapeLabel } from '#core/graphics/shape/shapes.ts';
import type { Point } from '#core/records/effects.ts';
import type { ShapeRecord } from '#core/records/graphics.ts';
import type { Layer } from '#core/records/project.ts';
import { rasterShape } from '../../draw/shape-canvas.ts';
import { addGeneratedClip } from '../../session/commands/create-clip.ts';
import { session } from '../../session/session.ts';

/**
 * `center` is in canvas pixels, of a shape that was drawn there: it stays over the picture on which it was drawn. Without it
 * the shape stands in the middle.
 */
export function addShape(looks: Partial<ShapeRecord>, center?: Point): void {
  const { width, height } = session.state;
  const drawn = rasterShape({ width: Math.min(400, width), height: Math.min(300, height), ...looks });
  const { shape, dimensions } = drawn;
  const clip: Layer = {
    id: `layer-${crypto.randomUUID()}`,
    name: shapeLabel(shape),
    nameCustom: true,
    ...drawn,
    placement: {
      // One pixel of the shape on one of the canvas.
      ...atScale({ x: 0, y: 0 }, 1 / fitFactor(dimensions, session.state)),
      ...(center && { x: center.x - width / 2, y: center.y - height / 2 }),
      keepAspect: shape.regular,
    },
    effect: defaultEffect(),
    effects: [],
    visible: true,
  };
  addGeneratedClip(clip, 'shape', { isDrawnOver: center !== undefined });
}
