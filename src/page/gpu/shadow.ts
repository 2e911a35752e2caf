/** The drop shadow: a clip's blurred outline, tinted, enlarged about the clip's centre and moved. */
import type { Point, ShadowStyle } from '#core/records/effects.ts';
import type { AlphaBlur } from './alpha-blur.ts';
import { SIGMA_TEXELS } from './blur.ts';
import type { Device } from './device.ts';
import {
  type Edges,
  edgesOf,
  type Output,
  outputMatrix,
  overlap,
  type Picture,
  padded,
  pictureCorners,
} from './picture.ts';
import type { Silhouettes } from './silhouette.ts';
import type { Targets } from './targets.ts';

/** Sizes in steps keep the targets while a clip moves. */
const SIZE_STEP = 32;

/** In output pixels. The blur is twice the standard deviation, as in CSS. */
const sigmaOf = ({ blur }: ShadowStyle, { scale }: Output) => (blur * scale) / 2;
const reachOf = (sigma: number) => Math.ceil(3 * sigma) + 2;

/** All that an enlarged and moved shadow can bring onto the output. */
export function shadowSource(shadow: ShadowStyle, centre: Point, output: Output): Edges {
  const { size } = shadow;
  const backX = (x: number) => centre.x + (x - shadow.x * output.scale - centre.x) / size;
  const backY = (y: number) => centre.y + (y - shadow.y * output.scale - centre.y) / size;
  const box = { x0: backX(0), y0: backY(0), x1: backX(output.width), y1: backY(output.height) };
  return padded(box, reachOf(sigmaOf(shadow, output)));
}

export type DrawShadow = (picture: Picture, output: Output, shadow: ShadowStyle, opacity: number) => void;

export function createShadowPass(
  device: Device,
  targets: Targets,
  silhouettes: Silhouettes,
  alphaBlur: AlphaBlur,
): DrawShadow {
  return (picture, output, shadow, opacity) => {
    const { scale } = output;
    const sigma = sigmaOf(shadow, output);
    const offset = { x: shadow.x * scale, y: shadow.y * scale };
    const points = pictureCorners(picture, outputMatrix(picture, output));
    const centre = {
      x: points.reduce((sum, { x }) => sum + x, 0) / points.length,
      y: points.reduce((sum, { y }) => sum + y, 0) / points.length,
    };
    const { size } = shadow;
    const reached = overlap(edgesOf(points, reachOf(sigma)), shadowSource(shadow, centre, output));
    if (!reached) return;

    // A shrunk shadow shows no more detail than it has pixels.
    const reduce = Math.min(1, size, SIGMA_TEXELS / Math.max(sigma, 0.001));
    const side = (length: number) =>
      Math.min(device.maxSize, Math.max(1, Math.ceil((length * reduce) / SIZE_STEP)) * SIZE_STEP);
    // On whole pixels, and as wide as its texels: stretched over others, a hard shadow would get soft and hard by turns.
    const [x0, y0] = [Math.floor(reached.x0), Math.floor(reached.y0)];
    const width = side(reached.x1 - x0);
    const height = side(reached.y1 - y0);
    const box: Edges = {
      ...{ x0, y0 },
      x1: Math.max(reached.x1, x0 + width / reduce),
      y1: Math.max(reached.y1, y0 + height / reduce),
    };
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
