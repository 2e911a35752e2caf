/** Times the stages of opening a project, for the performance report. */
import { operationPerformance } from '../kit/diagnostics/performance-overlay.ts';

/** The time of the last lap on the page's clock, 0 while no opening is timed. */
let last = 0;

export function startOpenLaps(): void {
  last = performance.now();
}

/** Records what has passed since the lap before, such as "openApply" or "openHistoryLoad". */
export function openLap(name: string): void {
  if (!last) return;
  const now = performance.now();
  operationPerformance.record(name, now - last);
  last = now;
}
