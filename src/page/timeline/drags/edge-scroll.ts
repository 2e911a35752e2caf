/** Scrolls the timeline while a drag holds the pointer near its edge, faster the nearer it is. */
import type { Point } from '#core/records/effects.ts';
import { control, windowOf } from '../../kit/elements.ts';
import { growTimelineSpace } from '../space.ts';
import { runningGestures } from './running-gestures.ts';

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
/** Whose frames it runs on. A window that has closed gives no more of them. */
let runsIn: Window | null = null;

/** Pixels for the next frame, for a pointer at `at` in a view from `low` to `high`; negative towards `low`. */
export function edgeSpeed(at: number, low: number, high: number): number {
  // A low view must have a middle.
  const zone = Math.min(ZONE, (high - low) / 3);
  if (at < low + zone) return -Math.min(1, (low + zone - at) / zone) * TOP_SPEED;
  if (at > high - zone) return Math.min(1, (at - (high - zone)) / zone) * TOP_SPEED;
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
  current = { pointer, repeat, isOn, origin };
  runningGestures.edgeScroll = isOn;
  if (runsIn !== windowOf(control('effectTimeline'))) nextFrame();
}

function nextFrame(): void {
  const win = windowOf(control('effectTimeline'));
  runsIn = win;
  win.requestAnimationFrame(() => {
    if (runsIn === win) scroll();
  });
}

function scroll(): void {
  if (!current?.isOn()) {
    current = null;
    runsIn = null;
    return;
  }
  const root = control('effectTimeline');
  const box = boxInWindow(root);
  const across = sideways(root, box, current);
  const rows = current.origin && rowsView(root, box, current.pointer.clientY);
  const along = rows ? upright(box, rows, current) : 0;
  if (across > 0) growTimelineSpace();
  const hasScrolled = [
    across !== 0 && scrolls(root, 'scrollLeft', across),
    rows && along !== 0 && scrolls(rows.scroller, 'scrollTop', along),
  ];
  if (hasScrolled.includes(true)) current.repeat();
  nextFrame();
}

type Box = Record<'left' | 'top' | 'right' | 'bottom', number>;

/** A window that is smaller than the page shows only a part of the timeline, and the pointer can't leave that. */
function boxInWindow(element: HTMLElement): Box {
  const { left, top, right, bottom } = element.getBoundingClientRect();
  const { innerWidth, innerHeight } = windowOf(element);
  return {
    left: Math.max(0, left),
    top: Math.max(0, top),
    right: Math.min(innerWidth, right),
    bottom: Math.min(innerHeight, bottom),
  };
}

function scrolls(element: HTMLElement, side: 'scrollLeft' | 'scrollTop', by: number): boolean {
  const before = element[side];
  element[side] += by;
  return element[side] !== before;
}

const isNear = (at: number, low: number, high: number) => at >= low - OUTSIDE && at <= high + OUTSIDE;
const goesThere = (speed: number, delta: number) => delta * Math.sign(speed) >= TRAVEL;

function sideways(root: HTMLElement, box: Box, { pointer, origin }: EdgeScroll): number {
  if (!isNear(pointer.clientY, box.top, box.bottom)) return 0;
  const names = root.querySelector('.timeline-names')?.getBoundingClientRect().right ?? 0;
  const speed = edgeSpeed(pointer.clientX, Math.max(box.left, names), box.right);
  return !origin || goesThere(speed, pointer.clientX - origin.x) ? speed : 0;
}

interface RowsView {
  scroller: HTMLElement;
  top: number;
  bottom: number;
}

/** The docked section lies over the lower rows, and scrolls by itself as far as it can. */
function rowsView(root: HTMLElement, { top, bottom }: Box, y: number): RowsView {
  const dock = root.querySelector<HTMLElement>('.timeline-body > .dock');
  const edge = dock?.getBoundingClientRect().top ?? bottom;
  if (!dock || y < edge) return { scroller: root, top, bottom: edge };
  const hasMore = dock.scrollHeight > dock.clientHeight + 1;
  return hasMore ? { scroller: dock, top: edge, bottom } : { scroller: root, top, bottom };
}

function upright(box: Box, { top, bottom }: RowsView, { pointer, origin }: EdgeScroll): number {
  if (!origin || !isNear(pointer.clientX, box.left, box.right)) return 0;
  if (!isNear(pointer.clientY, box.top, box.bottom)) return 0;
  const speed = edgeSpeed(pointer.clientY, top, bottom);
  return goesThere(speed, pointer.clientY - origin.y) ? speed : 0;
}
