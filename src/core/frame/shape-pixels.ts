/**
 * A clip's looks in the pixels of its own shape, for a picture of the shape that leaves out where the clip stands
 * and how it is turned and enlarged.
 */

import type { Matrix } from '../base/matrix.ts';
import { cornerPoints, project } from '../effects/warp/corner-pin.ts';
import type { LightStyle, ShadowStyle } from '../records/effects.ts';
import type { PathPoint } from '../records/graphics.ts';
import type { Rect, Size } from '../records/project.ts';
import type { SceneBlur, SceneLayer } from './types.ts';

/** Shape pixels for each stage pixel of the node's content, across and down. */
export function shapeScale({ content }: Pick<SceneLayer, 'content'>, shape: Size): PathPoint {
  return [shape.width / content.width, shape.height / content.height];
}

/** From the node's box to the pixels of a picture whose corner lies at `corner` of the shape. */
export function shapeMatrix(node: Pick<SceneLayer, 'content'>, shape: Size, corner: PathPoint): Matrix {
  const [sx, sy] = shapeScale(node, shape);
  return [sx, 0, 0, sy, -node.content.x * sx - corner[0], -node.content.y * sy - corner[1]];
}

export interface ShapeLooks {
  /** Shape pixels for each pixel of the node's stage. */
  scale: number;
  blurs: SceneBlur[];
  shadow?: ShadowStyle | undefined;
  lights?: LightStyle[] | undefined;
}

/** A node's blurs, shadow and lights. Those of a group's member are measured on the group's stage and turn with it. */
export function shapeLooks(node: SceneLayer, shape: Size): ShapeLooks {
  const { content, matrix, shadow, lights } = node;
  const [a, b, c, d, e, f] = matrix;
  const determinant = a * d - b * c;
  const [sx, sy] = shapeScale(node, shape);
  const scale = sx / Math.max(1e-8, Math.hypot(a, b));
  const direction = (u: number, v: number): PathPoint => [
    (sx * (d * u - c * v)) / determinant,
    (sy * (a * v - b * u)) / determinant,
  ];
  const blur = (pass: SceneBlur): SceneBlur => {
    const { x = 0, y = 0, angle = 0, radius, feather } = pass;
    const [fromX, fromY] = direction(x - e, y - f);
    const radians = (angle * Math.PI) / 180;
    // Angles count upwards while y runs downwards.
    const [u, v] = direction(Math.cos(radians), -Math.sin(radians));
    return {
      ...pass,
      amount: pass.amount * scale,
      x: fromX - content.x * sx,
      y: fromY - content.y * sy,
      angle: (Math.atan2(-v, u) * 180) / Math.PI,
      ...(radius !== undefined && { radius: radius * scale }),
      ...(feather !== undefined && { feather: feather * scale }),
    };
  };
  const light = (style: LightStyle): LightStyle => {
    const [x, y] = direction(...style.dir);
    const length = Math.hypot(x, y) || 1;
    return {
      ...style,
      dir: [x / length, y / length],
      rimWidth: style.rimWidth * scale,
      rimSoftness: style.rimSoftness * scale,
      reliefDepth: style.reliefDepth * scale,
    };
  };
  const [shadowX, shadowY] = shadow ? direction(shadow.x, shadow.y) : [0, 0];
  return {
    scale,
    blurs: nodeBlurs(node).map(blur),
    shadow: shadow && { ...shadow, x: shadowX, y: shadowY, blur: shadow.blur * scale },
    lights: lights?.map(light),
  };
}

export function nodeBlurs({ blurs, blur = 0 }: Pick<SceneLayer, 'blurs' | 'blur'>): SceneBlur[] {
  return blurs ?? [{ amount: blur }];
}

/**
 * The whole shape pixels that an area of the node's box covers with all its looks, and the shape's own box.
 * Lights reach `lightReach` beyond the picture.
 */
export function shapeExtent(
  node: Pick<SceneLayer, 'content' | 'homography'>,
  shape: Size,
  area: Rect,
  { blurs, shadow }: ShapeLooks,
  lightReach = 0,
): Rect {
  const [sx, sy] = shapeScale(node, shape);
  const blurred = blurs
    .filter(({ amount }) => amount > 0)
    .reduce((sum, { amount }) => sum + Math.ceil(3 * amount) + 2, 0);
  const corners = cornerPoints(area).map(([cornerX, cornerY]): PathPoint => {
    const [x, y] = node.homography ? project(node.homography.h, cornerX, cornerY) : [cornerX, cornerY];
    return [(x - node.content.x) * sx, (y - node.content.y) * sy];
  });
  /** From where to where the looks reach along one axis. */
  const span = (axis: 0 | 1, offset: number, length: number): [from: number, to: number] => {
    const places = corners.map((corner) => corner[axis]);
    const from = Math.min(...places) - blurred;
    const to = Math.max(...places) + blurred;
    const ends: [number, number] = [Math.min(0, from - lightReach), Math.max(length, to + lightReach)];
    if (shadow) {
      const middle = (from + to) / 2 + offset;
      const reach = ((to - from) / 2 + Math.ceil(1.5 * shadow.blur) + 2) * shadow.size;
      ends[0] = Math.min(ends[0], middle - reach);
      ends[1] = Math.max(ends[1], middle + reach);
    }
    return [Math.floor(ends[0]), Math.ceil(ends[1])];
  };
  const [left, right] = span(0, shadow?.x ?? 0, shape.width);
  const [top, bottom] = span(1, shadow?.y ?? 0, shape.height);
  return { x: left, y: top, width: right - left, height: bottom - top };
}
