/** The time under a pointer, and what it clicks onto there. */
import { gridStep } from '../grid.ts';
import { measureTimeline, timeAtPoint } from '../space.ts';
import type { TimelinePointer } from './timeline-drag.ts';

/** Snap distance in screen pixels. */
const SNAP_REACH = 8;

export type PointerTime = Pick<TimelinePointer, 'time' | 'reach' | 'grid' | 'altKey'>;

/** Null without a timeline on the page. */
export function pointerTime({ clientX, altKey }: Pick<MouseEvent, 'clientX' | 'altKey'>): PointerTime | null {
  const box = measureTimeline();
  if (!box) return null;
  const time = timeAtPoint(box, clientX);
  return { time, reach: timeAtPoint(box, clientX + SNAP_REACH) - time, grid: gridStep(), altKey };
}
