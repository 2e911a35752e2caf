/** The time that a pointer on the timeline means: on the grid, unless Alt is held. */
import { MAX_SECONDS } from '#core/base/limits.ts';
import { isElement, qs } from '../../kit/elements.ts';
import { playheadTime } from '../../session/session.ts';
import { onGrid } from '../grid.ts';
import { timelineSeconds } from '../space.ts';

export function dropTime({
  target,
  clientX,
  altKey,
}: Pick<MouseEvent, 'target' | 'clientX' | 'altKey'>): number {
  const row = (isElement(target) && target.closest('.timeline-track')) || qs('.timeline-ruler');
  if (!row) return playheadTime();
  const { left, width } = row.getBoundingClientRect();
  const time = Math.max(0, Math.min(MAX_SECONDS, ((clientX - left) / width) * timelineSeconds()));
  return altKey ? time : onGrid(time);
}
