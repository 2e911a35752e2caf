/**
 * Gives a project a new canvas that shows in one of its areas what an area of the old canvas showed. Members
 * of groups lie on a stage as large as the canvas; the whole of it is fitted into the new one, and the
 * group's scale and frame make up the difference.
 */

import { clamp, isIntegerIn, isRecord, roundTo } from '../base/checks.ts';
import { MAX_SCALE, MIN_SCALE } from '../base/limits.ts';
import { applyMatrix } from '../base/matrix.ts';
import { DEFAULT_CANVAS } from '../clips/canvas.ts';
import { isFullFrame, MIN_FRAME } from '../clips/group-frame.ts';
import { axisScales, fitFactor, turn, withinReach } from '../clips/placement.ts';
import { withProjectIndex } from '../clips/project-index.ts';
import { groupParent, isGroup } from '../document/group-model.ts';
import { isRectangle } from '../document/scene-model.ts';
import { LARGEST_SHAPE } from '../graphics/shape/shapes.ts';
import { withLayoutWidth } from '../graphics/text/text.ts';
import { textPlacement } from '../graphics/text/text-placement.ts';
import type { ShapeRecord } from '../records/graphics.ts';
import type { Layer, Placement, Project, Rect, Size } from '../records/project.ts';
import { carryEffect, carryLooks, type StageChange } from './stage-looks.ts';

/** One opaque black pixel: the stored picture of shape clips made from rectangles and contours. */
export const BLANK_PNG =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR4nGNgYGD4DwABBAEAX+XDSwAAAABJRU5ErkJggg==';

export interface ReframeRequest extends Size {
  /** The part of the old canvas; without it all of it. */
  from?: Rect;
  /** Where it goes on the new canvas; without it as large as fits, in the middle. */
  to?: Rect;
}

export interface ReframeResult {
  project: Project;
  /** How much larger the picture got. */
  k: number;
  from: Rect;
  to: Rect;
  /** What could not be kept exactly, for the one who asked. */
  notes: string[];
}

function round4(value: number): number {
  return roundTo(value, 1e4);
}

function roundRect({ x, y, width, height }: Rect): Rect {
  return { x: round4(x), y: round4(y), width: round4(width), height: round4(height) };
}

/** A uniform map of one canvas onto another. */
interface CanvasMap {
  k: number;
  x(x: number): number;
  y(y: number): number;
}

function mapBetween(from: Rect, to: Rect, k: number): CanvasMap {
  const along = (start: number, size: number, toStart: number, toSize: number) => (value: number) =>
    k * (value - (start + size / 2)) + toStart + toSize / 2;
  return {
    k,
    x: along(from.x, from.width, to.x, to.width),
    y: along(from.y, from.height, to.y, to.height),
  };
}

/** Changes the project in place; it fails only before it changes anything. */
export function reframeProject(project: Project, request: ReframeRequest): ReframeResult {
  const { width, height } = request;
  if (!isIntegerIn(width, 64, 4096) || !isIntegerIn(height, 64, 4096)) {
    throw new Error('reframe needs integer "width" and "height" (64–4096): the new canvas size');
  }
  const old: Size = {
    width: project.width ?? DEFAULT_CANVAS.width,
    height: project.height ?? DEFAULT_CANVAS.height,
  };
  const next: Size = { width, height };
  const from = request.from ?? { x: 0, y: 0, ...old };
  if (!isRectangle(from)) {
    throw new Error('"from" is {x, y, width, height} in old canvas pixels (top-left origin)');
  }
  const to = request.to ?? centred(from, next);
  if (!isRectangle(to)) {
    throw new Error('"to" is {x, y, width, height} in new canvas pixels (top-left origin)');
  }
  const ratios = [to.width / from.width, to.height / from.height] as const;
  const k = Math.min(...ratios);
  const notes: string[] = [];
  if (Math.abs(ratios[0] - ratios[1]) > 1e-3) {
    notes.push(`"from" and "to" differ in shape; "from" is scaled by ${round4(k)} and centred in "to"`);
  }

  const onCanvas = mapBetween(from, to, k);
  const stageFactor = Math.min(width / old.width, height / old.height);
  const onStage = mapBetween({ x: 0, y: 0, ...old }, { x: 0, y: 0, ...next }, stageFactor);
  const reframing = { old, next, onStage, notes };
  const maps = new Map<string | undefined, CanvasMap>();
  withProjectIndex(() => {
    for (const clip of project.layers) maps.set(clip.id, groupParent(project, clip) ? onStage : onCanvas);
  });
  for (const clip of project.layers) reframeClip(clip, maps.get(clip.id)!, reframing);
  for (const track of project.tracks ?? []) {
    for (const lane of track.effectTracks ?? []) {
      for (const { clipId, effect } of lane.effects) {
        carryEffect(effect, stageChange(maps.get(clipId) ?? onCanvas, clipId, reframing));
      }
    }
  }
  project.width = width;
  project.height = height;
  return { project, k: round4(k), from, to: roundRect(to), notes };
}

