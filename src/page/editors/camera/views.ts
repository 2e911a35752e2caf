/** The views of a camera range: the two ends between which it moves, its keys, and how they are edited. */
import { roundTo } from '#core/base/checks.ts';
import { nearestLine } from '#core/clips/placement.ts';
import { keyOnFrame, MAX_VIEW_KEYS } from '#core/effects/motion/animation.ts';
import {
  clampView,
  endViews,
  viewControl,
  viewPosition,
  viewStateAt,
} from '#core/effects/motion/frame-zoom.ts';
import { motionFrames, wholeRange } from '#core/effects/motion/moment.ts';
import { effectsForLayer } from '#core/effects/time-range.ts';
import type { EffectSegment, FrameZoomView, Point, ViewKey } from '#core/records/effects.ts';
import type { Size } from '#core/records/project.ts';
import type { AlignMode } from '../../session/editor-handles.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active, session } from '../../session/session.ts';

export type Side = 'from' | 'to';
/** What gestures change: one end of the range, or its key at the playhead. */
export type ViewSide = Side | 'key';

export interface CameraRange {
  readonly range: EffectSegment;
  readonly clipId: string;
  /** All ranges of the clip. Those before it leave the view that it starts from. */
  readonly ranges: readonly EffectSegment[];
  /** The first frame of its motion, and the one after the last. */
  readonly start: number;
  readonly end: number;
}

const WHOLE: FrameZoomView = { zoom: 1, x: 0.5, y: 0.5 };

export function cameraRange(range: EffectSegment | null): CameraRange | null {
  const clip = range?.effect.preset === 'frameZoom' && (clipById(range.clipId) ?? active());
  if (!range || !clip) return null;
  const { tracks, durationInFrames, fps } = session.state;
  const { first, length } = motionFrames(range, durationInFrames, fps);
  const ranges = effectsForLayer(clip, tracks) ?? [];
  return { range, clipId: clip.id, ranges, start: first, end: first + length };
}

export function isKeyed({ range }: CameraRange): boolean {
  return viewControl(range.effect) === 'keys';
}

/** The view that the clip has at a frame, as it is exported. */
export function viewAt({ ranges }: CameraRange, frame: number): FrameZoomView {
  return viewStateAt(ranges, frame, session.state.durationInFrames, session.state.fps);
}

export function viewsOf(camera: CameraRange): Record<Side, FrameZoomView> {
  const { range, ranges, start } = camera;
  const others = ranges.filter((other) => other !== range).map(wholeRange);
  return endViews(range.effect, viewAt({ ...camera, ranges: others }, start));
}

export function standsStill(camera: CameraRange): boolean {
  const { from, to } = viewsOf(camera);
  return (['zoom', 'x', 'y'] as const).every((axis) => Math.abs(from[axis] - to[axis]) < 1e-6);
}

/** The view that gestures start from. */
export function editedView(camera: CameraRange, side: ViewSide): FrameZoomView {
  return side === 'key' ? viewAt(camera, session.frame) : viewsOf(camera)[side];
}

function stored(view: FrameZoomView): FrameZoomView {
  const { zoom, x, y } = clampView(view);
  return { zoom: roundTo(zoom, 1e3), x: roundTo(x, 1e4), y: roundTo(y, 1e4) };
}

export function writeView(camera: CameraRange, side: ViewSide, view: FrameZoomView): void {
  const { zoom, x, y } = stored(view);
  const { effect } = camera.range;
  if (isKeyed(camera)) writeKey(camera, { zoom, x, y });
  else if (side === 'from') Object.assign(effect, { viewFromZoom: zoom, viewFromX: x, viewFromY: y });
  else Object.assign(effect, { viewToZoom: zoom, viewToX: x, viewToY: y });
}

/** Sets the view at the playhead. A full range takes no new moment. */
function writeKey(camera: CameraRange, view: FrameZoomView): void {
  const { effect } = camera.range;
  const t = viewPosition(session.frame, camera.start, camera.end);
  const keys: readonly ViewKey[] = effect.viewKeys?.length
    ? effect.viewKeys
    : [{ t: 0, ...stored(viewsOf(camera).from) }];
  const steps = camera.end - camera.start - 1;
  const same = keyOnFrame(keys, t * steps, (key) => key.t * steps);
  if (same >= 0) effect.viewKeys = keys.with(same, { t, ...view });
  else if (keys.length < MAX_VIEW_KEYS) effect.viewKeys = [...keys, { t, ...view }].sort((a, b) => a.t - b.t);
}

/** Shows the whole picture at the playhead. */
export function resetKey(camera: CameraRange): void {
  writeKey(camera, WHOLE);
}

/** Lets keys drive a range: those that it had before, or else its simple views. The caller records the edit. */
export function enterKeys(range: EffectSegment): void {
  const camera = cameraRange(range);
  if (!camera) return;
  const { effect } = range;
  if (!effect.viewKeys?.length) {
    const { from, to } = viewsOf(camera);
    // A single frame shows the end.
    const isStill = effect.viewInstant || camera.end - camera.start === 1;
    const last = { t: isStill ? 0 : 1, ...stored(to) };
    effect.viewKeys = isStill ? [last] : [{ t: 0, ...stored(from) }, last];
  }
  effect.viewControl = 'keys';
}

/** Moves from the whole picture to the end view, in place of showing that at once. */
export function animate(camera: CameraRange, moves: boolean): void {
  const { effect } = camera.range;
  if (moves) {
    delete effect.viewInstant;
    writeView(camera, 'from', WHOLE);
  } else {
    effect.viewInstant = true;
  }
}

/** Zooms about a point of the frame, in shares of its sides: what is seen there stays there. */
export function zoomAround({ zoom, x, y }: FrameZoomView, to: number, at: Point): FrameZoomView {
  const next = clampView({ zoom: to, x, y }).zoom;
  const shift = 1 / zoom - 1 / next;
  return clampView({ zoom: next, x: x + (at.x - 0.5) * shift, y: y + (at.y - 0.5) * shift });
}

export function alignedView(view: FrameZoomView, mode: AlignMode): FrameZoomView {
  const half = 0.5 / view.zoom;
  const places: Readonly<Record<AlignMode, Partial<Point>>> = {
    left: { x: half },
    centerX: { x: 0.5 },
    right: { x: 1 - half },
    top: { y: half },
    centerY: { y: 0.5 },
    bottom: { y: 1 - half },
    center: { x: 0.5, y: 0.5 },
  };
  return { ...view, ...places[mode] };
}

/** Snap distance in screen pixels. */
const REACH = 10;
/** A zoom that is as near to 1 becomes 1. */
const ZOOM_REACH = 0.03;

export interface Snapped {
  view: FrameZoomView;
  isSnapped: boolean;
}

/** The picture's middle clicks onto the frame's, and its edges onto the frame's edges. `frame` is in screen pixels. */
export function snapPan(view: FrameZoomView, frame: Size): Snapped {
  const part = 1 / view.zoom;
  const lines = [0.5, part / 2, 1 - part / 2];
  const near = (centre: number, pixels: number) =>
    nearestLine([centre], lines, (REACH / Math.max(1, pixels)) * part)?.line;
  const x = near(view.x, frame.width);
  const y = near(view.y, frame.height);
  return {
    view: { ...view, x: x ?? view.x, y: y ?? view.y },
    isSnapped: x !== undefined || y !== undefined,
  };
}

export function snapZoom(zoom: number): number {
  return Math.abs(zoom - 1) <= ZOOM_REACH ? 1 : zoom;
}
