/** What needs the whole scene at once: shapes that follow another clip's outline, and lights that follow lamps. */

import { applyMatrix, identity, inverseAffine, type Matrix, multiply } from '../base/matrix.ts';
import { firstById, indexed } from '../clips/project-index.ts';
import { wholeName } from '../edits/part-names.ts';
import { hexToRgb } from '../effects/looks/color-grade.ts';
import { lightStyle } from '../effects/looks/light.ts';
import { shadowStyle } from '../effects/looks/shadow.ts';
import { followedPaths } from '../graphics/contour-frame.ts';
import { sheetSize } from '../graphics/sprite.ts';
import type { LightSample, Point } from '../records/effects.ts';
import type { Paint, ShapeRecord } from '../records/graphics.ts';
import type { FollowContour, Layer, Project } from '../records/project.ts';
import { type CanvasNode, childSceneMatrix, sceneLayerAt } from './scene-tree.ts';
import type { ContourOutline, FrameScene, SceneLayer } from './types.ts';

/** Completes a scene in place. */
export function finishScene(scene: FrameScene, project: Project): FrameScene {
  finishContours(scene, project);
  finishLights(scene, project);
  return scene;
}

function clipsById({ layers }: Project): (id: string) => Layer | undefined {
  const byId = indexed(layers, 'clips', (list) => firstById(list));
  return (id) => (byId ? byId.get(id) : layers.find((clip) => clip.id === id));
}

/** Lays each shape that follows a clip exactly over that clip, whatever groups the two are in. */
export function finishContours(root: FrameScene, project: Project): void {
  const clipOf = clipsById(project);

  const finishLevel = (scene: FrameScene): void => {
    scene.layers = scene.layers.filter((node) => {
      if (node.children) finishLevel(node.children);
      const link = clipOf(node.originId ?? node.id)?.followContour;
      if (!link || node.afterimage) return true;
      const followed = clipOf(link.sourceId);
      const source = sceneLayerAt(root, link.sourceId);
      const own = sceneLayerAt(root, node.id);
      const toStage = own && inverseAffine(own.parentMatrix);
      if (!followed || !source || !toStage) return false;
      cover(node, source, toStage);
      // A transition shows the outline as far as the picture. Another stage has a window of its own.
      if (sameMatrix(own.parentMatrix, source.parentMatrix)) node.window = source.window ?? node.window;
      return followed.video
        ? followVideo(node, source, followed)
        : followPicture(node, source, followed, link);
    });
  };
  finishLevel(root);
}

const sameMatrix = (a: Matrix, b: Matrix) => a.every((value, index) => value === b[index]);

function cover(node: SceneLayer, source: CanvasNode, toStage: Matrix): void {
  const { width, height, content, region, warps, uv, cell, homography, mesh } = source;
  Object.assign(node, { width, height, content, region, warps, uv, cell, homography, mesh });
  node.matrix = multiply(toStage, source.matrix);
  node.opacity *= source.opacity;
}

/** False when the picture has no outline, as one that is transparent everywhere. */
function followPicture(
  node: SceneLayer,
  { content }: CanvasNode,
  followed: Layer,
  link: FollowContour,
): boolean {
  const { dimensions, placement } = followed;
  const { scaleX = 1, scaleY = 1 } = placement;
  const { shape } = node;
  // The outline is that of a whole sprite sheet, of which a cell shows.
  const sheet = sheetSize(followed);
  node.shapeSize = {
    width: (content.width * Math.abs(scaleX) * sheet.width) / dimensions.width,
    height: (content.height * Math.abs(scaleY) * sheet.height) / dimensions.height,
  };
  const paths = shape && followedPaths(shape, followed, link);
  if (!paths) return true;
  node.shape = { ...shape, paths };
  return paths.length > 0;
}

