/** A node's picture on its way through the passes, and the one way to draw it. */

import { type UvWindow, windowIn } from '#core/base/geometry.ts';
import { applyMatrix, type Matrix, multiply } from '#core/base/matrix.ts';
import { project, toGl } from '#core/effects/warp/corner-pin.ts';
import { blendIndex } from '#core/graphics/blend-mode.ts';
import type { Homography, Point, Rgb } from '#core/records/effects.ts';
import type { BlendMode } from '#core/records/graphics.ts';
import type { Rect, Size } from '#core/records/project.ts';
import { type Blending, clipMatrix, type Device, type Draw, fullPass, quad, WHOLE } from './device.ts';
import type { Planes } from './planar-frames.ts';
import { createProgram, type Texture, type Uniforms } from './program.ts';
import bareShader from './shaders/bare.glsl?raw';
import blendShader from './shaders/blend.glsl?raw';
import drawShader from './shaders/draw.glsl?raw';
import pictureShader from './shaders/picture.glsl?raw';
import softLightShader from './shaders/soft-light.glsl?raw';
import type { Target, Targets } from './targets.ts';

export interface Picture {
  texture: Texture;
  /** Where the texture window lies, in box pixels. */
  rect: Rect;
  /** The window, in fractions of the texture. */
  uv: UvWindow;
  /** Whether the window may reach past the texture, where nothing is shown. */
  clip: boolean;
  /** From the box to the parent stage. */
  matrix: Matrix;
  /** The corner pin, in box pixels. */
  homography?: Homography;
  /** Nothing in the texture is transparent. */
  isOpaque?: boolean;
  /** Shows the picture's coverage in this one colour. */
  flat?: Rgb;
}

/** What a level of the scene is drawn onto. */
export interface Output {
  /** Null is the canvas. */
  target: Target | null;
  width: number;
  height: number;
  /** Output pixels a stage pixel. */
  scale: number;
  /** From stage pixels to output pixels. */
  view: Matrix;
  /** The stage, which the output may show a part of or reach beyond. */
  stage: Size;
}

export interface PictureDrawing {
  /** The draw that shows a picture. */
  draw(picture: Picture, toClip: number[], opacity: number, blending: Blending): Draw;
  /** Draws onto the output, mixed with what is there. */
  place(picture: Picture, output: Output, opacity: number, blend?: BlendMode): void;
  /** The same for a picture that `isBare`, straight from a decoder's planes and without a blend mode. */
  placePlanes(planes: Planes, picture: Picture, output: Output, opacity: number, isSmall: boolean): void;
  /**
   * The same picture from a texture that holds only a part of its sheet: between two pixels, and at a smaller size, what
   * lies beside the part would mix with its edge.
   */
  cutOut(picture: Picture, sheet: Size, part: UvWindow): Picture;
  dispose(): void;
}

/** A texture that fills a rectangle of the parent stage as it is. */
export function stagePicture(texture: Texture, rect: Rect, flat?: Rgb): Picture {
  return { texture, rect, uv: [...WHOLE], clip: false, matrix: [1, 0, 0, 1, 0, 0], flat };
}

/** A whole picture without a pin, a cut or a colour of its own. */
export function isBare({ homography, clip, flat }: Picture): boolean {
  return !homography && !clip && !flat;
}

export function outputMatrix(picture: Picture, output: Output): Matrix {
  return multiply(output.view, picture.matrix);
}

function outputClip(picture: Picture, output: Output): number[] {
  return clipMatrix(outputMatrix(picture, output), output.width, output.height, output.target === null);
}

/** The picture's corners after its pin and a matrix: top left, top right, bottom right, bottom left. */
export function pictureCorners({ rect, homography }: Picture, matrix: Matrix): Point[] {
  const { x, y, width, height } = rect;
  const corners: [number, number][] = [
    [x, y],
    [x + width, y],
    [x + width, y + height],
    [x, y + height],
  ];
  return corners.map(([cx, cy]) => {
    const [px, py] = homography ? project(homography.h, cx, cy) : [cx, cy];
    return applyMatrix(matrix, px, py);
  });
}

export function grown({ x, y, width, height }: Rect, by: number): Rect {
  return { x: x - by, y: y - by, width: width + 2 * by, height: height + 2 * by };
}

