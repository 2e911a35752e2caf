/** A clip's picture as a painted mask meets it: before anything moves, bends or colours it. */

import { findNode } from '#core/frame/scene-tree.ts';
import type { FrameScene, SceneLayer } from '#core/frame/types.ts';
import { isOpenPath, openLineBounds } from '#core/graphics/shape/shape-stroke.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer, Rect } from '#core/records/project.ts';
import { blankCanvas, contextOf } from '../../draw/canvas.ts';
import { loadTextFonts } from '../../draw/fonts.ts';
import { closeCompositor, createCompositor } from '../../gpu/compositor.ts';
import { elementSize, type FrameSources, isLoaded } from '../../gpu/frame-source.ts';

/**
 * Renders one clip by itself and copies the result to plain canvases, once without its shape mask
 * and once more with it if it has one. The clip's node is looked up in the scene, measured by
 * `pictureArea`, stripped by `bare` of placement, opacity and warps, and drawn by a compositor
 * made for this call. Fonts have to be loaded before a text is drawn, and the compositor is closed
 * even when drawing throws.
 */
const LONGEST_SIDE = 1024;

export interface ClipPicture {
  readonly whole: HTMLCanvasElement;
  /** With the clip's shape mask. */
  readonly masked: HTMLCanvasElement;
}

export async function clipPicture(
  clip: Layer,
  scene: FrameScene,
  sources: FrameSources,
): Promise<ClipPicture> {
  const node = findNode(scene, clip.id);
  if (!node) throw new Error(t('클립이 보이는 프레임에서 마스크를 편집하세요.'));
  if (node.text) await loadTextFonts(node.text);
  const { x, y, width, height } = pictureArea(node, clip, sources);
  // Only ever shrinks: 4096 by 2048 gets 0.25 and becomes 1024 by 512, while 400 by 200 stays as
  // it is. Very thin pictures keep at least one pixel per side.
  const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height));
  const [pixelWidth, pixelHeight] = [width, height].map((length) => Math.max(1, Math.round(length * scale)));
  const compositor = createCompositor(blankGpuCanvas(pixelWidth!, pixelHeight!), { antialias: false });
  const layout = node.shape ? (node.shapeSize ?? node.shape) : { width, height };
  // Moves the area's corner to the canvas's corner: if a line's stroke starts at x = -20, its box
  // is drawn at 20 and nothing is cut off.
  const content = { x: -x, y: -y, width: layout.width, height: layout.height };
  const draw = (mask: SceneLayer['mask']) => {
    const plain = { ...bare(node), content, region: content, mask };
    compositor.render({ ...scene, layers: [plain] }, sources, { view: { scale, x: 0, y: 0 } });
    const canvas = blankCanvas(pixelWidth, pixelHeight);
    // Both drawings use the compositor's one canvas, so each is copied out before the next
    // replaces it.
    contextOf(canvas).drawImage(compositor.canvas, 0, 0);
    return canvas;
  };
  try {
    const whole = draw(undefined);
    // Without a mask both fields hold the same canvas, so drawing on one would change the other.
    return { whole, masked: node.mask ? draw(node.mask) : whole };
  } finally {
    closeCompositor(compositor);
  }
}

function blankGpuCanvas(width: number, height: number): HTMLCanvasElement {
  return Object.assign(document.createElement('canvas'), { width, height });
}

/** What the picture covers, in its own pixels. An open line reaches out of its box by its stroke and heads. */
function pictureArea(node: SceneLayer, { dimensions }: Layer, sources: FrameSources): Rect {
  const { children, shape, text } = node;
  if (shape) {
    const layout = node.shapeSize ?? shape;
    return isOpenPath(shape)
      ? openLineBounds(shape, layout)
      : { x: 0, y: 0, width: layout.width, height: layout.height };
  }
  if (children || text) {
    const { width, height } = children ?? dimensions;
    return { x: 0, y: 0, width, height };
  }
  // Pictures and videos have their size from the loaded element; until it is loaded there is
  // nothing to measure, so this throws.
  const element = sources.get(node.sourceId ?? node.id)?.element;
  if (!element || !isLoaded(element)) throw new Error(t('이미지를 읽지 못했습니다.'));
  return { x: 0, y: 0, ...elementSize(element) };
}

/** The node at the corner of its stage, without anything but its picture. */
function bare({ id, sourceId, children, shape, shapeSize, text, textWords, textCount }: SceneLayer) {
  return {
    ...{ id, sourceId, children, shape, shapeSize, text, textWords, textCount },
    ...{ width: 1, height: 1, opacity: 1, warps: [] },
    matrix: [1, 0, 0, 1, 0, 0],
  } satisfies Partial<SceneLayer>;
}
