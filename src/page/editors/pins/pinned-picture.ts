/** The mesh of a pinned picture as it lies on the canvas. */

import { applyMatrix, inverseAffine } from '#core/base/matrix.ts';
import { effectsForLayer } from '#core/effects/time-range.ts';
import {
  contourOutline,
  type DeformedMesh,
  type PinPreview,
  pinContour,
  pinMeshAt,
} from '#core/effects/warp/pin-deform.ts';
import type { BoxPoint, Contour } from '#core/effects/warp/pin-mesh.ts';
import { bendPoint, unbendPoint } from '#core/frame/bent-box.ts';
import { type CanvasNode, sceneLayerAt } from '#core/frame/scene-tree.ts';
import type { Point } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { shownFrame } from '../../session/clock.ts';
import { seenFrames } from '../../session/commands/live-edits.ts';
import { session } from '../../session/session.ts';
import { previewScene, shownScene } from '../../stage/preview.ts';
import { choice, isEdited, type PinRange, wantedPreview } from './edited-pins.ts';
import { isKeyed } from './poses.ts';

export interface PinnedPicture {
  readonly node: CanvasNode;
  readonly mesh: DeformedMesh;
  /** What the mesh is compared with: the pose before, or the picture at rest. */
  readonly other: DeformedMesh | null;
}

/** Null while the range bends nothing that can be seen. */
export function pinnedPicture(pins: PinRange): PinnedPicture | null {
  const { range, clip } = pins;
  const frame = shownFrame();
  // A style is edited by its whole pull, which the playhead may be far from.
  const preview = isEdited(pins) && !isKeyed(range.effect) ? range.id : null;
  const shown = sceneLayerAt(shownScene(), clip.id);
  const isShown = preview === wantedPreview(pins);
  const mesh = shown && ((isShown && shown.mesh) || meshOf(pins, shown, frame, preview));
  if (mesh) return { node: shown, mesh, other: otherMesh(pins, shown, frame) };
  if (!isEdited(pins)) return null;
  const [start] = seenFrames(range);
  const first = sceneLayerAt(previewScene(start), clip.id);
  const firstMesh = first && meshOf(pins, first, start, preview);
  return firstMesh ? { node: first, mesh: firstMesh, other: null } : null;
}

function meshOf(
  { clip }: PinRange,
  shown: CanvasNode,
  frame: number,
  preview: PinPreview | null,
): DeformedMesh | null {
  const { tracks, durationInFrames, fps } = session.state;
  const ranges = effectsForLayer(clip, tracks) ?? [];
  return pinMeshAt(clip, ranges, frame, durationInFrames, fps, shown, preview);
}

function otherMesh(pins: PinRange, node: CanvasNode, frame: number): DeformedMesh | null {
  const preview = choice.compares ? wantedPreview(pins) : null;
  return preview ? meshOf(pins, node, frame, preview) : null;
}

export function toCanvas({ node }: Pick<PinnedPicture, 'node'>, [x, y]: BoxPoint): Point {
  const shown = bendPoint(node, { x, y });
  return applyMatrix(node.matrix, shown.x, shown.y);
}

/** Null for a picture that is flattened to a line. */
export function toBox({ node }: PinnedPicture, { x, y }: Point): Point | null {
  const back = inverseAffine(node.matrix);
  return back && unbendPoint(node, applyMatrix(back, x, y));
}

/** Paths on the canvas. */
export interface MeshLines {
  readonly grid: string;
  /** The picture's own outline in the mesh. */
  readonly outline: string;
}

/** A mesh as it is `bent`, or at rest. */
export function meshLines(picture: PinnedPicture, clip: Layer, mesh: DeformedMesh, bent: boolean): MeshLines {
  const place = (point: BoxPoint) => pathPoint(toCanvas(picture, point));
  const points = (bent ? mesh.positions : mesh.rest).map(place);
  const grid = mesh.topology.edges.flatMap((neighbours, from) =>
    neighbours.filter((to) => to > from).map((to) => `M${points[from]}L${points[to]}`),
  );
  const contour = pinContour(clip);
  const loops = contour ? contourOutline(mesh, drawnContour(contour), picture.node.content, bent) : [];
  return {
    grid: grid.join(''),
    outline: loops.map((loop) => `M${loop.map(place).join('L')}Z`).join(''),
  };
}

export function pathPoint({ x, y }: Point): string {
  return `${Math.round(x * 10) / 10} ${Math.round(y * 10) / 10}`;
}

/** How many steps of an outline there are along the picture's long side. The analysis has one for every pixel. */
const OUTLINE_STEPS = 240;
const drawnContours = new WeakMap<Contour, Contour>();

function drawnContour(contour: Contour): Contour {
  let drawn = drawnContours.get(contour);
  if (!drawn) {
    const step = Math.max(contour.width, contour.height) / OUTLINE_STEPS;
    const paths = contour.paths.map((path) => {
      let [lastX, lastY] = [Infinity, Infinity];
      return path.filter(([x, y]) => {
        if (Math.hypot(x - lastX, y - lastY) < step) return false;
        [lastX, lastY] = [x, y];
        return true;
      });
    });
    drawn = { ...contour, paths };
    drawnContours.set(contour, drawn);
  }
  return drawn;
}
