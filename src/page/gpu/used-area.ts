/** How much of a blurred picture is looked at: of an enlarged clip that is a small part, and blurs take long. */
import type { SceneLayer } from '#core/frame/types.ts';
import { contourReach } from './contour.ts';
import { lightReach } from './light.ts';
import {
  type Edges,
  edgesOf,
  hull,
  type Output,
  outputEdges,
  outputMatrix,
  type Picture,
  padded,
  pictureCorners,
} from './picture.ts';
import { shadowSource } from './shadow.ts';

/** The part of the stage where what comes after the blurs looks at a node's picture. */
export function usedArea(node: SceneLayer, picture: Picture, output: Output): Edges {
  const { shadow, lights = [] } = node;
  const reach = Math.max(lightReach(lights, output.scale), contourReach(node, output));
  let area = padded(outputEdges(output), reach);
  if (shadow) {
    const { x0, y0, x1, y1 } = edgesOf(pictureCorners(picture, outputMatrix(picture, output)));
    area = hull(area, shadowSource(shadow, { x: (x0 + x1) / 2, y: (y0 + y1) / 2 }, output));
  }
  const [scale, , , , x, y] = output.view;
  return {
    x0: (area.x0 - x) / scale,
    y0: (area.y0 - y) / scale,
    x1: (area.x1 - x) / scale,
    y1: (area.y1 - y) / scale,
  };
}
