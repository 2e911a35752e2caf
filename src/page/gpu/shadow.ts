/** The drop shadow: a clip's blurred outline, tinted, enlarged about the clip's centre and moved. */
import type { ShadowStyle } from '#core/records/effects.ts';
import type { AlphaBlur } from './alpha-blur.ts';
import { SIGMA_TEXELS } from './blur.ts';
import type { Device } from './device.ts';
import { type Edges, edgesOf, type Output, outputMatrix, type Picture, pictureCorners } from './picture.ts';
import type { Silhouettes } from './silhouette.ts';
import type { Targets } from './targets.ts';

/** Sizes in steps keep the targets while a clip moves. */
const SIZE_STEP = 32;

export type DrawShadow = (picture: Picture, output: Output, shadow: ShadowStyle, opacity: number) => void;

export function createShadowPass(
  device: Device,
  targets: Targets,
  silhouettes: Silhouettes,
  alphaBlur: AlphaBlur,
): DrawShadow {
  return (picture, output, shadow, opacity) => {
    const { scale } = output;
    // The blur is twice the standard deviation, as in CSS.
    const sigma = (shadow.blur * scale) / 2;
    const offset = { x: shadow.x * scale, y: shadow.y * scale };
    const points = pictureCorners(picture, outputMatrix(picture, output));
    const centre = {
      x: points.reduce((sum, { x }) => sum + x, 0) / points.length,
      y: points.reduce((sum, { y }) => sum + y, 0) / points.length,
    };
    const size = shadow.size;
    const pad = Math.ceil(3 * sigma) + 2;

    // Only what the enlarged and moved shadow can bring onto the output.
    const backX = (x: number) => centre.x + (x - offset.x - centre.x) / size;
    const backY = (y: number) => centre.y + (y - offset.y - centre.y) / size;
    const whole = edgesOf(points, pad);
    const box: Edges = {
      x0: Math.max(whole.x0, backX(0) - pad),
      y0: Math.max(whole.y0, backY(0) - pad),
      x1: Math.min(whole.x1, backX(output.width) + pad),
      y1: Math.min(whole.y1, backY(output.height) + pad),
    };
    if (box.x1 <= box.x0 || box.y1 <= box.y0) return;

    const reduce = Math.min(1, SIGMA_TEXELS / Math.max(sigma, 0.001));
    const side = (length: number) =>
      Math.min(device.maxSize, Math.max(1, Math.ceil((length * reduce) / SIZE_STEP)) * SIZE_STEP);
    const width = side(box.x1 - box.x0);
    const height = side(box.y1 - box.y0);
    const outline = targets.create(width, height);
    silhouettes.captureOutline(picture, output, box, outline);
    const sigmaX = (sigma * width) / (box.x1 - box.x0);
    const sigmaY = (sigma * height) / (box.y1 - box.y0);
    const soft = alphaBlur.apply(outline, outline, sigmaX, sigmaY);

    const placed: Edges = {
      x0: centre.x + (box.x0 - centre.x) * size + offset.x,
      y0: centre.y + (box.y0 - centre.y) * size + offset.y,
      x1: centre.x + (box.x1 - centre.x) * size + offset.x,
      y1: centre.y + (box.y1 - centre.y) * size + offset.y,
    };
    silhouettes.tint(soft, output, placed, shadow.rgb, shadow.opacity * opacity);
  };
}