/** Replaces the shape by the colours of the video's silhouette. False when nothing of it would show. */
function followVideo(node: SceneLayer, source: CanvasNode, followed: Layer): boolean {
  const { shape } = node;
  if (!shape) return false;
  const size = source.content.width * Math.abs(followed.placement.scaleX ?? 1);
  const scale = shape.width ? size / shape.width : 1;
  const { width, height, fill, paint, strokeOpacity } = shape;
  const stroked = shape.strokeEnabled && strokeOpacity > 0;
  const strokeWidth = stroked && shape.strokeWidth > 0 ? shape.strokeWidth : 0;

  node.sourceId = followed.id;
  node.contourVideoTime = source.videoTime;
  node.shape = undefined;
  node.shapeSize = undefined;
  if (shape.fillEnabled && shape.fillOpacity > 0) {
    node.fill = { rgb: hexToRgb(fill), opacity: shape.fillOpacity };
    if (paint && isPainted(paint)) node.contourPaint = { width, height, fill, paint };
  }
  if (strokeWidth) {
    node.stroke = { rgb: hexToRgb(shape.stroke), opacity: strokeOpacity, width: strokeWidth * scale };
  }
  if (stroked && shape.outlines) node.contourOutlines = outlineBands(shape, strokeWidth, scale);
  return Boolean(node.fill || node.stroke || node.contourOutlines?.length);
}

function isPainted({ colorTo, fills, texture, textureOpacity }: Paint): boolean {
  const layered = fills.some((fill) => fill.visible && fill.opacity > 0);
  return Boolean(colorTo) || layered || (texture !== 'none' && textureOpacity > 0);
}

/** The outlines one after the other, inwards from the stroke. */
function outlineBands(
  { outlines = [], strokeOpacity }: ShapeRecord,
  strokeWidth: number,
  scale: number,
): ContourOutline[] {
  let depth = strokeWidth;
  return outlines.map(({ color, gap, width, opacity }) => {
    const near = depth + gap;
    depth = near + width;
    return {
      rgb: hexToRgb(color),
      opacity: opacity * strokeOpacity,
      near: near * scale,
      far: depth * scale,
    };
  });
}

/** Where the middle of a node's picture lies on the canvas, and how the stage that the node stands on lies there. */
interface Place {
  centre: Point;
  stage: Matrix;
}
type PlaceOf = (id: string) => Place | undefined;

/** Turns lights towards their lamps and brings lights and shadows into the form that is drawn. */
export function finishLights(scene: FrameScene, project: Project): void {
  const places = new Map<string, Place>();
  const clipOf = clipsById(project);
  const wholeOf = (id: string) => wholeName(clipOf(id) ?? { id });
  // A lamp that was cut, or whose group was, goes on in its next part.
  const placeOf: PlaceOf = (id) => {
    if (places.has(id)) return places.get(id);
    const whole = wholeOf(id);
    const part = [...places.keys()].find((drawn) => wholeOf(drawn) === whole);
    return part === undefined ? undefined : places.get(part);
  };
  const locate = (level: FrameScene, stage: Matrix): void => {
    for (const node of level.layers) {
      const { x, y, width, height } = node.content;
      const centre = applyMatrix(multiply(stage, node.matrix), x + width / 2, y + height / 2);
      places.set(node.id, { centre, stage });
      if (node.children) locate(node.children, multiply(stage, childSceneMatrix(node)));
    }
  };
  const light = (level: FrameScene): void => {
    for (const node of level.layers) {
      if (node.children) light(node.children);
      if (node.pendingLight) applyLights(node, node.pendingLight, placeOf);
    }
  };
  locate(scene, identity());
  light(scene);
}

function applyLights(
  node: SceneLayer,
  { lights, shadow }: NonNullable<SceneLayer['pendingLight']>,
  placeOf: PlaceOf,
): void {
  const turned = lights.map((sample) => towardsLamp(sample, node.id, placeOf));
  const [main] = turned;
  // The main light comes last, so that it lands on top.
  const styles = turned.flatMap((sample) => lightStyle(sample) ?? []).reverse();
  node.pendingLight = undefined;
  node.lights = styles.length ? styles : undefined;
  node.lightAngle = main?.angle;
  node.shadow = shadowStyle(shadow, main) ?? undefined;
}

/** The angle counts on the clip's own stage, which a group may turn, stretch or mirror. */
function towardsLamp(light: LightSample, id: string, placeOf: PlaceOf): LightSample {
  const own = placeOf(id);
  const lamp = light.source !== undefined && light.source !== id && placeOf(light.source);
  const toStage = own && lamp && inverseAffine(own.stage);
  if (!toStage) return light;
  const [from, to] = [own.centre, lamp.centre].map(({ x, y }) => applyMatrix(toStage, x, y)) as [
    Point,
    Point,
  ];
  const dx = to.x - from.x;
  const dy = to.y - from.y;
  if (Math.hypot(dx, dy) < 1e-6) return light;
  return { ...light, angle: ((Math.atan2(-dy, dx) * 180) / Math.PI + 360) % 360 };
}
