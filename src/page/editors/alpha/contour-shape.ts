/** The shape that the contour dialog makes of a clip, in the three forms that there are. */

import { applyMatrix } from '#core/base/matrix.ts';
import { type AlphaAnalysis, alphaChannel, atSize } from '#core/clips/alpha-geometry.ts';
import { cornerPoints, project } from '#core/effects/warp/corner-pin.ts';
import type { FrameScene, SceneLayer } from '#core/frame/types.ts';
import { contourBox, contourSize, MAX_CONTOUR_SIDE } from '#core/graphics/contour-frame.ts';
import { t } from '#core/language/i18n.ts';
import type { ShapeRecord } from '#core/records/graphics.ts';
import type { Layer, Rect, Size } from '#core/records/project.ts';
import { blankCanvas, contextOf } from '../../draw/canvas.ts';
import { type Compositor, createCompositor } from '../../gpu/compositor.ts';
import { analyzeAlphaPixels, readAlphaSource } from '../../media/alpha-analysis.ts';
import { previewScene, stageSources } from '../../stage/preview.ts';
import type { ContourClip } from './contour-clip.ts';

export interface ContourSettings {
  readonly isOutline: boolean;
  readonly threshold: number;
  /** In pixels of the picture. */
  readonly tolerance: number;
  readonly follows: boolean;
  /** At which an independent shape is taken. */
  readonly frame: number;
}

export interface Contour extends Pick<ContourClip, 'sourceId' | 'place'> {
  readonly shape: Partial<ShapeRecord> & Size;
}

/** Films and followed pictures take part in every frame of their source; otherwise the shape is that of one frame. */
export async function contourOf(clip: Layer, settings: ContourSettings): Promise<Contour> {
  const { threshold, tolerance, follows } = settings;
  if (clip.video) return filmContour(clip, settings);
  const analysis = await readAlphaSource(clip, threshold, tolerance);
  if (!analysis.bounds) throw new Error(t('그림이 전부 투명해 원본 사각형을 사용합니다.'));
  if (!follows) return frameContour(clip, settings);
  const size = contourSize(clip.dimensions);
  const { paths } = atSize(analysis, size);
  return {
    sourceId: clip.id,
    place: { follow: { threshold, tolerance } },
    shape: { type: 'path', ...size, paths, ...looks(settings, 2) },
  };
}

/** Only a box: what is drawn is the film's own alpha. */
export function filmContour(clip: Layer, settings: Pick<ContourSettings, 'isOutline'>): Contour {
  return {
    sourceId: clip.id,
    place: { follow: { threshold: 8, tolerance: 1 } },
    shape: { ...contourBox(contourSize(clip.dimensions)), ...looks(settings, 4) },
  };
}

function looks({ isOutline }: Pick<ContourSettings, 'isOutline'>, strokeWidth: number): Partial<ShapeRecord> {
  return {
    fill: '#000000',
    fillEnabled: !isOutline,
    stroke: '#ffffff',
    strokeEnabled: isOutline,
    strokeWidth,
  };
}

async function frameContour(clip: Layer, settings: ContourSettings): Promise<Contour> {
  const found = stageOf(previewScene(settings.frame), clip.id);
  if (!found) throw new Error(t('클립이 보이는 프레임에서 윤곽을 만드세요.'));
  const { stage, node } = found;
  const rect = drawnRect(node);
  const density = Math.min(1, MAX_CONTOUR_SIDE / rect.width, MAX_CONTOUR_SIDE / rect.height);
  const size = { width: Math.ceil(rect.width * density), height: Math.ceil(rect.height * density) };
  const { threshold, tolerance } = settings;
  const alpha = alphaOf({ ...stage, layers: [bare(node)] }, rect, density, size);
  const { paths }: AlphaAnalysis = await analyzeAlphaPixels(
    alpha,
    size.width,
    size.height,
    threshold,
    tolerance * density,
  );
  if (!paths.length) throw new Error(t('윤곽을 찾지 못했습니다.'));
  return {
    sourceId: clip.id,
    place: { rect, stage: { width: stage.width, height: stage.height } },
    shape: { type: 'path', ...size, paths, ...looks(settings, 2) },
  };
}

/** The stage on which a clip stands, the canvas or the inside of a group, with the clip's node on it. */
function stageOf(stage: FrameScene, id: string): { stage: FrameScene; node: SceneLayer } | null {
  for (const node of stage.layers) {
    const found = node.id === id ? { stage, node } : node.children && stageOf(node.children, id);
    if (found) return found;
  }
  return null;
}

/** The whole pixels of its stage that a node may draw on. */
function drawnRect({ region, homography, matrix }: SceneLayer): Rect {
  const corners = cornerPoints(region).map(([x, y]) =>
    applyMatrix(matrix, ...(homography ? project(homography.h, x, y) : ([x, y] as const))),
  );
  const [xs, ys] = [corners.map(({ x }) => x), corners.map(({ y }) => y)];
  const [x, y] = [Math.floor(Math.min(...xs)), Math.floor(Math.min(...ys))];
  return {
    x,
    y,
    width: Math.max(1, Math.ceil(Math.max(...xs)) - x),
    height: Math.max(1, Math.ceil(Math.max(...ys)) - y),
  };
}

/** The picture itself, without what spreads or lights it. */
function bare(node: SceneLayer): SceneLayer {
  return { ...node, opacity: 1, blur: 0, blurs: [], shadow: undefined, lights: undefined, blend: undefined };
}

let compositor: Compositor | undefined;

function alphaOf(scene: FrameScene, { x, y }: Rect, density: number, size: Size): Uint8Array<ArrayBuffer> {
  compositor ??= createCompositor(document.createElement('canvas'));
  const { canvas } = compositor;
  Object.assign(canvas, size);
  compositor.render(scene, stageSources(), { view: { scale: density, x: -x * density, y: -y * density } });
  compositor.forget(new Set());
  const context = contextOf(blankCanvas(size.width, size.height));
  context.drawImage(canvas, 0, 0);
  return alphaChannel(context.getImageData(0, 0, size.width, size.height).data);
}
