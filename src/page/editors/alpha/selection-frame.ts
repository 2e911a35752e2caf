/**
 * The frame around the visible part of the selected clip, with the clip's handles on it, and the outline of that part. Both
 * lie where the compositor draws the picture.
 */

import { applyMatrix } from '#core/base/matrix.ts';
import { cachedAlpha } from '#core/clips/alpha-geometry.ts';
import { type CanvasNode, sceneLayerAt } from '#core/frame/scene-tree.ts';
import type { Point } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active } from '../../session/session.ts';
import { createCanvasOverlay } from '../../stage/canvas-overlay.ts';
import { viewScale } from '../../stage/geometry.ts';
import { shownScene, stagePreview } from '../../stage/preview.ts';
import { createHandles, fitHandles } from '../../stage/selected-box.ts';
import { type BoxOutline, type Outline, outlineInBox } from './outline.ts';

/** From the frame to the handle that turns it, in screen pixels. */
const TURN_REACH = 24;

export function createSelectionFrame() {
  const overlay = createCanvasOverlay('alpha-selection');
  const contour = overlay.line('alpha-contour');
  const frame = overlay.line('alpha-rect');
  const handles = document.createElement('div');
  handles.className = 'alpha-tools';
  overlay.element.append(handles);

  let drawnKey: readonly unknown[] = [];
  let outline: BoxOutline | null = null;

  function draw(): void {
    const clip = active();
    const node = clip && stagePreview() && hugs(clip) ? sceneLayerAt(shownScene(), clip.id) : undefined;
    const shape = node && outlineOf(clip!, node);
    if (shape) drawOutline(shape, node);
    const isShown = Boolean(shape && outline);
    overlay.show(isShown);
    if (!isShown) return;
    const [a, b, c, d, e, f] = node!.matrix;
    contour.element.style.transform = `scale(calc(1 / var(--inv, 1))) matrix(${[a, b, c, d, e, f].join()})`;
    const corners = cornersOf(outline!, node!);
    frame.draw(corners, true);
    // Its place comes from the clip that it follows.
    handles.hidden = Boolean(clip!.followContour);
    if (!handles.hidden) placeHandles(clip!, corners);
  }

  /** Thousands of points are bent and written only when something has changed their places in the box. */
  function drawOutline({ paths, padding, width, height }: Outline, node: CanvasNode): void {
    const { content, uv, homography, warps, region, mesh } = node;
    const bends = JSON.stringify([padding, width, height, content, uv, homography, warps, region]);
    const key = [paths, bends, mesh && JSON.stringify(mesh.positions)];
    if (key.every((part, at) => part === drawnKey[at])) return;
    drawnKey = key;
    outline = outlineInBox({ paths, padding, width, height }, node);
    const loops = outline?.loops.map((loop) => `M${loop.map(({ x, y }) => `${x} ${y}`).join('L')}Z`) ?? [];
    contour.drawPath(loops.join(''));
  }

  function placeHandles({ id, name }: Layer, corners: readonly Point[]): void {
    if (handles.dataset.layerId !== id) {
      handles.dataset.layerId = id;
      handles.replaceChildren(...createHandles(name));
    }
    const [left, top] = [Math.min(...corners.map(({ x }) => x)), Math.min(...corners.map(({ y }) => y))];
    const [right, bottom] = [Math.max(...corners.map(({ x }) => x)), Math.max(...corners.map(({ y }) => y))];
    // Turning takes the middle of this element for the clip's.
    Object.assign(handles.style, {
      ...{ left: `${left}px`, top: `${top}px` },
      ...{ width: `${right - left}px`, height: `${bottom - top}px` },
    });
    const [nw, ne, se, sw] = corners as [Point, Point, Point, Point];
    const angle = Math.atan2(ne.y - nw.y, ne.x - nw.x);
    const places: Readonly<Record<string, Point>> = {
      ...{ nw, ne, se, sw },
      ...{ n: middle(nw, ne), e: middle(ne, se), s: middle(se, sw), w: middle(sw, nw) },
    };
    const scale = viewScale();
    fitHandles(handles, distance(nw, ne) * scale, distance(nw, sw) * scale);
    for (const handle of handles.children as Iterable<HTMLElement>) {
      const { x, y } = places[handle.dataset.corner ?? 'n']!;
      const isTurn = handle.dataset.rotclip !== undefined;
      const away = isTurn ? outwards(nw, ne, sw) : { x: 0, y: 0 };
      const along = (start: number, way: number) =>
        `calc(${start}px + ${(way * TURN_REACH).toFixed(3)}px * var(--inv, 1))`;
      Object.assign(handle.style, {
        left: along(x - left, away.x),
        top: along(y - top, away.y),
        rotate: `${angle}rad`,
      });
    }
  }

  return { element: overlay.element, draw };
}

/** Whether the clip is framed by its visible part, or follows the outline of another one. */
function hugs(clip: Layer): boolean {
  return Boolean(clip.followContour ?? cachedAlpha(clip)?.bounds);
}

function outlineOf(clip: Layer, { shape }: CanvasNode): Outline | null {
  if (!clip.followContour) {
    const { paths } = cachedAlpha(clip)!;
    return { paths, ...clip.dimensions, padding: clip.alphaSelection?.padding ?? 0 };
  }
  if (shape?.paths) return { paths: shape.paths, width: shape.width, height: shape.height, padding: 0 };
  const source = clipById(clip.followContour.sourceId);
  return source ? { paths: WHOLE, width: 1, height: 1, padding: 0 } : null;
}

/** A film's outline is another one in each frame: its whole picture is framed. */
const WHOLE: Outline['paths'] = [
  [
    [0, 0],
    [1, 0],
    [1, 1],
    [0, 1],
  ],
];

/** On the canvas, clockwise from the picture's top left one. */
function cornersOf({ frame: { x, y, width, height } }: BoxOutline, { matrix }: CanvasNode): Point[] {
  return [
    applyMatrix(matrix, x, y),
    applyMatrix(matrix, x + width, y),
    applyMatrix(matrix, x + width, y + height),
    applyMatrix(matrix, x, y + height),
  ];
}

/** The direction that leads away from the frame at a right angle to its upper edge. */
function outwards(nw: Point, ne: Point, sw: Point): Point {
  const length = distance(nw, ne) || 1;
  const normal = { x: (ne.y - nw.y) / length, y: (nw.x - ne.x) / length };
  const isInwards = normal.x * (sw.x - nw.x) + normal.y * (sw.y - nw.y) > 0;
  return isInwards ? { x: -normal.x, y: -normal.y } : normal;
}

const middle = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });
const distance = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y);
