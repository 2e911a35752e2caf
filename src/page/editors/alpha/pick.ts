/** Finds the clip that is seen at a point of the canvas: through transparent parts, those behind are reached. */

import { applyMatrix, inverseAffine, type Matrix } from '#core/base/matrix.ts';
import { cachedAlpha } from '#core/clips/alpha-geometry.ts';
import { project } from '#core/effects/warp/corner-pin.ts';
import { windowMatrix } from '#core/frame/scene-tree.ts';
import type { FrameScene, SceneLayer } from '#core/frame/types.ts';
import type { Point } from '#core/records/effects.ts';
import { type Compositor, createCompositor } from '../../gpu/compositor.ts';
import { clipById } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { shownScene, stagePreview, stageSources } from '../../stage/preview.ts';

/** Finds the point of a box or a stage that is shown at a point of the canvas. Null where it is folded flat. */
type Finder = (point: Point) => Point | null;

interface Candidate {
  readonly node: SceneLayer;
  readonly inBox: Finder;
  /** The scene with nothing but this node and the groups around it. */
  alone(): FrameScene;
}

let compositor: Compositor | undefined;

/** The id of the clip at a canvas point, '' where there is none. Without a GPU it is the one whose box is there. */
export function pickClip(point: Point, boxClipId: string): string {
  if (!stagePreview()) return boxClipId;
  const scene = shownScene();
  const candidates = candidatesOf(
    scene,
    (at) => at,
    (node) => ({ ...scene, layers: [node] }),
  );
  // The frame is all that is seen of a selected clip while it is faded out.
  if (boxClipId && boxClipId === session.selectedId) {
    const held = candidates.find(({ node }) => node.id === boxClipId);
    if (held && held.node.opacity <= 0) return boxClipId;
  }
  return candidates.findLast((candidate) => isHit(candidate, point))?.node.id ?? '';
}

/** Back to front. A group that is cut to a frame is whole as long as it is closed, and lies over its members. */
function candidatesOf(
  { layers }: FrameScene,
  onStage: Finder,
  alone: (node: SceneLayer) => FrameScene,
): Candidate[] {
  return layers.flatMap((node) => {
    const inBox: Finder = (point) => pointInBox(node, onStage(point));
    const own: Candidate = { node, inBox, alone: () => alone(node) };
    const { children } = node;
    if (!children) return own;
    const members = candidatesOf(
      children,
      (point) => through(inverseAffine(windowMatrix(node)), inBox(point)),
      (member) => alone({ ...node, children: { ...children, layers: [member] } }),
    );
    const isWhole = clipById(node.id)?.frame && !session.expandedGroups.has(node.id);
    return isWhole ? [...members, own] : members;
  });
}

function through(matrix: Matrix | null, point: Point | null): Point | null {
  return matrix && point && applyMatrix(matrix, point.x, point.y);
}

function pointInBox({ matrix, homography }: SceneLayer, onStage: Point | null): Point | null {
  const point = through(inverseAffine(matrix), onStage);
  if (!point || !homography) return point;
  const [x, y] = project(homography.inv, point.x, point.y);
  return { x, y };
}

function isHit({ node, inBox, alone }: Candidate, point: Point): boolean {
  const clip = clipById(node.id);
  if (!clip || clip.visible === false || node.opacity <= 0) return false;
  const isFramed = Boolean(cachedAlpha(clip)?.bounds);
  if (isFramed || node.mesh) {
    const threshold = isFramed ? (clip.alphaSelection?.threshold ?? 8) : 1;
    const alpha = alphaAt(alone(), point);
    if (alpha !== null) return alpha >= threshold;
  }
  const at = inBox(point);
  if (!at) return false;
  const { x, y, width, height } = node.content;
  return at.x >= x && at.x <= x + width && at.y >= y && at.y <= y + height;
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
