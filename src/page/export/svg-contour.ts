/** Turns a shape that follows another clip's outline into a plain path, for an SVG file. */

import type { UvWindow } from '#core/base/geometry.ts';
import { type AlphaAnalysis, alphaChannel, atSize } from '#core/clips/alpha-geometry.ts';
import { isBeforeHorizon } from '#core/effects/warp/corner-pin.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import { findNode } from '#core/frame/scene-tree.ts';
import { type ShapeLooks, shapeExtent, shapeLooks, shapeScale } from '#core/frame/shape-pixels.ts';
import type { SceneLayer } from '#core/frame/types.ts';
import { t } from '#core/language/i18n.ts';
import type { BlendMode, ShapeRecord } from '#core/records/graphics.ts';
import type { Layer, Project, Rect } from '#core/records/project.ts';
import { contextOf } from '../draw/canvas.ts';
import type { FrameSources } from '../gpu/frame-source.ts';
import { analyzeAlphaPixels, readAlphaSource } from '../media/alpha-analysis.ts';
import { withVideo } from '../media/decode.ts';
import { seekVideo } from '../media/video-lifecycle.ts';
import { createShapeRenderer } from './shape-renderer.ts';

const MOST_PIXELS = 32 * 1024 * 1024;

/** Called for videos only. The canvases are in pixels of the shape; without bounds they are its box. */
export interface ContourCallbacks {
  /** The silhouette, with everything that is half transparent, and the window of the video that it shows. */
  onVideoFrame?: (canvas: HTMLCanvasElement, uv: UvWindow, bounds?: Rect) => void;
  /** What the shape looks like, where its outline and its colour don't tell. */
  onVideoAppearance?: (canvas: HTMLCanvasElement, bounds?: Rect) => void;
  /** The clip's blend mode, and whether it can stand over what the file will hold. */
  onVideoBlend?: (mode: BlendMode | undefined, supported: boolean) => void;
}

/** `shape` is the record with its colours at the frame. The loops of a video may reach out of the shape's box. */
export async function svgContourShape(
  shape: ShapeRecord,
  layer: Layer,
  project: Project,
  frame: number,
  mediaUrl: (source: string) => string = (source) => source,
  callbacks: ContourCallbacks = {},
): Promise<ShapeRecord> {
  const { followContour } = layer;
  if (!followContour) return shape;
  const source = project.layers.find(({ id }) => id === followContour.sourceId);
  if (!source) throw new Error(t('연결된 원본이 없습니다.'));
  const { threshold = 8, tolerance = 1 } = followContour;
  const { paths } = source.video
    ? await traceVideo(shape, layer, source, { project, frame, mediaUrl, callbacks, threshold, tolerance })
    : atSize(await readAlphaSource(source, threshold, tolerance), shape);
  if (!paths.length) throw new Error(t('윤곽을 찾지 못했습니다.'));
  return { ...shape, fillRule: 'evenodd', paths };
}

interface VideoTracing {
  project: Project;
  frame: number;
  mediaUrl: (source: string) => string;
  callbacks: ContourCallbacks;
  threshold: number;
  tolerance: number;
}

async function traceVideo(
  shape: ShapeRecord,
  layer: Layer,
  source: Layer,
  { project, frame, mediaUrl, callbacks, threshold, tolerance }: VideoTracing,
): Promise<Pick<AlphaAnalysis, 'paths'>> {
  const scene = sceneFrame(project, frame);
  const time = findNode(scene, source.id)?.videoTime;
  const node = findNode(scene, layer.id);
  if (time == null || !node) throw new Error(t('현재 프레임에 연결된 영상이 없습니다.'));
  const { fill, stroke, contourOutlines, shadow, lights } = node;
  const isPlain = !stroke && !contourOutlines?.length && !shadow && !lights?.length;
  callbacks.onVideoBlend?.(node.blend, fill !== undefined && isPlain);

  return withVideo(mediaUrl(source.src), async (video) => {
    await seekVideo(video, time, { fps: source.video?.fps });
    const pixels = video.videoWidth * video.videoHeight;
    if (!pixels || pixels > MOST_PIXELS) throw new Error(t('영상이 커서 윤곽을 분석할 수 없습니다.'));
    const renderer = createShapeRenderer();
    try {
      // Bands along the edge cast no shadow and catch no light.
      const mapped = shapeLooks(node, shape);
      const looks = fill ? mapped : { ...mapped, shadow: undefined, lights: undefined };
      const bounds = videoExtent(node, shape, looks, renderer.maxSize);
      const { x, y, width, height } = bounds;
      const isBox = x === 0 && y === 0 && width === shape.width && height === shape.height;
      const reported = isBox ? undefined : bounds;
      const sources: FrameSources = new Map([[source.id, { element: video, video: true }]]);

      const { blurs, scale } = looks;
      const silhouette = renderer.draw(silhouetteOf(node), shape, bounds, { blurs, scale }, { sources });
      const { data } = contextOf(silhouette).getImageData(0, 0, width, height);
      callbacks.onVideoFrame?.(silhouette, node.uv ?? [0, 0, 1, 1], reported);
      const { paths } = await analyzeAlphaPixels(alphaChannel(data), width, height, threshold, tolerance);
      if (callbacks.onVideoAppearance && hasAppearance(node, looks)) {
        const look = renderer.draw(inShapePixels(node, shape), shape, bounds, looks, { sources });
        callbacks.onVideoAppearance(look, reported);
      }
      return { paths: paths.map((loop) => loop.map(([px, py]) => [px + x, py + y])) };
    } finally {
      renderer.close();
    }
  });
}

function videoExtent(node: SceneLayer, shape: ShapeRecord, looks: ShapeLooks, maxSize: number): Rect {
  const area = node.warps.length || node.mesh ? node.region : node.content;
  const bounds = shapeExtent(node, shape, area, looks);
  const { width, height } = bounds;
  const isSound =
    (!node.homography || isBeforeHorizon(node.homography.h, area, 1e-8)) &&
    width <= maxSize &&
    height <= maxSize &&
    width * height <= MOST_PIXELS;
  if (!isSound) throw new Error(t('도형이 너무 커서 SVG로 내보낼 수 없습니다.'));
  return bounds;
}

/** All that the clip covers, in white. */
function silhouetteOf(node: SceneLayer): SceneLayer {
  return {
    ...node,
    opacity: 1,
    fill: { rgb: [1, 1, 1], opacity: 1 },
    stroke: undefined,
    contourOutlines: undefined,
    contourPaint: undefined,
    grade: undefined,
    blend: undefined,
  };
}

function hasAppearance(node: SceneLayer, { blurs, shadow, lights }: ShapeLooks): boolean {
  const { stroke, contourOutlines, grade, opacity, warps, mesh, homography } = node;
  return (
    Boolean(stroke || contourOutlines?.length || grade || warps.length || mesh || homography) ||
    Boolean(shadow || lights?.length) ||
    opacity !== 1 ||
    blurs.some(({ amount }) => amount > 0)
  );
}

/** The node with its bands in shape pixels. Its blend mode is left to the file. */
function inShapePixels(node: SceneLayer, shape: ShapeRecord): SceneLayer {
  const [scale] = shapeScale(node, shape);
  return {
    ...node,
    blend: undefined,
    stroke: node.stroke && { ...node.stroke, width: node.stroke.width * scale },
    contourOutlines: node.contourOutlines?.map((band) => ({
      ...band,
      near: band.near * scale,
      far: band.far * scale,
    })),
  };
}
