/** The time that a pointer on the timeline means: on the grid, unless Alt is held. */
import { MAX_SECONDS } from '#core/document/limits.ts';
import { control, isElement, qs } from '../kit/elements.ts';
import { playheadTime } from '../session/session.ts';
import { timelineSeconds } from './space.ts';

/** The grid's step in seconds, 0 when it is off. */
export function gridStep(): number {
  return Number(control<HTMLSelectElement>('grid').value) || 0;
}

export function onGrid(time: number): number {
  const step = gridStep();
  return step ? Math.round(time / step) * step : time;
}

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
