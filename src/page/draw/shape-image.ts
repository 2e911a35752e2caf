/** The picture of a shape clip at the size at which it is shown. */
import type { Layer, Size } from '#core/records/project.ts';
import { blankCanvas } from './canvas.ts';
import { drawShapeCanvas, evenRasterSize } from './shape-canvas.ts';

/** `box` is the clip's size on the canvas before stretching, `density` the output pixels for a canvas pixel. */
export function shapeImage(clip: Layer, box: Size, density = 1): HTMLCanvasElement {
  const { scaleX = 1, scaleY = 1 } = clip.placement;
  const width = box.width * Math.abs(scaleX);
  const height = box.height * Math.abs(scaleY);
  const shown = { width: width * density, height: height * density };
  const pixels = evenRasterSize({ width, height }, shown);
  const canvas = blankCanvas(pixels.width, pixels.height);
  drawShapeCanvas(canvas, clip.shape, {
    width,
    height,
    pixelWidth: pixels.width,
    pixelHeight: pixels.height,
  });
  return canvas;
}
