/**
 * Draws a frame's tree of nodes, back to front, each through the same passes in the same order.
 * Nothing here remembers an earlier frame, except pictures that were drawn or uploaded under the same key, and what
 * `targets` keeps of draws that repeat.
 */

import { applyMatrix, type Matrix, multiply, translate } from '#core/base/matrix.ts';
import type { FrameScene, SceneLayer } from '#core/frame/types.ts';
import { blendIndex } from '#core/graphics/blend-mode.ts';
import type { LampStyle } from '#core/records/effects.ts';
import type { Rect, Size } from '#core/records/project.ts';
import { textFontsReady } from '../draw/fonts.ts';
import { createAlphaBlur } from './alpha-blur.ts';
import { createBeamPass } from './beams.ts';
import { createBlurPass } from './blur.ts';
import { contourColor, createContourBands, isContour } from './contour.ts';
import { createContourPaints } from './contour-paint.ts';
import { createDevice, WHOLE } from './device.ts';
import {
  type FrameElement,
  type FrameSource,
  type FrameSources,
  hasFrame,
  isLoaded,
} from './frame-source.ts';
import { createGradePass } from './grade.ts';
import { createLampPass, type PlacedLamp } from './lamp.ts';
import { createLightPass } from './light.ts';
import { createPictureDrawing, isBare, type Output, type Picture, wholePixels } from './picture.ts';
import type { Texture } from './program.ts';
import { createRasters } from './rasters.ts';
import { createShadowPass } from './shadow.ts';
import { createSilhouettes } from './silhouette.ts';
import { type Background, createTargets, type Target } from './targets.ts';
import { type ClipTexture, createTextures } from './textures.ts';
import { usedArea } from './used-area.ts';
import { createWarpPass } from './warp.ts';

/** Stage pixels to output pixels: scale × point + (x, y). */
export interface View {
  scale: number;
  x: number;
  y: number;
}

/** The first clip that could not be drawn as it should; the rest of the frame is there all the same. */
export interface ClipFailure {
  clipId: string;
  error: unknown;
}

/** What a frame is drawn onto, and how. */
export interface Sheet extends Size {
  view: View;
  background: Background;
  /** Leaves the canvas alone when it shows the same frame already. */
  onlyChanges: boolean;
  /** Leaves out pictures that would take too long in this frame. */
  inSteps: boolean;
}

export interface Painted {
  /** False when the canvas was left alone. */
  isDrawn: boolean;
  /** False when pictures were left out for the next frame. */
  isWhole: boolean;
  failure: ClipFailure | null;
}

export interface ScenePainter {
  paint(scene: FrameScene, sources: FrameSources, sheet: Sheet): Painted;
  /** Drops what is kept for clips that aren't shown, except for `retainBytes` of pictures. */
  forget(keep: ReadonlySet<string>, retainBytes: number): void;
  preload(id: string, image: HTMLImageElement, bitmap: ImageBitmap): Promise<boolean>;
  preloaded(id: string): boolean;
  dispose(): void;
}

const BRUSH_MASK = '#brush-mask';
/** A group that is shown enlarged is drawn larger, but never beyond this many pixels. */
const GROUP_PIXELS = 16 * 1024 * 1024;

/** Milliseconds for pictures that no frame has shown yet, where a frame may be drawn in steps. */
const NEW_PICTURES_MS = 200;

/** What one frame's levels share. */
interface Frame {
  sources: FrameSources;
  failure: ClipFailure | null;
  /** When new pictures are to wait for the next frame. One is always made. */
  until: number;
  newPictures: number;
  isWhole: boolean;
}

/** A node's picture before any look, with the node as arrowheads may have widened it. */
interface Drawable extends ClipTexture {
  node: SceneLayer;
}

