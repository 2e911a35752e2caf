/** What an arrow looks like at a frame, for an SVG file that could not say it in lines. */

import { isBeforeHorizon } from '#core/effects/warp/corner-pin.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import { findNode } from '#core/frame/scene-tree.ts';
import { nodeBlurs, shapeExtent, shapeLooks, shapeScale } from '#core/frame/shape-pixels.ts';
import type { SceneLayer } from '#core/frame/types.ts';
import { openLineBounds } from '#core/graphics/shape/shape-stroke.ts';
import { t } from '#core/language/i18n.ts';
import type { ShapeRecord } from '#core/records/graphics.ts';
import type { Layer, Project, Rect, Size } from '#core/records/project.ts';
import { createShapeRenderer } from './shape-renderer.ts';

const LARGEST_SIDE = 8192;
const MOST_PIXELS = 16 * 1024 * 1024;
const TOLERANCE = 1e-6;

export interface ShapeAppearance {
  canvas: HTMLCanvasElement;
  /** What the canvas covers, in pixels from the corner of the shape's box; never less than that box. */
  bounds: Rect;
  pixelRatio: 1 | 2;
}

/** Two pixels for each of the shape, where that isn't too much. `limit` is the longest side of a GPU picture. */
export function svgAppearancePixelRatio(width: number, height: number, limit: number): 1 | 2 {
  return 2 * width <= limit && 2 * height <= limit && 4 * width * height <= MOST_PIXELS ? 2 : 1;
}

/** Null where the lines of the shape say it all. */
export function svgArrowAppearance(
  layer: Layer,
  project: Project,
  frame: number,
  { maxPixelRatio = 2 }: { maxPixelRatio?: 1 | 2 } = {},
): ShapeAppearance | null {
  if (maxPixelRatio !== 1 && maxPixelRatio !== 2) throw new Error(t('도형 설정 오류'));
  if (layer.blend) throw new Error(t('혼합 방식이 적용된 화살표는 아직 SVG로 내보낼 수 없습니다.'));
  const node = findNode(sceneFrame(project, frame), layer.id);
  const shape = node?.shape;
  if (!node || !shape) return null;
  demandExpressible(!node.mesh);
  if (!isDistorted(node)) return null;
  demandExpressible(!layer.followContour);
  const area = coveredArea(node, shape);
  demandSize(!node.homography || isBeforeHorizon(node.homography.h, area, 1e-6));
  demandExpressible(isDrawable(node, shape));

  const mapped = shapeLooks(node, shape);
  const blurs = nodeBlurs(node).map(({ amount }, index) => ({
    ...mapped.blurs[index]!,
    renderPadding: (Math.ceil(3 * amount) + 2) * mapped.scale,
  }));
  const looks = { ...mapped, blurs };
  const bounds = shapeExtent(node, shape, area, looks, lightReach(looks.lights));
  const { width, height } = bounds;
  // Anything but a comparison that holds, so that no number at all is too large too.
  demandSize(width <= LARGEST_SIDE && height <= LARGEST_SIDE && width * height <= MOST_PIXELS);
  const renderer = createShapeRenderer();
  try {
    const { maxSize } = renderer;
    demandSize(width <= maxSize && height <= maxSize);
    const pixelRatio = maxPixelRatio === 1 ? 1 : svgAppearancePixelRatio(width, height, maxSize);
    const canvas = renderer.draw(node, shape, bounds, looks, { pixelRatio });
    return { canvas, bounds, pixelRatio };
  } finally {
    renderer.close();
  }
}

function demandExpressible(condition: boolean): asserts condition {
  if (!condition) throw new Error(t('이 변형과 효과 조합은 아직 SVG로 내보낼 수 없습니다.'));
}

function demandSize(condition: boolean): asserts condition {
  if (!condition) throw new Error(t('도형이 너무 커서 SVG로 내보낼 수 없습니다.'));
}

function isBlurred(node: SceneLayer): boolean {
  return nodeBlurs(node).some(({ amount }) => amount > 0);
}

function isDistorted(node: SceneLayer): boolean {
  const { homography, warps, shadow, lights } = node;
  return Boolean(homography || warps.length || shadow || lights?.length) || isBlurred(node);
}

/**
 * Effects are measured on the canvas. They are the same in the shape's pixels only if the clip is turned and
 * enlarged alike in all directions.
 */
function isDrawable(node: SceneLayer, shape: Size): boolean {
  const [a, b, c, d] = node.matrix;
  const determinant = a * d - b * c;
  if (!(Number.isFinite(determinant) && Math.abs(determinant) >= 1e-8)) return false;
  if (!isBlurred(node) && !node.shadow && !node.lights?.length) return true;
  const [across, down] = [Math.hypot(a, b), Math.hypot(c, d)];
  const [sx, sy] = shapeScale(node, shape);
  return (
    Math.abs(across - down) <= TOLERANCE * Math.max(across, down) &&
    Math.abs(a * c + b * d) <= TOLERANCE * across * down &&
    Math.abs(sx - sy) <= TOLERANCE * Math.max(sx, sy)
  );
}

/** The part of the node's box that the line, its heads and its waves cover. */
function coveredArea({ content, uv, warps, region, shapeSize }: SceneLayer, shape: ShapeRecord): Rect {
  const layout = shapeSize ?? shape;
  const reach = openLineBounds(shape, layout);
  const [sx, sy] = [content.width / layout.width, content.height / layout.height];
  // A camera window shows nothing beyond the box.
  const drawn = uv
    ? content
    : {
        x: content.x + reach.x * sx,
        y: content.y + reach.y * sy,
        width: reach.width * sx,
        height: reach.height * sy,
      };
  if (!warps.length) return drawn;
  const pad = warps.reduce((sum, { scale }) => sum + Math.abs(scale) / 2, 0) + 2;
  const x = Math.min(region.x, drawn.x - pad);
  const y = Math.min(region.y, drawn.y - pad);
  return {
    x,
    y,
    width: Math.max(region.x + region.width, drawn.x + drawn.width + pad) - x,
    height: Math.max(region.y + region.height, drawn.y + drawn.height + pad) - y,
  };
}

/** How far the glow of edges and reliefs reaches out of the picture. */
function lightReach(lights: SceneLayer['lights']): number {
  if (!lights?.length) return 0;
  const reaches = lights.map(({ rim, rimWidth, rimSoftness, relief, reliefDepth }) =>
    Math.max(rim > 0 ? rimWidth + 1.5 * rimSoftness : 0, relief > 0 ? 1.5 * reliefDepth : 0),
  );
  return Math.ceil(Math.max(...reaches)) + 2;
}