function centred({ width, height }: Rect, canvas: Size): Rect {
  const fit = Math.min(canvas.width / width, canvas.height / height);
  return {
    x: (canvas.width - width * fit) / 2,
    y: (canvas.height - height * fit) / 2,
    width: width * fit,
    height: height * fit,
  };
}

interface Reframing {
  old: Size;
  next: Size;
  onStage: CanvasMap;
  notes: string[];
}

function reframeClip(clip: Layer, map: CanvasMap, reframing: Reframing): void {
  const { old, next, notes } = reframing;
  const placement = completePlacement(clip, old);
  const change = stageChange(map, clip.id, reframing);
  const centre = applyMatrix(change.map, placement.x, placement.y);
  let scale = placement.scale;
  if (isGroup(clip)) {
    scale *= clip.frame ? 1 : stageScale(clip, old);
    scale *= map.k / reframing.onStage.k;
    const shift = reframeStage(clip, reframing);
    const [ax, ay] = axisScales(placement);
    const { cos, sin } = turn(placement);
    const dx = shift.x * scale * ax;
    const dy = shift.y * scale * ay;
    centre.x += cos * dx - sin * dy;
    centre.y += sin * dx + cos * dy;
  } else {
    const picture = clip.dimensions ?? { width: 1024, height: 576 };
    scale *= (map.k * fitFactor(picture, old)) / fitFactor(picture, next);
    if (isRecord(clip.text)) clip.text = withLayoutWidth(clip.text, old.width);
  }
  if (scale < MIN_SCALE || scale > MAX_SCALE) {
    notes.push(
      `clip ${clip.id}: scale ${round4(scale)} is outside 0.05–10 and was clamped (its size changes)`,
    );
    scale = Math.min(MAX_SCALE, Math.max(MIN_SCALE, scale));
  }
  const reached = withinReach(centre, next);
  if (reached.x !== centre.x || reached.y !== centre.y) {
    notes.push(`clip ${clip.id}: moved to the edge of the placement range`);
  }
  clip.placement = {
    ...placement,
    x: round4(reached.x),
    y: round4(reached.y),
    scale: roundTo(scale, 1e6),
  };
  carryLooks(clip, change);
}

function stageChange(
  { k, x, y }: CanvasMap,
  id: string | undefined,
  { old, next, notes }: Reframing,
): StageChange {
  const centre = { x: x(old.width / 2) - next.width / 2, y: y(old.height / 2) - next.height / 2 };
  return { map: [k, 0, 0, k, centre.x, centre.y], stages: [old, next], owner: `clip ${id}`, notes };
}

/** Where a clip stands, also when it says nothing about it, or not everything, as agents may write them. */
export function completePlacement({ text, dimensions, placement }: Layer, canvas: Size): Placement {
  const subtitle = text?.role === 'subtitle';
  const implied =
    text && dimensions ? textPlacement(dimensions, canvas, { subtitle }) : { x: 0, y: 0, scale: 1 };
  return { ...implied, ...placement };
}

/** Turns the scale of a group that shows its fitted stage into that of a frame as large as the stage. */
function stageScale(group: Layer, old: Size): number {
  const stage = group.dimensions ?? old;
  return (fitFactor(stage, old, true) * stage.width) / old.width;
}

