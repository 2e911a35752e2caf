/** The blurs of a clip, in stage pixels, so that they look the same at every zoom. */
import { multiply } from '#core/base/matrix.ts';
import { BLUR_DEFAULTS } from '#core/effects/looks/blur.ts';
import type { SceneBlur } from '#core/frame/types.ts';
import type { Rect } from '#core/records/project.ts';
import { clipMatrix, type Device, fullPass } from './device.ts';
import {
  type Edges,
  edgesOf,
  intoBox,
  overlap,
  type Picture,
  type PictureDrawing,
  padded,
  pictureCorners,
  stagePicture,
  wholePixels,
} from './picture.ts';
import { createProgram } from './program.ts';
import colorBlurShader from './shaders/color-blur.glsl?raw';
import type { Target, Targets } from './targets.ts';

/** Wide blurs run on a smaller picture, at no more than this many pixels a standard deviation. */
export const SIGMA_TEXELS = 8;

/** An enlarged picture is blurred whole unless that takes so many times the pixels of what is used of it. */
const MOST_UNUSED = 2;

const reachOf = ({ amount, renderPadding }: SceneBlur) => renderPadding ?? Math.ceil(3 * amount) + 2;
const areaOf = ({ x0, y0, x1, y1 }: Edges) => (x1 - x0) * (y1 - y0);

type Side = readonly [from: number, to: number];

/**
 * The texels that a part of a side needs. They lie where those of the whole side do: an edge that stays sharp would jump from
 * texel to texel while the clip moves.
 */
function texelsOf([start, end]: Side, [from, to]: Side, density: number) {
  const texel = (end - start) / wholePixels((end - start) * density);
  // A thousandth is an error of the arithmetic.
  const first = Math.floor((from - start) / texel + 1e-3);
  const last = Math.max(first + 1, Math.ceil((to - start) / texel - 1e-3));
  return { count: last - first, from: start + first * texel, to: start + last * texel };
}

/**
 * A picture with room for a blur around it, in whole texels on each side: those under it stay where they are while the blur
 * and its room grow.
 */
function withRoom({ x0, y0, x1, y1 }: Edges, reach: number, density: number): Edges {
  const room = wholePixels(reach * density) / density;
  const end = (from: number, to: number) => from + wholePixels((to - from + reach) * density) / density;
  return { x0: x0 - room, y0: y0 - room, x1: end(x0, x1), y1: end(y0, y1) };
}

export interface BlurPass {
  /**
   * The picture after all blurs, laid out in the parent stage. `scale` is output pixels a stage pixel. Outside of `used`, a
   * part of the stage, it may be wrong.
   */
  apply(picture: Picture, scale: number, passes: readonly SceneBlur[], used: Edges): Picture;
  dispose(): void;
}

export function createBlurPass(device: Device, targets: Targets, drawing: PictureDrawing): BlurPass {
  const program = createProgram(device.gl, colorBlurShader);

  function blur(picture: Picture, scale: number, pass: SceneBlur, used: Edges): Picture {
    const sigma = pass.amount;
    const radius = pass.radius ?? 0;
    const focused = pass.mode === 'focus' && radius > 0;
    const covered = edgesOf(pictureCorners(picture, picture.matrix));
    const room = padded(covered, reachOf(pass));
    const part = overlap(room, padded(used, reachOf(pass)));
    if (!part) return picture;
    const isCut = areaOf(room) > MOST_UNUSED * areaOf(part);
    const shown = isCut ? part : room;
    const finest = focused ? scale : Math.min(scale, SIGMA_TEXELS / Math.max(0.01, sigma));
    const density = Math.min(
      finest,
      device.finest({ width: shown.x1 - shown.x0, height: shown.y1 - shown.y0 }),
    );
    const whole = withRoom(covered, reachOf(pass), density);
    const { x0, y0, x1, y1 } = isCut ? part : whole;
    const columns = texelsOf([whole.x0, whole.x1], [x0, x1], density);
    const rows = texelsOf([whole.y0, whole.y1], [y0, y1], density);
    const box: Edges = { x0: columns.from, y0: rows.from, x1: columns.to, y1: rows.to };
    const width = box.x1 - box.x0;
    const height = box.y1 - box.y0;
    const w = Math.min(device.maxSize, columns.count);
    const h = Math.min(device.maxSize, rows.count);

    const sharp = targets.create(w, h);
    const toClip = clipMatrix(multiply(intoBox(box, sharp), picture.matrix), w, h, false);
    targets.draw(sharp, drawing.draw(picture, toClip, 1, 'replace'));

    const feather = Math.max(pass.feather ?? BLUR_DEFAULTS.focusFeather, radius * 0.5, sigma * 3, 1);
    // A texel more, for the draws that read between two.
    const left = ((used.x0 - box.x0) * w) / width - 1;
    const top = ((used.y0 - box.y0) * h) / height - 1;
    const usedTexels: Rect = {
      x: left,
      y: top,
      width: ((used.x1 - box.x0) * w) / width + 1 - left,
      height: ((used.y1 - box.y0) * h) / height + 1 - top,
    };
    const step = (source: Target, dir: [number, number], texels: number, area: Rect) => {
      const blurred = targets.create(w, h);
      const values = {
        source,
        dir,
        sigma: texels,
        focusMode: focused ? 1 : 0,
        bounds: [box.x0, box.y0, width, height],
        focus: [pass.x ?? 0, pass.y ?? 0],
        radius,
        feather,
      };
      targets.confine(blurred, area, () => targets.draw(blurred, fullPass(program, values)));
      return blurred;
    };
    const across = (sigma * w) / width;
    let texture: Target;
    if (pass.mode === 'directional') {
      const angle = ((pass.angle ?? 0) * Math.PI) / 180;
      texture = step(sharp, [Math.cos(angle) / w, -Math.sin(angle) / h], across, usedTexels);
    } else {
      const level = step(sharp, [1 / w, 0], across, { ...usedTexels, y: 0, height: h });
      texture = step(level, [0, 1 / h], (sigma * h) / height, usedTexels);
    }
    const size = { width: whole.x1 - whole.x0, height: whole.y1 - whole.y0 };
    const blurred = stagePicture(texture, { x: whole.x0, y: whole.y0, ...size }, picture.flat);
    if (!isCut) return blurred;
    const corner = [(whole.x0 - box.x0) / width, (whole.y0 - box.y0) / height] as const;
    return { ...blurred, uv: [...corner, size.width / width, size.height / height], clip: true };
  }

  return {
    apply(picture, scale, passes, used) {
      let reach = passes.reduce((sum, pass) => sum + reachOf(pass), 0);
      let blurred = picture;
      for (const pass of passes) {
        // Later passes look at what lies around.
        reach -= reachOf(pass);
        blurred = blur(blurred, scale, pass, padded(used, reach));
      }
      return blurred;
    },
    dispose: () => program.dispose(),
  };
}
