/** Where each clip is drawn at one moment, in canvas pixels, so that agents can place clips by numbers. */

import { applyMatrix } from '../base/matrix.ts';
import { clipTrackId } from '../clips/clips.ts';
import { nearestFrame } from '../clips/time-span.ts';
import { project as throughPin } from '../effects/warp/corner-pin.ts';
import type { StoredProject } from '../files/package.ts';
import { sceneFrame } from '../frame/scene.ts';
import { windowMatrix } from '../frame/scene-tree.ts';
import type { FrameScene, SceneLayer } from '../frame/types.ts';
import type { Point } from '../records/effects.ts';
import type { Layer, Size } from '../records/project.ts';
import { openedDocument } from './stored-documents.ts';

export type Box = [left: number, top: number, right: number, bottom: number];
const EDGES = ['left', 'top', 'right', 'bottom'] as const;

export interface LayoutClip {
  id: string;
  name?: string;
  kind: 'text' | 'shape' | 'group' | 'video' | 'image';
  track: string;
  /** Whole pixels around everything that the clip draws. */
  box: Box;
  /** How much of the box lies inside the canvas and every group around it, from 0 to 1. */
  shown: number;
  /** The edges of the canvas or of the group that cut something off. */
  cut?: (typeof EDGES)[number][];
  /** The clip on whose stage this one stands. */
  group?: string;
  opacity?: number;
}

export interface LayoutReport {
  time: number;
  frame: number;
  canvas: Size;
  order: 'front to back';
  clips: LayoutClip[];
}

const INVISIBLE = 0.001;
/** Pixels by which a clip may reach past an edge before it counts as cut. */
const CUT = 0.5;

/** `saved` is a document as it is stored, with the sizes of its clips filled in. `all` also lists what can't be seen. */
export function layoutAt(
  saved: StoredProject,
  seconds: number,
  { all = false }: { all?: boolean } = {},
): LayoutReport {
  const project = openedDocument(saved);
  const { width, height, fps } = project;
  const frame = Math.min(project.durationInFrames - 1, Math.max(0, nearestFrame(seconds, fps)));
  const names = new Map(saved.layers?.map((clip) => [clip.id, clip.name]));
  const clips = new Map(project.layers.map((clip) => [clip.id, clip]));
  const found: LayoutClip[] = [];

  function walk(scene: FrameScene, stage: Mapping, visible: Box, group?: string): void {
    for (const node of scene.layers) {
      const clip = clips.get(node.sourceId ?? node.id) ?? clips.get(node.originId ?? '');
      if (!clip || node.afterimage) continue;
      const toCanvas: Mapping = (x, y) => {
        const [px, py] = node.homography ? throughPin(node.homography.h, x, y) : [x, y];
        const placed = applyMatrix(node.matrix, px, py);
        return stage(placed.x, placed.y);
      };
      const box = boxOf(node, toCanvas);
      const inside = overlap(box, visible);
      const shown = area(box) && area(inside) / area(box);
      if (node.children) {
        const window = windowMatrix(node);
        const inWindow: Mapping = (x, y) => {
          const point = applyMatrix(window, x, y);
          return toCanvas(point.x, point.y);
        };
        walk(node.children, inWindow, inside, clip.id);
      }
      if (!all && (node.opacity <= INVISIBLE || shown === 0)) continue;
      found.push(
        entry(
          { ...clip, name: names.get(clip.id) ?? '' },
          { box, shown, visible, group, opacity: node.opacity },
        ),
      );
    }
  }
  walk(sceneFrame(project, frame), (x, y) => ({ x, y }), [0, 0, width, height]);
  return {
    time: frame / fps,
    frame,
    canvas: { width, height },
    order: 'front to back',
    clips: found.reverse(),
  };
}

/** Where a point of a box or a stage lies on the canvas. */
type Mapping = (x: number, y: number) => Point;

/** The box around a node's picture, which may be turned or have moved corners. */
function boxOf({ content: { x, y, width, height } }: SceneLayer, toCanvas: Mapping): Box {
  const corners = [
    toCanvas(x, y),
    toCanvas(x + width, y),
    toCanvas(x, y + height),
    toCanvas(x + width, y + height),
  ];
  const across = corners.map((corner) => corner.x);
  const down = corners.map((corner) => corner.y);
  return [Math.min(...across), Math.min(...down), Math.max(...across), Math.max(...down)];
}

function overlap(a: Box, b: Box): Box {
  return [Math.max(a[0], b[0]), Math.max(a[1], b[1]), Math.min(a[2], b[2]), Math.min(a[3], b[3])];
}

const area = ([left, top, right, bottom]: Box) => Math.max(0, right - left) * Math.max(0, bottom - top);

interface Place {
  box: Box;
  shown: number;
  visible: Box;
  group: string | undefined;
  opacity: number;
}

function entry(clip: Layer, { box, shown, visible, group, opacity }: Place): LayoutClip {
  const cut = EDGES.filter((_, index) => {
    const past = box[index]! - visible[index]!;
    return (index < 2 ? -past : past) > CUT;
  });
  return {
    id: clip.id,
    ...(clip.name && { name: clip.name }),
    kind: kindOf(clip),
    track: clipTrackId(clip),
    box: box.map((edge) => Math.round(edge) + 0) as Box,
    shown: Math.round(shown * 100) / 100,
    ...(cut.length && { cut }),
    ...(group !== undefined && { group }),
    ...(opacity < 1 && { opacity: Math.round(opacity * 100) / 100 }),
  };
}

function kindOf({ text, shape, group, video }: Layer): LayoutClip['kind'] {
  if (text) return 'text';
  if (shape) return 'shape';
  if (group) return 'group';
  return video ? 'video' : 'image';
}