/** Maps the frame of a group. Returns by how much the new canvas cuts its centre aside, in stage pixels. */
function reframeStage(group: Layer, { old, next, onStage, notes }: Reframing): { x: number; y: number } {
  const frame = group.frame ?? { x: 0, y: 0, ...old };
  const x = cut(onStage.x(frame.x), frame.width * onStage.k, next.width);
  const y = cut(onStage.y(frame.y), frame.height * onStage.k, next.height);
  group.dimensions = { width: next.width, height: next.height };
  const left = { x: x.start, y: y.start, width: x.size, height: y.size };
  const isGone = x.size < MIN_FRAME || y.size < MIN_FRAME;
  if (isGone) notes.push(`group ${group.id} shows nothing of the new canvas; its frame is the whole stage`);
  if (isGone || isFullFrame(left, next)) delete group.frame;
  else group.frame = left;
  return isGone ? { x: 0, y: 0 } : { x: x.shift, y: y.shift };
}

/** The part of a stretch that lies on a canvas, in 4 decimals, and how far its middle moved. */
function cut(from: number, length: number, canvas: number): { start: number; size: number; shift: number } {
  const left = Math.max(0, from);
  const right = Math.min(canvas, from + length);
  const start = round4(left);
  // Both ends rounded up could reach past the canvas.
  const size = Math.min(round4(right - left), round4(canvas - start));
  return { start, size, shift: (left + right) / 2 - (from + length / 2) };
}

/** The fields of a shape clip that draws a rectangle of the canvas: its longer side exactly, the other one to a pixel. */
export function rectClip(
  canvas: Size,
  rect: Rect & { fill?: string; opacity?: number; radius?: number },
): Pick<Layer, 'src' | 'dimensions' | 'placement'> & { shape: Partial<ShapeRecord> } {
  if (!isRectangle(rect)) {
    throw new Error(
      '"rect" is {x, y, width, height} in canvas pixels (top-left origin), with optional fill (#rrggbb), opacity and radius',
    );
  }
  const shrink = Math.min(1, LARGEST_SHAPE / Math.max(rect.width, rect.height));
  const pixels = (size: number) => Math.max(1, Math.round(size * shrink));
  const dimensions = { width: pixels(rect.width), height: pixels(rect.height) };
  // Whole pixels may be far from a narrow width, by which a line would also get longer or shorter.
  const side = rect.height > rect.width ? 'height' : 'width';
  const scale = rect[side] / (dimensions[side] * fitFactor(dimensions, canvas));
  if (scale < MIN_SCALE || scale > MAX_SCALE)
    throw new Error('rect is too small or too large for the canvas');
  return {
    src: BLANK_PNG,
    dimensions,
    shape: {
      type: 'rectangle',
      ...dimensions,
      fill: rect.fill ?? '#000000',
      fillEnabled: true,
      fillOpacity: rect.opacity ?? 1,
      strokeEnabled: false,
      ...(rect.radius && { outerRadius: rect.radius * shrink }),
    },
    placement: {
      x: round4(rect.x + rect.width / 2 - canvas.width / 2),
      y: round4(rect.y + rect.height / 2 - canvas.height / 2),
      scale: roundTo(scale, 1e6),
    },
  };
}

/** Thinner strips come from rounding. */
const THINNEST_STRIP = 0.05;

/**
 * Rectangles that cover the canvas around `to`: above, below, left and right of it. Each is as long as the canvas, since a clip
 * can't be small in both directions, and whole pixels thick, so that nothing shines through: what is too much lies outside.
 */
export function outsideRects({ width, height }: Size, to: Rect): Rect[] {
  const left = clamp(to.x, 0, width);
  const right = clamp(to.x + to.width, 0, width);
  const top = clamp(to.y, 0, height);
  const bottom = clamp(to.y + to.height, 0, height);
  const strips: [thickness: number, rect: (whole: number) => Rect][] = [
    [top, (whole) => ({ x: 0, y: top - whole, width, height: whole })],
    [height - bottom, (whole) => ({ x: 0, y: bottom, width, height: whole })],
    [left, (whole) => ({ x: left - whole, y: 0, width: whole, height })],
    [width - right, (whole) => ({ x: right, y: 0, width: whole, height })],
  ];
  return strips.flatMap(([thickness, rect]) =>
    thickness > THINNEST_STRIP ? [rect(Math.ceil(thickness))] : [],
  );
}
