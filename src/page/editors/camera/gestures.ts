/** Dragging the picture inside its frame, and zooming it by the frame's corner or the wheel. */
import { clamp } from '#core/base/checks.ts';
import { clampView } from '#core/effects/motion/frame-zoom.ts';
import type { FrameZoomView, Point } from '#core/records/effects.ts';
import { commit } from '../../session/history/history.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { type StageGesture, type StagePointer, session } from '../../session/session.ts';
import { type ClipSpace, clipSpace } from '../../stage/clip-space.ts';
import { refreshStageBox, toCanvasPoint, viewScale } from '../../stage/geometry.ts';
import { cameraOnStage, type Stance, stanceOf } from './edited-camera.ts';
import {
  type CameraRange,
  editedView,
  snapPan,
  snapZoom,
  standsStill,
  type ViewSide,
  writeView,
  zoomAround,
} from './views.ts';

const CENTRE: Point = { x: 0.5, y: 0.5 };
/** How far, in shares of the frame, a drag with Shift has to go before it has a direction. */
const DIRECTION_REACH = 0.01;
/** How much of the zoom's logarithm a pixel of the wheel is. */
const WHEEL_STEP = 0.0015;
/** How long after the last turn of the wheel its undo step is recorded, in milliseconds. */
const WHEEL_PAUSE = 250;

export interface CameraGestures {
  /** Whether the last step, at this frame, clicked onto the frame or onto the picture's own size. */
  isSnapped(camera: CameraRange): boolean;
  grab(press: PointerEvent, target: HTMLElement): StageGesture | null;
  turnWheel(event: WheelEvent): void;
  /** Records the turns of the wheel that are no undo step yet. */
  flush(): void;
}

/** `showPanel` fills the effect tab's fields: during a gesture they don't follow by themselves. */
export function createGestures(corner: HTMLElement, showPanel: () => void): CameraGestures {
  let isSnapped = false;
  let snappedAt = '';
  let wheelTimer = 0;
  /** The zoom that the turns of the wheel have asked for so far: many are too small to leave 100 % by themselves. */
  let wheelZoom: number | null = null;

  /** What a step writes to. Ends that are the same stay so, unless the start alone is shown. */
  function sidesOf(camera: CameraRange, { side }: Stance): ViewSide[] {
    const isStart = side === 'from' && session.frame === camera.start;
    return side !== 'key' && !isStart && standsStill(camera) ? ['from', 'to'] : [side];
  }

  function write(camera: CameraRange, sides: readonly ViewSide[], view: FrameZoomView): void {
    for (const side of sides) writeView(camera, side, view);
    snappedAt = isSnapped ? placeOf(camera) : '';
    draw();
    showPanel();
  }

  function grab(press: PointerEvent, target: HTMLElement): StageGesture | null {
    const camera = cameraOnStage();
    const stance = camera && stanceOf(camera);
    const frame = stance?.isEditable && press.button === 0 ? clipSpace(camera!.clipId) : null;
    if (!camera || !stance || !frame) return null;
    flush();
    const sides = sidesOf(camera, stance);
    const from = editedView(camera, stance.side);
    const origin = frame.toPicture(toCanvasPoint(press));
    const step = target === corner ? zoomFrom(from, origin) : panFrom(from, origin, frame);
    return {
      pointerId: press.pointerId,
      move(pointer) {
        write(camera, sides, step(frame.toPicture(toCanvasPoint(pointer)), pointer));
      },
    };
  }

  function panFrom(from: FrameZoomView, origin: Point, frame: ClipSpace) {
    const [topLeft, topRight, , bottomLeft] = frame.corners;
    const scale = viewScale();
    const pixels = {
      width: distance(topLeft, topRight) * scale,
      height: distance(topLeft, bottomLeft) * scale,
    };
    let axis: 'x' | 'y' | null = null;
    return (at: Point, { shiftKey, altKey }: StagePointer): FrameZoomView => {
      const delta = { x: at.x - origin.x, y: at.y - origin.y };
      if (shiftKey) {
        const [across, down] = [Math.abs(delta.x), Math.abs(delta.y)];
        if (Math.max(across, down) > DIRECTION_REACH) axis ??= across >= down ? 'x' : 'y';
        if (axis !== 'x') delta.x = 0;
        if (axis !== 'y') delta.y = 0;
      } else {
        axis = null;
      }
      const { zoom } = from;
      const view = zoomAround({ zoom, x: from.x - delta.x / zoom, y: from.y - delta.y / zoom }, zoom, CENTRE);
      if (altKey) {
        isSnapped = false;
        return view;
      }
      const snapped = snapPan(view, pixels);
      isSnapped = snapped.isSnapped;
      return snapped.view;
    };
  }

  function zoomFrom(from: FrameZoomView, origin: Point) {
    const reach = distance(origin, CENTRE) || 0.5;
    return (at: Point, { altKey }: StagePointer) =>
      zoomAround(from, snapped((from.zoom * distance(at, CENTRE)) / reach, altKey), CENTRE);
  }

  function snapped(zoom: number, isFree: boolean): number {
    const next = isFree ? zoom : snapZoom(zoom);
    isSnapped = !isFree && next === 1;
    return next;
  }

  function turnWheel(event: WheelEvent): void {
    const camera = cameraOnStage();
    const stance = camera && stanceOf(camera);
    const frame = stance?.isEditable && !session.drag ? clipSpace(camera!.clipId) : null;
    if (!camera || !stance || !frame || !event.deltaY) return;
    refreshStageBox();
    const { x, y } = frame.toPicture(toCanvasPoint(event));
    const at = { x: clamp(x, 0, 1), y: clamp(y, 0, 1) };
    const from = editedView(camera, stance.side);
    const zoom = (wheelZoom ?? from.zoom) * Math.exp(-WHEEL_STEP * event.deltaY);
    wheelZoom = clampView({ ...from, zoom }).zoom;
    write(camera, sidesOf(camera, stance), zoomAround(from, snapped(wheelZoom, event.altKey), at));
    clearTimeout(wheelTimer);
    wheelTimer = Number(setTimeout(record, WHEEL_PAUSE));
  }

  function record(): void {
    flush();
    syncControls();
  }

  function flush(): void {
    if (!wheelTimer) return;
    clearTimeout(wheelTimer);
    wheelTimer = 0;
    wheelZoom = null;
    commit();
  }

  return {
    isSnapped: (camera) => snappedAt === placeOf(camera),
    grab,
    turnWheel,
    flush,
  };
}

function distance(a: Point, b: Point): number {
  return Math.hypot(a.x - b.x, a.y - b.y);
}

const placeOf = ({ range }: CameraRange) => `${range.id} ${session.frame}`;
