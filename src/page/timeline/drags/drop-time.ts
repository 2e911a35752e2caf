/** The time at which a pointer would drop something: on the same edges as a clip that is dragged there, else on the grid. */
import { MAX_SECONDS } from '#core/base/limits.ts';
import { playheadTime, session } from '../../session/session.ts';
import { freeTargets, snapTargets } from '../../session/snap-targets.ts';
import { pointerTime } from './pointer-time.ts';
import { snapDelta } from './timeline-drag.ts';

/** What stays where it is while something comes onto the timeline. */
export function dropTargets(): number[] {
  return snapTargets(session.state, { moves: () => false });
}

/** Where something that is dropped on a track may click onto. */
export function targetsOn(
  trackId: string | null | undefined,
  targets: readonly number[] = dropTargets(),
): readonly number[] {
  return freeTargets(session.state, targets, trackId);
}

/** With a `length` in seconds the end of what is dropped clicks onto edges too, where none is near its start. */
export function dropTime(
  pointer: Pick<MouseEvent, 'clientX' | 'altKey'>,
  length = 0,
  targets: readonly number[] = dropTargets(),
): number {
  const under = pointerTime(pointer);
  if (!under) return playheadTime();
  const start = Math.max(0, Math.min(MAX_SECONDS, under.time));
  const snapped = (end: number) => snapDelta({ start, end }, 'move', { ...under, delta: 0 }, targets, 0);
  const atStart = snapped(start);
  const { delta } = atStart.line === null ? snapped(start + length) : atStart;
  return Math.max(0, start + delta);
}
