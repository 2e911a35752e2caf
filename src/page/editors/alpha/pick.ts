/** Finds the clip that is seen at a point of the canvas: through transparent parts, those behind are reached. */

import { applyMatrix, identity, inverseAffine, type Matrix, multiply } from '#core/base/matrix.ts';
import { cachedAlpha } from '#core/clips/alpha-geometry.ts';
import { project } from '#core/effects/warp/corner-pin.ts';
import { childSceneMatrix } from '#core/frame/scene-tree.ts';
import type { FrameScene, SceneLayer } from '#core/frame/types.ts';
import type { Point } from '#core/records/effects.ts';
import { type Compositor, createCompositor } from '../../gpu/compositor.ts';
import { clipById } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { shownScene, stagePreview, stageSources } from '../../stage/preview.ts';

interface Candidate {
  readonly node: SceneLayer;
  /** From the node's box to the canvas. */
  readonly matrix: Matrix;
  /** The scene with nothing but this node and the groups around it. */
  alone(): FrameScene;
}

let compositor: Compositor | undefined;

/** The id of the clip at a canvas point, '' where there is none. Without a GPU it is the one whose box is there. */
export function pickClip(point: Point, boxClipId: string): string {
  if (!stagePreview()) return boxClipId;
  const scene = shownScene();
  const candidates = candidatesOf(scene, identity(), (node) => ({ ...scene, layers: [node] }));
  return candidates.findLast((candidate) => isHit(candidate, point))?.node.id ?? '';
}

/** Back to front. A group that is cut to a frame is whole as long as it is closed, and lies over its members. */
function candidatesOf(
  { layers }: FrameScene,
  toCanvas: Matrix,
  alone: (node: SceneLayer) => FrameScene,
): Candidate[] {
  return layers.flatMap((node) => {
    const own: Candidate = { node, matrix: multiply(toCanvas, node.matrix), alone: () => alone(node) };
    const { children } = node;
    if (!children) return own;
    const members = candidatesOf(children, multiply(toCanvas, childSceneMatrix(node)), (member) =>
      alone({ ...node, children: { ...children, layers: [member] } }),
    );
    const isWhole = clipById(node.id)?.frame && !session.expandedGroups.has(node.id);
    return isWhole ? [...members, own] : members;
  });
}

function isHit({ node, matrix, alone }: Candidate, point: Point): boolean {
  const clip = clipById(node.id);
  if (!clip || clip.visible === false || node.opacity <= 0) return false;
  const isFramed = Boolean(cachedAlpha(clip)?.bounds);
  if (isFramed || node.mesh) {
    const threshold = isFramed ? (clip.alphaSelection?.threshold ?? 8) : 1;
    const alpha = alphaAt(alone(), point);
    if (alpha !== null) return alpha >= threshold;
  }
  const back = inverseAffine(matrix);
  if (!back) return false;
  const inBox = applyMatrix(back, point.x, point.y);
  const [x, y] = node.homography ? project(node.homography.inv, inBox.x, inBox.y) : [inBox.x, inBox.y];
  const { content } = node;
  return (
    x >= content.x && x <= content.x + content.width && y >= content.y && y <= content.y + content.height
  );
}

/** Null while the GPU is gone or starts anew. */
function alphaAt(scene: FrameScene, { x, y }: Point): number | null {
  try {
    compositor ??= createCompositor(document.createElement('canvas'), { antialias: false });
    compositor.forget(new Set(session.state.layers.map(({ id }) => id)));
    return compositor.alphaAtScene(scene, stageSources(), x, y);
  } catch {
    return null;
  }
}