export function createScenePainter(gl: WebGL2RenderingContext, antialias: boolean): ScenePainter {
  const device = createDevice(gl, antialias);
  const targets = createTargets(device);
  const textures = createTextures(device);
  const rasters = createRasters(device.maxSize);
  const drawing = createPictureDrawing(device, targets);
  const silhouettes = createSilhouettes(device, targets, drawing);
  const alphaBlur = createAlphaBlur(device, targets);
  const grades = createGradePass(device, targets);
  const warps = createWarpPass(device, targets, drawing);
  const blurs = createBlurPass(device, targets, drawing);
  const drawShadow = createShadowPass(device, targets, silhouettes, alphaBlur);
  const contourBands = createContourBands(device, targets, silhouettes);
  const contourPaints = createContourPaints(device, targets, textures);
  const lights = createLightPass(device, targets, silhouettes, alphaBlur);
  const lamps = createLampPass(device, targets);
  const beams = createBeamPass(device, targets);

  function paintLevel(scene: FrameScene, output: Output, frame: Frame): void {
    const shafts: { placed: PlacedLamp; above: number }[] = [];
    for (const [index, layer] of scene.layers.entries()) {
      if (layer.opacity <= 0) continue;
      const node = onWholePixels(layer, output);
      const paint = () => {
        if (hasLamp(node)) {
          const placed = lamps.draw(node, output);
          if (node.lamp.beams > 0) shafts.push({ placed, above: index + 1 });
        } else {
          paintNode(node, scene, output, frame);
        }
      };
      const { window } = node;
      attempt(node, frame, () =>
        window ? targets.confine(output.target, outputWindow(window, output), paint) : paint(),
      );
    }
    for (const { placed, above } of shafts) {
      const layers = scene.layers.slice(above).filter((node) => !node.lamp);
      const blockers = targets.create(output.width, output.height, { antialiased: true });
      paintLevel({ ...scene, layers }, { ...output, target: blockers }, frame);
      beams.draw(placed, blockers, output);
    }
  }

  /** Runs one step of a clip; what goes wrong is kept for the end of the frame. */
  function attempt<Result>(node: SceneLayer, frame: Frame, step: () => Result): Result | null {
    try {
      return step();
    } catch (error) {
      const [clipId = node.id] = (node.originId ?? node.id).split('#');
      frame.failure ??= { clipId, error };
      return null;
    }
  }

  function paintNode(layer: SceneLayer, scene: FrameScene, output: Output, frame: Frame): void {
    const full = multiply(output.view, layer.matrix);
    const density = Math.max(Math.hypot(full[0], full[1]), Math.hypot(full[2], full[3]), 0.001);
    const drawable = layer.children
      ? drawGroup(layer, layer.children, output, density, frame)
      : findPicture(layer, scene, full, frame);
    if (!drawable) return;
    const { node, size, planes, video } = drawable;
    const contour = isContour(node);
    const filled = !contour || node.fill !== undefined;
    const opacity = node.opacity * (node.fill?.opacity ?? 1);

    let picture: Picture = {
      texture: drawable.texture,
      rect: node.content,
      uv: node.uv ?? [...WHOLE],
      clip: node.uv !== undefined,
      matrix: node.matrix,
      homography: node.homography,
      // Decoders' planes know no transparency, but keys and masks make some.
      isOpaque: planes !== undefined && !node.key && !node.mask && !node.brushMask,
      flat: node.fill && contourColor(node.fill.rgb, node.grade),
    };
    const isGraded = (node.grade && !contour) || node.key || node.mask || node.brushMask;
    const isWarped = node.warps.length || node.mesh;
    const blurPasses = (node.blurs ?? [{ amount: node.blur ?? 0 }]).filter(({ amount }) => amount > 0);
    const hasPasses = contour || isGraded || hasPaint(node) || isWarped || blurPasses.length;
    const meetsOthers = node.shadow || node.lights?.length || blendIndex(node.blend) > 0;
    // A video at less than half its size shimmers without mipmaps. Only then are they made, as each frame needs new ones.
    const isSmall = 2 * density * node.content.width < size.width * picture.uv[2];
    if (planes && isBare(picture) && !hasPasses && !meetsOthers) {
      // That saves a pass over all of the film's pixels, however small it is shown.
      drawing.placePlanes(planes, picture, output, opacity, isSmall);
      return;
    }
    planes?.convert();

    if (video && isSmall && !isGraded) picture.texture = device.minified(picture.texture);
    let shown = size;
    if (node.cell) {
      // Masks and pins stay where they are on the clip while a sprite plays.
      const [, , width, height] = node.cell;
      picture = drawing.cutOut(picture, size, node.cell);
      shown = { width: size.width * width, height: size.height * height };
    }
    if (isGraded) picture.texture = grade(node, picture.texture, shown, density, contour);
    if (hasPaint(node)) {
      const painted = contourPaints.apply(node, picture, output);
      const { grade: correction } = node;
      const texture = correction ? grades.apply(painted, painted, { grade: correction }) : painted;
      picture = { ...picture, texture, flat: undefined, isOpaque: false };
    }
    if (isWarped) picture = warps.apply(node, picture, density);
    if (blurPasses.length) {
      picture = blurs.apply(picture, output.scale, blurPasses, usedArea(node, picture, output));
    }

    // A ghost shows the clip's picture alone.
    const whole = contour || !node.sourceId || node.afterimage;
    if (filled && whole && node.shadow) drawShadow(picture, output, node.shadow, opacity);
    if (filled && whole && node.lights?.length) lights.place(picture, output, node.lights, opacity);
    else if (filled) drawing.place(picture, output, opacity, node.blend);
    if (contour) contourBands.draw(node, { ...picture, flat: undefined }, output);
  }

  function grade(node: SceneLayer, texture: Texture, size: Size, density: number, contour: boolean): Target {
    const { key, mask, brushMask, content } = node;
    return grades.apply(texture, size, {
      grade: contour ? undefined : node.grade,
      key,
      mask,
      up: mask || brushMask ? Math.max(1, Math.min(4, (content.width * density) / size.width)) : 1,
      brush:
        brushMask &&
        ((w, h) => textures.get(node.id + BRUSH_MASK, rasters.brushMask(node, w, h), false).texture),
    });
  }

  /** The picture of a clip without children; nothing while there is none to show, or when a new one has to wait. */
  function findPicture(node: SceneLayer, scene: FrameScene, full: Matrix, frame: Frame): Drawable | null {
    const sourceId = node.sourceId ?? node.id;
    const source = frame.sources.get(sourceId);
    const isNew = !source?.video && !textures.has(node.shape ? node.id : sourceId);
    if (isNew && frame.newPictures > 0 && performance.now() > frame.until) {
      frame.isWhole = false;
      return null;
    }
    const picture = currentPicture(node, scene, full, frame);
    if (isNew && picture) frame.newPictures++;
    return picture;
  }

  function currentPicture(node: SceneLayer, scene: FrameScene, full: Matrix, frame: Frame): Drawable | null {
    const sourceId = node.sourceId ?? node.id;
    const source = frame.sources.get(sourceId);
    const { text, shape } = node;
    if (shape) {
      const raster = attempt(node, frame, () => rasters.shape(node, full));
      if (raster) return uploaded(raster.node, node.id, raster.canvas, false);
    } else if (text && textFontsReady(text)) {
      const canvas = attempt(node, frame, () => rasters.text(node, sourceId, scene.width));
      if (canvas) return uploaded(node, sourceId, canvas, false);
    }
    // A text whose fonts are still loading shows its saved picture, and so does one that can't be drawn.
    return source ? sourcePicture(node, sourceId, source) : null;
  }

  function sourcePicture(
    node: SceneLayer,
    id: string,
    { element, video = false }: FrameSource,
  ): Drawable | null {
    const ready = video ? hasFrame(element) : isLoaded(element);
    return ready || textures.has(id) ? uploaded(node, id, element, video) : null;
  }

  function uploaded(node: SceneLayer, id: string, element: FrameElement, video: boolean): Drawable {
    return { node, ...textures.get(id, element, video) };
  }

  /** A group's stage, or what lies below a focus clip, drawn as one picture. */
  function drawGroup(
    node: SceneLayer,
    children: FrameScene,
    output: Output,
    density: number,
    frame: Frame,
  ): Drawable {
    const area = node.adjustment
      ? shownArea(node, output)
      : { x: 0, y: 0, width: children.width, height: children.height };
    const wanted = node.adjustment ? output.scale : density * stageDensity(node, children);
    const scale = Math.min(wanted, device.finest(area, GROUP_PIXELS));
    const width = wholePixels(area.width * scale);
    const height = wholePixels(area.height * scale);
    const target = targets.create(width, height, { antialiased: true });
    // It fills its pixels to the last one: as they are rounded up, its far edges would jump while the group grows.
    const [across, down] = [width / area.width, height / area.height];
    const view: Matrix = [across, 0, 0, down, -area.x * across, -area.y * down];
    paintLevel(children, { target, width, height, scale, view, stage: children }, frame);
    return {
      node: node.adjustment ? { ...node, content: area, region: area } : node,
      texture: target,
      size: target,
      video: false,
    };
  }

  return {
    paint(scene, sources, { width, height, view: { scale, x, y }, background, onlyChanges, inSteps }) {
      const until = inSteps ? performance.now() + NEW_PICTURES_MS : Number.POSITIVE_INFINITY;
      const frame: Frame = { sources, failure: null, until, newPictures: 0, isWhole: true };
      textures.nextFrame();
      targets.begin({ width, height }, background);
      const view: Matrix = [scale, 0, 0, scale, x, y];
      paintLevel(scene, { target: null, width, height, scale, view, stage: scene }, frame);
      const isDrawn = targets.finish(onlyChanges);
      device.sweep();
      return { isDrawn, isWhole: frame.isWhole, failure: frame.failure };
    },
    forget(keep, retainBytes) {
      rasters.forget(keep);
      contourPaints.forget(keep);
      textures.trim((id) => keep.has(id) || keep.has(ownerOf(id)), retainBytes);
      device.sweep();
    },
    preload: textures.preload,
    preloaded: textures.has,
    dispose() {
      rasters.clear();
      for (const part of [
        ...[drawing, silhouettes, alphaBlur, grades, warps, blurs, contourBands, contourPaints],
        ...[lights, lamps, beams, textures, targets, device],
      ]) {
        part.dispose();
      }
    },
  };
}

