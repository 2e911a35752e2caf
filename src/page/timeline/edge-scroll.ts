/** Scrolls the timeline while a drag holds the pointer near its edge, faster the nearer it is. */
import type { Point } from '#core/effects/types.ts';
import { control, windowOf } from '../kit/elements.ts';
import { runningGestures } from './running-gestures.ts';
import { growTimelineSpace } from './space.ts';

/** Pixels from the edge inwards. */
const ZONE = 48;
/** Pixels for each frame, at the edge and beyond. */
const TOP_SPEED = 22;
/** So far beside the timeline the pointer still scrolls it, in pixels. */
const OUTSIDE = 80;
/** A press close to an edge scrolls nothing before it has gone so many pixels that way. */
const TRAVEL = 14;

interface EdgeScroll {
  pointer: Pick<PointerEvent, 'clientX' | 'clientY'>;
  repeat: () => void;
  isOn: () => boolean;
  origin: Point | null;
}

let current: EdgeScroll | null = null;

/** Pixels for the next frame, for a pointer at `at` in a view from `low` to `high`; negative towards `low`. */
export function edgeSpeed(at: number, low: number, high: number): number {
  if (at < low + ZONE) return -Math.min(1, (low + ZONE - at) / ZONE) * TOP_SPEED;
  if (at > high - ZONE) return Math.min(1, (at - (high - ZONE)) / ZONE) * TOP_SPEED;
  return 0;
}

/**
 * Every move of a drag calls this. `repeat` repeats the move when the timeline has scrolled, `isOn` tells whether the
 * drag still runs. Without an `origin`, the place of the press, it scrolls sideways only.
 */
export function edgeScroll(
  pointer: EdgeScroll['pointer'],
  repeat: () => void,
  isOn: () => boolean,
  origin: Point | null = null,
): void {
  const isRunning = current !== null;
  current = { pointer, repeat, isOn, origin };
  runningGestures.edgeScroll = isOn;
  if (!isRunning) nextFrame();
}

function nextFrame(): void {
  windowOf(control('effectTimeline')).requestAnimationFrame(scroll);
}

function scroll(): void {
  if (!current?.isOn()) {
    current = null;
    return;
  }
  const root = control('effectTimeline');
  const { x, y } = speed(root, current);
  if (x || y) {
    if (x > 0) growTimelineSpace();
    const { scrollLeft, scrollTop } = root;
    root.scrollLeft += x;
    root.scrollTop += y;
    if (root.scrollLeft !== scrollLeft || root.scrollTop !== scrollTop) current.repeat();
  }
  nextFrame();
}

function speed(root: HTMLElement, { pointer, origin }: EdgeScroll): Point {
  const { left, right, top, bottom } = root.getBoundingClientRect();
  const { clientX: x, clientY: y } = pointer;
  const names = root.querySelector<HTMLElement>('.timeline-names')?.offsetWidth ?? 0;
  const isNear = (at: number, low: number, high: number) => at >= low - OUTSIDE && at <= high + OUTSIDE;
  const across = isNear(y, top, bottom) ? edgeSpeed(x, left + names, right) : 0;
  if (!origin) return { x: across, y: 0 };
  const along = isNear(x, left, right) ? edgeSpeed(y, top, bottom) : 0;
  const goesThere = (pixels: number, way: number) => way * Math.sign(pixels) >= TRAVEL;
  return {
    x: goesThere(across, x - origin.x) ? across : 0,
    y: goesThere(along, y - origin.y) ? along : 0,
  };
}
