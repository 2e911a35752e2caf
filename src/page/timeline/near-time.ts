/**
 * The time around the view, for which rows have bars: the view and as much on either side. A zoomed timeline would otherwise
 * hold thousands of bars that nobody sees, and each step of a scroll or a zoom would lay them all out.
 */
import { measureTimeline, timelineSeconds } from './space.ts';

/** In seconds. */
export interface NearTime {
  readonly from: number;
  readonly to: number;
}

/** So many views of bars are kept while the timeline is zoomed in. */
const MOST_VIEWS = 6;

let near: NearTime = { from: 0, to: Number.POSITIVE_INFINITY };

export const nearTime = (): NearTime => near;

/** Follows the view. Tells whether other bars are needed now. */
export function followNearTime(): boolean {
  const box = measureTimeline();
  if (!box?.width) return false;
  const perSecond = box.width / timelineSeconds();
  const [from, to] = [box.viewLeft, box.viewRight].map((x) => (x - box.left) / perSecond) as [number, number];
  const view = to - from;
  if (from >= near.from && to <= near.to && near.to - near.from <= MOST_VIEWS * view) return false;
  near = { from: from - view, to: to + view };
  return true;
}
