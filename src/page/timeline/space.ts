/**
 * How much time the tracks pane spans, and how wide a second is. Every position on the timeline is a fraction of
 * `timelineSeconds()`, so that a zoom changes one style value and moves everything.
 */

import { MAX_SECONDS } from '#core/base/limits.ts';
import { contentEnd } from '#core/document/group-model.ts';
import { control, qs } from '../kit/elements.ts';
import { renderTimeline } from '../session/refresh.ts';
import { sceneSeconds, session } from '../session/session.ts';
import { runningGestures } from './drags/running-gestures.ts';

export const space = {
  /** 1 means that `basis` seconds fill the view. */
  zoom: 1,
  /** The zoom that the page shows. */
  painted: 1,
  /** The seconds in view at zoom 1; 0 until the content is known. */
  basis: 0,
  /** The seconds that the pane spans; 0 until it is worked out. */
  extent: 0,
  /** The width of the view beside the names, in pixels; 0 until it is measured. */
  view: 0,
};

/** The least seconds that fill the view at zoom 1, and the content's share of them. */
const BASIS = { seconds: 5, room: 1.1 };

export function timelineSeconds(): number {
  return space.extent || sceneSeconds();
}

/** Browsers make nothing wider, in pixels. A longer pane would span less than its marks are made for. */
const WIDEST = 2 ** 24;

/** How many views wide the tracks pane is. */
export function timelineScale(): number {
  const scale = (timelineSeconds() / space.basis) * space.zoom;
  return space.view ? Math.min(scale, WIDEST / space.view) : scale;
}

/** The end of the output range or of the last clip. */
export function timelineContentEnd(): number {
  const { fps, output } = session.state;
  const seconds = sceneSeconds();
  return Math.max(1 / fps, output?.end ?? seconds, contentEnd(session.state, seconds));
}

/** The seconds that fill the view when the whole content is to be seen. */
export function fittingBasis(contentEnd: number): number {
  return Math.max(BASIS.seconds, contentEnd * BASIS.room);
}

/** The pane reaches half a view past the content and is never narrower than the view. */
function fittingExtent(contentEnd: number, visible: number): number {
  return Math.min(MAX_SECONDS, Math.max(contentEnd + visible / 2, visible));
}

/** A gesture may borrow space: until it ends the pane only grows. */
export function timelineSpaceGesture(): boolean {
  const { timelineDrag } = session;
  return (
    (timelineDrag !== null && !timelineDrag.scrub) || runningGestures.itemDrag || runningGestures.edgeScroll()
  );
}

/** Brings the span up to the content and writes the scale. */
export function syncTimelineSpace(): void {
  const end = timelineContentEnd();
  space.basis ||= fittingBasis(end);
  const extent = fittingExtent(end, space.basis / space.zoom);
  space.extent = timelineSpaceGesture() ? Math.max(space.extent, extent) : extent;
  setTimelineScaleVar(control('effectTimeline'));
  space.painted = space.zoom;
}

/** After a gesture: gives back the space that it had borrowed. */
export function settleTimelineSpace(): void {
  if (!timelineSpaceGesture()) renderTimeline();
}

/** A gesture that comes near the pane's end gets two more views of time. Tells whether there was any to give. */
export function growTimelineSpace(): boolean {
  const box = timelineSpaceGesture() && measureTimeline();
  if (!box || space.extent >= MAX_SECONDS) return false;
  const visible = Math.max(1, box.viewRight - box.viewLeft);
  if (box.left + box.width - box.viewRight > 0.75 * visible) return false;
  const perSecond = box.width / timelineSeconds();
  space.extent = Math.min(MAX_SECONDS, space.extent + (2 * visible) / perSecond);
  renderTimeline();
  return true;
}

/** The scale stands on two elements and on nothing between them, so that few styles are worked out anew. */
export function setTimelineScaleVar(root: HTMLElement): void {
  const scale = String(timelineScale());
  for (const element of [root, root.querySelector<HTMLElement>('.timeline-body')]) {
    if (element && element.style.getPropertyValue('--tzoom') !== scale) {
      element.style.setProperty('--tzoom', scale);
    }
  }
}

/** The pane starts anew with the next document or the next look at the whole. */
export function resetSpace(): void {
  Object.assign(space, { zoom: 1, painted: 1, basis: 0, extent: 0 });
}

/** As it was last measured: rows are made without a look at the layout. */
export function viewWidth(): number {
  if (!space.view) measureView();
  return space.view;
}

export function measureView(): void {
  const root = control('effectTimeline');
  const names = root.querySelector<HTMLElement>('.timeline-names');
  const ruler = root.querySelector('.timeline-ruler')?.getBoundingClientRect().width ?? 0;
  // Before the first rows, and while the timeline isn't shown, there is no ruler to measure.
  space.view = ruler / timelineScale() || Math.max(200, root.clientWidth - (names?.offsetWidth ?? 0));
}

/** What is measured of the timeline, in pixels of its window. */
export interface TimelineBox {
  /** The ruler's left edge, where time 0 is. */
  left: number;
  /** The ruler's width, which stands for `timelineSeconds()`. */
  width: number;
  /** The visible part of the tracks pane. */
  viewLeft: number;
  viewRight: number;
}

/** Reads the layout; null without a timeline on the page. */
export function measureTimeline(): TimelineBox | null {
  const ruler = qs('.timeline-ruler');
  const root = ruler?.closest<HTMLElement>('.effect-timeline');
  if (!ruler || !root) return null;
  const { left, width } = ruler.getBoundingClientRect();
  const view = root.getBoundingClientRect().left + root.clientLeft;
  const names = root.querySelector<HTMLElement>('.timeline-names')?.offsetWidth ?? 0;
  return { left, width, viewLeft: view + names, viewRight: view + root.clientWidth };
}

/** The time under a point of the window; it may lie outside of the timeline. */
export function timeAtPoint(box: TimelineBox, clientX: number): number {
  return ((clientX - box.left) / box.width) * timelineSeconds();
}
