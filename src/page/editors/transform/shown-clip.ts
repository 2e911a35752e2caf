/** The selected clip as the frame on the canvas has it: what is drawn around it lies where the compositor drew it. */
import { isAudioSource } from '#core/document/playback.ts';
import type { Layer } from '#core/document/types.ts';
import type { Point } from '#core/effects/types.ts';
import { cornerPoints } from '#core/effects/warp/corner-pin.ts';
import { applyMatrix } from '#core/frame/matrix.ts';
import { type CanvasNode, sceneLayerAt } from '#core/frame/scene-tree.ts';
import { selectedTab } from '../../kit/elements.ts';
import { active } from '../../session/session.ts';
import { shownScene } from '../../stage/preview.ts';

export interface ShownClip
  extends Pick<CanvasNode, 'matrix' | 'parentMatrix' | 'content' | 'homography' | 'lightAngle'> {
  readonly clip: Layer;
}

/** Null while the selected clip has no picture at the playhead. */
export function shownClip(): ShownClip | null {
  const clip = active();
  if (!clip || isAudioSource(clip.src)) return null;
  const node = sceneLayerAt(shownScene(), clip.id);
  return node ? { ...node, clip } : null;
}

/** The clip that the transform tab draws around. */
export function transformedClip(): ShownClip | null {
  return selectedTab() === 'transform' ? shownClip() : null;
}

/** The corners of the clip's picture on the canvas, in the order of `CORNER_KEYS`. */
export function cornersOnCanvas({ clip, content, matrix }: ShownClip): Point[] {
  return cornerPoints(content, clip.corners).map(([x, y]) => applyMatrix(matrix, x, y));
}
