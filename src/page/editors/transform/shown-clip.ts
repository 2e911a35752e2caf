/** The selected clip as the frame on the canvas has it: what is drawn around it lies where the compositor drew it. */

import { type UvWindow, windowIn } from '#core/base/geometry.ts';
import { applyMatrix } from '#core/base/matrix.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { cornerPoints, project } from '#core/effects/warp/corner-pin.ts';
import { type CanvasNode, sceneLayerAt } from '#core/frame/scene-tree.ts';
import { isOpenPath, openLineBounds } from '#core/graphics/shape/shape-stroke.ts';
import type { PicturePoint, Point } from '#core/records/effects.ts';
import type { Layer, Rect } from '#core/records/project.ts';
import { selectedTab } from '../../kit/elements.ts';
import { active } from '../../session/session.ts';
import { shownScene } from '../../stage/preview.ts';

export interface ShownClip
  extends Pick<
    CanvasNode,
    | 'matrix'
    | 'parentMatrix'
    | 'content'
    | 'uv'
    | 'cell'
    | 'homography'
    | 'lightAngle'
    | 'shape'
    | 'shapeSize'
  > {
  readonly clip: Layer;
}

/** Null while the selected clip has no picture at the playhead. */
export function shownClip(): ShownClip | null {
  const clip = active();
  if (!clip || isAudioSource(clip.src)) return null;
  const node = sceneLayerAt(shownScene(), clip.id);
  return node ? { ...node, clip } : null;
}

const WHOLE: UvWindow = [0, 0, 1, 1];

let latest: ShownClip | null = null;

/** The clip that the transform tab draws around. Asked in every drawn frame. */
export function transformedClip(): ShownClip | null {
  latest = selectedTab() === 'transform' ? shownClip() : null;
  return latest;
}

/** The same as it was drawn last. The steps of a drag take it, since another scene would cost as much as a frame. */
export function drawnClip(clipId: string): ShownClip | null {
  return latest?.clip.id === clipId ? latest : null;
}

/** The corners of the clip's picture on the canvas, in the order of `CORNER_KEYS`. */
export function cornersOnCanvas({ clip, content, matrix }: ShownClip): Point[] {
  return cornerPoints(content, clip.corners).map(([x, y]) => applyMatrix(matrix, x, y));
}

/** From fractions of the clip's picture, or of a sprite's cell, to the canvas, through crops and moved corners. */
export function pictureToCanvas(shown: ShownClip) {
  const { content, uv = WHOLE, cell = WHOLE, homography, matrix } = shown;
  const [left, top, width, height] = windowIn(cell, uv);
  const picture = pictureInBox(shown);
  return ([u, v]: Readonly<PicturePoint>): Point => {
    const x = content.x + ((picture.x + u * picture.width - left) / width) * content.width;
    const y = content.y + ((picture.y + v * picture.height - top) / height) * content.height;
    return applyMatrix(matrix, ...(homography ? project(homography.h, x, y) : ([x, y] as const)));
  };
}

/** What the picture covers, in shares of the clip's box. An open line reaches out of that by its stroke and heads. */
function pictureInBox({ shape, shapeSize }: ShownClip): Rect {
  if (!shape || !isOpenPath(shape)) return { x: 0, y: 0, width: 1, height: 1 };
  const layout = shapeSize ?? shape;
  const { x, y, width, height } = openLineBounds(shape, layout);
  return {
    x: x / layout.width,
    y: y / layout.height,
    width: width / layout.width,
    height: height / layout.height,
  };
}
