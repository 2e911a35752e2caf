/**
 * Zooming the timeline: it glides to where the buttons, keys and the wheel ask for and keeps the time under the pointer
 * in its place. While it goes on only the scale changes; the rows follow once, when the input has stopped.
 */

import { clamp } from '#core/base/checks.ts';
import { contentEnd, withDescendants } from '#core/document/group-model.ts';
import type { Layer } from '#core/records/project.ts';
import { curveView } from '../inspector/video/sound-curves.ts';
import { operationPerformance } from '../kit/diagnostics/performance-overlay.ts';
import { control, windowOf } from '../kit/elements.ts';
import { createResizeSession, type ResizeSession } from '../kit/windows/resize-session.ts';
import { panels } from '../session/panels.ts';
import { renderTimeline } from '../session/refresh.ts';
import { playheadTime, session } from '../session/session.ts';
import { runningGestures } from './drags/running-gestures.ts';
import { cancelTimelineGeometry, syncTimelinePanes } from './panes.ts';
import { markUserScroll, updateTimelinePlayhead } from './playhead.ts';
import {
  fittingBasis,
  measureTimeline,
  resetSpace,
  setTimelineScaleVar,
  space,
  type TimelineBox,
  timeAtPoint,
  timelineContentEnd,
  timelineScale,
  timelineSeconds,
} from './space.ts';
import { renderTimelineTicks } from './ticks.ts';

/** How far the view may be zoomed; a glide's target stays a little above the least. */
const LIMITS = { least: 0.1, leastTarget: 0.25, most: 400 };
/** A frame is never wider, in pixels. */
const WIDEST_FRAME = 80;
/** The zoom covers 63 % of the way to its target in so many milliseconds. */
const GLIDE_MS = 40;
/** The target stays within this factor of what is shown, however fast the wheel turns. */
const MOST_AHEAD = 3;

/** A zoom from its first input to the drawing of the rows. */
interface ZoomSession {
  readonly resize: ResizeSession;
  readonly win: Window;
  /** The greatest zoom for the view's width and the frame rate. */
  readonly most: number;
  /** A zoom was asked for and isn't painted yet. */
  dirty: boolean;
  /** The point that keeps its time, if the input has one. */
  clientX: number | undefined;
  /** The time under the point at the last paint. */
  anchor: { at: number; clientX: number } | null;
  /** How far the view was scrolled then. */
  scrolled: number;
}

let current: ZoomSession | null = null;
let glide: { target: number; clientX: number | undefined; last: number } | null = null;

/** Glides to a zoom that is `factor` times the one on the way. */
export function zoomTimelineBy(factor: number, clientX?: number): void {
  const { zoom } = space;
  const wanted = clamp((glide?.target ?? zoom) * factor, zoom / MOST_AHEAD, zoom * MOST_AHEAD);
  const target = clamp(wanted, LIMITS.leastTarget * wholeZoom(), LIMITS.most);
  if (glide) {
    Object.assign(glide, { target, clientX });
    return;
  }
  const win = windowOf(control('effectTimeline'));
  glide = { target, clientX, last: win.performance.now() };
  // The first step is taken at once, as if a frame had passed.
  stepGlide(16);
  const follow = () => {
    if (!glide) return;
    const now = win.performance.now();
    stepGlide(clamp(now - glide.last, 8, 64));
    if (glide) glide.last = now;
    next();
  };
  const next = () => void (glide && win.requestAnimationFrame(follow));
  next();
}

function stepGlide(elapsed: number): void {
  if (!glide) return;
  const { target, clientX } = glide;
  const { zoom } = space;
  const next = zoom * (target / zoom) ** (1 - Math.exp(-elapsed / GLIDE_MS));
  const isThere = Math.abs(Math.log(target / next)) < 0.003;
  setTimelineZoom(isThere ? target : next, clientX);
  // At a limit, or while a gesture keeps the view still, it ends as well.
  if (isThere || Math.abs(space.zoom - zoom) < 1e-9) glide = null;
}

/** Asks for a zoom. A gesture that holds on to a place on the timeline keeps the view as it is. */
export function setTimelineZoom(next: number, clientX?: number): void {
  const box = measureTimeline();
  const isHeld = session.timelineDrag || session.keyframeDrag || runningGestures.itemDrag;
  if (!box || isHeld || curveView.dragging) return;
  const win = windowOf(control('effectTimeline'));
  if (current && current.win !== win) stopTimelineZoom(false);
  current ??= startSession(win, box);
  space.zoom = clamp(next, LIMITS.least * wholeZoom(), current.most);
  current.clientX = clientX;
  current.dirty = true;
  markUserScroll();
  current.resize.notify();
}

function startSession(win: Window, { width }: TimelineBox): ZoomSession {
  const view = Math.max(1, width / timelineScale());
  cancelTimelineGeometry();
  runningGestures.zoom = true;
  return {
    resize: createResizeSession({
      requestFrame: (run) => win.requestAnimationFrame(run),
      cancelFrame: (id) => win.cancelAnimationFrame(id),
      setTimer: (run, milliseconds) => win.setTimeout(run, milliseconds),
      clearTimer: (id) => win.clearTimeout(id),
      now: () => win.performance.now(),
      onFrame: paintTimelineZoom,
      onEnd: finishTimelineZoom,
    }),
    win,
    // A wider view or a lower frame rate takes nobody back who has zoomed in further.
    most: clamp(
      (space.basis * session.state.fps * WIDEST_FRAME) / view,
      Math.max(1, space.zoom),
      LIMITS.most,
    ),
    dirty: false,
    clientX: undefined,
    anchor: null,
    scrolled: control('effectTimeline').scrollLeft,
  };
}