function hasLamp(node: SceneLayer): node is SceneLayer & { lamp: LampStyle } {
  return node.lamp !== undefined;
}

function hasPaint(node: SceneLayer): node is SceneLayer & { contourPaint: object } {
  return node.contourPaint !== undefined;
}

/** A window on the stage, in output pixels. */
function outputWindow({ x, y, width, height }: Rect, { scale, view }: Output): Rect {
  const corner = applyMatrix(view, x, y);
  return { ...corner, width: width * scale, height: height * scale };
}

/**
 * A transition's picture, moved so that its edge inside of the stage lies between two pixels of the output. Where two meet
 * within a pixel, what is behind them would shine through.
 */
function onWholePixels(node: SceneLayer, { scale, view }: Output): SceneLayer {
  if (!node.window) return node;
  const { x, y, width, height } = node.window;
  const edge = applyMatrix(view, x < 0 ? x + width : x, y < 0 ? y + height : y);
  const shift = (moved: number, at: number) => (moved ? (Math.round(at) - at) / scale : 0);
  return { ...node, matrix: multiply(translate(shift(x, edge.x), shift(y, edge.y)), node.matrix) };
}

/** Stage pixels that a group's stage is enlarged by, beyond the node's own matrix. */
function stageDensity({ content, uv = [...WHOLE] }: SceneLayer, stage: Size): number {
  return Math.max(content.width / (stage.width * uv[2]), content.height / (stage.height * uv[3]));
}

/**
 * What the output shows of the stage, with room for the blurs to draw from. That is whole pixels of the output: on others all
 * would be drawn a little soft, and jump while a blur grows.
 */
function shownArea({ blurs = [] }: SceneLayer, { width, height, scale, view }: Output): Rect {
  const reach = 3 * Math.max(0, ...blurs.map((pass) => pass.amount)) + 2;
  const pad = wholePixels(reach * scale) / scale;
  return {
    x: -view[4] / scale - pad,
    y: -view[5] / scale - pad,
    width: width / scale + 2 * pad,
    height: height / scale + 2 * pad,
  };
}

/** The node that a mask's or a paint's texture belongs to. A ghost's mask is its clip's. */
function ownerOf(textureId: string): string {
  const owner = /^(.*)#(?:brush-mask|contour-paint)$/.exec(textureId)?.[1] ?? textureId;
  return owner.split('#view')[0]!;
}
