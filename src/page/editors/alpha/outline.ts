/** Where the outline of a clip's visible part lies in the clip's box, bent as the frame shows it. */

import { cutToWindow, type Loop, type UvWindow } from '#core/base/geometry.ts';
import { meshPoint } from '#core/effects/warp/pin-deform.ts';
import { boxPoint } from '#core/effects/warp/pin-mesh.ts';
import { bendPoint } from '#core/frame/bent-box.ts';
import type { SceneLayer } from '#core/frame/types.ts';
import type { Point } from '#core/records/effects.ts';
import type { Rect, Size } from '#core/records/project.ts';

/** Loops in pixels of a picture of the given size. */
export interface Outline extends Size {
  readonly paths: readonly Loop[];
  /** Picture pixels around the visible part that belong to it. */
  readonly padding: number;
}

export interface BoxOutline {
  readonly loops: readonly Point[][];
  /** Around all loops, with the padding. */
  readonly frame: Rect;
}

const WHOLE: UvWindow = [0, 0, 1, 1];

/** Null when the clip's window shows nothing of the visible part. */
export function outlineInBox(
  { paths, padding, width, height }: Outline,
  node: Pick<SceneLayer, 'content' | 'uv' | 'mesh' | 'warps' | 'region' | 'fieldRegion' | 'homography'>,
): BoxOutline | null {
  const { content, uv = WHOLE, mesh } = node;
  const [left, top, across, down] = uv;
  const window = { x: left * width, y: top * height, width: across * width, height: down * height };
  const loops = paths
    .map((path) => cutToWindow(path, window))
    .filter((loop) => loop.length > 2)
    .map((loop) =>
      loop.map(([px, py]) => {
        const [u, v] = [px / width, py / height];
        const [x, y] = (mesh && meshPoint(mesh, u, v)) ?? boxPoint([u, v], content, uv);
        return bendPoint(node, { x, y });
      }),
    );
  if (!loops.length) return null;
  let [minX, minY, maxX, maxY] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { x, y } of loops.flat()) {
    minX = Math.min(minX, x);
    minY = Math.min(minY, y);
    maxX = Math.max(maxX, x);
    maxY = Math.max(maxY, y);
  }
  const margin = (padding * content.width) / width;
  const frame = {
    x: minX - margin,
    y: minY - margin,
    width: maxX - minX + 2 * margin,
    height: maxY - minY + 2 * margin,
  };
  return { loops, frame };
}