/** A box by its edges. */
export interface Edges {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

export function edgesOf(points: readonly Point[], pad = 0): Edges {
  const xs = points.map((point) => point.x);
  const ys = points.map((point) => point.y);
  const [x0, y0, x1, y1] = [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
  return padded({ x0, y0, x1, y1 }, pad);
}

export function padded({ x0, y0, x1, y1 }: Edges, pad: number): Edges {
  return { x0: x0 - pad, y0: y0 - pad, x1: x1 + pad, y1: y1 + pad };
}

/** As many pixels as a length needs. A thousandth is an error of the arithmetic: it would make a turning clip jump. */
export function wholePixels(length: number): number {
  return Math.max(1, Math.ceil(length - 1e-3));
}

/** The least box around both. */
export function hull(a: Edges, b: Edges): Edges {
  return {
    x0: Math.min(a.x0, b.x0),
    y0: Math.min(a.y0, b.y0),
    x1: Math.max(a.x1, b.x1),
    y1: Math.max(a.y1, b.y1),
  };
}

/** What lies in both boxes. */
export function overlap(a: Edges, b: Edges): Edges | null {
  const [x0, y0] = [Math.max(a.x0, b.x0), Math.max(a.y0, b.y0)];
  const [x1, y1] = [Math.min(a.x1, b.x1), Math.min(a.y1, b.y1)];
  return x1 > x0 && y1 > y0 ? { x0, y0, x1, y1 } : null;
}

export function outputEdges({ width, height }: Size): Edges {
  return { x0: 0, y0: 0, x1: width, y1: height };
}

/**
 * The part of a padded box that lies on the output or so many pixels around it; nothing when none does. It lies on whole pixels:
 * between them, what is drawn there on its way to the output would get soft.
 */
export function visibleEdges(
  points: readonly Point[],
  pad: number,
  output: Output,
  around = pad,
): (Edges & Size) | null {
  const box = overlap(edgesOf(points, pad), padded(outputEdges(output), around));
  if (!box) return null;
  const [x0, y0] = [Math.floor(box.x0), Math.floor(box.y0)];
  const [width, height] = [Math.ceil(box.x1 - x0), Math.ceil(box.y1 - y0)];
  return { x0, y0, x1: x0 + width, y1: y0 + height, width, height };
}

/** From output pixels to the pixels of a target that holds this box. */
export function intoBox({ x0, y0, x1, y1 }: Edges, target: { width: number; height: number }): Matrix {
  const sx = target.width / (x1 - x0);
  const sy = target.height / (y1 - y0);
  return [sx, 0, 0, sy, -x0 * sx, -y0 * sy];
}

/** The whole pixels in a part of a length, as fractions of that: those that two parts share would show the other one. */
function wholeSpan(start: number, share: number, pixels: number): [start: number, share: number] {
  const first = Math.min(pixels - 1, Math.ceil(start * pixels - 1e-3));
  const end = Math.max(first + 1, Math.floor((start + share) * pixels + 1e-3));
  return [first / pixels, (end - first) / pixels];
}

export function createPictureDrawing(device: Device, targets: Targets): PictureDrawing {
  const { gl } = device;
  const bare = createProgram(gl, bareShader);
  const plain = createProgram(gl, `${pictureShader}\n${drawShader}`);
  const blended = createProgram(gl, `${pictureShader}\n${softLightShader}\n${blendShader}`);

  function uniforms(picture: Picture, toClip: number[], opacity: number): Uniforms {
    const { texture, rect, uv, clip, homography, flat } = picture;
    return {
      source: texture,
      rect: [rect.x, rect.y, rect.width, rect.height],
      uvRect: uv,
      toClip,
      opacity,
      clipUv: clip ? 1 : 0,
      fillMix: flat ? [...flat, 1] : [0, 0, 0, 0],
      useHomog: homography ? 1 : 0,
      ...(homography && { homog: toGl(homography.h), invHomog: toGl(homography.inv) }),
    };
  }

  const drawing: PictureDrawing = {
    draw: (picture, toClip, opacity, blending) =>
      quad(isBare(picture) ? bare : plain, uniforms(picture, toClip, opacity), blending),
    place(picture, output, opacity, blend) {
      const toClip = outputClip(picture, output);
      const mode = blendIndex(blend);
      const { backdrop } = targets;
      const draw =
        mode > 0
          ? quad(blended, { ...uniforms(picture, toClip, opacity), backdrop, mode }, 'mix')
          : drawing.draw(picture, toClip, opacity, 'over');
      targets.draw(output.target, draw);
    },
    placePlanes(planes, picture, output, opacity, isSmall) {
      // Planes know no transparency, so what lies below them needn't be read.
      const blending = opacity >= 1 ? 'replace' : 'over';
      const placement = uniforms(picture, outputClip(picture, output), opacity);
      targets.draw(output.target, planes.draw(placement, blending, isSmall));
    },
    cutOut(picture, sheet, part) {
      const [left, width] = wholeSpan(part[0], part[2], sheet.width);
      const [top, height] = wholeSpan(part[1], part[3], sheet.height);
      const texture = targets.create(Math.round(width * sheet.width), Math.round(height * sheet.height), {
        mipmapped: true,
      });
      const uvRect: UvWindow = [left, top, width, height];
      targets.draw(texture, fullPass(bare, { source: picture.texture, uvRect, opacity: 1 }));
      return {
        ...picture,
        texture,
        uv: windowIn(uvRect, picture.uv),
        // What shows the part as it is goes on to its edges, which may lie within a pixel.
        clip: picture.clip && !picture.uv.every((side, index) => side === part[index]),
      };
    },
    dispose() {
      bare.dispose();
      plain.dispose();
      blended.dispose();
    },
  };
  return drawing;
}