/** Without a pointer the playhead keeps its place, or the middle of the view when it is out of sight. */
function anchorPoint({ left, width, viewLeft, viewRight }: TimelineBox): number {
  const playhead = left + (width * playheadTime()) / timelineSeconds();
  return playhead >= viewLeft && playhead <= viewRight ? playhead : (viewLeft + viewRight) / 2;
}

export function paintTimelineZoom(): void {
  const box = measureTimeline();
  if (!current?.dirty || !box) return;
  current.dirty = false;
  const began = performance.now();
  const root = control('effectTimeline');
  const clientX = current.clientX ?? anchorPoint(box);
  const { anchor } = current;
  const at = anchor?.clientX === clientX ? anchor.at : timeAtPoint(box, clientX);
  const origin = box.left + root.scrollLeft;
  const painted = Number(root.style.getPropertyValue('--tzoom')) || 1;
  const perSecond = ((box.width / painted) * timelineScale()) / timelineSeconds();
  const wanted = origin + at * perSecond - clientX;

  setTimelineScaleVar(root);
  root.scrollLeft = Math.max(0, wanted);
  space.painted = space.zoom;
  const scrolled = root.scrollLeft;
  current.scrolled = scrolled;
  // Where the view ends it can't scroll on: from there another time is under the point.
  const isKept = Math.abs(scrolled - wanted) <= 1;
  current.anchor = { at: isKept ? at : (clientX - origin + scrolled) / perSecond, clientX };

  syncTimelinePanes();
  renderTimelineTicks();
  updateTimelinePlayhead();
  showZoomLevel();
  panels.timeline?.followView();
  operationPerformance.record('timelineZoomFrame', performance.now() - began);
}

/** The pane gets the length that the new zoom needs, and the rows their new bars. */
function finishTimelineZoom(): void {
  // On a busy machine a frame of a glide can take longer than the input's quiet time.
  if (glide) {
    current?.resize.notify();
    return;
  }
  const began = performance.now();
  const root = control('effectTimeline');
  // Who has scrolled on since the last frame stays there.
  const hasScrolled = Math.abs(root.scrollLeft - (current?.scrolled ?? 0)) > 1;
  const anchor = hasScrolled ? null : current?.anchor;
  const box = measureTimeline();
  const origin = (box?.left ?? 0) + root.scrollLeft;
  current = null;
  runningGestures.zoom = false;
  renderTimeline();
  const after = anchor && measureTimeline();
  if (after) {
    const { at, clientX } = anchor;
    root.scrollLeft = Math.max(0, origin + (at * after.width) / timelineSeconds() - clientX);
  }
  operationPerformance.record('timelineZoomSettle', performance.now() - began);
}

/** Ends a zoom at once: painted as far as it was asked for, or left as it is seen. It draws no rows. */
export function stopTimelineZoom(flush = true): void {
  glide = null;
  if (!current) return;
  if (flush) paintTimelineZoom();
  else space.zoom = space.painted;
  current.resize.dispose();
  current = null;
  runningGestures.zoom = false;
}

/** Shows the whole content. */
export function fitTimeline(): void {
  startAnew();
  space.basis = fittingBasis(timelineContentEnd());
  renderTimeline();
}

/** Whoever saw the whole content goes on seeing it when new clips reach further. */
export function keepWholeInView(clips: readonly Layer[]): void {
  const { state } = session;
  if (space.zoom !== 1 || timelineContentEnd() <= space.basis) return;
  const ids = clips.map(({ id }) => id);
  const added = withDescendants(state, ids);
  const others = state.layers.filter(({ id }) => !added.has(id));
  if (contentEnd({ ...state, layers: others }, 0) <= space.basis) fitTimeline();
}

/** Another document starts at 100 % and at its beginning. */
export function startAnew(): void {
  stopTimelineZoom(false);
  resetSpace();
  control('effectTimeline').scrollLeft = 0;
  showZoomLevel();
}

/** The zoom at which all is seen that the project has grown to, if that needs one below 1. */
function wholeZoom(): number {
  return Math.min(1, fittingZoom());
}

function fittingZoom(): number {
  return space.basis ? space.basis / fittingBasis(timelineContentEnd()) : 1;
}

/** 100 % is the whole content, as it is now. */
export function showZoomLevel(): void {
  const level = `${Math.round((space.zoom / fittingZoom()) * 100)}%`;
  const button = control('timelineZoomLevel');
  if (button.textContent !== level) button.textContent = level;
}

/** How strongly the wheel zooms, and how much of one turn of it counts. */
const WHEEL = { strength: 0.006, most: 50 };

export function installTimelineZoom(): void {
  control('timelineZoomOut').addEventListener('click', () => zoomTimelineBy(1 / 1.5));
  control('timelineZoomIn').addEventListener('click', () => zoomTimelineBy(1.5));
  control('timelineZoomLevel').addEventListener('click', fitTimeline);
  control('effectTimeline').addEventListener(
    'wheel',
    (event) => {
      if (!event.ctrlKey && !event.metaKey) {
        stopTimelineZoom();
        return;
      }
      event.preventDefault();
      const turned = clamp(event.deltaY, -WHEEL.most, WHEEL.most);
      zoomTimelineBy(Math.exp(-turned * WHEEL.strength), event.clientX);
    },
    { passive: false },
  );
}
